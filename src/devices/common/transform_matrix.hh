// What the devices' `transform` does to each of their matrices.
#pragma once

#include <cstdio>

#include "zolpa/devices/graphicdev.h"
#include "zolpa/math/matrices.h"

namespace zl
{

// Whether a mode turns, moves or scales.
inline bool is_step(int mode)
{
    return mode >= G_TRANSFORM_ROTATE && mode <= G_TRANSFORM_SCALE_BACK;
}

// Gets, sets or multiplies a matrix. Answers false for modes that no matrix has.
bool transform_matrix(int mode, MATRIX44 m, double *data);

// The matrices of a device that projects by itself. Angles are in radians.
struct DeviceMatrices {
    MATRIX44 model, view, projection;
    MATRIX44 model_view, combined;
    MATRIX44 inverse; // of view * model, in the upper left 3x3 block

    DeviceMatrices();
    // The device's `transform`, which has that name. Unknown modes and matrices are told to a
    // stream, if there is one. Answers 1 when view * model has just lost its inverse.
    int transform(const char *name, FILE *complaints, int mode, int matrix, void *data);
};

} // namespace zl

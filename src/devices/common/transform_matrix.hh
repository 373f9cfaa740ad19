// What the devices' `transform` does to each of their matrices.
#pragma once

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

} // namespace zl

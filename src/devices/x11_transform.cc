// The matrices of the X11 device. Angles are in radians.
#include <cstdio>

#include "devices/x11.hh"
#include "kernel/class.hh"
#include "zolpa/matrices.h"

namespace
{

bool is_step(int mode)
{
    return mode >= G_TRANSFORM_ROTATE && mode <= G_TRANSFORM_SCALE_BACK;
}

// Answers false for modes that no matrix has.
bool apply(int mode, MATRIX44 m, double *data)
{
    auto &given = *reinterpret_cast<MATRIX44 *>(data);
    MATRIX44 step;
    if (mode == G_MODE_GET) {
        g_matrix44_assign(m, given);
    } else if (mode == G_MODE_SET) {
        g_matrix44_assign(given, m);
    } else if (mode == G_TRANSFORM_RIGHT) {
        g_matrix44_mult(m, m, given);
    } else if (mode == G_TRANSFORM_LEFT) {
        g_matrix44_mult(m, given, m);
    } else if (is_step(mode)) {
        g_build_transform_matrix(mode, step, data);
        g_matrix44_mult(m, m, step);
    } else {
        return false;
    }
    return true;
}

void report(const char *what, int mode, int matrix)
{
    printf("g_x11_transform : %s mode %d for type %d\n", what, mode, matrix);
}

} // namespace

int g_x11_transform(int mode, int matrix, void *data)
{
    if (!current_info_x11) return 0;
    if (!data) return zl::error("g_x11_transform: NULL data pointer given.");
    X11_INFO &info = *current_info_x11;
    MATRIX44 *matrices[] = {nullptr,     &info.projection, &info.view,
                            &info.model, &info.combined,   &info.inverse};
    auto *values = static_cast<double *>(data);
    if (matrix < G_MATRIX_PROJECTION || matrix > G_MATRIX_INVERSE_MODEL_VIEW)
        printf("g_x11_transform : mode %d for unknown type %d\n", mode, matrix);
    else if (matrix == G_MATRIX_VIEW && is_step(mode))
        report("Invalid", mode, matrix);
    else if ((matrix > G_MATRIX_MODEL && mode != G_MODE_GET) ||
             !apply(mode, *matrices[matrix], values))
        report("Unknown", mode, matrix);
    if (mode == G_MODE_GET) return 0;

    g_matrix44_mult(info.model_view, info.view, info.model);
    g_matrix44_mult(info.combined, info.projection, info.model_view);
    return g_matrix44_inv(info.model_view, info.inverse);
}

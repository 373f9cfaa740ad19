// The matrices of the X11 device. Angles are in radians.
#include <cstdio>

#include "devices/common/transform_matrix.hh"
#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"

namespace
{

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
    if (matrix < G_MATRIX_PROJECTION || matrix > G_MATRIX_INVERSE_MODEL_VIEW)
        printf("g_x11_transform : mode %d for unknown type %d\n", mode, matrix);
    else if (matrix == G_MATRIX_VIEW && zl::is_step(mode))
        report("Invalid", mode, matrix);
    else if ((matrix > G_MATRIX_MODEL && mode != G_MODE_GET) ||
             !zl::transform_matrix(mode, *matrices[matrix], static_cast<double *>(data)))
        report("Unknown", mode, matrix);
    if (mode == G_MODE_GET) return 0;

    g_matrix44_mult(info.model_view, info.view, info.model);
    g_matrix44_mult(info.combined, info.projection, info.model_view);
    return g_matrix44_inv(info.model_view, info.inverse);
}

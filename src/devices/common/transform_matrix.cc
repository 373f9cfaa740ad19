// The transformations that the devices' `transform` offers.
#include "devices/common/transform_matrix.hh"

#include <cmath>

namespace
{

void rotation(MATRIX44 out, const double axis[3], double angle)
{
    double c = cos(angle), s = sin(angle), t = 1 - c;
    double x = axis[0], y = axis[1], z = axis[2];
    const MATRIX44 turned = {{t * x * x + c, t * x * y - s * z, t * x * z + s * y, 0},
                             {t * x * y + s * z, t * y * y + c, t * y * z - s * x, 0},
                             {t * x * z - s * y, t * y * z + s * x, t * z * z + c, 0},
                             {0, 0, 0, 1}};
    g_matrix44_assign(turned, out);
}

} // namespace

void g_build_transform_matrix(int mode, MATRIX44 out, const double *args)
{
    if (!zl::is_step(mode)) return;
    if (mode == G_TRANSFORM_ROTATE) return rotation(out, args, args[3]);
    if (mode == G_TRANSFORM_ROTATE_BACK) return rotation(out, args, -args[3]);
    g_matrix44_set_identity(out);
    for (int i = 0; i < 3; i++) switch (mode) {
        case G_TRANSFORM_TRANSLATE_BACK:
            out[i][3] = -args[i];
            break;
        case G_TRANSFORM_TRANSLATE:
            out[i][3] = args[i];
            break;
        case G_TRANSFORM_SCALE:
            out[i][i] = args[i];
            break;
        case G_TRANSFORM_SCALE_BACK:
            out[i][i] = 1 / args[i];
            break;
        }
}

bool zl::transform_matrix(int mode, MATRIX44 m, double *data)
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

zl::DeviceMatrices::DeviceMatrices()
{
    for (MATRIX44 *matrix : {&model, &view, &projection, &model_view, &combined, &inverse})
        g_matrix44_set_identity(*matrix);
}

int zl::DeviceMatrices::transform(const char *name, FILE *complaints, int mode, int matrix,
                                  void *data)
{
    MATRIX44 *matrices[] = {nullptr, &projection, &view, &model, &combined, &inverse};
    if (matrix < G_MATRIX_PROJECTION || matrix > G_MATRIX_INVERSE_MODEL_VIEW) {
        if (complaints)
            fprintf(complaints, "%s : mode %d for unknown type %d\n", name, mode, matrix);
    } else if (matrix == G_MATRIX_VIEW && is_step(mode)) {
        printf("%s : Invalid mode %d for type %d\n", name, mode, matrix);
    } else if ((matrix > G_MATRIX_MODEL && mode != G_MODE_GET) ||
               !transform_matrix(mode, *matrices[matrix], static_cast<double *>(data))) {
        if (complaints)
            fprintf(complaints, "%s : Unknown mode %d for type %d\n", name, mode, matrix);
    }
    if (mode == G_MODE_GET) return 0;
    g_matrix44_mult(model_view, view, model);
    g_matrix44_mult(combined, projection, model_view);
    return g_matrix44_inv(model_view, inverse);
}

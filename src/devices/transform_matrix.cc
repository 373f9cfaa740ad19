// The matrices of the elementary transformations that the devices' `transform` offers.
#include <cmath>

#include "zolpa/graphicdev.h"
#include "zolpa/matrices.h"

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
    if (mode < G_TRANSFORM_ROTATE || mode > G_TRANSFORM_SCALE_BACK) return;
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

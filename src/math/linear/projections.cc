// Projections between the models of spherical and hyperbolic space, and their derivatives.
#include <cmath>
#include <cstdio>

#include "zolpa/math/geometries.h"
#include "zolpa/math/vectors.h"

namespace
{

// Pulls a point that lies outside the unit ball, or too close to its boundary, back inside. Answers
// whether it was inside, and the squared length to go on with.
bool keep_in_ball(VEC3 x, double &squared_length)
{
    constexpr double largest = 0.9999999999;
    squared_length = g_vec3_sqrabs(x);
    if (squared_length <= largest) return true;
    g_vec3_set_length(x, largest);
    squared_length = largest;
    return false;
}

// The same for the half-space, whose points have a positive height.
bool keep_above_ground(VEC3 q, double &squared_length)
{
    constexpr double lowest = 1e-10;
    bool above = q[2] >= lowest;
    if (!above) q[2] = lowest;
    squared_length = g_vec3_sqrabs(q);
    return above;
}

void set3(VEC3 out, double x, double y, double z)
{
    out[0] = x;
    out[1] = y;
    out[2] = z;
}

void set4(VEC4 out, double x0, double x1, double x2, double x3)
{
    set3(out, x0, x1, x2);
    out[3] = x3;
}

// From the hyperboloid to a ball: divides by x0 + shift.
int project_to_ball(VEC3 out, const VEC4 p, double shift, const char *function)
{
    if (p[0] < 0.9999999999) {
        fprintf(stderr,
                "%s: point is not in H3\n"
                "   p = (%g %g %g %g)\n",
                function, p[0], p[1], p[2], p[3]);
        set3(out, 0, 0, 0);
        return 0;
    }
    double divisor = p[0] + shift;
    set3(out, p[1] / divisor, p[2] / divisor, p[3] / divisor);
    return 1;
}

// The derivatives of x -> (s, s x), where the factor s depends on x and has the gradient slope x.
void set_derivatives(VEC3 j[4], const VEC3 x, double slope, double s)
{
    for (int k = 0; k < 3; k++) {
        j[0][k] = slope * x[k];
        for (int i = 0; i < 3; i++) j[i + 1][k] = slope * x[i] * x[k] + (i == k ? s : 0);
    }
}

void report_projection_point(const char *function, const VEC4 p)
{
    if (std::abs(p[0] + 1) < 1e-6)
        fprintf(stderr,
                "%s: projection point found!\n"
                "\tp = (%g, %g, %g, %g)\n",
                function, p[0], p[1], p[2], p[3]);
}

} // namespace

int g_proj_stereo(VEC3 out, VEC4 p)
{
    if (std::abs(g_vec4_sqrabs(p) - 1) > 1e-6) {
        fprintf(stderr, "proj_stereo: point not in S3, |p| = %13.10g\n", g_vec4_abs(p));
        g_vec4_normalize(p);
    }
    report_projection_point("proj_stereo", p);
    double divisor = p[0] + 1;
    set3(out, p[1] / divisor, p[2] / divisor, p[3] / divisor);
    return 1;
}

int g_proj_stereo_inv(VEC4 out, const VEC3 x)
{
    double s = 2 / (g_vec3_sqrabs(x) + 1);
    set4(out, s - 1, s * x[0], s * x[1], s * x[2]);
    return 1;
}

int g_proj_dstereo(VEC4 j[3], const VEC4 p)
{
    report_projection_point("proj_dstereo", p);
    double divisor = p[0] + 1;
    for (int i = 0; i < 3; i++) {
        set4(j[i], -p[i + 1] / (divisor * divisor), 0, 0, 0);
        j[i][i + 1] = 1 / divisor;
    }
    return 1;
}

int g_proj_dstereo_inv(VEC3 j[4], const VEC3 x)
{
    double s = 2 / (g_vec3_sqrabs(x) + 1);
    set_derivatives(j, x, -s * s, s);
    return 1;
}

int g_proj_klein(VEC3 out, const VEC4 p)
{
    return project_to_ball(out, p, 0, "g_proj_klein");
}

int g_proj_klein_inv(VEC4 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 1 / std::sqrt(1 - r);
    set4(out, s, s * x[0], s * x[1], s * x[2]);
    return inside;
}

int g_proj_dklein_inv(VEC3 j[4], const VEC3 x)
{
    double gap = 1 - g_vec3_sqrabs(x);
    if (gap < 1e-10) return 0;
    double s = 1 / std::sqrt(gap);
    set_derivatives(j, x, s * s * s, s);
    return 1;
}

int g_proj_poinc(VEC3 out, const VEC4 p)
{
    return project_to_ball(out, p, 1, "g_proj_poinc");
}

int g_proj_poinc_inv(VEC4 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 2 / (1 - r);
    set4(out, s - 1, s * x[0], s * x[1], s * x[2]);
    return inside;
}

int g_proj_dpoinc_inv(VEC3 j[4], const VEC3 x)
{
    double gap = 1 - g_vec3_sqrabs(x);
    if (gap < 1e-10) return 0;
    double s = 2 / gap;
    set_derivatives(j, x, s * s, s);
    return 1;
}

int g_proj_uhm(VEC3 out, VEC4 p)
{
    bool outside = std::abs(p[0] + 1) < 1e-10;
    if (outside) set4(p, 1, 0, 0, 0);
    double divisor = p[0] - p[3];
    set3(out, p[1] / divisor, p[2] / divisor, 1 / divisor);
    return !outside;
}

int g_proj_uhm_inv(VEC4 out, VEC3 q)
{
    double r;
    bool above = keep_above_ground(q, r);
    double s = 1 / (2 * q[2]);
    set4(out, (r + 1) * s, 2 * q[0] * s, 2 * q[1] * s, (r - 1) * s);
    return above;
}

int g_proj_poinc2klein(VEC3 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 2 / (1 + r);
    set3(out, s * x[0], s * x[1], s * x[2]);
    return inside;
}

int g_proj_klein2poinc(VEC3 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 1 / (1 + std::sqrt(1 - r));
    set3(out, s * x[0], s * x[1], s * x[2]);
    return inside;
}

int g_proj_poinc2uhm(VEC3 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 1 / (g_sqrabs2(x[0], x[1]) + (x[2] - 1) * (x[2] - 1));
    set3(out, 2 * x[0] * s, 2 * x[1] * s, (1 - r) * s);
    return inside;
}

int g_proj_klein2uhm(VEC3 out, VEC3 x)
{
    double r;
    bool inside = keep_in_ball(x, r);
    double s = 1 / (1 - x[2]);
    set3(out, x[0] * s, x[1] * s, std::sqrt(1 - r) * s);
    return inside;
}

int g_proj_uhm2poinc(VEC3 out, VEC3 q)
{
    double r;
    bool above = keep_above_ground(q, r);
    double s = 1 / (g_sqrabs2(q[0], q[1]) + (q[2] + 1) * (q[2] + 1));
    set3(out, 2 * q[0] * s, 2 * q[1] * s, (r - 1) * s);
    return above;
}

int g_proj_uhm2klein(VEC3 out, VEC3 q)
{
    double r;
    bool above = keep_above_ground(q, r);
    double s = 1 / (r + 1);
    set3(out, 2 * q[0] * s, 2 * q[1] * s, (r - 1) * s);
    return above;
}

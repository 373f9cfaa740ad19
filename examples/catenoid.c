/* The catenoid, the surface of a soap film between two rings, made in two ways.
 *
 * First from formulas, as a surface of revolution: its profile is a catenary, so that every point
 * satisfies x^2 + y^2 = cosh(z)^2.
 *
 * Then as a minimal surface from its Weierstrass data: with the functions g(w) = w and dh = dw / w,
 * the point that belongs to the complex number w is the real part of the integral of
 *
 *     (1/g - g) / 2 dh,   i (1/g + g) / 2 dh,   dh
 *
 * along any path to w. Both ways must give the same points. */
#include <math.h>
#include <stdio.h>

#include <zolpa.h>

static COMPLEX x_form(COMPLEX w)
{
    return g_cdiv(g_crmul(g_csub(g_cinv(w), w), 0.5), w);
}

static COMPLEX y_form(COMPLEX w)
{
    return g_cdiv(g_cmul(g_CI, g_crmul(g_cadd(g_cinv(w), w), 0.5)), w);
}

static COMPLEX z_form(COMPLEX w)
{
    return g_cinv(w);
}

static T_FUN *new_formula(const char *text)
{
    T_FUN *formula = ZOLPA(T_Fun, "new-instance")(text);
    return ZOLPA(formula, "compile")(text, "u v");
}

int main(void)
{
    T_FUN *surface[3] = {new_formula("-cosh(u)*cos(v)"), new_formula("-cosh(u)*sin(v)"),
                         new_formula("u")};
    COMPLEX (*forms[3])(COMPLEX) = {x_form, y_form, z_form};

    /* The path is a spiral around 0, in short straight steps. It begins at w = 1, which belongs to
     * the point (-1, 0, 0) of the waist. */
    const int steps = 24;
    COMPLEX w = g_CE;
    VEC3 point = {-1, 0, 0};
    double largest_error = 0, largest_difference = 0;

    printf("         x          y          z   x^2+y^2-cosh(z)^2\n");
    for (int i = 1; i <= steps; i++) {
        COMPLEX next = g_cpolar(exp(1.5 * i / steps), 2 * M_PI * i / steps);
        double parameters[2] = {log(g_cnorm(next)), g_carg(next)};
        for (int k = 0; k < 3; k++) {
            point[k] += integrate(forms[k], w, next).re;
            double difference = fabs(point[k] - surface[k]->eval(surface[k], parameters));
            largest_difference = fmax(largest_difference, difference);
        }
        w = next;

        double radius2 = point[0] * point[0] + point[1] * point[1];
        double error = radius2 - cosh(point[2]) * cosh(point[2]);
        largest_error = fmax(largest_error, fabs(error));
        if (i % 3 == 0)
            printf("%10.6f %10.6f %10.6f %19.1e\n", point[0], point[1], point[2], error);
    }
    printf("largest error of the equation    %.1e\n", largest_error);
    printf("largest distance to the formulas %.1e\n", largest_difference);
    for (int k = 0; k < 3; k++) ZOLPA(surface[k], "delete")();
    return largest_error < 1e-5 && largest_difference < 1e-5 ? 0 : 1;
}

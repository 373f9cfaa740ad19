/* A formula becomes a spline, which the user could edit or keep in a file. The largest distance
 * between both shrinks with the number of nodes. Then the spline distributes points: they are close
 * together where it is flat. */
#include <math.h>
#include <stdio.h>

#include <zolpa.h>

static double largest_distance(T_FUN *formula, const SPLINE1D *spline, double a, double b)
{
    double largest = 0;
    for (int i = 0; i <= 1000; i++) {
        double x = a + (b - a) * i / 1000;
        largest = fmax(largest, fabs(formula->eval(formula, &x) - g_spline1d_eval(spline, x)));
    }
    return largest;
}

int main(void)
{
    T_FUN *formula = ZOLPA(T_Fun, "new-instance")("rise");
    if (!ZOLPA(formula, "compile")("x - sin(x)", "x")) return 1;

    double x = 0;
    SPLINE1D *spline = NULL;
    for (int segments = 2; segments <= 64; segments *= 2) {
        spline = ZOLPA(formula, "fun2spline")(&x, 0.0, 2 * M_PI, segments, "rise", spline);
        if (!spline) return 1;
        printf("%2d segments: largest distance %.2e\n", segments,
               largest_distance(formula, spline, 0, 2 * M_PI));
    }

    printf("9 points from 0 to 6:");
    for (int i = 0; i < 9; i++) printf(" %.3f", dstrbn(i, 9, 0, 6, spline));
    printf("\n");
    ZOLPA(spline, "delete")();
    ZOLPA(formula, "delete")();
    return 0;
}

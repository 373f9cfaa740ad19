// One step towards a minimal surface on a grid of 40,000 points against one of 10,000. The grid
// spans a skew quadrilateral, and is blown up in the middle.
#include <algorithm>
#include <cmath>

#include "measure.hh"
#include "zolpa.h"

using namespace zl;

namespace
{

double seconds_for_step(const char *method, int side)
{
    const VEC3 corners[] = {{0, 0, 0}, {1, 0, 1}, {1, 1, 0}, {0, 1, 1}};
    GEOM2D *film = send(Geom2d, "new-instance", "film");
    double best = HUGE_VAL;
    for (int run = 0; run < 3; run++) {
        send(film, "build-quadr", corners, side, side, 0, 0);
        for (int i = 0; i < film->number_of_points; i++)
            film->z[i] += 4 * film->x[i] * (1 - film->x[i]) * film->y[i] * (1 - film->y[i]);
        best = std::min(best, least_seconds(1, [=] { send(film, method); }));
    }
    send(film, "delete");
    return best;
}

void measure(const char *title, const char *method, Goal goal)
{
    const double small = seconds_for_step(method, 100), large = seconds_for_step(method, 200);
    print_ratio(std::string(title) + " for 40,000 points", {large, small}, "for 10,000", goal);
}

} // namespace

int main()
{
    g_batch_mode = 1;
    if (!g_project_use("build", 1) || !g_project_use("dual", 1)) return 1;
    CLASS *settings = zl::send(Root, "find-class", "MinInfo");
    zl::send(settings, "set-print", 0);
    measure("step by conjugate gradients", "diri-sp-cg-send", {8, 12});
    measure("step by factorisation", "diri-lu-send", {10, 20});
    const double megabytes = double(peak_kilobytes()) / 1024;
    printf("most memory: %.0f MB of 1 GB, ratio %.2f (aim 1, accept 1)\n", megabytes,
           megabytes / 1024);
}

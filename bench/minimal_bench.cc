// The catalogue of minimal surfaces: the slowest member with its own task file, and members with
// four times the points of a fine grid. And a surface from formulas, against the same in C++.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "kernel/system/text.hh"
#include "measure.hh"
#include "source_tree.hh"
#include "zolpa.h"

using namespace zl;

namespace
{

const std::string tasks = source_path("examples/tasks/");

// The least of five.
double seconds_anew(void *surface, auto compute)
{
    double best = HUGE_VAL;
    for (int run = 0; run < 5; run++) {
        send(surface, "reset-send");
        best = std::min(best, least_seconds(1, compute));
    }
    return best;
}

// Each cell of the task file is divided `fineness` times in both directions.
double seconds_to_compute(const std::string &name, int fineness)
{
    const Silence silence;
    DEDEVEZ *surface = send(Dedevez, "new-instance", name.c_str());
    send(surface, "read-data", tasks.c_str());
    const DOMAIN_PARM *domain = surface->domain_parm;
    for (int part = 0; part < domain->num_parts; part++)
        for (int *lines : {domain->num_u_lines, domain->num_v_lines})
            lines[part] = fineness * (lines[part] - 1) + 1;
    const double best = seconds_anew(surface, [=] { return send(surface, "compute-send"); });
    send(surface, "delete");
    return best;
}

// The points of shell.ex at time 0 and of its domain, and the triangles with their neighbours.
bool plain_shell(GEOM2D *plane, GEOM2D *image, int n, double a, double b)
{
    using std::numbers::pi;
    for (int i = 0, k = 0; i < n; i++)
        for (int j = 0; j < n; j++, k++) {
            const double x = 8 * pi * (i / (n - 1.0) - 1), y = 2 * pi * j / (n - 1);
            plane->x[k] = x, plane->y[k] = y, plane->z[k] = 0;
            image->x[k] = exp(a * x) * (1 + 0.9 * cos(y)) * cos(x);
            image->y[k] = exp(a * x) * (1 + 0.9 * cos(y)) * sin(x);
            image->z[k] = exp(a * x) * (0.9 * sin(y) - b);
        }
    auto set = [](int *triple, int p, int q, int r) {
        triple[0] = p, triple[1] = q, triple[2] = r;
    };
    for (GEOM2D *grid : {plane, image})
        for (int i = 0, e = 0, row = 2 * (n - 1); i < n - 1; i++)
            for (int j = 0, k = i * n; j < n - 1; j++, k++, e += 2) {
                set(grid->vertex[e], k, k + n, k + 1);
                set(grid->vertex[e + 1], k + 1, k + n, k + n + 1);
                set(grid->neighbour[e], e + 1, i ? e + 1 - row : -1, j ? e - 1 : -1);
                set(grid->neighbour[e + 1], i < n - 2 ? e + row : -1, j < n - 2 ? e + 2 : -1, e);
            }
    return true;
}

void compare_formulas()
{
    constexpr int n = 500;
    EXPLICIT *shell = send(Explicit, "new-instance", "shell");
    send(shell, "read-data", tasks.c_str());
    const DOMAIN_PARM *domain = shell->domain_parm;
    *domain->num_u_lines = *domain->num_v_lines = n;
    *domain->num_u_sub = *domain->num_v_sub = 0;
    const double ours = seconds_anew(shell, [=] { return send(shell, "compute-send"); });
    GEOM2D *plane = send(shell->domain->object, "get-post-obj", 0.0);
    GEOM2D *image = send(shell->geometry->object, "get-post-obj", 0.0);
    const double *real = shell->time_parm->double_parm;
    const double plain =
        seconds_anew(shell, [=] { return plain_shell(plane, image, n, real[0], real[1]); });
    print_ratio(format("formulas at %d points", n * n), {ours, plain}, "in C++", {3, 8});
    send(shell, "delete");
}

} // namespace

int main()
{
    g_batch_mode = 1;
    g_project_use("dedevez", 1);
    compare_formulas();
    std::pair<double, std::string> slowest;
    for (const auto &entry : std::filesystem::directory_iterator(tasks))
        if (const std::string name = entry.path().stem(); entry.path().extension() == ".am")
            slowest = std::max(slowest, {seconds_to_compute(name, 1), name});
    printf("the slowest member with its task file: %s, %.1f ms\n", slowest.second.c_str(),
           1000 * slowest.first);
    for (const char *name : {"costa", "FST", "torotow"}) {
        const double small = seconds_to_compute(name, 2), large = seconds_to_compute(name, 4);
        print_ratio(std::string(name) + " with four times the points", {large, small}, "without",
                    {4, 5});
    }
}

// The catalogue of minimal surfaces: the slowest member with its own task file, and members with
// four times the points of a fine grid.
#include <algorithm>
#include <cmath>
#include <ctime>

#include "silence.hh"
#include "source_tree.hh"
#include "zolpa.h"

using namespace zl;

namespace
{

const std::string tasks = source_path("examples/tasks/");

// Processor time, the best of five. Each cell of the task file is divided `fineness` times in both
// directions.
double seconds_for(const std::string &name, int fineness)
{
    const Silence silence;
    DEDEVEZ *surface = send(Dedevez, "new-instance", name.c_str());
    send(surface, "read-data", tasks.c_str());
    const DOMAIN_PARM *domain = surface->domain_parm;
    for (int part = 0; part < domain->num_parts; part++)
        for (int *lines : {domain->num_u_lines, domain->num_v_lines})
            lines[part] = fineness * (lines[part] - 1) + 1;
    double best = HUGE_VAL;
    for (int run = 0; run < 5; run++) {
        send(surface, "reset-send");
        const clock_t start = clock();
        if (send(surface, "compute-send"))
            best = std::min(best, double(clock() - start) / CLOCKS_PER_SEC);
    }
    send(surface, "delete");
    return best;
}

} // namespace

int main()
{
    g_batch_mode = 1;
    g_project_use("dedevez", 1);
    std::pair<double, std::string> slowest;
    for (const auto &entry : std::filesystem::directory_iterator(tasks))
        if (const std::string name = entry.path().stem(); entry.path().extension() == ".am")
            slowest = std::max(slowest, {seconds_for(name, 1), name});
    printf("the slowest member with its task file: %s, %.1f ms\n", slowest.second.c_str(),
           1000 * slowest.first);
    for (const char *name : {"costa", "FST", "torotow"}) {
        const double small = seconds_for(name, 2), large = seconds_for(name, 4);
        printf("%s with four times the points: %.1f ms against %.1f ms, ratio %.2f (aim 4, accept "
               "5)\n",
               name, 1000 * large, 1000 * small, large / small);
    }
}

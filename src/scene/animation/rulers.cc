// The rulers of computed animations: their places in the menus, and their curves.
#include "scene/animation/rulers.hh"

#include <unistd.h>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/refer.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::animation;

void add_ruler_to_mgr(void *ruler, int side_effect)
{
    if (!ruler) return;
    if (!g_batch_mode) {
        MANAGER *manager = send(Manager, "get-stdmgr");
        constexpr int pages = 5;
        int page = 1;
        while (manager && page <= pages && !send(manager, "add-inter-for-opt", ruler, page)) page++;
        // Once for all rulers of a large domain: every report waits for the user.
        static bool were_full;
        if (page > pages && !were_full) error(".._read_data: to many objects for option menus\n");
        were_full = page > pages;
    }
    // Also without a place: the parameter is a function of time all the same.
    if (side_effect) send(send(Time_Object, "get-time-ruler"), "add-side-effect", ruler);
}

void animation::delete_ruler(void *ruler, void *time_ruler)
{
    if (!ruler) return;
    if (time_ruler) send(time_ruler, "remove-side-effect", ruler);
    if (!g_batch_mode && standard_manager) send(standard_manager, "remove-inter", ruler);
    send(ruler, "delete");
}

void delete_function_rulers(void *rulers, int count, void *time_ruler)
{
    ITEM **&array = *static_cast<ITEM ***>(rulers);
    for (int i = 0; array && i < count; i++) delete_ruler(array[i], time_ruler);
    triang::free_array(array, count);
}

FUNCTION_BAR1D *animation::formula_ruler(T_FUN *formula, double *variables, double *value,
                                         double *time, const std::string &path)
{
    FUNCTION_BAR1D *ruler =
        send(Function_Ruler, "new-instance", nullptr, time, value, path.c_str(), dfDouble);
    if (ruler && !ruler->spline) refer(ruler, nullptr);
    if (!ruler) return nullptr;
    if (!(ruler->spline->flags & SPLINE_FROM_FILE))
        send(formula, "fun2spline", variables, 0.0, 1.0, 5, path.c_str(), ruler->spline);
    send(ruler, "set-effect", 1);
    add_ruler_to_mgr(ruler, 1);
    return ruler;
}

static bool read_curve(SPLINE1D *curve, const std::string &path)
{
    if (access((path + ".sp").c_str(), R_OK) != 0) return false;
    printf("file = ::%s.sp:: found\n", path.c_str());
    return bool(send(curve, "read", path.c_str()));
}

FUNCTION_BAR1D *animation::distribution_ruler(T_FUN *min, T_FUN *max, const std::string &label,
                                              const std::string &path)
{
    SPLINE1D *curve = send(Spline1d, "new-instance", label.c_str());
    if (!curve) return nullptr;
    if (!read_curve(curve, path)) {
        // All that the range reaches over time, whichever way it runs.
        const double a = std::min(tfun_min(min, 0, 1), tfun_min(max, 0, 1));
        const double b = std::max(tfun_max(min, 0, 1), tfun_max(max, 0, 1));
        send(curve, "set-linear", a, b, a, b, 3, 10);
    }
    double *pair = new double[2]();
    FUNCTION_BAR1D *ruler =
        send(Function_Ruler, "new-instance", curve, &pair[0], &pair[1], label.c_str(), dfDouble);
    send(curve, "delete");
    const FreeCallback free_pair = [](INSTANCE *, void *p) { delete[] static_cast<double *>(p); };
    if (!ruler) return free_pair(nullptr, pair), nullptr;
    when_freed(ruler, free_pair, pair);
    send(ruler, "set-effect", 1);
    add_ruler_to_mgr(ruler, 0);
    return ruler;
}

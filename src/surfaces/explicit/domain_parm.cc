// Domain_Parm, the parameter domain of a surface: its parts, their rulers, and how it is read.
#include <cmath>

#include "kernel/objects/exported.hh"
#include "scene/animation/rulers.hh"
#include "surfaces/explicit/domain.hh"
#include "triang/storage/cleared.hh"

using namespace zl;
using namespace zl::parametric;
using animation::Range;
using animation::tell_rulers;
using animation::tell_rulers_of;
using triang::make_cleared;

ZL_CLASS(Domain_Parm, Root, DOMAIN_PARM);

namespace
{

using D = DOMAIN_PARM;

// The four ends of the ranges, and the two distributions, in the order of files and rulers.
constexpr struct End {
    const char *name;
    double **D::*value;
    T_FUN **D::*formula;
    FUNCTION_BAR1D **D::*ruler;
} ends[] = {{"u_min", &D::u_min, &D::u_min_t, &D::u_min_ruler},
            {"v_min", &D::v_min, &D::v_min_t, &D::v_min_ruler},
            {"u_max", &D::u_max, &D::u_max_t, &D::u_max_ruler},
            {"v_max", &D::v_max, &D::v_max_t, &D::v_max_ruler}};

constexpr struct Distribution {
    const char *name;
    SPLINE1D **D::*curve;
    T_FUN **D::*min, **D::*max;
    FUNCTION_BAR1D **D::*ruler;
} distributions[] = {{"u_dstrbn", &D::u_dstrbn, &D::u_min_t, &D::u_max_t, &D::u_dstrbn_ruler},
                     {"v_dstrbn", &D::v_dstrbn, &D::v_min_t, &D::v_max_t, &D::v_dstrbn_ruler}};

constexpr std::array all_rulers = {&D::u_min_ruler, &D::v_min_ruler,    &D::u_max_ruler,
                                   &D::v_max_ruler, &D::u_dstrbn_ruler, &D::v_dstrbn_ruler};

constexpr struct Count {
    const char *name;
    int *D::*value;
    int least;
} counts[] = {{"flag", &D::flag, INT_MIN},
              {"num_u_lines", &D::num_u_lines, 2},
              {"num_v_lines", &D::num_v_lines, 2},
              {"num_u_sub", &D::num_u_sub, 0},
              {"num_v_sub", &D::num_v_sub, 0}};

bool make_arrays(DOMAIN_PARM *domain)
{
    const int n = domain->max_parts;
    bool made = true;
    for (auto rulers : all_rulers) made = made && make_cleared(domain->*rulers, n);
    for (const Count &count : counts) made = made && make_cleared(domain->*count.value, n);
    for (const Distribution &d : distributions) made = made && make_cleared(domain->*d.curve, n);
    for (const End &end : ends) {
        made = made && make_cleared(domain->*end.formula, n) && make_cleared(domain->*end.value, n);
        for (int i = 0; made && i < n; i++) made = make_cleared((domain->*end.value)[i], 1);
    }
    return made;
}

std::vector<void *> rulers_of(const DOMAIN_PARM *domain)
{
    std::vector<void *> rulers;
    for (int part = 0; domain->u_min_ruler && part < domain->max_parts; part++)
        for (auto array : all_rulers)
            if (void *ruler = (domain->*array)[part]) rulers.push_back(ruler);
    return rulers;
}

} // namespace

// ---- the class

/// Makes the arrays for `max_parts` parts, all empty. Old ones must have been freed before that
/// number was changed.
extern "C" void *domain_parm_list_alloc()
{
    ZL_RECEIVER(DOMAIN_PARM);
    if (self->flag) return self.fail("domain_parm_list_alloc: the arrays exist already");
    if (self->max_parts >= 0 && make_arrays(self)) return self.done();
    send(self, "list-free");
    return self.fail("domain_parm_list_alloc: can't alloc memory");
}
ZL_METHOD(Domain_Parm, "list-alloc", domain_parm_list_alloc, changes);

/// Frees all parts, and takes their rulers out of the menus.
extern "C" void *domain_parm_list_free()
{
    ZL_RECEIVER(DOMAIN_PARM);
    DOMAIN_PARM *domain = self;
    const int n = domain->max_parts;
    void *time_ruler = domain->u_min_ruler ? send(Surface, "get-time-ruler") : nullptr;
    for (size_t i = all_rulers.size(); i-- > 0;)
        delete_function_rulers(&(domain->*all_rulers[i]), n, time_ruler);
    for (const Distribution &d : distributions) triang::free_array(domain->*d.curve, n);
    for (const End &end : ends) {
        for (int i = 0; i < n; i++) {
            if (domain->*end.value) triang::free_array((domain->*end.value)[i], 1);
            if (domain->*end.formula) refer((domain->*end.formula)[i], nullptr);
        }
        triang::free_array(domain->*end.value, n);
        triang::free_array(domain->*end.formula, n);
    }
    for (const Count &count : counts) triang::free_array(domain->*count.value, n);
    domain->num_parts = domain->max_parts = 0;
    return self.done();
}
ZL_METHOD(Domain_Parm, "list-free", domain_parm_list_free, changes);

extern "C" void *domain_parm_free()
{
    ZL_RECEIVER(DOMAIN_PARM);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Domain_Parm, "free", domain_parm_free, 0);

/// Returns a copy of the parts with their present ranges, which the caller owns. It has no rulers,
/// and its points are spread evenly.
extern "C" void *domain_parm_hardcopy()
{
    ZL_RECEIVER(DOMAIN_PARM);
    const DOMAIN_PARM *domain = self;
    DOMAIN_PARM *copy = send(self, "^hardcopy");
    if (!copy) return self.fail("domain_parm_hardcopy: can't create copy");
    if (!domain->flag) return self.done(copy);
    copy->max_parts = domain->max_parts;
    if (!send(copy, "list-alloc")) {
        send(copy, "delete");
        return self.fail("domain_parm_hardcopy: can't alloc memory");
    }
    copy->num_parts = domain->num_parts;
    for (int i = 0; i < copy->max_parts; i++) {
        for (const Count &count : counts) (copy->*count.value)[i] = (domain->*count.value)[i];
        for (const End &end : ends) *(copy->*end.value)[i] = *(domain->*end.value)[i];
    }
    return self.done(copy);
}
ZL_METHOD(Domain_Parm, "hardcopy", domain_parm_hardcopy, METHOD_UPDATES);

/// Makes all rulers ACTIVE or INACTIVE.
extern "C" void *domain_parm_set(int state)
{
    return tell_rulers(rulers_of, "set", state);
}
ZL_METHOD(Domain_Parm, "set", domain_parm_set, changes);

/// Makes active rulers inactive, and inactive ones active.
extern "C" void *domain_parm_switch_send()
{
    return tell_rulers(rulers_of, "switch");
}
ZL_METHOD(Domain_Parm, "switch-send", domain_parm_switch_send, changes);

/// Sets the target of all rulers.
extern "C" void *domain_parm_set_instance(INSTANCE *target)
{
    return tell_rulers_of(rulers_of, "set-instance", target,
                          "domain_parm_set_instance: no instance");
}
ZL_METHOD(Domain_Parm, "set-instance", domain_parm_set_instance, changes);

/// Sets the method that each ruler is sent when it has been moved.
extern "C" void *domain_parm_set_action(const char *action)
{
    return tell_rulers_of(rulers_of, "set-action", action, "domain_parm_set_action: no action");
}
ZL_METHOD(Domain_Parm, "set-action", domain_parm_set_action, changes);

// ---- the grids

namespace
{

// In floating point: the counts may be anything.
double points_in(const DOMAIN_PARM *domain, int parts)
{
    auto along = [](double lines, double between) { return lines + (lines - 1) * between; };
    double points = 0;
    for (int i = 0; i < parts; i++)
        points += along(domain->num_u_lines[i], domain->num_u_sub[i]) *
                  along(domain->num_v_lines[i], domain->num_v_sub[i]);
    return points;
}

double points_with_spare_parts(const DOMAIN_PARM *domain, int parts)
{
    return points_in(domain, parts) * domain->max_parts / domain->num_parts;
}

Range u_range(const DOMAIN_PARM *d, int part)
{
    return {*d->u_min[part], *d->u_max[part], d->u_dstrbn[part], Shape(d, part).u.points()};
}

Range v_range(const DOMAIN_PARM *d, int part)
{
    return {*d->v_min[part], *d->v_max[part], d->v_dstrbn[part], Shape(d, part).v.points()};
}

} // namespace

bool parametric::is_usable(const DOMAIN_PARM *domain)
{
    if (!domain || !domain->flag || domain->num_parts < 1 || domain->num_parts > domain->max_parts)
        return false;
    for (int part = 0; part < domain->num_parts; part++)
        for (const Count &count : counts)
            if ((domain->*count.value)[part] < count.least) return false;
    return points_with_spare_parts(domain, domain->num_parts) <= double(G_MAX_DOMAIN_POINTS);
}

int parametric::reserved_points(const DOMAIN_PARM *domain)
{
    return is_usable(domain) ? 2 * int(points_with_spare_parts(domain, domain->num_parts)) : 0;
}

Parameters::Parameters(const DOMAIN_PARM *domain, int part)
    : u(u_range(domain, part).all()), v(v_range(domain, part).all())
{
}

double parametric::u_at(const DOMAIN_PARM *domain, int part, int i)
{
    return u_range(domain, part).at(i);
}

double parametric::v_at(const DOMAIN_PARM *domain, int part, int j)
{
    return v_range(domain, part).at(j);
}

// ---- task files

namespace
{

bool complain(const std::string &text)
{
    printf("domain_parm_get_data: %s\n", text.c_str());
    return false;
}

bool read_part(FILE *file, DOMAIN_PARM *domain, int part, int frames)
{
    for (const Count &count : counts) {
        int &value = (domain->*count.value)[part];
        if (!get_int(&value, file) || value < count.least)
            return complain(format("error reading %s", count.name));
        if (domain->flag[part] > 10) return complain("domain_parm->flag[i] > 10");
    }
    if (points_with_spare_parts(domain, part + 1) * frames > double(G_MAX_DOMAIN_POINTS))
        return complain("too many points");
    for (const End &end : ends)
        if (!((domain->*end.formula)[part] = get_t_fun("t", file)))
            return complain(format("error reading %s_t", end.name));
    return true;
}

bool make_rulers(DOMAIN_PARM *domain, int part, const std::string &stem, double *time)
{
    auto label = [&](const char *name) { return format("%s_%s_%d", stem.c_str(), name, part); };
    for (const End &end : ends) {
        double t = 0;
        FUNCTION_BAR1D *ruler = (domain->*end.ruler)[part] = animation::formula_ruler(
            (domain->*end.formula)[part], &t, (domain->*end.value)[part], time, label(end.name));
        if (!ruler) return complain("can't create rulers");
    }
    for (const Distribution &d : distributions) {
        FUNCTION_BAR1D *ruler = (domain->*d.ruler)[part] = animation::distribution_ruler(
            (domain->*d.min)[part], (domain->*d.max)[part], label(d.name), label(d.name));
        if (!ruler) return complain("can't create rulers");
        (domain->*d.curve)[part] = ruler->spline;
    }
    return true;
}

} // namespace

int g_domain_parm_get_data(FILE *file, EXPLICIT *surface, const char *name, const char *prefix,
                           double *time)
try {
    constexpr const char *indent = "                      ";
    int parts, max_parts;
    if (!get_int(&parts, file)) return complain("no number of parts");
    if (!get_int(&max_parts, file) || max_parts > G_MAX_DOMAIN_PARTS)
        return complain("no number of max parts");
    if (parts < 0 || parts > max_parts)
        return complain(format("num_part not in [0, max_parts]\n%snum_parts = %d, max_parts = %d",
                               indent, parts, max_parts));
    DOMAIN_PARM *domain = surface->domain_parm;
    send(domain, "list-free");
    domain->num_parts = parts;
    domain->max_parts = max_parts;
    if (!send(domain, "list-alloc")) return 0;
    const std::string stem = format("%s%s", prefix ? prefix : "", name);
    for (int part = 0; part < parts; part++) {
        if (read_part(file, domain, part, std::max(surface->num_of_frames, 1)) &&
            make_rulers(domain, part, stem, time))
            continue;
        printf("%sduring part = %d\n", indent, part);
        return 0;
    }
    return 1;
} catch (...) {
    return without_memory(__func__);
}

// Build_Parm, the corners and the parts of a built surface: their rulers, and how they are read.
#include <map>

#include "kernel/objects/exported.hh"
#include "scene/animation/rulers.hh"
#include "surfaces/build/build.hh"
#include "triang/storage/cleared.hh"

using namespace zl;
using namespace zl::animation;
using triang::free_array;
using triang::make_cleared;

CLASS *Build_Parm;

namespace
{

constexpr int spec_size = 4;

std::span<BUILD_POINT> points_of(const BUILD_PARM *parm)
{
    return {parm->points, size_t(parm->points ? parm->num_of_points : 0)};
}

std::span<BUILD_PART> parts_of(const BUILD_PARM *parm)
{
    return {parm->parts, size_t(parm->parts ? parm->num_of_parts : 0)};
}

std::vector<void *> rulers_of(const BUILD_PARM *parm)
{
    std::vector<void *> rulers;
    for (const BUILD_POINT &point : points_of(parm))
        for (int c = 0; c < 3; c++)
            if (point.ruler[c] && !point.linked[c]) rulers.push_back(point.ruler[c]);
    return rulers;
}

void free_coordinate(BUILD_POINT &point, int c, void *time_ruler)
{
    if (point.linked[c]) return refer(point.ruler[c], nullptr);
    delete_ruler(point.ruler[c], time_ruler);
    free_array(point.value[c], 1);
    refer(point.fun[c], nullptr);
}

void free_part(BUILD_PART &part)
{
    for (int i = 0; part.bnd_spec && i < part.num_of_vertices; i++)
        free_array(part.bnd_spec[i], spec_size);
    free_array(part.bnd_spec, part.num_of_vertices);
    free_array(part.vertex, part.num_of_vertices);
}

} // namespace

// ---- the class

/// Makes the arrays for `num_of_points` and `num_of_parts`, with all fields 0. Old ones must have
/// been freed before the counts were changed.
extern "C" void *build_parm_list_alloc()
{
    ZL_RECEIVER(BUILD_PARM);
    if (self->num_of_points < 1 || self->num_of_parts < 1)
        return self.fail("build_parm_list_alloc: nop or num_parts not set");
    if (self->points) return self.fail("build_parm_list_alloc: the arrays exist already");
    if (make_cleared(self->points, self->num_of_points) &&
        make_cleared(self->parts, self->num_of_parts))
        return self.done();
    send(self, "list-free");
    return self.fail("build_parm_list_alloc: can't alloc point/part memory");
}
ZL_PROJECT_METHOD("build", Build_Parm, "list-alloc", build_parm_list_alloc, changes);

/// Frees all points and parts, and takes the rulers out of the menus.
extern "C" void *build_parm_list_free()
{
    ZL_RECEIVER(BUILD_PARM);
    void *time_ruler = send(Time_Object, "get-time-ruler");
    // Backwards, so that a ruler has gone when its value is freed.
    for (size_t p = points_of(self).size(); p-- > 0;)
        for (int c = 3; c-- > 0;) free_coordinate(self->points[p], c, time_ruler);
    std::ranges::for_each(parts_of(self), free_part);
    free_array(self->points, self->num_of_points);
    free_array(self->parts, self->num_of_parts);
    self->num_of_points = self->num_of_parts = 0;
    return self.done();
}
ZL_PROJECT_METHOD("build", Build_Parm, "list-free", build_parm_list_free, changes);

extern "C" void *build_parm_free()
{
    ZL_RECEIVER(BUILD_PARM);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("build", Build_Parm, "free", build_parm_free, 0);

/// Makes all rulers ACTIVE or INACTIVE.
extern "C" void *build_parm_set(int state)
{
    return tell_rulers(rulers_of, "set", state);
}
ZL_PROJECT_METHOD("build", Build_Parm, "set", build_parm_set, changes);

/// Makes active rulers inactive, and inactive ones active.
extern "C" void *build_parm_switch_send()
{
    return tell_rulers(rulers_of, "switch");
}
ZL_PROJECT_METHOD("build", Build_Parm, "switch-send", build_parm_switch_send, changes);

// ---- what can be built

namespace
{

// In floating point: the counts may be anything.
double points_in(const BUILD_PART &part)
{
    auto along = [](double lines, double between) { return lines + (lines - 1) * between; };
    const double rows = along(part.ulines, part.usub);
    return rows * (part.num_of_vertices == 3 ? rows : along(part.vlines, part.vsub));
}

bool is_complete(const BUILD_PART &part, int points)
{
    auto is_point = [=](int index) { return index >= 0 && index < points; };
    const int n = part.num_of_vertices;
    if (n < 3 || !part.vertex || !std::all_of(part.vertex, part.vertex + n, is_point) ||
        part.ulines < 2 || part.usub < 0 || (n > 3 && (part.vlines < 2 || part.vsub < 0)) ||
        points_in(part) > double(G_MAX_DOMAIN_POINTS))
        return false;
    auto is_edge = [=](const int *spec) {
        return spec && (spec[0] & EDGE_STRAIGHT || (is_point(spec[2]) && is_point(spec[3])));
    };
    return part.bnd_type != 1 ||
           (part.bnd_spec && std::all_of(part.bnd_spec, part.bnd_spec + n, is_edge));
}

} // namespace

bool build::is_usable(const BUILD_PARM *parm)
{
    if (!parm || points_of(parm).empty() || parts_of(parm).empty()) return false;
    for (const BUILD_POINT &point : points_of(parm))
        if (!point.value[0] || !point.value[1] || !point.value[2]) return false;
    return std::ranges::all_of(parts_of(parm), [=](const BUILD_PART &part) {
        return is_complete(part, parm->num_of_points);
    });
}

// ---- task files

namespace
{

// `where` is a second line.
bool complain(const std::string &text, const std::string &where = "")
{
    fprintf(stderr, "build_parm_get_data: %s\n", text.c_str());
    if (!where.empty()) fprintf(stderr, "%21s%s\n", "", where.c_str());
    return false;
}

bool unreadable(const char *entry, const std::string &where)
{
    return complain(format("error reading %s", entry), where);
}

class PointReader
{
public:
    PointReader(FILE *input, SURFACE_BUILD *surface, std::string stem, double *time,
                const char *names)
        : input(input), surface(surface), stem(std::move(stem)), time(time), names(names)
    {
    }

    bool read(int p)
    {
        for (int c = 0; c < 3; c++)
            if (!get_int(&points()[p].flag[c], input)) return unreadable("flag", place(p, c));
        for (int c = 0; c < 3; c++) {
            const auto owner = owners.find(points()[p].flag[c]);
            if (!(owner == owners.end() ? read_own(p, c) : link(p, c, owner->second))) return false;
        }
        return true;
    }

private:
    struct Shared {
        double *value;
        FUNCTION_BAR1D *ruler;
    };

    BUILD_POINT *points() const { return surface->build_parm->points; }
    static std::string place(int p, int c) { return format("point %d, index %d", p, c); }

    bool link(int p, int c, const Shared &owner)
    {
        BUILD_POINT &point = points()[p];
        point.linked[c] = 1;
        point.value[c] = owner.value;
        refer(point.ruler[c], owner.ruler);
        char ignored[256];
        return get_string(ignored, input) || unreadable("dummy coord", place(p, c));
    }

    bool read_own(int p, int c)
    {
        BUILD_POINT &point = points()[p];
        if (!make_cleared(point.value[c], 1)) return complain("error allocating double");
        if (!(point.fun[c] = get_t_fun(names, input))) return unreadable("coord", place(p, c));
        Variables variables(surface->time_parm, *time);
        if (!point.flag[c]) {
            *point.value[c] = variables.value_of(point.fun[c]);
            return true;
        }
        point.ruler[c] = formula_ruler(point.fun[c], variables.data(), point.value[c], time,
                                       format("%s_p%d.%c", stem.c_str(), p, 'x' + c));
        if (!point.ruler[c]) return complain("error creating ruler");
        connect_ruler(point.ruler[c], surface);
        owners[point.flag[c]] = {point.value[c], point.ruler[c]};
        return true;
    }

    FILE *input;
    SURFACE_BUILD *surface;
    std::string stem;
    double *time;
    const char *names;            // of the variables
    std::map<int, Shared> owners; // by their flags
};

class PartReader
{
public:
    PartReader(FILE *input, BUILD_PARM *parm, int number)
        : input(input), part(parm->parts[number]), number(number), points(parm->num_of_points)
    {
    }

    bool read()
    {
        int n;
        if (!entry(part.flag, "flag") || !entry(part.bnd_type, "bnd type") ||
            !entry(n, "num of vertices", 3, G_MAX_BUILD_COUNT))
            return false;
        part.num_of_vertices = n;
        part.element_type = 40 + std::min(n - 3, 2);
        const bool uses_v = n > 3;
        return read_corners() && entry(part.ulines, "ulines", 2) &&
               entry(part.vlines, "vlines", uses_v ? 2 : INT_MIN) && entry(part.usub, "usub", 0) &&
               entry(part.vsub, "vsub", uses_v ? 0 : INT_MIN) &&
               (part.bnd_type != 1 || read_edges());
    }

private:
    bool entry(int &value, const char *name, int least = INT_MIN, int most = INT_MAX) const
    {
        return (get_int(&value, input) && value >= least && value <= most) ||
               unreadable(name, format("part %d", number));
    }

    bool is_point(int index) const
    {
        return (index >= 0 && index < points) ||
               complain("vertex out of range",
                        format("found %d (max %d) in part %d", index, points, number));
    }

    bool read_corners()
    {
        if (!make_cleared(part.vertex, part.num_of_vertices))
            return complain("can't alloc vertex memory");
        for (int i = 0; i < part.num_of_vertices; i++) {
            if (!get_int(&part.vertex[i], input))
                return unreadable("vertex data", format("part %d, vertex %d", number, i));
            if (!is_point(part.vertex[i])) return false;
        }
        return true;
    }

    bool read_edges()
    {
        if (!make_cleared(part.bnd_spec, part.num_of_vertices))
            return complain("can't alloc bnd_spec array");
        for (int *&spec : std::span(part.bnd_spec, part.num_of_vertices)) {
            if (!make_cleared(spec, spec_size)) return complain("can't alloc bnd_spec");
            if (!get_oct(&spec[0], input))
                return unreadable("bnd_spec oct type", format("part %d", number));
            if (!entry(spec[1], "bnd_spec 1")) return false;
            if (spec[0] & EDGE_STRAIGHT) continue;
            if (!entry(spec[2], "bnd_spec 2") || !is_point(spec[2]) ||
                !entry(spec[3], "bnd_spec 3") || !is_point(spec[3]))
                return false;
        }
        return true;
    }

    FILE *input;
    BUILD_PART &part;
    int number, points;
};

} // namespace

int g_build_parm_get_data(FILE *input, SURFACE_BUILD *surface, const char *name,
                          const char *directory, double *time)
try {
    char names[256];
    if (!g_time_parm_get_var_list(surface->time_parm, names))
        return complain("can't get variable list");
    auto read_count = [=](int &n) { return get_int(&n, input) && n <= G_MAX_BUILD_COUNT; };
    int parts, points;
    if (!read_count(parts)) return complain("no number of parts");
    if (!read_count(points)) return complain("no number of points");
    BUILD_PARM *parm = surface->build_parm;
    send(parm, "list-free");
    parm->num_of_parts = parts;
    parm->num_of_points = points;
    if (!send(parm, "list-alloc")) return 0;
    PointReader reader(input, surface, format("%s%s", directory ? directory : "", name), time,
                       names);
    for (int p = 0; p < points; p++)
        if (!reader.read(p)) return 0;
    // A grid costs something even when it has next to no points.
    constexpr double least_cost = 50;
    double cost = 0;
    for (int i = 0; i < parts; i++) {
        if (!PartReader(input, parm, i).read()) return 0;
        cost += std::max(points_in(parm->parts[i]), least_cost);
        if (cost * std::max(surface->num_of_frames, 1) > double(G_MAX_DOMAIN_POINTS))
            return complain("too many points", format("part %d", i));
    }
    connect_rulers(as_animation(surface));
    return 1;
} catch (...) {
    return without_memory(__func__);
}

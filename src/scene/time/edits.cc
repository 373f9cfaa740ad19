#include "scene/time/edits.hh"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "zolpa/triang/triang.h"

using namespace zl;
using namespace zl::time;

// ---- where pictures come from

INSTANCE *&zl::time::origin_of(SCENE *scene)
{
    auto *timed =
        g_has_superclass(scene, TimeScene) ? reinterpret_cast<TIMESCENE *>(scene) : nullptr;
    return timed && timed->dynamic ? timed->dynamic : scene->object;
}

INSTANCE *zl::time::whole_series(INSTANCE *origin)
{
    if (!g_has_superclass(origin, TimeStep)) return origin;
    return reinterpret_cast<INSTANCE *>(first_step(reinterpret_cast<TIMESTEP *>(origin)));
}

namespace
{

// A chain has members, which may be series.
std::vector<INSTANCE *> members_of(INSTANCE *origin)
{
    if (!g_has_superclass(origin, Chain)) return {whole_series(origin)};
    std::vector<INSTANCE *> members;
    for (const SCENE *link : chain_of(reinterpret_cast<SCENE *>(origin)))
        if (link->object) members.push_back(whole_series(link->object));
    return members;
}

std::vector<INSTANCE *> objects_of(INSTANCE *member)
{
    if (!g_has_superclass(member, TimeStep)) return {member};
    return objects_from(reinterpret_cast<TIMESTEP *>(member));
}

} // namespace

std::vector<INSTANCE *> zl::time::objects_at(INSTANCE *origin)
{
    std::vector<INSTANCE *> objects;
    for (INSTANCE *member : members_of(origin))
        std::ranges::copy(objects_of(member), std::back_inserter(objects));
    return objects;
}

SharedObjects::SharedObjects(INSTANCE *origin)
{
    for (const INSTANCE *object : objects_at(origin)) ours.insert(object);
}

bool SharedObjects::are_at(INSTANCE *origin) const
{
    return origin && std::ranges::any_of(objects_at(origin), [&](const INSTANCE *object) {
               return ours.contains(object);
           });
}

// ---- messages for all steps

namespace
{

// These leave the triangles as they are, or change them in the same way wherever the points lie.
constexpr struct {
    const char *isa, *message;
} edits_of_all_steps[] = {
    {"Triang1d", "close-send"},
    {"Triang1d", "refine-global-send"},
    {"Triang2d", "circle-send"},
    {"Triang2d", "identify-nbs-send"},
    {"Triang2d", "list-shrink-send"},
    {"Triang2d", "make-neighbour-send"},
    {"Triang2d", "optimize-mem-send"},
    {"Triang2d", "orient-send"},
    {"Triang2d", "refine4-send"},
    {"Triang2d", "sort-points-send"},
    {"Triang2d", "switch-orient-send"},
    {"Triang3d", "identify-nbs-send"},
    {"Adapt2d", "coarsen-global-send"},
    {"Adapt2d", "refine-global-send"},
    {"Geom2d", "assign-bnd-send"},
    {"Geom2d", "build-quadr-bnd-send"},
    {"Geom2d", "build-sym-quadr-bnd-send"},
    {"Geom2d", "build-triang-bnd-send"},
    {"Geom2d", "diri-lu-send"},
    {"Geom2d", "diri-r4-cg-send"},
    {"Geom2d", "diri-sp-cg-send"},
    {"Geom2d", "dual-send"},
    {"Geom2d", "equinumerate-send"},
    {"Geom2d", "fix-bnd-send"},
    {"Geom2d", "flip-normals-send"},
    {"Geom2d", "get-vertex-wnormals-send"},
    {"Geom2d", "mollify-s3-send"},
    {"Geom2d", "restrict-bnd-send"},
    {"Geom2d", "set-bnd-send"},
    {"Geom2d", "set-geom-send"},
    {"Geom2d", "set-hor-send"},
    {"Geom2d", "set-ver-send"},
    {"Geom2d", "skip-bnd-send"},
    {"Geom2d", "unset-bnd-send"},
    {"Geom2d", "unset-geom-send"},
    {"Geom2d", "unset-hor-send"},
    {"Geom2d", "unset-ver-send"},
};

// Whether the source consists of time series of such objects.
bool has_series_of(const CLASS *isa, INSTANCE *source)
{
    const std::vector<INSTANCE *> members = members_of(source);
    return !members.empty() && std::ranges::all_of(members, [=](INSTANCE *member) {
        return g_has_superclass(member, TimeStep) &&
               std::ranges::all_of(objects_of(member), [=](const INSTANCE *object) {
                   return g_has_superclass(object, isa);
               });
    });
}

} // namespace

bool zl::time::is_for_all_steps(INSTANCE *source, const char *message)
{
    message = g_strip_method(message);
    return source && std::ranges::any_of(edits_of_all_steps, [=](const auto &edit) {
               return strcmp(edit.message, message) == 0 &&
                      has_series_of(class_named(edit.isa), source);
           });
}

// A series may have a method of its own, which sees to it that its objects stay alike.
bool zl::time::tell_all_steps(INSTANCE *source, const char *message)
{
    bool is_done = true;
    for (const INSTANCE *series : members_of(source)) {
        const bool has_own = bool(send(series, "find-method", message));
        is_done = (has_own ? send_stored(series, message) : send(series, "send-method", message)) &&
                  is_done;
    }
    renew_states(source);
    return is_done;
}

// ---- changes of one state

size_t zl::time::fingerprint(const INSTANCE *object)
{
    size_t sum = 0;
    const auto add = [&](const auto *array, int count) {
        const size_t size = array ? count * sizeof *array : 0;
        const std::string_view bytes(reinterpret_cast<const char *>(array), size);
        sum = 31 * sum + std::hash<std::string_view>()(bytes);
    };
    const auto add_elements = [&](const auto *mesh) {
        add(mesh->vertex, mesh->number_of_elements);
        add(mesh->neighbour, mesh->number_of_elements);
    };
    if (g_has_superclass(object, Chain))
        for (const INSTANCE *member : members_of(const_cast<INSTANCE *>(object)))
            sum = 31 * sum + fingerprint(member);
    if (!g_has_superclass(object, SimplexGrid)) return sum;
    const auto *points = reinterpret_cast<const TRIANG1D *>(object);
    for (const double *axis : {points->x, points->y, points->z})
        add(axis, points->number_of_points);
    if (g_has_superclass(object, Triang2d))
        add_elements(reinterpret_cast<const TRIANG2D *>(object));
    if (g_has_superclass(object, Triang3d))
        add_elements(reinterpret_cast<const TRIANG3D *>(object));
    return sum;
}

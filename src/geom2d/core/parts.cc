// The parts of a discrete surface: walking them, attaching them, and checking them.
#include "geom2d/core/parts.hh"

#include <utility>

#include "fe/adapt/records.hh"
#include "kernel/system/text.hh"
#include "scene/tree/scene.hh"
#include "zolpa/devices/solids.h"
#include "zolpa/widgets/new_item.h"

using namespace zl::triang;

namespace zl::geom2d
{

// ---- curves and lines

std::vector<BND_CURVE *> curves_of(const GEOM2D *geom)
{
    std::vector<BND_CURVE *> curves;
    for (int i = 0; i < curve_count(geom); i++)
        if (BND_CURVE *curve = curve_at(geom, i)) curves.push_back(curve);
    return curves;
}

std::vector<BND_CURVE *> active_curves_of(const GEOM2D *geom)
{
    std::vector<BND_CURVE *> curves = curves_of(geom);
    std::erase_if(curves, [](const BND_CURVE *curve) { return !is_active(curve); });
    return curves;
}

std::vector<CONS *> lines_of(const CHAIN *chain)
{
    std::vector<CONS *> lines;
    // A damaged chain may be a ring: then the link that follows at half the pace is overtaken.
    const SCENE *follower = as_scene(chain);
    bool follows = false;
    for (const SCENE *link = follower; link; link = link->next_scene) {
        if (g_has_superclass(link->object, Cons))
            lines.push_back(reinterpret_cast<CONS *>(link->object));
        if (std::exchange(follows, !follows)) follower = follower->next_scene;
        if (link->next_scene == follower) return {};
    }
    return lines;
}

std::vector<CONS *> lines_of(const GEOM2D *geom)
{
    std::vector<CONS *> lines = lines_of(geom->hor);
    for (CONS *line : lines_of(geom->ver)) lines.push_back(line);
    return lines;
}

void attach_curves(GEOM2D *geom)
{
    for (BND_CURVE *curve : curves_of(geom)) send(curve, "set-geom", geom);
}

void attach_lines(GEOM2D *geom)
{
    for (CONS *line : lines_of(geom)) send(line, "set-geom", geom);
}

std::vector<TRIANG2D **> own_references(const GEOM2D *geom)
{
    std::vector<TRIANG2D **> references;
    auto add = [&](auto *part) {
        if (!part->refcount && part->geom == mesh_of(geom)) references.push_back(&part->geom);
    };
    for (BND_CURVE *curve : curves_of(geom)) add(curve);
    for (CONS *line : lines_of(geom)) add(line);
    return references;
}

void set_geom(TRIANG2D *&place, TRIANG2D *mesh)
{
    if (place == mesh) return;
    if (mesh) mesh->refcount++;
    TRIANG2D *old = std::exchange(place, mesh);
    if (!old || old->refcount < 0) return; // it is being freed
    const GEOM2D *geom = as_geom2d(old);
    const int own = geom ? int(own_references(geom).size()) : 0;
    if (old->refcount == own)
        send(old, "delete");
    else
        old->refcount--;
}

bool is_sound(const GEOM2D *geom, Place where)
{
    if (geom->number_of_points && !(geom->x && geom->y && geom->z))
        return error("no coordinates or connectivity", where);
    if (!has_sound_corners(geom, where) || !has_sound_neighbours(geom, where)) return false;
    for (const BND_CURVE *curve : active_curves_of(geom))
        if (!lies_on(curve, mesh_of(geom)))
            return error("a curve refers to a point that does not exist", where);
    return true;
}

// ---- arrays

bool resize_vectors(VEC3 *&array, int count)
{
    long size = 0;
    if (array) g_get_mem_block_info(array, nullptr, &size);
    const int old_count = int(size / sizeof(VEC3));
    if (count == old_count) return true;
    if (!resize_array(array, old_count, old_count, count)) return false;
    if (count > old_count) memset(array + old_count, 0, (count - old_count) * sizeof(VEC3));
    return true;
}

void free_vectors(VEC3 *&array)
{
    resize_vectors(array, 0);
}

bool copy_vectors(const VEC3 *from, VEC3 *&to, int number, int maximum)
{
    if (!resize_vectors(to, from ? maximum : 0)) return false;
    if (to) memcpy(to, from, number * sizeof(VEC3));
    return true;
}

void forget_refinement(GEOM2D *geom)
{
    adapt::refresh_records(geom, 0, adapt::record_count(geom));
}

// ---- tubes

Panel Tube::rulers(const char *prefix)
{
    return {new_item(Ruler, I_Name, format("%s radius", prefix).c_str(), I_Var, &radius, dfDouble,
                     I_MinMax, 0.0, 1000.0, I_Scale, 10.0, I_Offset, 0.0, I_End),
            new_item(Ruler, I_Name, format("%s discr", prefix).c_str(), I_Var, &sides, dfInt,
                     I_MinMax, 1.0, 15.0, I_Scale, 14.0, I_Offset, 1.0, I_End)};
}

void Tube::draw(void *data, int number, int (*get_point)(VEC3 out, void *data, int i)) const
{
    g_draw_tube(data, number, get_point, std::max(sides, 1), std::max(radius, 0.0) / 100);
}

} // namespace zl::geom2d

// GenMesh2d and GenMesh3d: storing and copying them, their time, their range of values and their
// box. One template serves both classes.
#include <array>
#include <map>
#include <rpc/xdr.h>
#include <string>

#include "kernel/objects/info.hh"
#include "mesh/core/extent.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

/// What the meshes of two-dimensional elements have in common that are described by call-backs.
/// Clients use its subclasses.
ZL_CLASS(GenMesh2d, GenMesh, GENMESH2D);
/// What the meshes of three-dimensional elements have in common that are described by call-backs.
/// Clients use its subclasses.
ZL_CLASS(GenMesh3d, GenMesh, GENMESH3D);

namespace
{

template <class Mesh> void *xdr(XDR *xdrs)
{
    ZL_RECEIVER(Mesh);
    constexpr int dimension = dimension_of<Mesh>;
    if (self->isa == mesh_class<Mesh>())
        g_errorbox(Report("genmesh%dd_xdr: need subclass\n    with \"xdr\" method to\n"
                          "    work properly.",
                          dimension),
                   __FILE__, __LINE__, format("self->class != GenMesh%dd", dimension).c_str());
    int version = 1;
    if (!g_xdr_version(xdrs, &version) || !g_xdr_superclass(xdrs, self)) return self.done(nullptr);
    if constexpr (dimension == 2)
        if (!xdr_int(xdrs, &self->dimension_of_world)) return self.done(nullptr);
    int max_level = self->max_level, level = self->level_of_interest;
    if (!xdr_int(xdrs, &max_level) || !xdr_int(xdrs, &level) || !xdr_double(xdrs, &self->threshold))
        return self.done(nullptr);
    if (xdrs->x_op != XDR_DECODE) return self.done();

    if (max_level < 0 || level < 0) return self.fail("genmesh_xdr: damaged levels");
    self->max_level = max_level;
    self->level_of_interest = std::min(level, max_level);
    functions_changed(as_genmesh(self)); // the coordinate functions depend on the world
    return self.done();
}

template <class Mesh> void *softcopy(Mesh *target)
{
    ZL_RECEIVER(Mesh);
    if (!can_take_copy(target, mesh_class<Mesh>())) return self.done(nullptr);
    Mesh *mesh = self, *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    const auto take = [&](auto... field) { ((copy->*field = mesh->*field), ...); };
    take(&Mesh::max_level, &Mesh::level_of_interest, &Mesh::threshold, &Mesh::first_macro,
         &Mesh::next_macro, &Mesh::first_child, &Mesh::next_child, &Mesh::select_child,
         &Mesh::copy_element, &Mesh::free_element, &Mesh::complete_element, &Mesh::set_time,
         &Mesh::get_time, &Mesh::get_geometry_vertex_estimate, &Mesh::get_geometry_element_estimate,
         &Mesh::get_lens_element_estimate);
    if constexpr (dimension_of<Mesh> == 2) {
        take(&Mesh::dimension_of_world);
        copy->function_list_flags &= ~FUNCTION_LIST_VALID;
    }
    return self.done(copy);
}

template <class Mesh, class Action> void for_each_client_function(Mesh *mesh, Action action)
{
    cut_circular_functions(as_genmesh(mesh));
    for (GENMESH_FDATA *each = mesh->f_data; each; each = each->next)
        action(reinterpret_cast<typename TypesOf<Mesh>::Function *>(each));
}

// The target may get its functions anew. What the user has set for them stays.
template <class Mesh> void *get_object(Mesh *target, double time)
{
    ZL_RECEIVER(Mesh);
    if (!can_take_copy(target, mesh_class<Mesh>())) return self.done(nullptr);
    std::map<std::string, typename TypesOf<Mesh>::Function> former;
    if (target) {
        self->threshold = target->threshold;
        for_each_client_function(target, [&](auto *each) { former.emplace(each->name, *each); });
    }
    Mesh *object = send(self, "^get-object", target, time);
    if (!object) return self.done(nullptr);
    for_each_client_function(object, [&](auto *each) {
        const auto found = former.find(each->name);
        if (found == former.end()) return;
        each->threshold = found->second.threshold;
        each->hp_threshold = found->second.hp_threshold;
        each->hp_max_level = found->second.hp_max_level;
    });
    return self.done(object);
}

template <class Mesh> void *set_time(double time)
{
    ZL_RECEIVER(Mesh);
    return self.done_if(self->set_time && self->set_time(self, time));
}

template <class Mesh> void *get_time(double *time, double *previous, double *next)
{
    ZL_RECEIVER(Mesh);
    return self.done_if(self->get_time && self->get_time(self, time, previous, next));
}

template <class Mesh> void *get_min_max(double *min, double *max)
{
    ZL_RECEIVER(Mesh);
    const GENMESH_FDATA *shown = send(self, "get-function", nullptr, "default", nullptr);
    if (!shown || shown->dimension_of_value < 1) return self.done();
    if (!shown->f) return self.fail("f_data without f");

    Evaluator function(shown);
    // A function that needs the coordinates asks for them, where the mesh can add them later.
    const int fill_flags = self->complete_element ? 0 : FILL_COORD;
    double lowest = *min, highest = *max;
    for_each_leaf<Mesh>(self, fill_flags, [&](auto *element) {
        const int count = function.degree(element) < 1 ? 1 : vertex_count(element);
        for (int i = 0; i < count; i++) {
            const double value = function.scalar_at_vertex(element, i);
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    });
    *min = lowest;
    *max = highest;
    return self.done();
}

// Widens a box by what refinement makes of the elements that might stand out of it.
template <class Mesh> void include_bulges(Mesh *mesh, Extent &box)
{
    using Element = ElementOf<Mesh>;
    const auto may_widen = [&](Element *element, int) {
        const Extent own(element);
        box.include(own.low);
        box.include(own.high);
        const double most = bulge_of(element); // costs less than looking at the children
        return box.contains(own, {most, most, most}) || box.contains(own, rise_over(element))
                   ? MESH_SKIP
                   : MESH_DESCEND;
    };
    traverse(mesh, std::min(mesh->max_level, HMESH3D_MAX_LEVEL - 1), FILL_COORD | FILL_VINH,
             may_widen, [](Element *, int) {});
}

template <class Mesh> void *get_bnd_box(std::array<double *, 3> min, std::array<double *, 3> max)
{
    ZL_RECEIVER(Mesh);
    Extent box;
    for (int axis = 0; axis < 3; axis++) {
        box.low[axis] = *min[axis];
        box.high[axis] = *max[axis];
    }
    bool is_refined = false;
    for_each_macro<Mesh>(self, FILL_COORD, [&](auto *element) {
        for (int i = 0; i < vertex_count(element); i++) box.include(element->vertex[i]);
        is_refined |= element->has_children != 0;
    });
    if (is_refined) include_bulges<Mesh>(self, box);
    for (int axis = 0; axis < 3; axis++) {
        *min[axis] = box.low[axis];
        *max[axis] = box.high[axis];
    }
    return self.done();
}

} // namespace

// ---- GenMesh2d

extern "C" void *genmesh2d_xdr(XDR *xdrs)
{
    return xdr<GENMESH2D>(xdrs);
}
ZL_METHOD(GenMesh2d, "xdr", genmesh2d_xdr, changes);

extern "C" void *genmesh2d_softcopy(GENMESH2D *target)
{
    return softcopy(target);
}
ZL_METHOD(GenMesh2d, "softcopy", genmesh2d_softcopy, METHOD_UPDATES);

extern "C" void *genmesh2d_get_object(GENMESH2D *target, double time)
{
    return get_object(target, time);
}
ZL_METHOD(GenMesh2d, "get-object", genmesh2d_get_object, METHOD_UPDATES);

/// Calls the mesh's set_time. Returns NULL when that fails or is missing.
extern "C" void *genmesh2d_set_time(double time)
{
    return set_time<GENMESH2D>(time);
}
ZL_METHOD(GenMesh2d, "set-time", genmesh2d_set_time, changes);

/// Calls the mesh's get_time. Returns NULL when that fails or is missing.
extern "C" void *genmesh2d_get_time(double *time, double *previous, double *next)
{
    return get_time<GENMESH2D>(time, previous, next);
}
ZL_METHOD(GenMesh2d, "get-time", genmesh2d_get_time, METHOD_UPDATES);

/// Widens the range from *min to *max by the values, or norms, that the function of the slot
/// "default" has at the vertices of the level of interest.
extern "C" void *genmesh2d_get_min_max(double *min, double *max)
{
    return get_min_max<GENMESH2D>(min, max);
}
ZL_METHOD(GenMesh2d, "get-min-max", genmesh2d_get_min_max, METHOD_UPDATES);

/// Widens a box by the vertices of the mesh, also those that refinement puts onto a curve.
extern "C" void *genmesh2d_get_bnd_box(double *xmin, double *xmax, double *ymin, double *ymax,
                                       double *zmin, double *zmax)
{
    return get_bnd_box<GENMESH2D>({xmin, ymin, zmin}, {xmax, ymax, zmax});
}
ZL_METHOD(GenMesh2d, "get-bnd-box", genmesh2d_get_bnd_box, METHOD_UPDATES);

extern "C" void *genmesh2d_get_info(INSTANCE *list)
{
    ZL_RECEIVER(GENMESH2D);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("dim of world  : %d", self->dimension_of_world));
    return self.done();
}
ZL_METHOD(GenMesh2d, "get-info", genmesh2d_get_info, METHOD_UPDATES);

// ---- GenMesh3d

extern "C" void *genmesh3d_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GENMESH3D *mesh = send(self, "^new-instance", name);
    if (!mesh) return self.done(nullptr);
    mesh->get_geometry_vertex_estimate = def_get_geometry_vertex_estimate;
    mesh->get_geometry_element_estimate = def_get_geometry_element_estimate;
    return self.done(mesh);
}
ZL_METHOD(GenMesh3d, "new-instance", genmesh3d_new_instance, 0);

extern "C" void *genmesh3d_xdr(XDR *xdrs)
{
    return xdr<GENMESH3D>(xdrs);
}
ZL_METHOD(GenMesh3d, "xdr", genmesh3d_xdr, changes);

extern "C" void *genmesh3d_softcopy(GENMESH3D *target)
{
    return softcopy(target);
}
ZL_METHOD(GenMesh3d, "softcopy", genmesh3d_softcopy, METHOD_UPDATES);

extern "C" void *genmesh3d_get_object(GENMESH3D *target, double time)
{
    return get_object(target, time);
}
ZL_METHOD(GenMesh3d, "get-object", genmesh3d_get_object, METHOD_UPDATES);

/// As for GenMesh2d.
extern "C" void *genmesh3d_set_time(double time)
{
    return set_time<GENMESH3D>(time);
}
ZL_METHOD(GenMesh3d, "set-time", genmesh3d_set_time, changes);

/// As for GenMesh2d.
extern "C" void *genmesh3d_get_time(double *time, double *previous, double *next)
{
    return get_time<GENMESH3D>(time, previous, next);
}
ZL_METHOD(GenMesh3d, "get-time", genmesh3d_get_time, METHOD_UPDATES);

/// As for GenMesh2d.
extern "C" void *genmesh3d_get_min_max(double *min, double *max)
{
    return get_min_max<GENMESH3D>(min, max);
}
ZL_METHOD(GenMesh3d, "get-min-max", genmesh3d_get_min_max, METHOD_UPDATES);

/// As for GenMesh2d.
extern "C" void *genmesh3d_get_bnd_box(double *xmin, double *xmax, double *ymin, double *ymax,
                                       double *zmin, double *zmax)
{
    return get_bnd_box<GENMESH3D>({xmin, ymin, zmin}, {xmax, ymax, zmax});
}
ZL_METHOD(GenMesh3d, "get-bnd-box", genmesh3d_get_bnd_box, METHOD_UPDATES);

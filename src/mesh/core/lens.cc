// The lens, which shows a hierarchical mesh finely in one region, and the estimates of the mesh
// size at each vertex with which it decides.
#include "mesh/core/lens.hh"

#include <cstdio>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/core/walk.hh"
#include "widgets/composite.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/triang/algorithms.h"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

/// Shows a hierarchical mesh finely in one region.
ZL_CLASS(Lens, Root, LENS);
/// The lens of two-dimensional meshes.
ZL_CLASS(Mesh2d_Lens, Lens, MESH2D_LENS);
/// The lens of three-dimensional meshes.
ZL_CLASS(Mesh3d_Lens, Lens, MESH3D_LENS);

namespace
{

constexpr double huge = 1e42;

GROUP *new_controls(LENS *lens)
{
    const auto ruler = [](const char *name, double &variable) -> ITEM * {
        return new_item(Ruler, I_Name, name, I_Var, &variable, dfDouble, I_Scale, 1.0, I_Offset,
                        0.0, I_StepSize, 0.05, I_Size, 11.5, 1.0, I_End);
    };
    const auto size_ruler = [&](const char *name, double &variable) {
        ITEM *item = ruler(name, variable);
        send(item, "set-min-max", 0.0, huge);
        return item;
    };
    ITEM *zone = size_ruler("intermediate zone", lens->intermediate_zone);
    send(zone, "set-user-level", 1);
    return new_item(Group, I_Name, lens->name, I_Border, bfBorder | bfTitle, I_Size, 12.0, 9.25, //
                    I_Item, size_ruler("h inside lens", lens->h_inside),                         //
                    I_Item, size_ruler("h outside lens", lens->h_outside),                       //
                    I_Item, ruler("z-coord. of lens center", lens->center[2]),                   //
                    I_Item, ruler("y-coord. of lens center", lens->center[1]),                   //
                    I_Item, ruler("x-coord. of lens center", lens->center[0]),                   //
                    I_Item, size_ruler("scale", lens->scale), I_Item, zone, I_Item,
                    new_item(Slider, I_Name, "show threshold", I_Var, &lens->show_threshold,
                             dfDouble, I_MinMax, 0.0, 1.0, I_Scale, 1.0, I_Offset, 0.0, I_RSizeX,
                             0.5, I_SizeY, 1.0, I_StepSize, 0.05, I_End),
                    I_Item,
                    new_item(Checkbox, I_Name, "Show Lens", I_Var, &lens->show_lens, I_RSizeX, 0.5,
                             I_SizeY, 1.0, I_End),
                    I_End);
}

// ---- the size that the lens asks for

double size_at_distance(const LENS *lens, double distance)
{
    const double scaled = distance * (lens->scale != 0 ? 1 / lens->scale : huge);
    return std::min(lens->h_outside,
                    lens->h_inside + lens->intermediate_zone * std::max(0.0, scaled - 0.5));
}

template <class Element> double size_on_edges(const Element *element, const LENS *lens)
{
    double smallest = huge;
    for (int i = 0, count = vertex_count(element); i < count; i++) {
        const Vec3 start = element->vertex[i], edge = element->vertex[(i + 1) % count] - start;
        const Vec3 from_centre = start - lens->center;
        const double along = -dot(from_centre, edge) / dot(edge, edge); // NaN without a length
        const double nearest = along <= 0 ? 0 : along < 1 ? along : 1;
        smallest = std::min(smallest, size_at_distance(lens, length(from_centre + nearest * edge)));
    }
    return smallest;
}

template <class Element>
void look_up(const Element *element, double *values, const double *estimates)
{
    for (int i = 0; i < vertex_count(element); i++) values[i] = estimates[element->vindex[i]];
}

// ---- the estimates

void drop_estimates(LENS *lens)
{
    if (lens->estimates) lens->estimates = double_free(lens->estimates, lens->number_of_estimates);
    lens->number_of_estimates = 0;
    watch(lens->estimated_mesh, nullptr);
}

// A vertex gets its distance from the nearest vertex of the parent, and passes that on to them all.
template <class Element> void estimate_vertices(const Element *element, double *estimates)
{
    const Element *parent = element->parent;
    for (int i = 0; i < vertex_count(element); i++) {
        double nearest = huge;
        for (int k = 0; k < vertex_count(parent); k++) {
            const Vec3 apart = Vec3(element->vertex[i]) - Vec3(parent->vertex[k]);
            nearest = std::min(nearest, dot(apart, apart));
        }
        double &estimate = estimates[element->vindex[i]];
        estimate = std::max(estimate, std::sqrt(nearest));
        for (int k = 0; k < vertex_count(parent); k++)
            estimates[parent->vindex[k]] = std::max(estimates[parent->vindex[k]], estimate);
    }
}

template <class Mesh> void *calc_lenstimators(LENS *lens)
{
    Self<Mesh> self(on_instance);
    if (!self) {
        g_errorbox("calculate-lens-estimators: No genmesh!", __FILE__, __LINE__, "genmesh");
        return self.done(nullptr);
    }
    if (!lens) return self.fail("calc-lenstimators: no lens");
    constexpr bool tells_levels = dimension_of<Mesh> == 3;
    fputs("calculating lens estimators ...\n", stderr);
    drop_estimates(lens);
    const int count = std::max(self->max_vindex, 0) + 1;
    if (!(lens->estimates = double_alloc(count))) return self.done(nullptr);
    std::fill_n(lens->estimates, count, 0.0);
    lens->number_of_estimates = count;
    watch(lens->estimated_mesh, as_genmesh(self));

    const auto estimate = [&](auto *element) {
        if (!lens_for(lens, element)) return false;
        if (!element->parent) return true;
        if (!lens_for(lens, element->parent)) return false;
        estimate_vertices(element, lens->estimates);
        return true;
    };
    if (tells_levels) fputs("saturating level ", stderr);
    // The client's call-backs may end the hierarchy at the level of interest.
    int &level = self->level_of_interest;
    const int level_before = std::exchange(level, self->max_level);
    for (; level > 0; level--) {
        if (tells_levels) fprintf(stderr, "%d ", level);
        if (!for_each_leaf<Mesh>(self, FILL_ALL, estimate)) break;
    }
    const bool failed = std::exchange(level, level_before) > 0;
    if (tells_levels) fputs("\n", stderr);
    if (failed)
        g_errorbox(Report("genmesh%dd-calc-lenstimators: no vindex", dimension_of<Mesh>), __FILE__,
                   __LINE__, "helement->vindex");
    return self.done_if(!failed);
}

void *get_lens(LENS *&shared, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!shared) watch(shared, send(self, "new-instance", name));
    return self.done(shared);
}

} // namespace

void std_lens_vertex_estimates(HELEMENT2D *element, double *values, double *estimates)
{
    look_up(element, values, estimates);
}

void hm3_lens_vertex_estimates(HELEMENT3D *element, double *values, double *estimates)
{
    look_up(element, values, estimates);
}

double std_lens_vertex_threshold(double *point, LENS *lens)
{
    return size_at_distance(lens, length(Vec3(point) - Vec3(lens->center)));
}

double hm3_lens_vertex_threshold(double *point, LENS *lens)
{
    return std_lens_vertex_threshold(point, lens);
}

double std_lens_element_threshold(HELEMENT2D *element, LENS *lens)
{
    return size_on_edges(element, lens);
}

double hm3_lens_element_threshold(HELEMENT3D *element, LENS *lens)
{
    return size_on_edges(element, lens);
}

/// Makes a lens at the origin, with its panel. Displays use the one that "get-lens" returns.
extern "C" void *lens_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    LENS *lens = send(self, "^new-instance", name);
    if (!lens) return self.fail("");
    lens->h_outside = lens->intermediate_zone = lens->show_threshold = 0.1;
    lens->scale = 1;
    lens->control_group = new_controls(lens);
    return self.done(lens);
}
ZL_METHOD(Lens, "new-instance", lens_new_instance, 0);

extern "C" void *lens_free()
{
    ZL_RECEIVER(LENS);
    if (GROUP *controls = self->control_group) {
        // The manager may hold them for longer.
        if (controls->group) send(controls->group, "remove-inter", controls);
        unbind_members(controls);
        send(controls, "delete");
    }
    drop_estimates(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Lens, "free", lens_free, 0);

/// Draws the lens as a wire-frame ball, between the inner and the outer end of its intermediate
/// zone as show_threshold says.
extern "C" void *lens_display()
{
    ZL_RECEIVER(LENS);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    // A zone in which the size does not grow has no outer end.
    const double zone = self->intermediate_zone;
    const double width = zone != 0 ? (self->h_outside - self->h_inside) / zone : 0;
    const double ball[] = {self->center[0], self->center[1], self->center[2],
                           self->scale * (0.5 + self->show_threshold * width)};
    const int mode = device->grid_patch;
    send(device, "set-grid-patch", G_GRID);
    send(get_icosaeder(ball), "display");
    send(device, "set-grid-patch", mode);
    return self.done();
}
ZL_METHOD(Lens, "display", lens_display, METHOD_UPDATES);

extern "C" void *mesh2d_lens_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MESH2D_LENS *lens = send(self, "^new-instance", name);
    if (!lens) return self.fail("");
    lens->vertex_estimates = std_lens_vertex_estimates;
    lens->vertex_threshold = std_lens_vertex_threshold;
    lens->element_threshold = std_lens_element_threshold;
    return self.done(lens);
}
ZL_METHOD(Mesh2d_Lens, "new-instance", mesh2d_lens_new_instance, 0);

extern "C" void *mesh3d_lens_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MESH3D_LENS *lens = send(self, "^new-instance", name);
    if (!lens) return self.fail("");
    lens->vertex_estimates = hm3_lens_vertex_estimates;
    lens->vertex_threshold = hm3_lens_vertex_threshold;
    lens->element_threshold = hm3_lens_element_threshold;
    return self.done(lens);
}
ZL_METHOD(Mesh3d_Lens, "new-instance", mesh3d_lens_new_instance, 0);

/// Returns the lens that all displays of 2d meshes share. The first call makes and names it.
extern "C" void *mesh2d_lens_get_lens(const char *name)
{
    static LENS *shared;
    return get_lens(shared, name);
}
ZL_METHOD(Mesh2d_Lens, "get-lens", mesh2d_lens_get_lens, 0);

/// Returns the lens that all displays of 3d meshes share. The first call makes and names it.
extern "C" void *mesh3d_lens_get_lens(const char *name)
{
    static LENS *shared;
    return get_lens(shared, name);
}
ZL_METHOD(Mesh3d_Lens, "get-lens", mesh3d_lens_get_lens, 0);

/// Gives a lens its estimates for this mesh: for each vindex the size of the refinement there.
/// Fails when an element has no vindex, or one beyond max_vindex.
extern "C" void *genmesh2d_calc_lenstimators(LENS *lens)
{
    return calc_lenstimators<GENMESH2D>(lens);
}
ZL_METHOD(GenMesh2d, "calc-lenstimators", genmesh2d_calc_lenstimators, METHOD_UPDATES);

/// As for GenMesh2d.
extern "C" void *genmesh3d_calc_lenstimators(LENS *lens)
{
    return calc_lenstimators<GENMESH3D>(lens);
}
ZL_METHOD(GenMesh3d, "calc-lenstimators", genmesh3d_calc_lenstimators, METHOD_UPDATES);

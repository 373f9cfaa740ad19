// The flux of density times velocity through a plane, forwards and backwards apart: of one 3d
// call-back mesh, or over the time of a scene.
#include "flow/common/panels.hh"
#include "flow/probes/sampling.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/system/text.hh"
#include "mesh/core/descent.hh"
#include "mesh/core/extent.hh"
#include "mesh/core/walk.hh"
#include "mesh3d/sections.hh"
#include "projects/project.hh"
#include "zolpa/menus/plane_editor.h"

using namespace zl;
using namespace zl::display;
using namespace zl::probes;

// ---- the integral

namespace
{

struct Fields {
    const GENMESH_FDATA *density, *velocity;

    // Reports why not.
    bool can_be_integrated() const
    {
        if (!density || !density->f || density->dimension_of_value != 1)
            return error("ic_projection: density must be scalar");
        if (!velocity || !velocity->f || velocity->dimension_of_value != 3)
            return error("ic_projection: velocity must be 3-dimensional");
        return true;
    }
};

// What is known at a point of an element.
struct Sample {
    Vec3 position;
    double density = 0, speed = 0; // the second along the normal

    Sample operator+(const Sample &other) const
    {
        return {position + other.position, density + other.density, speed + other.speed};
    }
    Sample operator-(const Sample &other) const { return *this + other * -1; }
    Sample operator*(double factor) const
    {
        return {factor * position, factor * density, factor * speed};
    }
};

class FluxIntegral
{
public:
    FluxIntegral(const Fields &fields, const Vec3 &normal, double distance)
        : density(fields.density), velocity(fields.velocity), normal(unit(normal)),
          distance(distance / length(normal))
    {
    }

    void add(GENMESH3D *mesh)
    {
        GENMESH_GENERAL *context = send(mesh, "general-alloc", 0);
        if (!context) return;
        traverse(
            mesh, depth_of_interest(mesh), FILL_ALL,
            [&](HELEMENT3D *element, int) { return next_step(element, context->dat_set); },
            [&](HELEMENT3D *element, int) { add_element(element); });
        send(mesh, "general-free", context);
    }

    double forward = 0, backward = 0;

private:
    // Skips what the plane misses.
    int next_step(HELEMENT3D *element, const GENMESH_FDATA *dat_set)
    {
        if (!fits_buffers(element)) return MESH_SKIP;
        for (int i = 0; i < vertex_count(element); i++)
            height[i] = height_above_plane(element->vertex[i], normal, distance);
        const auto [lowest, highest] = std::minmax_element(height, height + vertex_count(element));
        const bool descends =
            element->has_children && element->level < element->mesh->level_of_interest;
        const double bulge = descends ? bulge_of(element) : 0;
        if (!(*lowest < bulge && *highest >= -bulge)) return MESH_SKIP;
        return within_set(dat_set, element, descends ? MESH_DESCEND : MESH_ACT);
    }

    void add_element(HELEMENT3D *element)
    {
        Sample at_vertex[MESH3D_MAX_VERTEX];
        for (int i = 0; i < vertex_count(element); i++)
            at_vertex[i] = {element->vertex[i], *density.at_vertex(element, i),
                            dot(velocity.at_vertex(element, i), normal)};
        bool is_cut = false;
        sections.for_each(element->descr, element->vertex, height, [&](Section section) {
            const auto at = [&](size_t i) {
                return section[i].mix(at_vertex[section[i].negative],
                                      at_vertex[section[i].positive]);
            };
            for (size_t i = 2; i < section.size(); i++) add_triangle(at(0), at(i - 1), at(i));
            is_cut = true;
        });
        if (!is_cut)
            error("intersection could not be located, \npossible error in element description");
    }

    void add_triangle(const Sample &a, const Sample &b, const Sample &c)
    {
        const double area = length(cross(b.position - a.position, c.position - a.position)) / 2;
        const Sample mean = (a + b + c) * (1.0 / 3);
        const double flux = area * mean.density * mean.speed;
        (flux > 0 ? forward : backward) += std::abs(flux);
    }

    Evaluator density, velocity;
    const Vec3 normal;
    const double distance;
    double height[MESH3D_MAX_VERTEX]; // of the vertices of the element that was met last
    Sections sections{Side::above};
};

} // namespace

/// Integrates density times velocity over the plane of the points p with p . normal = distance, on
/// the elements of the level of interest that lie in the "DAT set". *forward becomes what flows in
/// the direction of the normal, *backward what flows against it; neither is negative. Fails unless
/// the density has one component and the velocity three.
extern "C" void *genmesh3d_integrate_clip(const GENMESH_FDATA *density,
                                          const GENMESH_FDATA *velocity, const double *normal,
                                          double distance, double *forward, double *backward)
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    const Fields fields = {density, velocity};
    if (!fields.can_be_integrated()) return self.done(nullptr);
    if (!(length(Vec3(normal)) > 0)) return self.fail("integrate-clip: the plane has no normal");
    FluxIntegral integral(fields, normal, distance);
    integral.add(self);
    *forward = integral.forward;
    *backward = integral.backward;
    return self.done();
}
ZL_PROJECT_METHOD("probe", GenMesh3d, "integrate-clip", genmesh3d_integrate_clip, METHOD_UPDATES);

// ---- the tool

namespace
{

struct {
    VEC3 normal = {1, 1, 1};
    double distance = 1;
    LAYER *layer;
    ITEM *result, *dismiss;
    GRAPHICDEVICE *window; // of the last series
} tool;

constexpr const char *no_result = "no result";

// The panel of the mesh offers both slots from now on.
Fields chosen_fields(const void *mesh)
{
    return {slot_function(mesh, "scalar", "default"), slot_function(mesh, "vector")};
}

bool integrate(const void *mesh, double *forward, double *backward)
{
    const Fields fields = chosen_fields(mesh);
    return bool(send(mesh, "integrate-clip", fields.density, fields.velocity, &tool.normal[0],
                     tool.distance, forward, backward));
}

void show_result(const std::string &text)
{
    if (tool.layer) send(tool.result, "set-text", text.c_str());
}

void make_layer()
{
    const auto row = [](ITEM *item) { return flow::sized(item, 1, 0.25); };
    ITEM *plane = new_item(Plane_Editor, I_Name, "edit plane...", I_Var, &tool.normal[0],
                           &tool.distance, I_End);
    ITEM *start = new_item(Button, I_Name, "integrate", I_Label, "integrate", I_Method,
                           "integrate-clip-nopars", I_End);
    tool.result = new_item(Textmessage, I_Name, "result", I_Text, no_result, I_End);
    tool.dismiss = new_item(Button, I_Name, "dismiss", I_Method, "remove-integrate-clip-layer",
                            I_FillMode, mfSouthEast, I_RSize, 0.5, 0.25, I_End);
    watch(tool.layer, new_item(Layer, I_Name, "Integrate flow over a plane", I_Size, 10.0, 5.0,
                               I_Item, row(plane), I_Item, row(start), I_Item, row(tool.result),
                               I_Item, tool.dismiss, I_End));
}

std::string table_header(const TIMESCENE *scene, const Fields &fields)
{
    const DecimalPoint decimal_point;
    return format("# Mesh:      %s\n# Density:   %s\n# Velocity:  %s\n"
                  "# Normal:    ( %10lg, %10lg, %10lg )\n# Distance:  %10lg\n",
                  scene->dynamic->name, fields.density->name, fields.velocity->name, tool.normal[0],
                  tool.normal[1], tool.normal[2], tool.distance);
}

// False when a time fails, or the user stops the run.
bool integrate_series(TIMESCENE *scene, const Numbers &times, Numbers &forward, Numbers &backward)
{
    int i = 0;
    const flow::WaitLayer wait(&i, int(times.size()) - 1);
    for (const double time : times) {
        if (!move_object_to(scene, time) || !integrate(scene->object, &forward[i], &backward[i]) ||
            !wait.goes_on())
            return false;
        i++;
    }
    return true;
}

} // namespace

/// Opens the layer in which the user chooses a plane and has the flux through it measured. The
/// density is the function "scalar", the velocity the function "vector".
extern "C" void *genmesh3d_integrate_plane_send()
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    chosen_fields(self);
    if (!send(Manager, "get-stdmgr")) return self.done(nullptr);
    if (!tool.layer) make_layer();
    send(tool.dismiss, "set-instance", self);
    send(tool.layer, "show");
    return self.done();
}
ZL_PROJECT_METHOD("probe", GenMesh3d, "integrate-plane-send", genmesh3d_integrate_plane_send,
                  METHOD_UPDATES);

/// Closes the layer of "integrate-plane-send", and the plot of the last series.
extern "C" void *genmesh3d_remove_integrate_clip_layer()
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    show_result(no_result);
    if (tool.layer) send(tool.layer, "hide");
    refer(tool.window, nullptr);
    return self.done();
}
ZL_PROJECT_METHOD("probe", GenMesh3d, "remove-integrate-clip-layer",
                  genmesh3d_remove_integrate_clip_layer, 0);

/// Measures the flux through the plane of the layer, and shows it there.
extern "C" void *genmesh3d_integrate_clip_nopars()
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    double forward, backward;
    const bool is_measured = integrate(self, &forward, &backward);
    show_result(is_measured ? format("fw: %10lg - bw: %10lg", forward, backward) : no_result);
    return self.done_if(is_measured);
}
ZL_PROJECT_METHOD("probe", GenMesh3d, "integrate-clip-nopars", genmesh3d_integrate_clip_nopars,
                  METHOD_UPDATES);

/// Sends the scene's object "integrate-plane-send". The source must be a GenMesh3d.
extern "C" void *timescene_integrate_plane_send()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("TimeScene: integrate-plane: no timescene");
    if (!self->dynamic) return self.fail("TimeScene: integrate-plane: no dynamic");
    if (!g_has_superclass(self->dynamic, GenMesh3d))
        return self.fail("TimeScene: integrate-plane: dynamic no GenMesh3d");
    if (!self->object) return self.fail("TimeScene: integrate-plane: no object");
    return self.done_if(send(self->object, "integrate-plane-send"));
}
ZL_PROJECT_METHOD("probe", TimeScene, "integrate-plane-send", timescene_integrate_plane_send,
                  METHOD_UPDATES);

/// Measures the flux through the plane of the layer at g_probe_fineness + 1 times, writes it to
/// curve_fore.tab and curve_back.tab, and plots both in a second window: forwards green, backwards
/// red. A run that fails or is stopped leaves neither.
extern "C" void *timescene_integrate_clip_nopars()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("TimeScene: integrate-plane: no timescene");
    if (!self->dynamic) return self.fail("TimeScene: integrate-clip-nopars: no dynamic");
    if (!g_has_superclass(self->dynamic, GenMesh3d))
        return self.fail("TimeScene: integrate-clip-nopars: dynamic is no GenMesh3d");
    if (!self->object) return self.fail("TimeScene: integrate-clip-nopars: no object");
    const Fields fields = chosen_fields(self->object);
    if (!fields.can_be_integrated()) return self.done(nullptr);
    const std::string header = table_header(self, fields);
    const std::optional<TimeRange> range = time_range(self);
    if (!range) return self.done(nullptr);

    const Held held(self);
    const auto [t0, t1] = *range;
    const int steps = time_steps();
    Numbers forward(steps + 1), backward(steps + 1);
    if (!integrate_series(self, evenly_spaced(t0, t1, steps), forward, backward))
        return self.done(nullptr);
    refer(tool.window, nullptr);
    time_array_to_file(forward.data(), t0, t1, steps, header.c_str(), "curve_fore.tab");
    time_array_to_file(backward.data(), t0, t1, steps, header.c_str(), "curve_back.tab");
    double *const both[] = {forward.data(), backward.data()};
    time_array_to_graph(both, 1, t0, t1, steps, &tool.window);
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "integrate-clip-nopars", timescene_integrate_clip_nopars,
                  METHOD_UPDATES);

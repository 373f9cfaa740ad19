// Where the curve of a "probe" comes from: a line whose ends the user picks, or a polygon in the
// scenes that follow.
#include "flow/probes/sampling.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "scene/tracks/polyline.hh"

using namespace zl;
using namespace zl::probes;

namespace
{

// The mouse buttons of a line probe, as its message line explains them.
struct Buttons {
    const char *first_prompt[3], *prompt[3]; // before the first click, and afterwards
    int accept;
};

constexpr Buttons right_accepts = {{pick_prompt, "", "middle : exit"},
                                   {"left : pick", "middle : exit", "right : accept"},
                                   G_PICK_RIGHT};
constexpr Buttons middle_accepts = {{pick_prompt, "", "right : exit"},
                                    {"left : pick", "middle : accept", "right : exit"},
                                    G_PICK_MIDDLE};
constexpr Buttons in_scenes = {{pick_prompt, "", "right : exit"},
                               {pick_prompt, "middle : accept", "right : exit"},
                               G_PICK_MIDDLE};

struct LineProbe {
    void *shown;        // what is drawn: the object, or its scene
    const void *object; // what the ends are picked on
    const Buttons &buttons;
    const SCENE *scene = nullptr;
    bool objects_in_a_box = false; // to a first end outside the mesh

    // The ends of the line that the user accepts, or none.
    std::vector<Vec3> choose() const
    {
        const auto &[left, middle, right] = buttons.first_prompt;
        const triang::PickLoop picks(shown, left, middle, right);
        std::vector<Vec3> ends;
        PickedPoint picked = pick_point(object, scene);
        if (picked.key != G_PICK_LEFT) return ends;
        if (standard_manager)
            send(standard_manager, "set-message", buttons.prompt[0], buttons.prompt[1],
                 buttons.prompt[2]);
        for (; picked.key == G_PICK_LEFT; picked = pick_point(object, scene)) {
            if (ends.size() == 2) ends.clear();
            if (picked.is_inside)
                ends.push_back(picked.point);
            else if (objects_in_a_box && ends.empty())
                flow::require(false, outside, "element != NULL");
            else
                error(outside);
            if (ends.size() == 2) show(picks, ends, red);
        }
        if (picked.key != buttons.accept || ends.size() < 2) ends.clear();
        show(picks, ends, white);
        return ends;
    }

    void show(const triang::PickLoop &picks, const std::vector<Vec3> &ends, const Vec3 &color) const
    {
        char *method = nullptr;
        if (standard_manager && !scene) send(standard_manager, "get-display-method", &method);
        picks.show([&] {
            send_stored(shown, names_method(method) ? method : "display");
            mark_polygon(scene, ends, color);
        });
        g_strfree(method);
    }

    // Sends "probe" with g_probe_fineness points. The last is the second end, or one step short.
    void run(const void *probed, bool reaches_end = true) const
    {
        const Held held(shown), held_object(const_cast<void *>(object));
        const std::vector<Vec3> ends = choose();
        if (ends.empty()) return;
        const int count = std::max(g_probe_fineness, 2), steps = count - reaches_end;
        const flow::Made<TRIANG1D> line = flow::new_path(Triang1d, "line", count - 1);
        if (!line) return;
        for (int &i = line->number_of_points; i < count; i++)
            tracks::set_point(line.get(), i, tracks::blend(ends[0], ends[1], double(i) / steps));
        send(probed, "probe", line.get());
    }
};

void *probe_line_on_receiver(const Buttons &buttons, const char *no_instance)
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.fail(no_instance);
    INSTANCE *object = self;
    LineProbe{object, object, buttons, nullptr, !is_finite_element(object)}.run(object);
    return self.done();
}

const TRIANG1D *last_polygon(SCENE *first)
{
    const INSTANCE *curve = nullptr;
    for (const SCENE *scene : chain_of(first))
        if (scene->object && scene->object->isa == Triang1d) curve = scene->object;
    return reinterpret_cast<const TRIANG1D *>(curve);
}

} // namespace

/// Lets the user pick the ends of a line with the left mouse button. The right one accepts it: the
/// receiver is then sent "probe" with g_probe_fineness points on it. The middle one exits.
extern "C" void *mesh2d_line_probe_send()
{
    return probe_line_on_receiver(right_accepts, "mesh2d-line-probe : can't manage classes");
}
ZL_PROJECT_METHOD("probe", Mesh2d, "line-probe-send", mesh2d_line_probe_send, METHOD_UPDATES);

/// Lets the user pick the ends of a line on the clip plane with the left mouse button. The right
/// one accepts it: the receiver is then sent "probe" with g_probe_fineness points on it. The middle
/// one exits.
extern "C" void *mesh3d_line_probe_send()
{
    return probe_line_on_receiver(right_accepts, "mesh3d-line-probe : can't manage classes");
}
ZL_PROJECT_METHOD("probe", Mesh3d, "line-probe-send", mesh3d_line_probe_send, METHOD_UPDATES);

/// Lets the user pick the ends of a line with the left mouse button. The right one accepts it: the
/// receiver is then sent "probe" with g_probe_fineness points on it. The middle one exits.
extern "C" void *fe2d_line_probe_send()
{
    return probe_line_on_receiver(right_accepts, "fe2d-line-probe : can't manage classes");
}
ZL_PROJECT_METHOD("probe", Fe2d, "line-probe-send", fe2d_line_probe_send, METHOD_UPDATES);

/// Lets the user pick the ends of a line on the clip plane with the left mouse button. The middle
/// one accepts it: the receiver is then sent "probe" with g_probe_fineness points on it. The right
/// one exits.
extern "C" void *fe3d_line_probe_send()
{
    return probe_line_on_receiver(middle_accepts, "fe3d-line-probe : can't manage classes");
}
ZL_PROJECT_METHOD("probe", Fe3d, "line-probe-send", fe3d_line_probe_send, METHOD_UPDATES);

/// Lets the user pick the ends of a line on the scene's object, and sends that "probe" with
/// g_probe_fineness points on it. The middle button accepts the line, and the right one exits.
extern "C" void *scene_line_probe_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("scene-line-probe : can't manage classes");
    SCENE *scene = self;
    if (is_finite_element(scene->object) || is_probed_mesh(scene->object))
        LineProbe{scene, scene->object, in_scenes, scene}.run(scene->object);
    else
        error("sc-line-probe : class of object must be Fe2d, Fe3d, Mesh2d or Mesh3d");
    return self.done();
}
ZL_PROJECT_METHOD("probe", Scene, "line-probe-send", scene_line_probe_send, METHOD_UPDATES);

/// Sends the scene's object "probe" with the last plain Triang1d of the scenes that follow.
extern "C" void *scene_curve_probe_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("sc-curve-probe : can't manage classes");
    if (!is_finite_element(self->object) && !is_probed_mesh(self->object))
        return self.fail("sc-curve-probe : class of object must be Fe3d, Fe2d, Mesh2d or Mesh3d");
    send(self->object, "probe", last_polygon(self));
    return self.done();
}
ZL_PROJECT_METHOD("probe", Scene, "curve-probe-send", scene_curve_probe_send, METHOD_UPDATES);

/// Lets the user pick the ends of a line on the scene's object, and sends the scene "probe" with
/// g_probe_fineness points on it, of which the last lies one step short of the second end. The
/// middle button accepts the line, and the right one exits.
extern "C" void *timescene_line_probe_send()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("tsc-line-probe : can't manage classes");
    const char *no_object = "tsc-line-probe : no object in scene";
    if (!self->object) return self.fail(no_object);
    const bool is_mesh = g_has_superclass(self->object, GenMesh);
    if (!is_mesh && !is_finite_element(self->object))
        return self.fail("tsc-line-probe : object must be a Fe2d, Fe3d, Mesh2d or Mesh3d");
    if (!self->dynamic) return self.fail(no_object);
    if (!g_has_superclass(self->dynamic, is_mesh ? GenMesh : TimeStep))
        return self.fail(is_mesh ? "dynamic must be a genmesh" : "no timestep found");
    const INSTANCE *object =
        is_mesh ? self->object : data_of(reinterpret_cast<TIMESTEP *>(self->dynamic));
    if (!is_mesh && !is_finite_element(object)) return self.fail(no_object);
    SCENE *scene = as_scene(self);
    LineProbe{scene, object, in_scenes, scene}.run(scene, false);
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "line-probe-send", timescene_line_probe_send, METHOD_UPDATES);

/// Sends the time scene "probe" with the last plain Triang1d of the scenes that follow.
extern "C" void *timescene_curve_probe_send()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("tsc-curve-probe : can't manage classes");
    const char *no_object = "tsc-curve-probe : no object in scene";
    if (!self->object) return self.fail(no_object);
    const bool is_mesh = is_probed_mesh(self->object);
    if (!is_mesh && !is_finite_element(self->object))
        return self.fail("tsc-curve-probe : object must be a Fe2d, Fe3d, Mesh2d or Mesh3d");
    if (!self->dynamic) return self.fail(no_object);
    if (!is_mesh && !g_has_superclass(self->dynamic, TimeStep))
        return self.fail("no timestep found");
    const TRIANG1D *curve = last_polygon(as_scene(self));
    if (!flow::require(curve, "no triang1d found", "tr")) return self.done(nullptr);
    send(self, "probe", curve);
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "curve-probe-send", timescene_curve_probe_send,
                  METHOD_UPDATES);

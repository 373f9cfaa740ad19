// The point probe: a layer shows the position, the element and the values of the function wherever
// the user clicks. Finite-element objects and call-back meshes word it differently.
#include "flow/probes/sampling.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/new_object.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::probes;

namespace
{

struct Wording {
    const char *element, *coordinate; // the labels; the second follows its number
    bool has_fixed_point;
};
constexpr Wording of_meshes = {"eindex    :", ". local coordinate   :", false};
constexpr Wording of_finite_elements = {
    "number-of-element    :", ".barycentric coordinate   :", true};

// What is known at a point. All is empty for one outside the mesh.
struct Reading {
    std::span<const double> point, coords, values;
    std::optional<int> element;
};

// Each class has one. It grows with the meshes and functions that it shows, and never shrinks.
class ValuePanel
{
public:
    explicit ValuePanel(const Wording &wording) : wording(wording) {}

    // next() waits for a button, and answers it. It sends what it has found to `show`.
    template <class Next> void run(int coordinates, int components, Next &&next)
    {
        const MANAGER *manager = send(Manager, "get-stdmgr");
        if (!manager) return;
        prepare(coordinates, components);
        Held held(layer);
        send(layer, "show");
        do send(manager, "check-refresh");
        while (next() != G_PICK_RIGHT);
        send(layer, "hide");
    }

    void show(const Reading &reading) const
    {
        const auto write = [&](int part, size_t first, size_t count, std::span<const double> data) {
            for (size_t i = 0; i < count; i++)
                set_line(part, first + i, i < data.size() ? number(data[i]) : " ----------");
        };
        write(position, 0, 3, reading.point);
        set_line(element, 0, reading.element ? format(" %d", *reading.element) : " NO ELEMENT");
        write(element, 1, parts[element].lines.size() - 1, reading.coords);
        write(values, 0, shown_components, reading.values);
    }

private:
    enum { position, element, values };
    struct Part {
        GROUP *group = nullptr;
        std::vector<ITEM *> lines; // from the top
    };

    static void hand_over(const void *group, const void *item)
    {
        send(group, "add-inter", item);
        send(item, "delete");
    }

    // What there was no memory for is made anew the next time.
    void prepare(int coordinates, int components)
    {
        try {
            if (!layer) make_layer();
            make_room(coordinates, components);
            write_labels();
        } catch (const std::bad_alloc &) {
            if (layer) send(layer, "delete");
            throw;
        }
    }

    void make_layer()
    {
        watch(layer, new_object(Layer, "Information on pick position"));
        for (Part &part : parts) {
            part = {new_object(Group, ""), {}};
            send(part.group, "change-border", bfBorder);
            hand_over(layer, part.group);
        }
        hand_over(layer, new_item(Textmessage, I_Text,
                                  "left  mouse-button : pick a point\nright mouse-button : EXIT",
                                  I_Size, -100.0, 2.7, I_FillMode, 6, I_End));
    }

    // Answers the height of the part. A group fills from its bottom, so that all lines are new.
    static double grow(Part &part, size_t count)
    {
        if (count > part.lines.size()) {
            for (ITEM *line : part.lines) send(part.group, "remove-inter", line);
            part.lines.resize(count);
            send(part.group, "set-pref-size", -100.0, count + 0.5);
            for (size_t i = count; i-- > 0;) {
                part.lines[i] = new_object(StaticText, "", "");
                send(part.lines[i], "set-pref-size", -100.0, 1.0);
                hand_over(part.group, part.lines[i]);
            }
        }
        return part.lines.size() + 0.5;
    }

    void make_room(int coordinates, int components)
    {
        shown_components = components;
        const double height = grow(parts[position], 3) + grow(parts[element], 1 + coordinates) +
                              grow(parts[values], components);
        send(layer, "set-pref-size", 12.0, height + 4);
        send(layer, "calc-inter");
    }

    void write_labels() const
    {
        for (const int part : {position, element, values})
            for (size_t i = 0; i < parts[part].lines.size(); i++) set_line(part, i, "");
    }

    std::string label(int part, size_t line) const
    {
        if (part == position) return format("%c    :", "xyz"[line]);
        if (part == values) return format("value[%zu]   :", line);
        return line == 0 ? wording.element : format("%zu%s", line - 1, wording.coordinate);
    }

    std::string number(double value) const
    {
        return wording.has_fixed_point ? " " + number_text(value) : format(" %g", value);
    }

    void set_line(int part, size_t line, const std::string &text) const
    {
        send(parts[part].lines[line], "set-text", (label(part, line) + text).c_str());
    }

    const Wording wording;
    LAYER *layer = nullptr;
    Part parts[3];
    size_t shown_components = 0;
};

template <class Mesh> void *probe_mesh(const char *no_mesh)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail(no_mesh);
    Mesh *mesh = self;
    const GENMESH_FDATA *chosen = required_probe_function(mesh);
    if (!chosen) return self.done();
    Held held(mesh);
    Evaluator function(chosen);
    static auto &panel = *new ValuePanel(of_meshes);
    const int coordinates = std::clamp<int>(mesh->dimension_of_coord, 0, MESH3D_MAX_VERTEX);
    panel.run(coordinates, function.dimension(), [&] {
        Located<ElementOf<Mesh>> at;
        VEC3 point;
        int key = G_PICK_RIGHT;
        send(mesh, "get-picked-point", &at.element, &at.coord[0], &point[0], &key);
        if (at.element)
            panel.show({point,
                        {at.coord, size_t(at.element->descr->dimension_of_coord)},
                        {function.at(at.element, at.coord), size_t(function.dimension())},
                        at.element->eindex});
        else if (key == G_PICK_LEFT)
            panel.show({});
        return key;
    });
    return self.done();
}

template <class Fe> void *probe_finite_elements(int corners, const char *no_object)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(no_object);
    Fe *object = self;
    FeFunction function(object);
    if (!function.require()) return self.done();
    Held held(object);
    static auto &panel = *new ValuePanel(of_finite_elements);
    panel.run(corners, function.dimension(), [&] {
        const PickedPoint at = pick_point(object);
        if (at.is_inside)
            panel.show({at.point.v, at.coords, function.at(at.element, at.coords), at.element});
        else if (at.key == G_PICK_LEFT)
            panel.show({});
        return at.key;
    });
    return self.done();
}

} // namespace

/// Shows the element, the local coordinates and the values of the function "probe" at each point
/// that the left mouse button picks, until the right one is pressed.
extern "C" void *mesh2d_point_probe_send()
{
    return probe_mesh<GENMESH2D>("no Mesh2d in point-probe-send");
}
ZL_PROJECT_METHOD("probe", Mesh2d, "point-probe-send", mesh2d_point_probe_send, METHOD_UPDATES);

/// Shows the element, the local coordinates and the values of the function "probe" at each point of
/// the clip plane that the left mouse button picks, until the right one is pressed.
extern "C" void *mesh3d_point_probe_send()
{
    return probe_mesh<GENMESH3D>("no Mesh3d in point-probe-send");
}
ZL_PROJECT_METHOD("probe", Mesh3d, "point-probe-send", mesh3d_point_probe_send, METHOD_UPDATES);

/// Shows the element, the barycentric coordinates and the values at each point that the left mouse
/// button picks, until the right one is pressed.
extern "C" void *fe2d_point_probe_send()
{
    return probe_finite_elements<FE2D>(3, "no Fe2d in point-probe-send");
}
ZL_PROJECT_METHOD("probe", Fe2d, "point-probe-send", fe2d_point_probe_send, METHOD_UPDATES);

/// Shows the element, the barycentric coordinates and the values at each point of the clip plane
/// that the left mouse button picks, until the right one is pressed.
extern "C" void *fe3d_point_probe_send()
{
    return probe_finite_elements<FE3D>(4, "point-probe-send");
}
ZL_PROJECT_METHOD("probe", Fe3d, "point-probe-send", fe3d_point_probe_send, METHOD_UPDATES);

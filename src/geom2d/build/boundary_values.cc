// The values of the boundary edges of a triangulation: picking a run of edges to set their value or
// to refine along them, showing the values in colour, and their names.
#include "geom2d/build/boundary_values.hh"

#include <string>

#include "devices/common/device_state.hh"
#include "fe/adapt/records.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"
#include "zolpa/triang/markers.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::triang;

int g_gridedit_border = -1;
CYCLE_BUTTON *g_set_bnd_button;

CYCLE_BUTTON *geom2d::boundary_value_button()
{
    if (!g_set_bnd_button) {
        const BUTTON_LABEL choices[] = {{1, "set: ruler"}, {-1, "set: default (-1)"}, {}};
        watch(g_set_bnd_button,
              send(ComboButton, "new-instance", nullptr, nullptr, "mode", choices));
    }
    return g_set_bnd_button;
}

namespace
{

int low_part(int value)
{
    return value % 65536;
}

int high_part(int value)
{
    return value - low_part(value);
}

// A value that has only one of the two parts leaves the other one as it is.
int changed_value(int old, int value)
{
    if (!high_part(value)) return high_part(old) + value;
    return low_part(value) ? value : value + low_part(old);
}

// ---- names

struct Description {
    int id; // 0: the place is free
    std::string name;
};
std::vector<Description> descriptions;

auto find_description(int id)
{
    return std::find_if(descriptions.begin(), descriptions.end(),
                        [&](const Description &each) { return each.id == id; });
}

std::string label_of(int value)
{
    for (const auto &[id, name] : descriptions)
        if (id == value || (high_part(value) && high_part(id) == high_part(value))) return name;
    return std::to_string(value);
}

// ---- runs of edges

// The edge opposite a corner of a triangle.
struct Edge {
    int triangle, corner;
    auto operator<=>(const Edge &) const = default;
};

// The boundary edge of the picked triangle that lies nearest to the pointer.
bool find_picked_edge(const TRIANG2D *mesh, const PickLoop &picks, Edge &edge)
{
    VEC3 weights;
    edge = {picks.picked_triangle(weights), -1};
    for (int k = 0; k < 3 && edge.triangle >= 0; k++)
        if (mesh->neighbour[edge.triangle][k] < 0 &&
            (edge.corner < 0 || weights[k] < weights[edge.corner]))
            edge.corner = k;
    return edge.corner >= 0;
}

// With the surface on the left as seen along z. None when the two lie on different loops.
std::vector<Edge> edges_between(const TRIANG2D *mesh, Edge first, Edge last)
{
    std::vector<Edge> run = {first};
    int ahead =
        signed_area(mesh, first.triangle) >= 0 ? previous(first.corner) : next(first.corner);
    Star star;
    for (Edge edge = first; edge != last;) {
        // Leaving through the boundary itself, the star runs from there to the next edge.
        if (!star.collect(mesh, edge.triangle, ahead, edge.corner)) return {};
        const Star::Member &end = star.members.back();
        edge = {end.element, end.exit};
        ahead = end.entry();
        if (edge == first || int(run.size()) > 3 * mesh->number_of_elements) return {};
        run.push_back(edge);
    }
    return run;
}

// The user picks the first and the last edge, and confirms. None when he gives up.
std::vector<Edge> pick_run(const TRIANG2D *mesh, PickLoop &picks)
{
    std::vector<Edge> run;
    bool complete = false;
    while (picks.next()) {
        if (picks.key == G_PICK_MIDDLE && complete) return run;
        Edge edge;
        if (picks.key != G_PICK_LEFT || complete || !find_picked_edge(mesh, picks, edge)) continue;
        std::vector<Edge> found = edges_between(mesh, run.empty() ? edge : run[0], edge);
        if (found.empty()) continue;
        complete = !run.empty();
        run = std::move(found);
        picks.redraw([&] {
            for (auto [triangle, corner] : run)
                g_mark_boundary(mesh, triangle, corner, Vec3(1, 0.2, 0.2));
        });
    }
    return {};
}

// ---- the picture

template <class Visit> void for_each_boundary_edge(const TRIANG2D *mesh, Visit visit)
{
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            if (mesh->neighbour[e][k] < 0) visit(Edge{e, k}, mesh->neighbour[e][k]);
}

// From red to yellow.
Vec3 color_of(size_t index, size_t count)
{
    return {1, index / (count - 0.999), 0};
}

void draw_legend(GRAPHICDEVICE *device, const std::vector<int> &values, Vec3 place)
{
    const SavedAttribute<VEC3> color(device, G_LINE_COLOR);
    const SavedMatrix model(device, G_MATRIX_MODEL), view(device, G_MATRIX_VIEW),
        projection(device, G_MATRIX_PROJECTION);
    for (size_t i = 0; i < values.size(); i++, place[1] -= 0.05) {
        set(device, G_LINE_COLOR, color_of(i, values.size()).v);
        device->move(place + Vec3(-0.01, 0.01, 0));
        device->draw(place + Vec3(-0.06, 0.01, 0));
        device->text(place, label_of(values[i]).c_str());
    }
}

} // namespace

int g_add_bnd_descrition(int id, const char *name)
try {
    if (!name) return error("adding of boundary\ndescriptor not successful");
    auto place = find_description(0);
    if (place == descriptions.end()) place = descriptions.emplace(place);
    *place = {id, std::string(name).substr(0, 19)};
    const std::string text = format("set: %s", name);
    BUTTON_LABEL choice = {id, text.c_str()};
    return geom2d::boundary_value_button() && send(g_set_bnd_button, "add-label", &choice);
} catch (...) {
    return without_memory(__func__);
}

int g_del_bnd_descrition(int id)
{
    const auto place = find_description(id);
    if (!id || place == descriptions.end())
        return error("deleting of boundary\ndescriptor not successful");
    place->id = 0;
    if (g_set_bnd_button) send(g_set_bnd_button, "remove-label", id);
    return 1;
}

/// Lets the user pick a run of boundary edges, and gives them `value`: for 0 the one that is chosen
/// on `g_set_bnd_button`, for 1 that of `g_gridedit_border`. A value that is a multiple of 65536,
/// or lies above -65536, replaces only that part of the old ones. `button` is the one that sends
/// this, or NULL.
extern "C" void *triang2d_change_bnd_prop(int value, const void * /* button */)
{
    ZL_RECEIVER(TRIANG2D);
    // Scenes pass the message on without its arguments.
    if (value == 0 && g_set_bnd_button) send(g_set_bnd_button, "get-value", &value);
    if (value == 1) value = g_gridedit_border;
    if (value >= 0) return self.fail("change-bnd-prop : boundary values are negative");
    TRIANG2D *mesh = self;
    if (!is_linked(mesh)) return self.done(nullptr);
    PickLoop picks(mesh, "left  : pick first/last segment", "middle: change/choose value and exit",
                   "right : exit");
    const std::vector<Edge> run = pick_run(mesh, picks);
    if (!run.empty() && !begin_change(mesh)) return self.done(nullptr);
    for (auto [e, k] : run) mesh->neighbour[e][k] = changed_value(mesh->neighbour[e][k], value);
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "change-bnd-prop", triang2d_change_bnd_prop, changes);

/// Lets the user pick a run of boundary edges, and bisects the triangles along it.
extern "C" void *adapt2d_refine_border_segment()
{
    ZL_RECEIVER(ADAPT2D);
    auto *mesh = reinterpret_cast<TRIANG2D *>(static_cast<ADAPT2D *>(self));
    if (!is_linked(mesh)) return self.done(nullptr);
    if (!self->refine) send(self, "set-rfc-field-send");
    if (!adapt::has_records<ADAPT2D>(self)) return self.done(nullptr);
    auto clear_marks = [&] {
        for (int e = 0; e < self->number_of_elements; e++) self->refine[e].flag = 0;
    };
    clear_marks();
    PickLoop picks(mesh, "left  : pick first/last segment", "middle: refine and exit",
                   "right : exit");
    std::vector<Edge> run = pick_run(mesh, picks);
    std::sort(run.begin(), run.end());
    for (const Edge &edge : run) {
        self->refine[edge.triangle].flag = G_REFINE;
        if (!send(self, "refine-local")) return self.done(nullptr);
        clear_marks();
    }
    picks.redraw();
    return self.done();
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "refine-border-segment", adapt2d_refine_border_segment,
                  changes);

/// Displays the triangulation with a colour for each value of its boundary edges, and a legend
/// whose place two rulers set.
extern "C" void *triang2d_show_bnd_prop_disp()
{
    ZL_RECEIVER(TRIANG2D);
    static double x_pos = 0.6, y_pos = 0.8;
    show_panel(triang2d_show_bnd_prop_disp, [] {
        return Panel{new_item(
            Group, I_Name, "triang2d-show-bnd-prop", I_Border, bfBorder | bfTitle, I_Size, 12.0,
            3.6, I_Item, send(Ruler, "new-instance", &x_pos, "x-xoord decription", dfDouble),
            I_Item, send(Ruler, "new-instance", &y_pos, "y-xoord decription", dfDouble), I_End)};
    });
    GRAPHICDEVICE *device = graphic_device();
    if (!device || !is_linked<TRIANG2D>(self)) return self.done(nullptr);
    std::vector<int> values;
    auto index_of = [&](int value) {
        return size_t(std::find(values.begin(), values.end(), value) - values.begin());
    };
    for_each_boundary_edge(self, [&](Edge, int value) {
        if (index_of(value) == values.size()) values.push_back(value);
    });
    send(self, "display");
    for_each_boundary_edge(self, [&](Edge edge, int value) {
        g_mark_boundary(self, edge.triangle, edge.corner, color_of(index_of(value), values.size()));
    });
    draw_legend(device, values, {x_pos, y_pos, 0.1});
    return self.done();
}
ZL_METHOD(Triang2d, "show-bnd-prop-disp", triang2d_show_bnd_prop_disp, METHOD_UPDATES);

/// Shows the picture of "show-bnd-prop-disp" until the right mouse button is pressed.
extern "C" void *triang2d_show_border_prop()
{
    ZL_RECEIVER(TRIANG2D);
    PickLoop picks(self, "", "", "press right mousebutton to exit");
    picks.show([&] { send(self, "show-bnd-prop-disp"); });
    while (picks.next()) {
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "show-border-prop", triang2d_show_border_prop,
                  METHOD_UPDATES);

/// Moves the ends of the edges with the value `g_gridedit_border` onto the circle that they roughly
/// lie on, in the plane of x and y.
extern "C" void *triang2d_circle_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("circle : failed");
    TRIANG2D *mesh = self;
    if (!is_linked(mesh) || !own_arrays(mesh)) return self.done(nullptr);
    std::vector<int> ends;
    for_each_boundary_edge(mesh, [&](Edge edge, int value) {
        if (value != g_gridedit_border) return;
        for (int k : {next(edge.corner), previous(edge.corner)})
            ends.push_back(mesh->vertex[edge.triangle][k]);
    });
    auto flat = [&](int point) { return Vec3(mesh->x[point], mesh->y[point], 0); };
    Vec3 centre;
    double radius = 0;
    for (int point : ends) centre += flat(point) / double(ends.size());
    for (int point : ends) radius += length(flat(point) - centre) / double(ends.size());
    for (int point : ends) {
        const Vec3 way = flat(point) - centre;
        if (way == Vec3() || std::abs(length(way) - radius) <= 1e-6 * std::min(radius, 1.0))
            continue;
        const Vec3 moved = centre + radius * unit(way);
        mesh->x[point] = moved[0];
        mesh->y[point] = moved[1];
    }
    return self.done(send(mesh, "follow-points"));
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "circle-send", triang2d_circle_send, changes);

// Two displays that walk through the hierarchy of a 2d mesh, one element at a time: "inspect-disp"
// marks the element and reports on it, "debug-disp" stacks it above its ancestors.
#include "kernel/system/text.hh"
#include "mesh/functions/evaluator.hh"
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/frame.hh"
#include "meshdisp/inspectors/element_path.hh"
#include "meshdisp/inspectors/texts_apart.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::display;

namespace
{

constexpr Vec3 red = {1, 0, 0}, blue = {0, 0, 1};
constexpr Range distance = {.min = -100000, .max = 100000};

struct Inspector {
    ElementPath path;
    int show_mesh_on = 1, show_values = 0, show_vindex = 0, show_vertex = 0;
};

// Shrunken elements within blue outlines.
void draw_mesh(const Frame &frame)
{
    send(frame.object, "shrink-disp");
    const SavedAttribute color(frame.dev, G_LINE_COLOR, blue);
    const int mode = frame.dev->grid_patch;
    send(frame.dev, "set-grid-patch", G_GRID);
    send(frame.object, "display");
    send(frame.dev, "set-grid-patch", mode);
}

const GENMESH_FDATA *shown_function(const Frame &frame)
{
    return slot_function(frame.object, "scalar", "vector", "default");
}

// Short, or it would run into that of the next vertex.
std::string coordinates_text(const HELEMENT2D *element, int vertex)
{
    const double *point = element->vertex[vertex];
    std::string text = format("%.4g %.4g", point[0], point[1]);
    return element->mesh->dimension_of_world == 2 ? text : text + format(" %.4g", point[2]);
}

bool fits(const HELEMENT2D *element)
{
    return vertex_count(element) >= 3 && vertex_count(element) <= MESH3D_MAX_VERTEX;
}

} // namespace

// ---- the inspector

namespace
{

struct : Inspector {
    double offset = 0.05;
    int shell = 1, window = 1;
} inspector;

std::string values_text(const GENMESH_FDATA *f_data, HELEMENT2D *element, int vertex)
{
    Evaluator function(f_data);
    std::string text;
    for (double value : std::span(function.at_vertex(element, vertex), function.dimension()))
        text += format("%f ", value);
    return text;
}

void mark_element(GRAPHICDEVICE *dev, HELEMENT2D *element, const GENMESH_FDATA *function)
{
    VEC3 points[MESH3D_MAX_VERTEX];
    const Corners corners = shrink(corners_of(element, points), 0.9, points);
    const Vec3 lift = normal_of(corners) * inspector.offset;
    for (int i = 0; i < vertex_count(element); i++) (lift + Vec3(points[i])).copy_to(points[i]);
    {
        const SavedAttribute<Vec3> color(dev, G_LINE_COLOR);
        const SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
        draw_in_color(dev, corners, red);
    }
    std::vector<TextAt> texts;
    for (int i = 0; inspector.window && i < vertex_count(element); i++) {
        std::string text;
        auto write = [&](const std::string &part) { text += (text.empty() ? "" : "  ") + part; };
        if (inspector.show_vindex && element->vindex) write(format("%4d", element->vindex[i]));
        if (inspector.show_vertex) write(coordinates_text(element, i));
        if (inspector.show_values && function) write(values_text(function, element, i));
        if (!text.empty()) texts.push_back({0.2 * lift + corners[i], text});
    }
    write_apart(dev, texts);
}

void report_element(HELEMENT2D *element, const GENMESH_FDATA *function)
{
    const int n = vertex_count(element);
    if (inspector.show_vindex && element->vindex) {
        fprintf(stderr, "helement->vindex[]: ");
        for (int index : std::span(element->vindex, n)) fprintf(stderr, "%4d ", index);
        fprintf(stderr, "\n");
    }
    if (inspector.show_vertex) {
        fprintf(stderr, "helement->vertex[][]:\n");
        for (const double *point : std::span(element->vertex, n))
            fprintf(stderr, "x:%4f   y:%4f   z:%4f \n", point[0], point[1], point[2]);
    }
    for (int i = 0; inspector.show_values && function && i < n; i++)
        fprintf(stderr, "Funktionswert am Knoten %d: %s\n", i,
                values_text(function, element, i).c_str());
}

template <class Step> void *step_inspector(Step step)
{
    ZL_RECEIVER(GENMESH2D);
    step(inspector.path);
    return self.done();
}

} // namespace

/// Marks one element in red, and writes its vertices and values into the picture and onto the error
/// stream. The buttons of the panel step through the hierarchy.
extern "C" void *genmesh2d_inspect_disp()
{
    static ControlPanel panel("genmesh2d-inspect",
                              {checkbox("show mesh", inspector.show_mesh_on, 0.5),
                               checkbox("show function values", inspector.show_values, 0.5),
                               checkbox("show indeces", inspector.show_vindex, 0.5),
                               checkbox("show coord's", inspector.show_vertex, 0.5),
                               checkbox("output to shell", inspector.shell, 0.5),
                               checkbox("output to window", inspector.window, 0.5),
                               button("first macro", "inspect-first-macro", 0.5),
                               button("next macro", "inspect-next-macro", 0.5),
                               button("first child", "inspect-first-child", 0.5),
                               button("next child", "inspect-next-child", 0.5),
                               ruler("offset", inspector.offset, distance)});
    FrameOf<GENMESH2D> frame(genmesh2d_inspect_disp, {"genmesh2d-inspect: No genmesh!", "genmesh"});
    if (!frame) return frame.done();
    GENMESH2D *mesh = frame.mesh;
    const GENMESH_FDATA *function = shown_function(frame);
    frame.show(panel);
    if (!inspector.path.is_empty()) {
        const auto found = inspector.path.follow(mesh);
        if (!found.element) return frame.fail("genmesh-inspect: no first macro element!");
        if (found.lacks_sibling) fprintf(stderr, "genmesh-inspect: next-child returned NULL.\n");
        if (fits(found.element)) mark_element(frame.dev, found.element, function);
        if (inspector.shell) report_element(found.element, function);
    }
    if (inspector.shell && (inspector.show_vertex || inspector.show_vindex))
        fprintf(stderr, "\n=====================================\n");
    if (!inspector.show_mesh_on) return frame.done();
    frame.change_variable(mesh->level_of_interest,
                          std::min(inspector.path.depth(), mesh->max_level));
    frame.change_variable(mesh->threshold, 0);
    draw_mesh(frame);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "inspect-disp", genmesh2d_inspect_disp, METHOD_UPDATES);

/// Selects the first macro element for "inspect-disp".
extern "C" void *genmesh2d_inspect_first_macro()
{
    return step_inspector([](ElementPath &path) { path.go_to_macro(0); });
}
ZL_METHOD(GenMesh2d, "inspect-first-macro", genmesh2d_inspect_first_macro, changes);

/// Selects the next macro element, after the last one the first.
extern "C" void *genmesh2d_inspect_next_macro()
{
    return step_inspector([](ElementPath &path) { path.go_to_macro(path.macro + 1); });
}
ZL_METHOD(GenMesh2d, "inspect-next-macro", genmesh2d_inspect_next_macro, changes);

/// Selects the first child of the selected element, if it has one.
extern "C" void *genmesh2d_inspect_first_child()
{
    return step_inspector([](ElementPath &path) { path.go_to_first_child(); });
}
ZL_METHOD(GenMesh2d, "inspect-first-child", genmesh2d_inspect_first_child, changes);

/// Selects the next sibling, after the last one the parent.
extern "C" void *genmesh2d_inspect_next_child()
{
    return step_inspector([](ElementPath &path) { path.go_to_next_child(); });
}
ZL_METHOD(GenMesh2d, "inspect-next-child", genmesh2d_inspect_next_child, changes);

// ---- the chain of ancestors

namespace
{

struct : Inspector {
    double level_scale = 0.1;
} debugger;

// The steps. Each leaves the mesh's level of interest at the selected element, and answers whether
// it has led where it was meant to.
class Steps
{
public:
    explicit Steps(GENMESH2D *mesh) : mesh(mesh) {}

    bool first_macro()
    {
        path.go_to_macro(0);
        return arrive();
    }
    bool next_macro()
    {
        path.go_to_macro(path.macro + 1);
        if (!path.follow(mesh).has_wrapped) return arrive();
        const bool has_arrived = first_macro();
        g_msgbox("Beep!", "Last macro reached,\nproceed with first macro!", mbfOk);
        return has_arrived;
    }
    bool first_child()
    {
        const int depth = path.depth();
        path.go_to_first_child();
        return arrive() && path.depth() > depth;
    }
    bool next_child()
    {
        if (path.depth() == 0) {
            g_errorbox("hmesh2d-debug: next child called on macro helement!", __FILE__, __LINE__,
                       "dummy->helement->parent");
            return false;
        }
        path.go_to_next_child();
        return arrive();
    }
    bool first_element() { return first_macro() && first_leaf(); }
    bool next_element()
    {
        for (int depth; (depth = path.depth()) > 0 && next_child();)
            if (path.depth() == depth) return first_leaf();
        return next_macro() && first_leaf();
    }

private:
    bool arrive()
    {
        if (!path.follow(mesh).element) path = {};
        mesh->level_of_interest = path.depth();
        return !path.is_empty();
    }
    bool first_leaf()
    {
        while (first_child()) continue;
        return true;
    }

    GENMESH2D *const mesh;
    ElementPath &path = debugger.path;
};

// A step with a complaint needs a selected element.
void *step_debugger(bool (Steps::*step)(), const Complaint &nothing_selected = nullptr)
{
    ZL_RECEIVER(GENMESH2D);
    const auto &[text, expression, where] = nothing_selected;
    if (!text || !debugger.path.is_empty()) return self.done_if((Steps(self).*step)());
    g_errorbox(text, where.file, where.line, expression);
    return self.done(nullptr);
}

const Complaint no_element = {"hmesh2d-debug: No first helement!", "dummy"};

void draw_chain(GRAPHICDEVICE *dev, HELEMENT2D *element, int level, const GENMESH_FDATA *function)
{
    if (level > 0) draw_chain(dev, element->parent, level - 1, function);
    if (!fits(element)) return;
    VEC3 points[MESH3D_MAX_VERTEX];
    const Corners corners = corners_of(element, points);
    for (int i = 0; i < vertex_count(element); i++)
        points[i][2] = debugger.level_scale * level + 0.01;
    draw_outline(dev, corners);
    std::vector<TextAt> texts;
    for (int i = 0; i < vertex_count(element); i++) {
        auto write = [&](const std::string &text) { texts.push_back({points[i], text}); };
        if (debugger.show_vindex && element->vindex) write(format("%4d", element->vindex[i]));
        if (level != element->mesh->level_of_interest) continue;
        if (debugger.show_values && function)
            write(format("%f", *Evaluator(function).at_vertex(element, i)));
        if (debugger.show_vertex) write(coordinates_text(element, i));
    }
    write_apart(dev, texts);
}

// The texts would stand in the same place, so they exclude each other.
Control text_box(const char *label, int &flag)
{
    return checkbox(label, flag, 0.5).active_when([&flag](const Frame &frame) {
        if (&flag == &debugger.show_values && !shown_function(frame)) return false;
        return flag || !(debugger.show_values || debugger.show_vindex || debugger.show_vertex);
    });
}

} // namespace

/// Draws the selected element and its ancestors as outlines, each at a height according to its
/// level. The buttons of the panel step through the hierarchy.
extern "C" void *hmesh2d_debug_disp()
{
    static ControlPanel panel("hmesh2d-debug",
                              {checkbox("show mesh", debugger.show_mesh_on, 0.5),
                               text_box("show function values", debugger.show_values),
                               text_box("show indeces", debugger.show_vindex),
                               text_box("show coord's", debugger.show_vertex),
                               ruler("level scale", debugger.level_scale, distance),
                               button("first macro", "debug-first-macro", 0.5),
                               button("next macro", "debug-next-macro", 0.5),
                               button("first child", "debug-first-child", 0.5),
                               button("next child", "debug-next-child", 0.5),
                               button("first element", "debug-first-element", 0.5),
                               button("next element", "debug-next-element", 0.5)});
    FrameOf<GENMESH2D> frame(hmesh2d_debug_disp, {"hmesh2d-debug: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    frame.show(panel);
    if (debugger.show_mesh_on) draw_mesh(frame);
    frame.change(G_TEXT_COLOR, red);
    ElementPath path = debugger.path; // a coarser mesh in the same picture must not cut it
    if (const auto found = path.follow(frame.mesh); found.element)
        draw_chain(frame.dev, found.element, path.depth(), shown_function(frame));
    return frame.done();
}
ZL_METHOD(HMesh2d, "debug-disp", hmesh2d_debug_disp, METHOD_UPDATES);

/// Selects the first macro element for "debug-disp". Like the other steps, it sets the level of
/// interest to that of the selected element.
extern "C" void *hmesh2d_debug_first_macro()
{
    return step_debugger(&Steps::first_macro);
}
ZL_METHOD(HMesh2d, "debug-first-macro", hmesh2d_debug_first_macro, changes);

/// Selects the next macro element; after the last one, with a message, the first.
extern "C" void *hmesh2d_debug_next_macro()
{
    return step_debugger(&Steps::next_macro, {"hmesh2d-debug: No macro element!", "current_dummy"});
}
ZL_METHOD(HMesh2d, "debug-next-macro", hmesh2d_debug_next_macro, changes);

/// Selects the first child of the selected element. Returns NULL for a leaf.
extern "C" void *hmesh2d_debug_first_child()
{
    return step_debugger(&Steps::first_child, no_element);
}
ZL_METHOD(HMesh2d, "debug-first-child", hmesh2d_debug_first_child, changes);

/// Selects the next sibling, after the last one the parent.
extern "C" void *hmesh2d_debug_next_child()
{
    return step_debugger(&Steps::next_child, no_element);
}
ZL_METHOD(HMesh2d, "debug-next-child", hmesh2d_debug_next_child, changes);

/// Selects the first leaf.
extern "C" void *hmesh2d_debug_first_element()
{
    return step_debugger(&Steps::first_element);
}
ZL_METHOD(HMesh2d, "debug-first-element", hmesh2d_debug_first_element, changes);

/// Selects the next leaf, depth first.
extern "C" void *hmesh2d_debug_next_element()
{
    return step_debugger(&Steps::next_element, no_element);
}
ZL_METHOD(HMesh2d, "debug-next-element", hmesh2d_debug_next_element, changes);

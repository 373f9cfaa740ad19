// The inspector of 3d call-back meshes: the user steps through the hierarchy, and sees one element
// among the others of its level, with a report on it.
#include "kernel/system/text.hh"
#include "mesh/core/descent.hh"
#include "mesh3d/elements/element_report.hh"
#include "mesh3d/elements/shrunken.hh"
#include "meshdisp/inspectors/element_path.hh"
#include "meshdisp/inspectors/texts_apart.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;

namespace
{

constexpr Vec3 red = {1, 0, 0}, blue = {0, 0, 1}, orange = {1, 0.5, 0};

ElementPath path;
ReportTopics topics;
int macro_count = 0; // of the mesh that is shown
int use_threshold = 0, show_mesh_on = 1, show_elts_on = 1, show_index_win = 0;
double size = 0.99;

Control macro_ruler()
{
    Control control = ruler("select macro element", path.macro, {.offset = -1});
    control.refresh = [](ITEM *item, Frame &) {
        if (reinterpret_cast<BAR1D *>(item)->max_value != macro_count - 1) {
            send(item, "set-min-max", -1.0, macro_count - 1.0);
            send(item, "set-scale", macro_count + 1.0);
        }
        send(item, "update"); // the buttons change its variable
    };
    return control;
}

std::vector<Control> controls()
{
    return {subpanel("select element to inspect",
                     {macro_ruler(), button("first macro", "inspect-first-macro", 0.5),
                      button("next macro", "inspect-next-macro", 0.5),
                      button("first child", "inspect-first-child", 0.5),
                      button("next child", "inspect-next-child", 0.5),
                      button("parent", "inspect-parent", 0.5),
                      button("no element", "inspect-none", 0.5)}),
            subpanel("graphic output", {checkbox("show mesh", show_mesh_on, 0.5),
                                        checkbox("show elements", show_elts_on, 0.5),
                                        checkbox("show boundary faces", topics.boundary, 0.5),
                                        checkbox("show indices", show_index_win, 0.5)}),
            subpanel("shell output", {checkbox("vertex coordinates", topics.coordinates, 0.5),
                                      checkbox("function values", topics.function, 0.5),
                                      checkbox("funct. error est.", topics.function_errors, 0.5),
                                      checkbox("geom. error est.", topics.geometry_errors, 0.5),
                                      checkbox("parent information", topics.parent, 0.5),
                                      checkbox("element type", topics.type, 0.5)}),
            checkbox("use function threshold", use_threshold),
            slider("shrink-factor inspect", size, {0.01, 1})};
}

void draw_element(GRAPHICDEVICE *dev, HELEMENT3D *element)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
    SavedAttribute<Vec3> line_color(dev, G_LINE_COLOR);
    const bool marks = topics.boundary && type->boundary && dev->grid_patch != G_GRID;
    for_each_shrunken_face(type, element->vertex, size, [&](Corners corners, int face) {
        draw_in_color(dev, corners, marks && type->boundary(element, face) ? orange : red);
    });
    const Vec3 centre = centre_of(type, element->vertex);
    std::vector<TextAt> texts;
    for (int i = 0; show_index_win && i < vertex_count(element); i++)
        texts.push_back({Vec3(element->vertex[i]) * 1.1 - centre * 0.1,
                         format("%d", vertex_number(element, i))});
    write_apart(dev, texts);
}

// With "use function threshold" the path ends where the other displays would stop.
void cut_at_threshold(GENMESH3D *mesh, const GENMESH_FDATA *function)
{
    const auto found = ElementPath(path).follow(mesh);
    for (HELEMENT3D *element = found.element; element; element = element->parent)
        if (is_fine_for_function(function, element) || element->level > mesh->level_of_interest)
            path.children.resize(std::clamp(element->level, 0, path.depth()));
}

void inspect(MeshFrame<GENMESH3D> &frame)
{
    if (path.is_empty()) return path.go_to_macro(-1);
    path.macro %= macro_count;
    if (use_threshold) cut_at_threshold(frame.mesh, frame.context.f_data);
    const int wanted = path.depth();
    const auto found = path.follow(frame.mesh);
    if (path.depth() < wanted)
        fprintf(stderr, "genmesh-inspect: %s-child returned NULL.\n",
                found.lacks_sibling ? "next" : "first");
    if (!found.element || !fits_buffers(found.element)) return;
    draw_element(frame.dev, found.element);
    report_element(found.element, frame.context.f_data, topics);
}

void draw_surroundings(MeshFrame<GENMESH3D> &frame)
{
    GENMESH3D *mesh = frame.mesh;
    if (!use_threshold) mesh->level_of_interest = path.depth();
    if (show_elts_on) {
        GENMESH_FDATA *function = use_threshold ? nullptr : frame.context.f_data;
        const double threshold = function ? std::exchange(function->threshold, 0) : 0;
        send(mesh, "shrink-disp");
        if (function) function->threshold = threshold;
    }
    if (!show_mesh_on) return;
    if (!use_threshold) frame.change_variable(mesh->threshold, 0.0);
    frame.change(G_LINE_COLOR, blue);
    frame.at_end(
        [dev = frame.dev, mode = frame.dev->grid_patch] { send(dev, "set-grid-patch", mode); });
    send(frame.dev, "set-grid-patch", G_GRID);
    send(mesh, "display");
}

template <class Step> void *take_step(Step step)
{
    ZL_RECEIVER(GENMESH3D);
    step();
    return self.done();
}

} // namespace

/// Shows one element in red among the others of its level, and writes on the error stream what the
/// panel asks about it. The other methods that begin with "inspect-" choose the element, for all
/// meshes alike.
extern "C" void *genmesh3d_inspect_disp()
{
    static ControlPanel panel("genmesh3d-inspect", controls());
    MeshFrame<GENMESH3D> frame(genmesh3d_inspect_disp,
                               {"genmesh3d-inspect: No genmesh!", "genmesh"});
    if (!frame) return frame.done();
    GENMESH3D *mesh = frame.mesh;
    frame.use_function("scalar", "vector", "default");
    if (!use_threshold)
        frame.change_variable(mesh->level_of_interest, std::min(path.depth(), mesh->max_level));
    macro_count = 0;
    for_each_macro(mesh, 0, [](HELEMENT3D *) { macro_count++; });
    if (macro_count) inspect(frame);
    frame.show(panel);
    if (!macro_count) return frame.fail("genmesh-inspect: no first macro element!");
    draw_surroundings(frame);
    return frame.done();
}
ZL_METHOD(GenMesh3d, "inspect-disp", genmesh3d_inspect_disp, METHOD_UPDATES);

/// Chooses the first macro element.
extern "C" void *genmesh3d_inspect_first_macro()
{
    return take_step([] { path.go_to_macro(0); });
}
ZL_METHOD(GenMesh3d, "inspect-first-macro", genmesh3d_inspect_first_macro, 0);

/// Chooses the next macro element, and after the last one the first.
extern "C" void *genmesh3d_inspect_next_macro()
{
    return take_step([] { path.go_to_macro(path.macro + 1 == macro_count ? 0 : path.macro + 1); });
}
ZL_METHOD(GenMesh3d, "inspect-next-macro", genmesh3d_inspect_next_macro, 0);

/// Chooses the element's first child.
extern "C" void *genmesh3d_inspect_first_child()
{
    return take_step([] { path.go_to_first_child(); });
}
ZL_METHOD(GenMesh3d, "inspect-first-child", genmesh3d_inspect_first_child, 0);

/// Chooses the next child of the same parent, and after the last one the parent.
extern "C" void *genmesh3d_inspect_next_child()
{
    return take_step([] { path.go_to_next_child(); });
}
ZL_METHOD(GenMesh3d, "inspect-next-child", genmesh3d_inspect_next_child, 0);

/// Chooses the element's parent.
extern "C" void *genmesh3d_inspect_parent()
{
    return take_step([] { path.children.resize(std::max(path.depth() - 1, 0)); });
}
ZL_METHOD(GenMesh3d, "inspect-parent", genmesh3d_inspect_parent, 0);

/// Chooses no element.
extern "C" void *genmesh3d_inspect_none()
{
    return take_step([] { path.go_to_macro(-1); });
}
ZL_METHOD(GenMesh3d, "inspect-none", genmesh3d_inspect_none, 0);

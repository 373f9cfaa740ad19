// The elements of a 3d call-back mesh, each shrunken towards its centre: all of them, or those that
// a test picks out.
#include "mesh/core/descent.hh"
#include "mesh3d/elements/shrunken.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;

namespace
{

template <class Points>
void draw_shrink(GRAPHICDEVICE *dev, HELEMENT3D *element, const Points &points, double size)
{
    if (!fits_buffers(element)) return;
    for_each_shrunken_face(element->descr, points, size,
                           [&](Corners corners, int) { draw_polygon(dev, corners); });
}

// ---- the choices of a Mesh3d

using Selection = int (*)(HELEMENT3D *element, void *data);

double edt_par = 0;
int focus_elem = 0;
int boundary = 0;
struct Slab {
    double width = 1, d = 0;
    Vec3 normal = {0, 0, 0.1};
} layer;

int f_focus_elem(HELEMENT3D *element, void *index)
{
    return element->eindex == *static_cast<int *>(index);
}

int f_layer(HELEMENT3D *element, void *data)
{
    const Slab &slab = *static_cast<Slab *>(data);
    return std::abs(dot(centre_of(element->descr, element->vertex), slab.normal) - slab.d) <
           slab.width;
}

int f_boundary_elem(HELEMENT3D *element, void *data)
{
    const int wanted = *static_cast<int *>(data);
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    if (!wanted) return touches_boundary(element);
    for (int face = 0; type->boundary && face < type->number_of_polygons; face++)
        if (type->boundary(element, face) == wanted) return true;
    return false;
}

// As a ruler has it by itself.
constexpr Range unbounded = {.scale = 10, .offset = -1};

Control factor_ruler()
{
    return custom([] {
        return send(Bounded_Ruler, "new-instance", &edt_par, "shrink-disp", dfDouble, 0.0, 1.0);
    });
}

void *show_selected(void *(*display)(), ControlPanel &panel, Selection selection, void *data,
                    const char *complaint = "shrink-disp : can't manage classes")
{
    Frame frame(display, complaint);
    if (!frame) return frame.done();
    frame.show(panel);
    return send(frame.object, "shrink", edt_par, selection, data) ? frame.done() : frame.fail();
}

} // namespace

/// Draws every element at the level of interest shrunken towards its centre.
extern "C" void *genmesh3d_shrink_disp()
{
    static double size = 0.8;
    static ControlPanel panel("genmesh3d-shrink", {slider("shrink-factor", size, {0.01, 1})});
    MeshFrame<GENMESH3D> frame(genmesh3d_shrink_disp, {"genmesh3d-shrink: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    frame.use_function("scalar", "vector", "default");
    frame.show(panel);
    frame.walk<Positions<HELEMENT3D>>([&](HELEMENT3D *element, MESH_POINTS &shown) {
        draw_shrink(frame.dev, element, shown.point, size);
    });
    return frame.done();
}
ZL_METHOD(GenMesh3d, "shrink-disp", genmesh3d_shrink_disp, METHOD_UPDATES);

/// Draws the elements for which selection(element, data) is not 0, or all when it is NULL. With the
/// factor 0 they have their size, and towards 1 they shrink to their centres.
extern "C" void *mesh3d_shrink(double factor, Selection selection, void *data)
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("shrink : can't manage classes");
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.done(nullptr);
    if (std::abs(factor - 1) < 1e-4) factor = factor > 1 ? 1.0001 : 0.9999;
    GENMESH3D *mesh = self;
    for_each_macro(mesh, FILL_COORD, [&](HELEMENT3D *element) {
        if (!selection || selection(element, data))
            draw_shrink(dev, element, element->vertex, 1 - factor);
    });
    return self.done();
}
ZL_METHOD(Mesh3d, "shrink", mesh3d_shrink, METHOD_UPDATES);

/// Sends "shrink" for all elements, with the factor of the panel.
extern "C" void *mesh3d_shrink_disp()
{
    static ControlPanel panel("mesh3d-shrink-disp", {factor_ruler()});
    return show_selected(mesh3d_shrink_disp, panel, nullptr, nullptr);
}
ZL_METHOD(Mesh3d, "shrink-disp", mesh3d_shrink_disp, METHOD_UPDATES);

/// As "shrink-disp", but only for the element of one eindex.
extern "C" void *mesh3d_shrink_focus_elem_disp()
{
    static ControlPanel panel("mesh3d-shrink-disp",
                              {factor_ruler(), ruler("elem index", focus_elem, unbounded)});
    return show_selected(mesh3d_shrink_focus_elem_disp, panel, f_focus_elem, &focus_elem);
}
ZL_METHOD(Mesh3d, "shrink-focus-elem-disp", mesh3d_shrink_focus_elem_disp, METHOD_UPDATES);

/// As "shrink-disp", but only for the elements whose centre c has |c . normal - d| < width.
extern "C" void *mesh3d_shrink_layer_disp()
{
    static ControlPanel panel("mesh3d-shrink-layer-disp",
                              {factor_ruler(), ruler("layer width", layer.width, unbounded),
                               ruler("layer d", layer.d, unbounded),
                               ruler("normal x", layer.normal[0], unbounded),
                               ruler("normal y", layer.normal[1], unbounded),
                               ruler("normal z", layer.normal[2], unbounded)});
    return show_selected(mesh3d_shrink_layer_disp, panel, f_layer, &layer);
}
ZL_METHOD(Mesh3d, "shrink-layer-disp", mesh3d_shrink_layer_disp, METHOD_UPDATES);

/// As "shrink-disp", but only for the elements with a face of one type of boundary; 0 stands for
/// every type.
extern "C" void *mesh3d_shrink_boundary_disp()
{
    static ControlPanel panel("mesh3d-shrink-boundary-disp",
                              {factor_ruler(), ruler("boundary-type", boundary, unbounded)});
    return show_selected(mesh3d_shrink_boundary_disp, panel, f_boundary_elem, &boundary,
                         "shrink-boundary-disp : can't manage classes");
}
ZL_METHOD(Mesh3d, "shrink-boundary-disp", mesh3d_shrink_boundary_disp, METHOD_UPDATES);

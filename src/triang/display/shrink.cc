// Elements drawn apart, each shrunk towards its centre: all of them, or those near an element or a
// point, in a layer, or with a certain smallest angle. Surfaces and solids have settings of their
// own.
#include <utility>

#include "devices/common/device_state.hh"
#include "triang/display/face.hh"
#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"
#include "zolpa/triang/algorithms.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::triang;

namespace
{

template <class Mesh> constexpr bool is_surface = corner_count<Mesh> == 3;

template <class Mesh> double shrink_factor = 0;

template <class Mesh> struct Element {
    Vec3 corner[corner_count<Mesh>];
    Vec3 centre;

    Element(const void *object, int e)
    {
        auto *mesh = static_cast<const Mesh *>(object);
        for (int k = 0; k < corner_count<Mesh>; k++)
            centre += corner[k] = point_at(mesh, mesh->vertex[e][k]);
        centre = centre / corner_count<Mesh>;
    }

    void draw(const GRAPHICDEVICE *device, double factor)
    {
        for (Vec3 &point : corner) point += factor * (centre - point);
        if constexpr (is_surface<Mesh>) {
            Face(corner[0], corner[1], corner[2]).draw(device);
        } else {
            for (int k = 0; k < 4; k++) {
                Face face(corner, k);
                face.turn();
                face.draw(device);
            }
        }
    }

    // Between two edges; obtuse angles count as what they lack of pi.
    double smallest_angle() const
    {
        constexpr int count = corner_count<Mesh>;
        double cosine = 0;
        for (int k = 0; k < count; k++)
            for (int i = 1; i < count; i++)
                for (int j = i + 1; j < count; j++) {
                    const Vec3 u = corner[(k + i) % count] - corner[k];
                    const Vec3 v = corner[(k + j) % count] - corner[k];
                    if (u == Vec3() || v == Vec3()) return 0;
                    cosine = std::max(cosine, std::abs(dot(u, v)) / (length(u) * length(v)));
                }
        return std::acos(std::min(cosine, 1.0));
    }
};

template <class Mesh> void *shrink(double factor, G_ELEMENT_SELECTION select, void *data)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("shrink : can't manage classes");
    Mesh *mesh = self;
    const GRAPHICDEVICE *device = graphic_device();
    if (!device || !is_readable(mesh)) return self.done(nullptr);
    shrink_factor<Mesh> = factor;
    for (int e = 0; e < mesh->number_of_elements; e++)
        if (!select || select(mesh, e, data)) Element<Mesh>(mesh, e).draw(device, factor);
    return self.done();
}

// ---- panels

ITEM *function_ruler(double &value, const char *label)
{
    SPLINE1D *spline = send(Spline1d, "new-instance", label);
    if (!spline) return nullptr;
    send(spline, "set-linear", value, value, 0.0, 1.0, 3, 10);
    ITEM *ruler =
        send(Function_Ruler, "new-instance", spline, &g_maintime, &value, label, dfDouble);
    send(spline, "delete");
    return ruler;
}

ITEM *whole_ruler(int &value, const char *label)
{
    return send(Ruler, "new-instance", &value, label, dfInt);
}

template <class Mesh> ITEM *factor_ruler(const char *label = "shrink-parm")
{
    ITEM *ruler = function_ruler(shrink_factor<Mesh>, label);
    if (ruler && is_surface<Mesh>) send(ruler, "set-min-max", 0.0, 1e37);
    return ruler;
}

// ---- selections: each has its settings and their panel, and is made anew for each picture

template <class Mesh> struct All {
    static Panel panel() { return {factor_ruler<Mesh>("shrink-disp")}; }
    explicit All(Mesh *) {}
    bool contains(const Mesh *, int) const { return true; }
};

// The elements that are a few steps from an element, or from those at a point.
template <class Mesh, bool of_point> class Focus
{
public:
    static inline int index = 0, width = 0;
    static Panel panel()
    {
        const char *label = of_point           ? "point index"
                            : is_surface<Mesh> ? "tria index"
                                               : "tetra index";
        return {factor_ruler<Mesh>(), whole_ruler(index, label), whole_ruler(width, "nb width")};
    }

    explicit Focus(Mesh *mesh) : near(mesh->number_of_elements)
    {
        std::vector<int> front;
        auto reach = [&](int e) {
            if (unsigned(e) >= near.size() || near[e]) return;
            near[e] = true;
            front.push_back(e);
        };
        if (!of_point) reach(index);
        for (int e = 0; of_point && mesh->vertex && e < mesh->number_of_elements; e++)
            if (corner_with(mesh->vertex[e], index) >= 0) reach(e);
        for (int step = std::min(width, is_surface<Mesh> ? 4 : 3); step > 0 && mesh->neighbour;
             step--)
            for (int e : std::exchange(front, {}))
                for (int other : mesh->neighbour[e]) reach(other);
    }
    bool contains(const Mesh *, int e) const { return near[e]; }

private:
    std::vector<bool> near;
};
template <class Mesh> using NearElement = Focus<Mesh, false>;
template <class Mesh> using NearPoint = Focus<Mesh, true>;

template <class Mesh> struct InLayer {
    static inline double width = 1, distance = 0;
    static inline Vec3 normal = {0, 0, 1};
    static Panel panel()
    {
        return {factor_ruler<Mesh>(),
                function_ruler(width, "layer width"),
                function_ruler(distance, "layer d"),
                function_ruler(normal[0], "normal x"),
                function_ruler(normal[1], "normal y"),
                function_ruler(normal[2], "normal z")};
    }
    explicit InLayer(Mesh *) {}
    bool contains(const Mesh *mesh, int e) const
    {
        return std::abs(dot(Element<Mesh>(mesh, e).centre, normal) - distance) < width;
    }
};

template <class Mesh> struct WithAngle {
    static inline double least = 0, most = 1.5707963;
    static Panel panel()
    {
        return {factor_ruler<Mesh>(), function_ruler(least, "angle min"),
                function_ruler(most, "angle max")};
    }
    explicit WithAngle(Mesh *) {}
    bool contains(const Mesh *mesh, int e) const
    {
        const double angle = Element<Mesh>(mesh, e).smallest_angle();
        return least < angle && angle < most;
    }
};

template <class Mesh, template <class> class Kind> void *display()
{
    using Selection = Kind<Mesh>;
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("shrink-disp : can't manage classes");
    show_panel(Selection::panel, Selection::panel);
    check_loan(self);
    Selection selection(self);
    const G_ELEMENT_SELECTION select = [](void *mesh, int e, void *data) -> int {
        return static_cast<Selection *>(data)->contains(static_cast<Mesh *>(mesh), e);
    };
    return self.done_if(send(self, "shrink", shrink_factor<Mesh>, select, &selection));
}

} // namespace

// ---- surfaces

/// Draws each triangle moved towards its centre by `factor`: 0 leaves it whole, and 1 makes it a
/// point. With a function `select`, which is passed `data`, only those for which it answers other
/// than 0.
extern "C" void *triang2d_shrink(double factor, G_ELEMENT_SELECTION select, void *data)
{
    return shrink<TRIANG2D>(factor, select, data);
}
ZL_METHOD(Triang2d, "shrink", triang2d_shrink, METHOD_UPDATES);

/// Displays all triangles, shrunk.
extern "C" void *triang2d_shrink_disp()
{
    return display<TRIANG2D, All>();
}
ZL_METHOD(Triang2d, "shrink-disp", triang2d_shrink_disp, METHOD_UPDATES);

/// Displays the triangles near one, shrunk.
extern "C" void *triang2d_shrink_foc_tria_disp()
{
    return display<TRIANG2D, NearElement>();
}
ZL_METHOD(Triang2d, "shrink-foc-tria-disp", triang2d_shrink_foc_tria_disp, METHOD_UPDATES);

/// Displays the triangles near a point, shrunk.
extern "C" void *triang2d_shrink_foc_point_disp()
{
    return display<TRIANG2D, NearPoint>();
}
ZL_METHOD(Triang2d, "shrink-foc-point-disp", triang2d_shrink_foc_point_disp, METHOD_UPDATES);

/// Displays the triangles whose centres lie between two parallel planes, shrunk.
extern "C" void *triang2d_shrink_layer_disp()
{
    return display<TRIANG2D, InLayer>();
}
ZL_METHOD(Triang2d, "shrink-layer-disp", triang2d_shrink_layer_disp, METHOD_UPDATES);

/// Displays the triangles whose smallest angle lies in a range, shrunk.
extern "C" void *triang2d_shrink_angle_disp()
{
    return display<TRIANG2D, WithAngle>();
}
ZL_METHOD(Triang2d, "shrink-angle-disp", triang2d_shrink_angle_disp, METHOD_UPDATES);

// ---- solids

/// Draws each tetrahedron moved towards its centre by `factor`: 0 leaves it whole, and 1 makes it a
/// point. With a function `select`, which is passed `data`, only those for which it answers other
/// than 0.
extern "C" void *triang3d_shrink(double factor, G_ELEMENT_SELECTION select, void *data)
{
    return shrink<TRIANG3D>(factor, select, data);
}
ZL_METHOD(Triang3d, "shrink", triang3d_shrink, changes);

/// Displays all tetrahedra, shrunk.
extern "C" void *triang3d_shrink_disp()
{
    return display<TRIANG3D, All>();
}
ZL_METHOD(Triang3d, "shrink-disp", triang3d_shrink_disp, changes);

/// Displays the tetrahedra near one, shrunk.
extern "C" void *triang3d_shrink_foc_tetra_disp()
{
    return display<TRIANG3D, NearElement>();
}
ZL_METHOD(Triang3d, "shrink-foc-tetra-disp", triang3d_shrink_foc_tetra_disp, changes);

/// Displays the tetrahedra near a point, shrunk.
extern "C" void *triang3d_shrink_foc_point_disp()
{
    return display<TRIANG3D, NearPoint>();
}
ZL_METHOD(Triang3d, "shrink-foc-point-disp", triang3d_shrink_foc_point_disp, changes);

/// Displays the tetrahedra whose centres lie between two parallel planes, shrunk.
extern "C" void *triang3d_shrink_layer_disp()
{
    return display<TRIANG3D, InLayer>();
}
ZL_METHOD(Triang3d, "shrink-layer-disp", triang3d_shrink_layer_disp, changes);

/// Displays the tetrahedra whose smallest angle lies in a range, shrunk.
extern "C" void *triang3d_shrink_angle_disp()
{
    return display<TRIANG3D, WithAngle>();
}
ZL_METHOD(Triang3d, "shrink-angle-disp", triang3d_shrink_angle_disp, changes);

// The coordinate functions "zero", "x", "y", "z" and "X", which every mesh offers after its own.
// Their records are shared by all meshes of a dimension.
#include <algorithm>
#include <cmath>

#include "kernel/objects/class.hh"
#include "mesh/core/extent.hh"
#include "mesh/functions/selector.hh"

using namespace zl;

namespace
{

// A function that has `count` coordinates from the axis `first` on; none for "zero".
template <class Element, int first, int count> struct Coordinates {
    static void f(Element *element, int vertex, double *coord, double *values, void *)
    {
        values[0] = 0;
        if (count == 0) return;
        complete(element, FILL_COORD);
        VEC3 world = {};
        if (coord) element->descr->coord_to_world(element, coord, world);
        std::copy_n((coord ? world : element->vertex[vertex]) + first, count, values);
    }

    static void get_bounds(Element *element, double *min, double *max, void *)
    {
        *min = *max = 0;
        if (count == 0) return;
        complete(element, FILL_COORD);
        const Extent extent(element);
        const double bulge = bulge_of(element);
        const Vec3 low = extent.low - Vec3(bulge, bulge, bulge),
                   high = extent.high + Vec3(bulge, bulge, bulge);
        if (count == 1) {
            *min = low[first];
            *max = high[first];
            return;
        }
        Vec3 nearest, farthest; // from the origin
        for (int i = 0; i < count; i++) {
            nearest[i] = std::max({low[i], -high[i], 0.0});
            farthest[i] = std::max(-low[i], high[i]);
        }
        *min = length(nearest);
        *max = length(farthest);
    }

    template <class Function> static Function describe(const char *name)
    {
        Function function = {};
        function.name = const_cast<char *>(name);
        function.dimension_of_value = std::max(count, 1);
        function.continuous_data = 1;
        function.f = f;
        function.f_el_info = [](Element *, F_EL_INFO *info, void *) {
            info->polynomial_degree = 1;
        };
        function.get_bounds = get_bounds;
        // Their values cost nothing, so that they need no estimates.
        function.get_vertex_estimate = no_vertex_estimate<Element>;
        function.get_element_estimate = no_element_estimate<Element>;
        function.threshold = function.hp_threshold = 1;
        if constexpr (dimension_of<Element> == 3) function.spare = 1;
        return function;
    }
};

template <class Mesh, class Function> void *get_function_list()
{
    ZL_RECEIVER(Mesh);
    using Element = ElementOf<Mesh>;
    static Function zero = Coordinates<Element, 0, 0>::template describe<Function>("zero"),
                    x = Coordinates<Element, 0, 1>::template describe<Function>("x"),
                    y = Coordinates<Element, 1, 1>::template describe<Function>("y"),
                    z = Coordinates<Element, 2, 1>::template describe<Function>("z"),
                    xy = Coordinates<Element, 0, 2>::template describe<Function>("X"),
                    xyz = Coordinates<Element, 0, 3>::template describe<Function>("X");
    const auto offer = [&](auto &...function) {
        return (bool(send(self, "add-to-function-list", &function, nullptr)) && ...);
    };
    if (!send(self, "^get-function-list")) return self.done(nullptr);
    bool is_plane = false;
    if constexpr (dimension_of<Mesh> == 2) is_plane = self->dimension_of_world <= 2;
    return self.done_if(is_plane ? offer(zero, x, y, xy) : offer(zero, x, y, z, xyz));
}

} // namespace

// The records have the longest layout in 2d, so that they also serve an HPMesh2d.
extern "C" void *genmesh2d_get_function_list()
{
    return get_function_list<GENMESH2D, F_HPDATA2D>();
}
ZL_METHOD(GenMesh2d, "get-function-list", genmesh2d_get_function_list, 0);

extern "C" void *genmesh3d_get_function_list()
{
    return get_function_list<GENMESH3D, F_HDATA3D>();
}
ZL_METHOD(GenMesh3d, "get-function-list", genmesh3d_get_function_list, 0);

// The colours and isolines of a function on the triangles in a solid.
#include "fe/display/face_painter.hh"

#include <numeric>

using namespace zl::display;

int g_ref_degree = 0;

namespace zl::fe
{

constexpr int highest_degree = 15, most_isolines = 100; // of a triangle

Control degree_ruler(int &degree)
{
    return ruler("refinement-degree", degree, {.min = 0, .max = highest_degree, .scale = 5})
        .when([](const Frame &frame) {
            return reinterpret_cast<const FE3D *>(frame.object)->polynomial_order > 1;
        });
}

FacePainter::FacePainter(Frame &frame, FE3D *function, const Scale &scale)
    : style{.even = EvenLevels(scale.step * (scale.max - scale.min),
                               scale.min + scale.first_line * scale.step * (scale.max - scale.min),
                               most_isolines)},
      painter(frame), function(function), scale(scale),
      depth(
          affordable_depth(g_ref_degree, lround(std::pow(function->number_of_elements, 2.0 / 3)))),
      values(std::max(function->dimension_of_value, 1))
{
}

void FacePainter::isolines(int element, const Corner &a, const Corner &b, const Corner &c)
{
    const double *const coords[] = {a.coord, b.coord, c.coord};
    auto node = [&](int k, const Corner &corner) {
        return Node{corner_weights[k], corner.place, value_at(element, corner.coord)};
    };
    auto evaluate = [&](Node &middle) {
        double coord[4];
        mix_coords(middle.weight, coords, 4, coord);
        middle.value = value_at(element, coord);
    };
    subdivide(node(0, a), node(1, b), node(2, c), depth, evaluate,
              [this](Triangle &leaf) { draw_leaf(leaf); });
}

// A vector counts with its length.
double FacePainter::value_at(int element, const double *coord)
{
    function->f(function, element, coord, values.data());
    if (values.size() == 1) return values[0];
    return std::sqrt(std::inner_product(values.begin(), values.end(), values.begin(), 0.0));
}

// A function that is constant on each element has no isolines: its triangles are outlined.
void FacePainter::draw_leaf(Triangle &triangle) const
{
    auto &[weight, point, value] = triangle;
    for (int k = 0; k < 3; k++) {
        const double fraction = (value[k] - scale.min) / (scale.max - scale.min);
        (shift + rise * (std::isfinite(fraction) ? fraction : 0.5) + point[k]).copy_to(point[k]);
    }
    if (painter.is_wire && !style.selected && function->polynomial_order == 0) {
        set(painter.dev, G_LINE_COLOR, painter.colors(value[0]));
        draw_outline(painter.dev, shrink(point, 0.8 + 0.2 / 3, point));
    } else {
        painter.paint(point, value, style);
    }
}

} // namespace zl::fe

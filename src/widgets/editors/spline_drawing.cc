// How a PureSplineEditor looks: a grid, the curve, and its nodes with the handles of their slopes.
// What lies outside the window is drawn along the edge of the box.
#include <algorithm>
#include <string>

#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "widgets/editors/spline_view.hh"
#include "widgets/face.hh"

using namespace zl;
using namespace zl::spline_view;

namespace
{

// ---- the curve

class Pen
{
public:
    Pen(const Editor *editor, CONTROLDEVICE *device)
        : editor(editor), spline(editor->spline), device(device),
          size(editor->node_size * editor->unit_per_pixel)
    {
    }

    void draw_polygon() const
    {
        for (int j = 0; j <= spline->last; j++) draw_node(j);
        for (int j = 0; j <= spline->last; j++) line_to(node_in_box(editor, j), j == 0);
    }

    void draw_segment(int s, int steps) const
    {
        const BEZIER1D segment = {spline->degree, spline->ctl_stride, spline->x + s,
                                  spline->ctl + long(s) * spline->ctl_stride};
        for (int k = 0; k <= steps; k++) {
            const double t = double(k) / steps;
            const double u = std::lerp(segment.x[0], segment.x[1], t);
            line_to(to_box(editor, u, bezier_eval(&segment, t)), k == 0);
        }
    }

    void draw_node(int j) const
    {
        const Point at = snapped(node_in_box(editor, j));
        draw_highlight(at, j, SE_NODE);
        if (spline->mark[j] & 1) device->set_color(WHITE_COLOR);
        device->rectangle(at.x - size, at.y - size, at.x + size, at.y + size);
        device->set_color(LINE_COLOR);
    }

    void draw_handle(int j, int kind) const
    {
        if (!has_handle(editor, j, kind)) return;
        const Point node = snapped(node_in_box(editor, j)), way = compute_ctl_tang(editor, j);
        const double sign = kind == SE_TANG_OUT ? 1 : -1;
        const Point at = snapped({node.x + sign * way.x, node.y + sign * way.y});
        draw_highlight(at, j, kind);
        device->circle(at.x, at.y, size);
        line_to(at, true);
        line_to(node, false);
    }

private:
    Point snapped(Point p) const
    {
        auto snap = [this](double value, double low, double high) {
            return !(value >= low + size) ? low : value > high - size ? high : value;
        };
        return {snap(p.x, editor->xmin, editor->xmax), snap(p.y, editor->ymax, editor->ymin)};
    }

    void line_to(Point p, bool begins) const
    {
        p = snapped(p);
        (begins ? device->moveto : device->drawto)(p.x, p.y);
    }

    void draw_highlight(Point at, int j, int kind) const
    {
        if (editor->state != SE_ACTIVE || editor->active_index != j || editor->active_kind != kind)
            return;
        const Point a = snapped({at.x - 2 * size, at.y - 2 * size});
        const Point b = snapped({at.x + 2 * size, at.y + 2 * size});
        device->set_color(RED_COLOR);
        device->rectangle(a.x, a.y, b.x, b.y);
        device->set_color(LINE_COLOR);
    }

    const Editor *editor;
    const SPLINE1D *spline;
    CONTROLDEVICE *device;
    double size; // half the side of a node
};

// More of them as the user zooms in.
int steps_for(const Editor *editor, double width)
{
    double steps = editor->discr;
    if (editor->umin < editor->umax) steps *= width / 6 / (editor->umax - editor->umin);
    return steps >= 20 ? int(std::min(steps, 200.0)) : 20;
}

// ---- the grid

// The multiples of the largest power of ten that fits between two numbers.
std::vector<double> grid_values(double min, double max)
{
    constexpr int most = 11;
    std::vector<double> values;
    const double step = std::pow(10, std::floor(std::log10(max - min)));
    const double first = std::ceil(min / step), last = std::floor(max / step);
    for (int i = 0; i < most && first + i <= last; i++) values.push_back((first + i) * step + 0.0);
    return values;
}

// The first and the last line in each direction have their numbers.
void draw_grid(const Editor *editor, CONTROLDEVICE *device)
{
    const double p = editor->unit_per_pixel;
    const double left = editor->xmin, right = editor->xmax, bottom = editor->ymin,
                 top = editor->ymax;
    if (bottom - top < 20 * p || right - left < 20 * p) return;
    if (!(editor->umin < editor->umax && editor->bmin < editor->bmax)) return;
    device->set_color(PRESSED_UPPER_COLOR);
    device->set_text_color(PRESSED_UPPER_COLOR);
    DecimalPoint point;
    const double height = device->stringheight("0");
    auto write = [&](double x, double y, const std::string &text) { // inside the box
        x = std::max(left, std::min(x, right - device->stringwidth(text.c_str())));
        device->draw_string(x, std::min(bottom, std::max(y, top + height)), text.c_str());
    };
    Point taken = {left, top}; // the lower right corner of the lowest number
    const std::vector<double> rows = grid_values(editor->bmin, editor->bmax);
    for (const double &value : rows) {
        const double y = to_box(editor, 0, value).y;
        const std::string text = format("%g", value);
        device->moveto(left, y);
        device->drawto(right, y);
        if (&value == &rows.front()) {
            write(left, y - 2 * p, text);
            taken = {left + device->stringwidth(text.c_str()), y - 2 * p};
        } else if (&value == &rows.back()) {
            write(left, y + height, text);
        }
    }
    const std::vector<double> columns = grid_values(editor->umin, editor->umax);
    for (const double &value : columns) {
        const double x = to_box(editor, value, 0).x;
        const std::string text = format("%g", value);
        device->moveto(x, bottom);
        device->drawto(x, top);
        if (&value == &columns.front()) {
            const bool overlaps = x + p < taken.x && bottom - height < taken.y;
            write(x + p, overlaps ? bottom - 2 * height : bottom, text);
        } else if (&value == &columns.back()) {
            write(x - p - device->stringwidth(text.c_str()), bottom, text);
        }
    }
}

void draw_cross(const Face &face)
{
    face.device->moveto(face.left, face.bottom);
    face.device->drawto(face.right, face.top);
    face.device->moveto(face.left, face.top);
    face.device->drawto(face.right, face.bottom);
}

} // namespace

// Draws each segment with so many lines.
extern "C" void *puresplineeditor_draw_spline(int steps, CONTROLDEVICE *device)
{
    ZL_RECEIVER(Editor);
    const int count = node_count(self);
    if (!count || !device) return self.done();
    const Pen pen(self, device);
    if (is_linear(self)) {
        pen.draw_polygon();
        return self.done();
    }
    for (int s = 0; s < count - 1; s++) pen.draw_segment(s, std::max(steps, 1));
    for (int j = 0; j < count && self->mode & SE_SHOW_NODES; j++) {
        pen.draw_handle(j, SE_TANG_IN);
        pen.draw_handle(j, SE_TANG_OUT);
        pen.draw_node(j);
    }
    return self.done();
}
ZL_METHOD(PureSplineEditor, "draw-spline", puresplineeditor_draw_spline, 0);

extern "C" void *puresplineeditor_draw()
{
    ZL_RECEIVER(Editor);
    if (!standard_manager) return self.fail("puresplineeditor_draw: can't get manager.");
    Face face(as_item(self));
    if (!face) return self.done();
    measure(self, face.device);
    const SPLINE1D *spline = self->spline;
    face.draw(spline && face.active ? Bevel::sunken : Bevel::flat);
    draw_grid(self, face.device);
    const Face inner = face.inset(4);
    inner.print(format("%s\n%s", self->name, spline && spline->name ? spline->name : "(no spline)")
                    .c_str());
    face.device->set_color(LINE_COLOR);
    if (spline)
        send(self, "draw-spline", steps_for(self, face.right - face.left), face.device);
    else
        draw_cross(inner);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "draw", puresplineeditor_draw, 0);

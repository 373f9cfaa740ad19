// The graph of a finite-element function over the plane, and its section along a line y = const.
#include <cstdio>
#include <optional>

#include "fe/display/fe2d_view.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "meshdisp/frame/frame.hh"
#include "scene/tree/scene.hh"
#include "zolpa/widgets/button.h"

using namespace zl;
using namespace zl::display;

// ---- the graph

namespace
{

double height = 1;

void lift_triangle(Fe2dView &view, int e, VEC3 corners[3])
{
    for (int k = 0; k < 3; k++) {
        view.corner(e, k).copy_to(corners[k]);
        corners[k][2] = height * view.scalar_at_corner(e, k);
    }
}

// Every triangle round a point has the same weight in its normal.
std::vector<Vec3> graph_normals(const FE2D *fe, Fe2dView &view)
{
    std::vector<Vec3> normals(fe->number_of_points);
    for (int e = 0; e < fe->number_of_elements; e++) {
        VEC3 p[3];
        lift_triangle(view, e, p);
        const Vec3 normal = unit(cross(Vec3(p[1]) - Vec3(p[0]), Vec3(p[2]) - Vec3(p[0])));
        if (!std::isfinite(dot(normal, normal))) continue;
        for (int point : fe->vertex[e]) normals[point] += normal;
    }
    for (Vec3 &normal : normals) normal = unit(normal);
    return normals;
}

} // namespace

/// Draws the graph of the function, or of the length of a vector, over x and y: smoothly shaded, or
/// as the outlines of the triangles.
extern "C" void *fe2d_graph_disp()
{
    static ControlPanel panel("fe2d-graph", {timed_ruler("height of graph", height, 0, "height")});
    FrameOf<FE2D> frame(fe2d_graph_disp, "");
    if (!frame || !frame.mesh->number_of_points) return frame.done();
    FE2D *fe = frame.mesh;
    frame.show(panel);
    if (!fe->f) return frame.fail("graph: no graph function");
    if (!has_sound_points(fe)) return frame.fail();

    GRAPHICDEVICE *dev = frame.dev;
    Fe2dView view(fe);
    const auto normals = frame.is_wire() ? std::vector<Vec3>() : graph_normals(fe, view);
    for (int e = 0; e < fe->number_of_elements; e++) {
        VEC3 corners[3];
        lift_triangle(view, e, corners);
        if (frame.is_wire()) {
            draw_outline(dev, corners);
            continue;
        }
        dev->begin_patch();
        for (int k = 0; k < 3; k++) {
            dev->patch_normal(normals[fe->vertex[e][k]]);
            dev->patch_vertex(corners[k]);
        }
        dev->end_patch();
    }
    return frame.done();
}
ZL_METHOD(Fe2d, "graph-disp", fe2d_graph_disp, METHOD_UPDATES);

// ---- line graphs

namespace
{

double line_offset = 0; // from the middle of the mesh
double line_height = 1;

bool complain(const char *text, const char *expression, Place where = Place::here())
{
    g_errorbox(text, where.file, where.line, expression);
    return false;
}

bool is_scalar_function(FE2D *fe)
{
    if (!fe->f) return complain("No function f.", "fe->f");
    if (fe->dimension_of_value != 1)
        return complain("No line graph possible. Dimension of value not 1.",
                        "fe->dimension_of_value == 1");
    return fe->number_of_points > 0 && has_sound_points(fe);
}

// The line crosses the mesh's box in as many equal steps as there are points.
class Section
{
public:
    explicit Section(FE2D *fe) : view(fe)
    {
        const auto [left, right] = std::ranges::minmax(std::span(fe->x, fe->number_of_points));
        const auto [bottom, top] = std::ranges::minmax(std::span(fe->y, fe->number_of_points));
        start = left;
        step = (right - left) / fe->number_of_points;
        y = std::min(std::max((bottom + top) / 2 + line_offset, bottom), top);
        samples.resize(step > 0 ? fe->number_of_points + 1 : 1);
        for (int e = 0; e < fe->number_of_elements; e++) sample_triangle(e);
    }

    // (x, y, value) of the steps that lie in the mesh. A hole begins another piece.
    std::vector<std::vector<Vec3>> pieces() const
    {
        std::vector<std::vector<Vec3>> found;
        for (size_t i = 0; i < samples.size(); i++) {
            if (!samples[i]) continue;
            if (!i || !samples[i - 1]) found.emplace_back();
            found.back().push_back({start + double(i) * step, y, *samples[i]});
        }
        return found;
    }

private:
    void sample_triangle(int e)
    {
        const Vec3 origin = view.corner(e, 0);
        const Vec3 a = view.corner(e, 1) - origin, b = view.corner(e, 2) - origin;
        constexpr double tolerance = 1e-7;
        const double dy = y - origin[1], det = a[0] * b[1] - a[1] * b[0];
        const auto [below, above] = std::minmax({0.0, a[1], b[1]});
        const double margin = tolerance * (above - below);
        if (!(dy >= below - margin && dy <= above + margin && std::isnormal(det) && step > 0))
            return;
        const auto [left, right] = std::minmax({0.0, a[0], b[0]});
        const double first = std::max(std::floor((origin[0] + left - start) / step), 0.0);
        const double last = std::ceil((origin[0] + right - start) / step);
        for (double i = first; i <= last && i < double(samples.size()); i++) {
            const double dx = start + i * step - origin[0];
            const double s = (dx * b[1] - dy * b[0]) / det, t = (a[0] * dy - a[1] * dx) / det;
            if (std::min({s, t, 1 - s - t}) > -tolerance)
                samples[size_t(i)] = view.scalar_at(e, Vec3(1 - s - t, s, t));
        }
    }

    Fe2dView view;
    double start, step, y;
    std::vector<std::optional<double>> samples;
};

std::vector<std::vector<Vec3>> line_graph(FE2D *fe)
{
    std::vector<std::vector<Vec3>> pieces = Section(fe).pieces();
    for (auto &points : pieces)
        for (Vec3 &point : points) point[2] *= line_height;
    return pieces;
}

TRIANG1D *new_polygon(const std::vector<Vec3> &points)
{
    const int room = int(points.size());
    TRIANG1D *polygon = send(Triang1d, "new-instance", "lgraph");
    if (!polygon) return nullptr;
    send(polygon, "list-alloc", room);
    if (polygon->max_number_of_points < room || !polygon->z) {
        send(polygon, "delete");
        return nullptr;
    }
    for (const Vec3 &point : points) {
        const int i = polygon->number_of_points++;
        polygon->x[i] = point[0];
        polygon->y[i] = point[1];
        polygon->z[i] = point[2];
    }
    return polygon;
}

} // namespace

/// Draws the graph of a scalar function along a line that is parallel to the x-axis.
extern "C" void *fe2d_line_graph_disp()
{
    // The scene that shows the function answers this button.
    auto fix_button = [] {
        return new_item(Button, I_Name, "fix line-graph", I_Method, "fix-line-graph-send", I_End);
    };
    constexpr const char *offset_name = "mean y-coordinate + ruler";
    static ControlPanel panel(
        "fe2d-line-graph",
        {timed_ruler("height of line-graph", line_height),
         // The whole name is too long for the panel.
         timed_ruler("mean y-coord. + ruler", line_offset, 0, offset_name).named(offset_name),
         button("line-graph --> file", "line-graph-out-send", 0.5), custom(fix_button, 0.5)});
    FrameOf<FE2D> frame(fe2d_line_graph_disp, "");
    if (!frame || !is_scalar_function(frame.mesh)) return frame.done();
    frame.show(panel);
    for (const std::vector<Vec3> &points : line_graph(frame.mesh)) {
        frame.dev->move(points[0]);
        for (const Vec3 &point : points) frame.dev->draw(point);
    }
    return frame.done();
}
ZL_METHOD(Fe2d, "line-graph-disp", fe2d_line_graph_disp, METHOD_UPDATES);

/// Appends x and the value of each point of the line graph to the file <name>.lgr in the working
/// directory. An empty line stands for a hole in the mesh.
extern "C" void *fe2d_line_graph_out_send()
{
    Self<FE2D> self(on_instance);
    if (!self) return self.fail("");
    if (!is_scalar_function(self)) return self.done();
    std::string path = format("%s.lgr", self->name);
    std::ranges::replace(path, '/', '_'); // the name may come from a file
    FILE *file = fopen(path.c_str(), "a");
    if (!file) {
        complain("Can't open file\nfor line-graph.", "xgraph = fopen(filename,\"a\")");
        return self.done();
    }
    const auto pieces = Section(self).pieces();
    const DecimalPoint decimal_point;
    for (const std::vector<Vec3> &points : pieces) {
        for (const Vec3 &point : points) fprintf(file, "%f %f \n", point[0], point[2]);
        fputc('\n', file);
    }
    fputs(pieces.empty() ? "\n\n" : "\n", file);
    const bool failed = ferror(file);
    if (fclose(file) != 0 || failed) return self.fail("Can't write file for line-graph.");
    printf(" line-graph --> %s\n", path.c_str());
    return self.done();
}
ZL_METHOD(Fe2d, "line-graph-out-send", fe2d_line_graph_out_send, METHOD_UPDATES);

/// Keeps the line graph of the scene's Fe2d as a Triang1d, in a new scene behind the receiver. Each
/// piece between holes of the mesh has one.
extern "C" void *scene_fix_line_graph_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("");
    if (!self->object || !g_has_superclass(self->object, Fe2d)) {
        complain("line-graph extraction only\non Scene with Object of\nclass Fe2d possible",
                 "g_has_superclass((INSTANCE *)sc->object,Fe2d)");
        return self.done();
    }
    auto *fe = reinterpret_cast<FE2D *>(self->object);
    if (!is_scalar_function(fe)) return self.done();
    const std::string name = format("%.6s_LGR", self->name);
    bool is_shown = false;
    for (const std::vector<Vec3> &points : line_graph(fe))
        is_shown |= show_part_behind(self, new_polygon(points), name.c_str()) != nullptr;
    if (!is_shown) {
        complain("No extracted line-graph",
                 "(tr1d = (TRIANG1D *)ZOLPA(Triang1d,\"new-instance\")(\"lgraph\"))");
        return self.done();
    }
    if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
    return self.done();
}
ZL_METHOD(Scene, "fix-line-graph-send", scene_fix_line_graph_send, changes);

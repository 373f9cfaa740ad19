// Picked points, curves, functions and times for the probes.
#include "flow/probes/sampling.hh"

#include <algorithm>
#include <array>
#include <cfloat>

#include "devices/common/device_state.hh"
#include "manager/standard.hh"
#include "scene/time/time_step.hh"
#include "triang/storage/triang_point.hh"

namespace zl::probes
{

bool is_finite_element(const void *object)
{
    return g_has_superclass(object, Fe2d) || g_has_superclass(object, Fe3d);
}

bool is_probed_mesh(const void *object)
{
    return std::ranges::any_of(std::array{Mesh2d, Mesh3d, HMesh2d, HMesh3d},
                               [=](CLASS *isa) { return g_has_superclass(object, isa); });
}

// ---- points

namespace
{

template <class Triang> Vec3 weighted_corners(const void *object, int element, const double *coords)
{
    const auto *triangulation = static_cast<const Triang *>(object);
    Vec3 point;
    for (const int corner : triangulation->vertex[element])
        point += *coords++ * point_at(triangulation, corner);
    return point;
}

} // namespace

Vec3 point_in(const void *triangulation, int element, const double *coords)
{
    return g_has_superclass(triangulation, Triang3d)
               ? weighted_corners<TRIANG3D>(triangulation, element, coords)
               : weighted_corners<TRIANG2D>(triangulation, element, coords);
}

PickedPoint pick_point(const void *object, const SCENE *scene)
{
    std::optional<SceneSettings> settings;
    if (scene) settings.emplace(scene);
    PickedPoint picked;
    if (g_has_superclass(object, GenMesh)) {
        void *element = nullptr;
        LocalCoord coord;
        send(object, "get-picked-point", &element, &coord[0], picked.point.v, &picked.key);
        picked.is_inside = element;
        if (element) send(object, "remove-element-tree", element);
        return picked;
    }
    send(object, "get-picked-point", &picked.element, &picked.coords[0], picked.point.v,
         &picked.key);
    picked.is_inside = picked.element >= 0;
    if (picked.is_inside) picked.point = point_in(object, picked.element, picked.coords);
    return picked;
}

void mark_polygon(const SCENE *scene, std::span<const Vec3> points, const Vec3 &color)
{
    GRAPHICDEVICE *device = graphic_device();
    std::optional<SceneSettings> settings;
    if (scene) settings.emplace(scene);
    const SavedAttribute line_color(device, G_LINE_COLOR, color);
    MATRIX44 projection, forwards;
    device->transform(G_MODE_GET, G_MATRIX_PROJECTION, projection);
    g_matrix44_set_identity(forwards);
    forwards[2][3] = 0.01;
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, forwards);
    draw_polyline(device, points);
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
}

// ---- curves

Curve::Curve(const TRIANG1D *polygon)
{
    if (!g_has_superclass(polygon, Triang1d) || !polygon->x || !polygon->y) return;
    for (int i = 0; i < polygon->number_of_points; i++) {
        const Vec3 point = point_at(polygon, i);
        arc_lengths.push_back(i ? arc_lengths.back() + length(point - points.back()) : 0);
        points.push_back(point);
    }
}

// ---- functions

FeFunction::FeFunction(const void *object) : object(object)
{
    if (!is_finite_element(object)) return;
    send(object, "mm-get-function", &f);
    send(object, "get-dimension-of-value", &components);
    values.resize(std::max(components, 3));
}

bool FeFunction::require() const
{
    return flow::require(f, "No fe->function in point-probe-send", "fe->f") &&
           flow::require(components > 0, "Dimension of value <= 0!", "fe->dimension_of_value > 0");
}

std::span<const double> FeFunction::at(int element, const double *coords)
{
    f(object, element, coords, values.data());
    return std::span(values).first(components);
}

double FeFunction::value_at(int element, const double *coords)
{
    const double *value = at(element, coords).data();
    return components == 1 ? *value : euclidean_norm(value, components);
}

std::optional<double> FeFunction::value_at(const Vec3 &point, int &element)
{
    VEC4 coords;
    if (!send(object, "search", point.v, &coords[0], &element) || element < 0) return std::nullopt;
    return value_at(element, coords);
}

GENMESH_FDATA *required_probe_function(const void *mesh)
{
    GENMESH_FDATA *function = probe_function(mesh);
    const char *missing = "No function in point-probe-send";
    const bool is_usable =
        flow::require(function, missing, "f_data") &&
        flow::require(function->f, missing, "f_data->f") &&
        flow::require(function->dimension_of_value > 0, "Dimension of value <= 0!",
                      "f_data->dimension_of_value > 0");
    return is_usable ? function : nullptr;
}

// ---- time

int time_steps()
{
    return std::max(g_probe_fineness, 1);
}

std::optional<TimeRange> time_range(const TIMESCENE *scene)
{
    TimeRange range = {DBL_MAX, -DBL_MAX};
    send(scene, "get-times", &range.first, &range.last);
    if (range.first <= range.last) return range;
    error("TimeScene: no range of time to probe: the dynamic must answer \"get-times\"");
    return std::nullopt;
}

bool move_object_to(TIMESCENE *scene, double time)
{
    return scene->dynamic && time::fetch_object(scene, time);
}

} // namespace zl::probes

// Where probes get their numbers: points that the user picks, curves, the functions of
// finite-element objects and of call-back meshes, and the states of time scenes.
#pragma once

#include <optional>

#include "flow/probes/plots.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/manager/item.h"
#include "zolpa/mesh/genmesh.h"

namespace zl::probes
{

constexpr const char *outside = "point is not in domain";
constexpr const char *pick_prompt = "left : pick(e.g. on clipping-plane)";

bool is_finite_element(const void *object);
// Whether it answers "probe" as Mesh2d and Mesh3d do.
bool is_probed_mesh(const void *object);

// ---- points

// A point that the user has picked or typed. It has the coordinates of the object, whatever the
// matrices of the device are.
struct PickedPoint {
    int key = G_PICK_RIGHT;
    bool is_inside = false; // only then are the other fields set
    Vec3 point;
    int element = -1; // these two for a triangulation
    VEC4 coords = {};
};

// Waits for a mouse button. The object is a Triang2d, a Triang3d or a call-back mesh; the scene,
// which may be NULL, is the one that shows it.
PickedPoint pick_point(const void *object, const SCENE *scene = nullptr);

// The point of a Triang2d or Triang3d that has these barycentric coordinates.
Vec3 point_in(const void *triangulation, int element, const double *coords);

// A polygon in the coordinates of a scene, or of the device, drawn in front of what it lies on.
void mark_polygon(const SCENE *scene, std::span<const Vec3> points, const Vec3 &color);

// ---- curves

struct Curve {
    // Empty for NULL, and for anything but a Triang1d. A planar one lies at z = 0.
    explicit Curve(const TRIANG1D *polygon);
    explicit operator bool() const { return !points.empty(); }

    std::vector<Vec3> points;
    Numbers arc_lengths;
};

// ---- functions. The value of a probe is that of a scalar function, and the norm of any other.

// That of an Fe2d or Fe3d.
class FeFunction
{
public:
    explicit FeFunction(const void *object);

    // Whether it can be evaluated. An error box says why not.
    bool require() const;

    int dimension() const { return components; }
    std::span<const double> at(int element, const double *coords);

    // The search begins at the element, or -1, and leaves there the one that it found.
    std::optional<double> value_at(const Vec3 &point, int &element);
    double value_at(int element, const double *coords);

private:
    const void *object;
    void (*f)(const void *object, int element, const double *coords, double *values) = nullptr;
    int components = 0;
    Numbers values;
};

inline GENMESH_FDATA *probe_function(const void *mesh)
{
    return slot_function(mesh, "probe", "default");
}

// The same, or NULL after an error box when it cannot be evaluated.
GENMESH_FDATA *required_probe_function(const void *mesh);

// ---- time

inline const INSTANCE *data_of(const TIMESTEP *step)
{
    return step->pre_object ? step->pre_object : step->post_object;
}

// The intervals into which a range of time is divided: at least 1.
int time_steps();

struct TimeRange {
    double first, last;
};

// Nothing, after a report, when the scene's source has no range of time.
std::optional<TimeRange> time_range(const TIMESCENE *scene);

// Gives the scene's object the state of a time. The scene fetches that of its own time again when
// it is shown next.
bool move_object_to(TIMESCENE *scene, double time);

} // namespace zl::probes

// The project adds these to the hierarchical meshes, too.
extern "C" {
void *mesh2d_point_probe_send();
void *mesh3d_point_probe_send();
void *mesh2d_line_probe_send();
void *mesh3d_line_probe_send();
void *mesh2d_probe(const TRIANG1D *curve);
void *mesh3d_probe(const TRIANG1D *curve);
void *mesh2d_evaluate_abs(const double *point, double *result, HELEMENT2D **element);
void *mesh3d_evaluate_abs(const double *point, double *result, HELEMENT3D **element);
void *mesh2d_show_picked_point(HELEMENT2D **element, const void *, const double *point, char *text,
                               LAYER **layer);
void *mesh3d_show_picked_point(HELEMENT3D **element, const void *, const double *point, char *text,
                               LAYER **layer);
}

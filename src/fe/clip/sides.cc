// The values that decide where a triangulation is cut.
#include "fe/clip/sides.hh"

#include <cfloat>
#include <numeric>

#include "fe/functions/off_level.hh"
#include "fe/functions/vertex_values.hh"

namespace zl::fe
{

double plane(double x, double y, double z, void *parameters)
{
    const auto *p = static_cast<const double *>(parameters);
    return x * p[0] + y * p[1] + z * p[2] - p[3];
}

double ball_of_radius(double x, double y, double z, void *parameters)
{
    const auto *p = static_cast<const double *>(parameters);
    const Vec3 from_centre = Vec3(x, y, z) - p;
    const double outside = dot(from_centre, from_centre) - p[3] * p[3];
    return p[3] < 0 ? -outside : outside;
}

double ellipsoid(double x, double y, double z, void *parameters)
{
    const auto *p = static_cast<const double *>(parameters);
    const double a = p[3], b = p[4], c = p[5];
    if (a == 0 || b == 0) return 0;
    const Vec3 scaled((x - p[0]) / a, (y - p[1]) / b, c != 0 ? (z - p[2]) / c : 0);
    const double outside = dot(scaled, scaled) - 1;
    return a < 0 || b < 0 || c < 0 ? -outside : outside;
}

// ---- the function of a level

namespace
{

FE3D *as_function(TRIANG3D *mesh)
{
    return g_has_superclass(mesh, Fe3d) ? reinterpret_cast<FE3D *>(mesh) : nullptr;
}

} // namespace

LevelFunction::LevelFunction(TRIANG3D *mesh, G_ELEMENT_FUNCTION given, double level)
    : mesh(mesh), owner(given ? nullptr : as_function(mesh)),
      components(owner ? std::max(owner->dimension_of_value, 1) : 1),
      level(components > 1 ? level * level : level),
      function(owner ? reinterpret_cast<G_ELEMENT_FUNCTION>(owner->f) : given)
{
    constexpr int room = 100; // nobody knows how many values a given function writes
    const FE3D *fe = as_function(mesh);
    values.resize(std::max(fe ? fe->dimension_of_value : 0, room));
}

double LevelFunction::value(int element, const double *coord)
{
    function(mesh, element, coord, values.data());
    return of_components(values.data());
}

double LevelFunction::of_components(const double *v) const
{
    return components == 1 ? *v : std::inner_product(v, v + components, v, 0.0);
}

// ---- the sides

Sides::Sides(int points) : count(std::max(points, 0)), value(count, NAN), side(count) {}

Sides::Sides(const TRIANG1D *points, CLIP_FUNCTION function, void *parameters, double sign)
    : Sides(points->number_of_points)
{
    auto evaluate = [&](auto &&f) {
        for (unsigned i = 0; i < count; i++)
            value[i] =
                sign * f(points->x[i], points->y[i], points->z ? points->z[i] : 0, parameters);
    };
    if (function == plane)
        evaluate([](auto... arguments) { return plane(arguments...); }); // without a call
    else
        evaluate(function);
    decide(1e-6, 0);
}

Sides::Sides(LevelFunction &function, double nearness, double sign)
    : Sides(function.mesh->number_of_points)
{
    const TRIANG3D *mesh = function.mesh;
    if (function.owner && VertexValues(function.owner)) {
        const double *stored = VertexValues(function.owner).at(0);
        for (size_t i = 0; i < count; i++)
            value[i] =
                sign * (function.of_components(stored + i * function.components) - function.level);
    } else if ((is_sound = triang::has_sound_corners(mesh))) {
        std::vector<unsigned char> &is_known = side;
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 4; k++) {
                const int i = mesh->vertex[e][k];
                if (is_known[i]) continue;
                is_known[i] = true;
                value[i] = sign * (function.value(e, corner_coords[k]) - function.level);
            }
    }
    decide(nearness, function.level);
}

void Sides::decide(double nearness, double level)
{
    nearness = least_height(value, nearness, level);
    unsigned char *decided = side.data();
    for (double &v : value) {
        if (std::abs(v) < nearness) v = nearness;
        *decided++ = std::abs(v) <= DBL_MAX ? v > 0 : undefined;
    }
}

unsigned Sides::missing_point() const
{
    if (is_sound) is_sound = error("an element refers to a point that does not exist");
    return undefined;
}

} // namespace zl::fe

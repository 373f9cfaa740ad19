// A surface that flies apart: each triangle is thrown along its normal, spins, and falls to the
// floor.
#include "triang/display/explode.hh"

#include <cstdlib>
#include <numbers>

#include "kernel/objects/free_hook.hh"
#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Explosion {
    double time, speed, gravitation, floor;
};
Explosion settings = {0, 10, 5, -15};
double current_time = 1;

// The same numbers from 0 to 1 for every picture. The client's rand() is left alone.
class Chance
{
public:
    Chance() { initstate_r(10, state, sizeof state, &generator); }
    double next()
    {
        int32_t number;
        random_r(&generator, &number);
        return number / double(RAND_MAX);
    }

private:
    random_data generator = {};
    alignas(int32_t) char state[128];
};

// Without gravitation nothing lands; what lies below the floor falls no further.
double flight_time(const Explosion &explosion, double height, double upward_speed)
{
    if (!(explosion.gravitation > 1e-10)) return explosion.time;
    const double to_top = upward_speed / 2 / explosion.gravitation;
    const double square = to_top * to_top + (height - explosion.floor) / explosion.gravitation;
    return std::min(explosion.time, std::max(to_top + std::sqrt(std::max(square, 0.0)), 0.0));
}

// Adds the triangle as it flies to the fragments. One without an area has no direction to fly to.
void throw_triangle(const TRIANG2D *mesh, int e, const Explosion &explosion, Chance &chance,
                    TRIANG2D *fragments)
{
    constexpr double pi = std::numbers::pi;
    const Vec3 normal = triangle_normal(mesh, e);
    const double force = chance.next(), first_spin = chance.next(), second_spin = chance.next();
    if (normal == Vec3()) return;
    const int added = fragments->number_of_elements++;
    Vec3 corner[3], centre;
    for (int k = 0; k < 3; k++) centre += (corner[k] = point_at(mesh, mesh->vertex[e][k])) / 3;
    const Vec3 velocity = explosion.speed * force * force * unit(normal);
    const double t = flight_time(explosion, corner[0][2], velocity[2]);
    const double c = std::cos(3 * pi * t * first_spin), s = std::sin(2 * pi * t * second_spin);
    const Vec3 moved = centre + t * velocity;
    for (int k = 0; k < 3; k++) {
        const Vec3 arm = corner[k] - centre;
        const int point = fragments->vertex[added][k] = 3 * added + k;
        fragments->x[point] = moved[0] + c * arm[0] + s * arm[1];
        fragments->y[point] = moved[1] + c * arm[1] - s * arm[0];
        fragments->z[point] = moved[2] + arm[2] - explosion.gravitation * t * t;
        fragments->neighbour[added][k] = -1;
    }
}

} // namespace

void zl::triang::display_exploding(void *surface, double part)
{
    current_time = part;
    send(surface, "explode-disp");
    current_time = 1;
}

/// Draws the triangles as they are `time` after an explosion. Returns them as a triangulation that
/// belongs to the library and serves every explosion, or NULL.
extern "C" void *triang2d_explode(double time, double speed, double gravitation, double floor)
{
    ZL_RECEIVER(TRIANG2D);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    static TRIANG2D *fragments;
    if (!fragments) watch(fragments, send(Triang2d, "new-instance", "explode"));
    const int count = self->number_of_elements;
    if (!fragments || count > INT_MAX / 3 || !send(fragments, "list-growto", 3 * count, count))
        return self.done(nullptr);
    Chance chance;
    fragments->number_of_elements = 0;
    for (int e = 0; e < count; e++)
        throw_triangle(self, e, {time, speed, gravitation, floor}, chance, fragments);
    fragments->number_of_points = 3 * fragments->number_of_elements;
    send(fragments, "display");
    return self.done(fragments);
}
ZL_METHOD(Triang2d, "explode", triang2d_explode, METHOD_UPDATES);

/// Displays an explosion, with rulers for its time, speed, gravitation and floor.
extern "C" void *triang2d_explode_disp()
{
    ZL_RECEIVER(TRIANG2D);
    show_panel(triang2d_explode_disp, [] {
        return Panel{send(Bounded_Ruler, "new-instance", &settings.time, "explode time", dfDouble,
                          0.0, 999.0),
                     send(Ruler, "new-instance", &settings.speed, "speed", dfDouble),
                     send(Ruler, "new-instance", &settings.gravitation, "gravitation", dfDouble),
                     send(Ruler, "new-instance", &settings.floor, "height", dfDouble)};
    });
    return self.done_if(send(self, "explode", settings.time * current_time, settings.speed,
                             settings.gravitation, settings.floor));
}
ZL_METHOD(Triang2d, "explode-disp", triang2d_explode_disp, METHOD_UPDATES);

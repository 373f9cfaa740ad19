// The conjugate of a discrete minimal surface, or of any discrete harmonic map.
//
// On each triangle the conjugate map is linear: its differential is that of the map, after a
// quarter turn in the domain. These pieces fit together at the midpoints of the edges, and close up
// around every point where the map is harmonic. A sweep over the surface hands the value at the
// middle of an edge from point to point; the new place of a point is a mean over the triangles
// around it. At the boundary, reflection completes them to a full star.
#include <array>
#include <cstdio>
#include <numbers>
#include <queue>
#include <unordered_map>

#include "devices/common/device_state.hh"
#include "geom2d/core/parts.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

using std::numbers::pi;

// A triangle at the centre of a star, as it is in the domain: the products of its two edges there.
struct Sector {
    double first_square, second_square, product, twice_area;

    Sector(const Vec3 &first, const Vec3 &second)
        : first_square(dot(first, first)), second_square(dot(second, second)),
          product(dot(first, second)), twice_area(length(cross(first, second)))
    {
    }
    bool is_degenerate() const
    {
        return !(twice_area > 1e-10 * std::max(first_square, second_square));
    }
    Sector mirrored() const
    {
        Sector image = *this;
        std::swap(image.first_square, image.second_square);
        return image;
    }
    // Of the angles at the far ends of the edges.
    double first_cotangent() const { return (first_square - product) / twice_area; }
    double second_cotangent() const { return (second_square - product) / twice_area; }
};

// The edges at a point in counter-clockwise order, and the sectors between them: one less. The
// first ones belong to the surface, the others are reflected. Around an inner point the last edge
// is the first again.
struct Fan {
    std::vector<Vec3> edges;
    std::vector<Sector> sectors;
    std::vector<int> points, triangles; // of the edges and sectors of the surface
    std::vector<Vec3> middles;          // the conjugate map at the middle of each edge
    bool closed;
    int from; // the edge by which the sweep has come

    void integrate(const Vec3 &at_from)
    {
        auto way = [&](int s) {
            return (sectors[s].second_cotangent() * edges[s] +
                    sectors[s].first_cotangent() * edges[s + 1]) /
                   2;
        };
        middles.resize(edges.size());
        middles[from] = at_from;
        for (size_t s = from; s < sectors.size(); s++) middles[s + 1] = middles[s] + way(s);
        for (int s = from - 1; s >= 0; s--) middles[s] = middles[s + 1] - way(s);
    }

    // The conjugate map at the centre of the circle around a sector: a corner of the dual cell.
    Vec3 cell_corner(int s) const
    {
        return middles[s + 1] - sectors[s].first_cotangent() / 2 * edges[s + 1];
    }

    // The linear piece of a sector at the centre of the fan.
    Vec3 at_centre(int s) const
    {
        const Sector &sector = sectors[s];
        return middles[s + 1] + (sector.product * edges[s + 1] - sector.second_square * edges[s]) /
                                    (2 * sector.twice_area);
    }

    Vec3 mean(Vec3 (Fan::*value)(int) const) const
    {
        Vec3 sum;
        for (size_t s = 0; s < sectors.size(); s++) sum += (this->*value)(int(s));
        return sum / double(sectors.size());
    }

    // Without a full star: the edge by which the sweep came is turned within the surface.
    Vec3 beside_from() const
    {
        const Vec3 edge = edges[from], along = unit(edge);
        const Vec3 ahead = from ? -edges[from - 1] : edges[1];
        return middles[from] + length(edge) / 2 * unit(ahead - dot(ahead, along) * along);
    }

    // Continues the fan to 2 order copies. Each of its two sides has the normal of a mirror plane,
    // or zero for a half-turn about the edge.
    void reflect(int order, Vec3 first_normal, Vec3 last_normal)
    {
        const size_t count = sectors.size();
        for (int copy = 1; copy < 2 * order; copy++) {
            const size_t last = sectors.size();
            const Vec3 axis = unit(edges[last]), normal = last_normal;
            auto image = [&](const Vec3 &v) {
                return normal == Vec3() ? 2 * dot(v, axis) * axis - v
                                        : v - 2 * dot(v, normal) * normal;
            };
            for (size_t q = 1; q <= count; q++) {
                edges.push_back(image(edges[last - q]));
                sectors.push_back(sectors[last - q].mirrored());
            }
            last_normal = image(first_normal);
            first_normal = normal;
        }
    }
};

void print_point(const char *title, const Vec3 &p)
{
    printf("%s = (%f, %f, %f)\n", title, p[0], p[1], p[2]);
}

// What the active boundary curves say about the mirrors at their points.
class Mirrors
{
public:
    explicit Mirrors(const GEOM2D *geom) : geom(geom)
    {
        for (const BND_CURVE *curve : active_curves_of(geom)) {
            const Vec3 normal = plane_normal(curve, mesh_of(geom));
            for (int i = 0; i < curve->number_of_points; i++)
                places[curve->vertex[i]].push_back({curve, i, normal});
        }
    }

    bool is_curved(int point) const
    {
        const std::vector<Place> &all = at(point);
        return std::any_of(all.begin(), all.end(),
                           [](const Place &place) { return place.curve->restriction == BND_NONE; });
    }

    // The normal for Fan::reflect where the boundary runs through a point without a corner.
    Vec3 at_side(int centre, const Fan &fan) const
    {
        const std::vector<Place> &all = at(centre);
        if (all.empty() && !geom->bnd_curve)
            printf("g_geom2d_get_bnd_with_node: no geom or bnd passed\n");
        if (all.empty()) printf("? error while looking for neighbour if center_ind\n");
        const int kind = all.empty() ? BND_CIRCLE : all[0].curve->restriction;
        if (kind == BND_CIRCLE) return by_bend(fan.edges.front(), fan.edges.back());
        return kind == BND_STRAIGHT ? Vec3() : all[0].normal;
    }

    // Those of the two sides of a corner.
    std::array<Vec3, 2> at_corner(int centre, const Fan &fan) const
    {
        const Side sides[] = {side(centre, fan.points.front(), 1),
                              side(centre, fan.points.back(), 2)};
        const bool known = sides[0].kind >= BND_PLANE && sides[1].kind >= BND_PLANE;
        printf(known ? "  edge types user defined:\n" : "edge types system defined:\n");
        std::array<Vec3, 2> normals;
        for (int k : {0, 1}) {
            const Side &s = sides[k];
            normals[k] = !known ? s.bend_normal : s.kind == BND_STRAIGHT ? Vec3() : s.curve_normal;
            if (known && s.kind != BND_STRAIGHT && s.kind != BND_PLANE)
                printf("    error in determining boundary at vertex\n");
            else
                printf("    %s boundary emanating from vertex\n",
                       normals[k] == Vec3() ? "straight" : "planar");
        }
        return normals;
    }

private:
    struct Place {
        const BND_CURVE *curve;
        int position;
        Vec3 normal;
    };
    struct Side {
        int kind = BND_CIRCLE;
        Vec3 curve_normal, bend_normal;
    };

    const std::vector<Place> &at(int point) const
    {
        static const std::vector<Place> none;
        auto found = places.find(point);
        return found == places.end() ? none : found->second;
    }

    // Two edges at a point are a straight line up to 0.2 degrees, and otherwise span a plane.
    static Vec3 by_bend(const Vec3 &a, const Vec3 &b)
    {
        const Vec3 normal = cross(unit(a), unit(b));
        return length(normal) <= std::sin(0.2 * pi / 180) ? Vec3() : unit(normal);
    }

    // The curve that runs from the centre through its neighbour.
    Side side(int centre, int neighbour, int number) const
    {
        for (const auto &[curve, position, normal] : at(neighbour))
            for (int step : {1, -1}) {
                auto exists = [&, c = curve](int i) { return i >= 0 && i < c->number_of_points; };
                if (!exists(position - step) || curve->vertex[position - step] != centre) continue;
                const Vec3 p = point_at(geom, neighbour);
                const int beyond =
                    exists(position + step) ? curve->vertex[position + step] : centre;
                return {curve->restriction, normal,
                        by_bend(point_at(geom, centre) - p, point_at(geom, beyond) - p)};
            }
        printf("? error while looking for neighbour if edge%d_ind\n", number);
        return {};
    }

    const GEOM2D *geom;
    std::unordered_map<int, std::vector<Place>> places;
};

class Sweep
{
public:
    // Without a domain the surface is its own, and all its boundary edges count as straight lines.
    Sweep(GEOM2D *geom, const TRIANG2D *given_domain)
        : geom(geom), domain(given_domain ? given_domain : mesh_of(geom)), harmonic(given_domain),
          mirrors(geom), states(geom->number_of_points)
    {
    }

    // The points move only when all have got their places.
    bool run()
    {
        std::vector<int> first_triangle(states.size(), -1);
        for (int e = geom->number_of_elements - 1; e >= 0; e--)
            if (!repeats_a_point(geom->vertex[e]))
                for (int corner : geom->vertex[e]) first_triangle[corner] = e;
        for (bool curved : {false, true})
            for (int point = 0; point < int(states.size()); point++)
                if (first_triangle[point] >= 0 && !states[point].reached() &&
                    is_curved(point) == curved && !sweep_piece(point, first_triangle[point]))
                    return false;
        for (int point = 0; point < int(states.size()); point++)
            if (states[point].reached()) put_point(geom, point, states[point].place);
        return true;
    }

private:
    struct State {
        int from = -1, triangle = -1; // the neighbour that reached the point, and one at their edge
        Vec3 place;                   // at first the conjugate map at the middle of that edge
        bool reached() const { return from >= 0; }
    };

    bool is_curved(int point) const { return harmonic && mirrors.is_curved(point); }

    void reach(int point, const State &state)
    {
        if (states[point].reached()) return;
        states[point] = state;
        waiting.push({is_curved(point), point});
    }

    // The dual cell of the very first point has a corner at the origin. Further connected pieces
    // keep their distances from it.
    bool sweep_piece(int start, int triangle)
    {
        if (first_start < 0 && is_curved(start))
            printf("Error occured, no point lying not on a curved boundary\n"
                   "line found, ==> inaccuracies\n");
        if (first_start < 0) first_start = start;
        const int *corner = geom->vertex[triangle];
        reach(start, {corner[corner[0] == start], triangle, {}});
        if (!collect(start)) return false;
        const Sector before = fan.from ? fan.sectors[fan.from - 1] : fan.sectors[0].mirrored();
        states[start].place = point_at(geom, start) - point_at(geom, first_start) +
                              before.first_cotangent() / 2 * fan.edges[fan.from];
        while (!waiting.empty()) {
            const int point = waiting.top().second;
            waiting.pop();
            if (!visit(point)) return false;
        }
        return true;
    }

    bool visit(int centre)
    {
        if (!collect(centre) || (!fan.closed && !complete(centre))) return false;
        fan.integrate(states[centre].place);
        states[centre].place = is_curved(centre) ? fan.beside_from()
                               : harmonic        ? fan.mean(&Fan::at_centre)
                                                 : fan.mean(&Fan::cell_corner);
        for (size_t i = fan.closed; i < fan.points.size(); i++)
            reach(fan.points[i], {centre, fan.triangles[i ? i - 1 : 0], fan.middles[i]});
        return true;
    }

    // The fan of the triangles at a point.
    bool collect(int centre)
    {
        const State &state = states[centre];
        const int k = corner_with(geom->vertex[state.triangle], centre);
        auto runs_left = [](const Star::Member &member) {
            return member.exit == next(member.corner);
        };
        std::vector<Star::Member> &members = star.members;
        const bool linked = star.collect(mesh_of(geom), state.triangle, k, next(k));
        if (linked && !runs_left(members[0])) {
            std::reverse(members.begin(), members.end());
            for (Star::Member &member : members) member.exit = member.entry();
        }
        if (!linked || !std::all_of(members.begin(), members.end(), runs_left))
            return error("geom2d_dual: the triangles at a point are not oriented alike");
        auto ends_at_from = [&](const Star::Member &member) {
            return geom->vertex[member.element][member.entry()] == state.from;
        };
        if (star.closed)
            std::rotate(members.begin(), std::find_if(members.begin(), members.end(), ends_at_from),
                        members.end());
        fan.closed = star.closed;
        fan.points.clear(), fan.triangles.clear(), fan.edges.clear(), fan.sectors.clear();
        star.for_each_rim_point(mesh_of(geom), [&](int point) { fan.points.push_back(point); });
        if (fan.closed) fan.points.push_back(fan.points[0]);
        fan.from =
            int(std::find(fan.points.begin(), fan.points.end(), state.from) - fan.points.begin());
        for (int point : fan.points)
            fan.edges.push_back(point_at(geom, point) - point_at(geom, centre));
        auto in_domain = [&](size_t i) {
            return point_at(domain, fan.points[i]) - point_at(domain, centre);
        };
        for (size_t s = 0; s < members.size(); s++) {
            fan.triangles.push_back(members[s].element);
            if (fan.sectors.emplace_back(in_domain(s), in_domain(s + 1)).is_degenerate())
                return error(harmonic ? "geom2d_dual_harm: v / 2 degenerated or colinear"
                                      : "geom2d_dual: a triangle is degenerated");
        }
        return true;
    }

    // A corner of pi / order, within ten per cent, takes 2 order copies.
    bool complete(int centre)
    {
        const Vec3 first = fan.edges.front(), last = fan.edges.back();
        const double angle = std::atan2(length(cross(first, last)), dot(first, last));
        const int order = int(std::min(1.1 * pi / angle, 1e9));
        if (order > 10) return is_curved(centre) || report_sharp_corner(centre, angle, order);
        std::array<Vec3, 2> normals;
        if (order > 1) {
            const char *indent = harmonic ? "    " : "";
            printf("Vertex occured with order = %d\n%sangle in degress = %f\n%s", order, indent,
                   angle * 180 / pi, indent);
            print_point("center", point_at(geom, centre));
            if (harmonic) normals = mirrors.at_corner(centre, fan);
        } else if (harmonic && !is_curved(centre)) {
            normals.fill(mirrors.at_side(centre, fan));
        }
        if (!is_curved(centre)) fan.reflect(order, normals[0], normals[1]);
        return true;
    }

    bool report_sharp_corner(int centre, double angle, int order) const
    {
        printf("errors seems to have occured%s, stop\nnode index center_ind = %d\nangle = %f\n"
               "order = %d\n",
               harmonic ? " (angle<PI/10 ?)" : "", centre, harmonic ? angle * 180 / pi : angle,
               order);
        print_point("center", point_at(geom, centre));
        print_point("edge1", point_at(geom, fan.points.front()));
        print_point("edge2", point_at(geom, fan.points.back()));
        return error("geom2d_dual: a corner is too sharp to be completed by reflection");
    }

    GEOM2D *const geom;
    const TRIANG2D *const domain;
    const bool harmonic;
    const Mirrors mirrors;
    std::vector<State> states;
    // The lowest number first, but points of curved boundaries last: their places are the roughest.
    using Key = std::pair<bool, int>;
    std::priority_queue<Key, std::vector<Key>, std::greater<>> waiting;
    int first_start = -1;
    Star star;
    Fan fan;
};

bool conjugate(GEOM2D *geom, const TRIANG2D *domain)
{
    send(geom, "list-shrink-send");
    if (!is_sound(geom) || !has_neighbours(geom) || !own_points(geom) || !Sweep(geom, domain).run())
        return false;
    attach_curves(geom);
    return true;
}

// Straight lines of a surface are planar curves of its conjugate, in planes at right angles to
// them, and the other way round. The curve still has its old coordinates.
bool exchange_restriction(BND_CURVE *curve)
{
    const int kind = curve->restriction, last = curve->number_of_points - 1;
    if (kind == BND_CIRCLE) return set_restriction(curve, BND_NONE); // it is none any more
    if ((kind != BND_STRAIGHT && kind != BND_PLANE) || last < 0) return true;
    Vec3 chord = point_at(curve, last) - point_at(curve, 0);
    if (!g_vec3_normalize_quietly(chord)) {
        fprintf(stderr, "geom2d_dual_harm: %s boundary degenerated\n",
                kind == BND_STRAIGHT ? "planar" : "straight");
        return set_restriction(curve, BND_NONE);
    }
    return kind == BND_PLANE ? set_restriction(curve, BND_STRAIGHT)
                             : set_restriction(curve, BND_PLANE, chord, 3);
}

} // namespace

/// Replaces a minimal surface by its conjugate. Returns the receiver, or NULL with the points as
/// they were when a corner has 18 degrees or less, or a triangle has no area.
extern "C" void *geom2d_dual_send()
{
    ZL_RECEIVER(GEOM2D);
    return self.done_if(conjugate(self, nullptr) && send(self, "follow-points"));
}
ZL_PROJECT_METHOD("dual", Geom2d, "dual-send", geom2d_dual_send, changes);

/// Replaces the surface, the image of a harmonic map from `domain`, by that of the conjugate map,
/// and centres it. Point i of the domain belongs to point i of the surface. The boundary is
/// continued as its restrictions say; straight curves become planar ones and planar curves
/// straight. Returns the receiver, or NULL with the points as they were.
extern "C" void *geom2d_dual_harm(TRIANG2D *domain)
{
    ZL_RECEIVER(GEOM2D);
    if (!g_has_superclass(domain, Triang2d) || domain->number_of_points < self->number_of_points)
        return self.fail("geom2d_dual_harm: the domain does not fit the surface");
    if (GRAPHICDEVICE *device = g_batch_mode ? nullptr : graphic_device()) device->clear();
    send(domain, "list-shrink-send");
    if (!has_coordinates(domain) || !conjugate(self, domain)) return self.done(nullptr);
    for (BND_CURVE *curve : active_curves_of(self))
        if (!exchange_restriction(curve))
            return self.fail("geom2d_dual_harm: can't allocate restriction memory");
    return self.done_if(send(self, "follow-points") && send(self, "center-send"));
}
ZL_PROJECT_METHOD("dual", Geom2d, "dual-harm", geom2d_dual_harm, changes);

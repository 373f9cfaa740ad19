// What the files of the depth sort share: its primitives, how two of them lie to each other, and
// how they are cut. All lies in the cube from -1 to 1; the screen is the plane of x and y.
#pragma once

#include <algorithm>
#include <climits>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "math/linear/vec3.hh"
#include "zolpa/devices/depthsort.h"

namespace zl::depth
{

// ---- depth_patch.cc

struct Tolerances {
    double g_ttol;                        // what is closer than this coincides
    double g_bigtol;                      // a ten-thousandth of the picture
    double g_min_area, g_min_edge_length; // smaller triangles are flat
    double same_depth;                    // for two triangles
    double on_surface;                    // a line so close behind a triangle lies on it
};
extern Tolerances tolerance;
void get_tolerance_values(double factor, double depth_of_scene);

struct Vertex {
    Vec3 position, color;
};

// The depth as a function of the place on the screen.
struct Plane {
    double x, y, z, slope_x, slope_y;

    double depth_at(const Vec3 &p) const { return z + slope_x * (p[0] - x) + slope_y * (p[1] - y); }
    // Above 0 for what is nearer to the viewer.
    double height_of(const Vec3 &p) const { return p[2] - depth_at(p); }
};

// A line repeats its second vertex, a point or a text its only one.
struct DEPTH_PATCH {
    enum Type : char { triangle, line, point, text };

    Vertex vertex[3];
    double extent; // on the screen: the area of a triangle, below 0 when it runs clockwise; the
                   // length of a line; the size of a point
    int serial;    // the order of drawing; pieces have that of the whole
    int extra;     // the width of a line, the index of a text
    Type type;
    bool flat;    // too small to be cut
    bool edge[3]; // whether the display drew an edge from this vertex to the next
    bool is_piece = false;

    const Vec3 &operator[](int i) const { return vertex[i].position; }
    double min(int axis) const;
    double max(int axis) const;
    // How far it is painted beyond its vertices.
    double reach() const;
    // That of a line slopes along it only. It must have an extent.
    Plane plane() const;
};

// All primitives of a collection. They keep their addresses.
class PatchStore
{
public:
    int size() const { return count; }
    DEPTH_PATCH &operator[](int i) { return blocks[i / block_size][i % block_size]; }
    // Leaves out triangles whose corners coincide.
    void add(DEPTH_PATCH patch);

    std::vector<std::string> texts;

private:
    static constexpr int block_size = 1024;
    std::vector<std::unique_ptr<DEPTH_PATCH[]>> blocks;
    int count = 0;
};
extern PatchStore patches;

// Stores what of a primitive lies in the cube.
void new_depth_patch(DEPTH_PATCH patch);
// Whether some of a primitive lies before a plane (side 1) or behind it (-1), or on both sides.
bool reaches(const DEPTH_PATCH &patch, const Plane &plane, int side);
bool straddles(const DEPTH_PATCH &patch, const Plane &plane);
// Stores the pieces on both sides of a plane that the patch straddles.
void split_patch(const DEPTH_PATCH &patch, const Plane &plane);

// ---- overlap.cc

// How a primitive lies to another one where they overlap on the screen.
struct Relation {
    enum { apart, behind, in_front, pierces } side;
    bool weak = false; // no more than a dot would be wrong in the other order
};
Relation compare(const DEPTH_PATCH &a, const DEPTH_PATCH &b);

// Tells for most neighbours of a triangle, and in much less time than `compare`, that they do not
// show behind it. It knows nothing of lines and points.
class Shadow
{
public:
    explicit Shadow(const DEPTH_PATCH &patch);
    bool misses(const DEPTH_PATCH &other) const;

private:
    struct Side {
        Vec3 inwards;
        double distance;
        bool misses(const DEPTH_PATCH &other, double margin) const
        {
            const double nearest = distance + margin;
            return (dot(inwards, other[0]) < nearest) & (dot(inwards, other[1]) < nearest) &
                   (dot(inwards, other[2]) < nearest);
        }
    };
    bool is_known;
    int serial;
    Side edges[3], plane;
};

// Of two primitives that pierce each other, the one whose plane should cut the other.
bool is_larger(const DEPTH_PATCH &a, const DEPTH_PATCH &b);

// Adds the black line along which two triangles pierce each other, if they do.
constexpr int cut_line_serial = INT_MAX;
void add_cut_line(const DEPTH_PATCH &a, const DEPTH_PATCH &b);

// Whether triangles cover all of a line or a triangle.
bool obscured(const DEPTH_PATCH &patch, const std::vector<const DEPTH_PATCH *> &triangles);

// ---- ordering.cc

// g_do_depthsort for a user who waits at the window: it says nothing, asks for no keys, and becomes
// fast by itself when it takes too long.
void sort_for_window(GRAPHICDEVICE *dev, bool &is_piece);

inline double DEPTH_PATCH::min(int axis) const
{
    return std::min(std::min((*this)[0][axis], (*this)[1][axis]), (*this)[2][axis]);
}

inline double DEPTH_PATCH::max(int axis) const
{
    return std::max(std::max((*this)[0][axis], (*this)[1][axis]), (*this)[2][axis]);
}

// Twice the area on the screen; above 0 when c lies to the left of the way from a to b.
inline double turn(const Vec3 &a, const Vec3 &b, const Vec3 &c)
{
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

inline double xy_distance(const Vec3 &a, const Vec3 &b)
{
    return std::sqrt((a[0] - b[0]) * (a[0] - b[0]) + (a[1] - b[1]) * (a[1] - b[1]));
}

} // namespace zl::depth

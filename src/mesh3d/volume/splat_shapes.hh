// The shapes of splats, the flat patches that stand for elements in a volume display, and the cache
// through which elements of the same form share one. They hold for one view.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "math/linear/vec3.hh"
#include "zolpa/mesh/element.h"
#include "zolpa/mesh3d/footprint.h"

namespace zl::display
{

enum SplatType {
    point_splat,    // a small ball
    outline_splat,  // one polygon of one colour and opacity
    voxel_splat,    // the polygons of the footprint, of one colour, with an opacity at each corner
    numbered_splat, // their outlines, with numbers and thicknesses, to look for faults
    element_splat   // as voxel_splat, with a colour at each corner
};

struct SplatShape {
    struct Corner {
        Vec3 offset;          // from the element's first vertex
        double thickness = 0; // in depths of the screen
        PRJ_ANCESTOR ancestors[2] = {};
    };
    // A point is one corner, whose thickness is the diagonal of the element's box. All corners of
    // an outline have the spread of the element's depths.
    std::vector<Corner> corners;
    std::vector<int> lengths; // of the polygons
    std::vector<int> indices; // their corners, one polygon after the other
};

class SplatShapes
{
public:
    struct Options {
        SplatType type;
        bool caches, merges;
        bool is_lit; // outlines must be plane, or some of their triangles are lit from behind
    };
    SplatShapes(const Options &options, const MATRIX44 to_screen);
    ~SplatShapes();

    struct Found {
        const SplatShape *shape = nullptr; // NULL out of sight; valid until the next call
        double scale = 1;                  // the element is so many times as large
    };
    Found of(const HELEMENT3D *element);

    unsigned made = 0;

private:
    struct EdgeTable;
    struct Entry;

    bool is_in_sight(const HELEMENT3D *element);
    Found find_shape(const HELEMENT3D *element);
    void make_shape_image(SplatShape &shape, const HELEMENT3D *element);
    void make_footprint(SplatShape &shape, const HELEMENT3D *element);

    const Options options;
    MATRIX44 to_screen, to_world;
    bool is_projective, flattens;
    Vec3 screen[MESH3D_MAX_VERTEX]; // of the element at hand
    SplatShape transient;
    std::map<const ELEMENT3D_DESCRIPTION *, std::unique_ptr<EdgeTable>> edge_tables;
    std::unique_ptr<PRJ_RESULT> footprint;
    std::vector<double> signature;
    std::multimap<double, std::unique_ptr<Entry>> cache; // by a weighted mean of the signature
};

} // namespace zl::display

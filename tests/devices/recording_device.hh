// A graphic device for tests: it keeps what is drawn, so that a display is checked by what it
// draws, without a window.
//
//     RecordingDevice device; // the standard device until the end of the block
//     send(sphere, "display");
//     EXPECT_EQ(device.patches.size(), 80u);
//     EXPECT_NEAR(device.area(), 4 * pi, 0.2);
//     EXPECT_EQ(device.open_edges(), 0);
//
// It draws patches unless it is made with G_GRID or G_TEXTURE. All positions and normals are those
// of the world: the model matrix is applied.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

namespace zl::test
{

struct Vertex {
    Vec3 position;
    Vec3 normal; // zero when the patch has none
    Vec3 color;  // of unlit patches, and a factor for lit ones; white when none is given
    double opacity = 1;
    Vec3 texture_coord;
};

struct Patch {
    std::vector<Vertex> vertices;
    SUPROP_DEV surface = {};
    bool lit = true;
    int texture = 0;

    Vec3 area_vector() const; // at right angles to the patch, as long as its area
    double area() const { return length(area_vector()); }
};

struct Line {
    Vec3 from, to;
    Vec3 color;
    int width;
    double length() const { return zl::length(to - from); }
};

struct Point {
    Vec3 position;
    Vec3 color;
    double size;
};

struct Text {
    Vec3 position;
    std::string text;
    Vec3 color;
};

struct Pick {
    double x, y;
    int code;
};

class RecordingDevice
{
public:
    explicit RecordingDevice(int mode = G_PATCH);
    ~RecordingDevice();
    RecordingDevice(const RecordingDevice &) = delete;
    RecordingDevice &operator=(const RecordingDevice &) = delete;

    GRAPHICDEVICE *operator->() const { return dev; }
    operator GRAPHICDEVICE *() const { return dev; }

    // ---- what was drawn

    std::vector<Patch> patches;
    std::vector<Line> lines;
    std::vector<Point> points;
    std::vector<Text> texts;
    std::vector<int> messages; // their codes
    int frames = 0;            // finished ones

    void forget(); // forgets all of this

    double area() const;   // of all patches
    double volume() const; // enclosed by them; negative when they are turned inside out
    double length() const; // of all lines
    Vec3 lowest() const;   // the box around everything drawn
    Vec3 highest() const;
    std::vector<Vec3> colors() const; // of patches and lines, each once, in the order of drawing

    // Edges that do not separate exactly two patches: 0 for a closed surface.
    int open_edges() const;
    // Vertices whose normal points to the side from which the patch runs clockwise.
    int inward_normals() const;

    // ---- what the device answers

    std::map<int, int> abilities; // by attribute, for G_MODE_ASK
    std::deque<Pick> picks;       // for "get-pick-pos"; without any it answers the right button
    bool interrupted = false;     // for user_break

    template <class Value> Value attribute(int type) const
    {
        Value value = {};
        dev->attribute(G_MODE_GET, type, &value);
        return value;
    }

    // All that a display has to leave as it was: the bytes of each setting that is not 0, by its
    // name.
    using Settings = std::map<std::string, std::string>;
    Settings state() const;

    GRAPHICDEVICE *dev;
};

} // namespace zl::test

// The record of a frame, as it hangs at a device: what its recorders keep and its replays draw.
#pragma once

#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "kernel/memory/reserve.hh"
#include "kernel/objects/entry.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/depthsort.h"

namespace zl::depth
{

// A line is a colour and two vertices, a text a colour and a vertex, and a point has its size
// between the two. A patch is any sequence of colours, normals and vertices.
struct PATCH_ENTRY {
    enum Type { color, normal, vertex, size } type;
    Vec3 value;
};

struct PATCH_NODE {
    enum Kind { patch, line, point, text, change } kind;
    int index; // of a patch's surface, of the text, or of the change
    int light_model;
    int line_width;
    size_t first, end;         // its entries
    int expected_vertices = 0; // of a patch in the list of "open-displist", which may hold many
};

// A transformation or a depth cue, which only the list of "open-displist" keeps.
struct Change {
    int mode = 0, matrix = 0; // no matrix: the depth cue
    MATRIX44 value = {};
    DEPTHCUE_TYPE cue = {};
};

struct Record {
    std::deque<PATCH_NODE> nodes;
    std::deque<PATCH_ENTRY> entries;
    std::vector<SUPROP_DEV> surfaces;
    std::vector<std::string> texts;
    std::vector<Change> changes;

    void append(PATCH_ENTRY::Type type, const Vec3 &value)
    {
        entries.push_back({type, value});
        nodes.back().end++;
    }
    void drop_last_node()
    {
        entries.resize(nodes.back().first);
        nodes.pop_back();
    }
    void clear() // which takes no memory, unlike `= {}`
    {
        nodes.clear();
        entries.clear();
        surfaces.clear();
        texts.clear();
        changes.clear();
    }
    Vec3 &value(const PATCH_NODE &node, size_t i) { return entries[node.first + i].value; }

    // Hands the entries of a patch to the function for each type.
    template <class Color, class Normal, class Vertex>
    void play(const PATCH_NODE &node, Color color, Normal normal, Vertex vertex) const
    {
        auto entry = entries.begin() + node.first;
        for (size_t i = node.first; i < node.end; i++, ++entry)
            if (entry->type == PATCH_ENTRY::color)
                color(entry->value);
            else if (entry->type == PATCH_ENTRY::normal)
                normal(entry->value);
            else
                vertex(entry->value);
    }
};

// A point before the division by w, with what a patch had been given when it came there.
struct Corner {
    Vec3 position;
    double w = 1;
    Vec3 color, normal;
    bool has_color = false, has_normal = false;
};

} // namespace zl::depth

struct ZBUFF_INFO {
    zl::depth::Record record;
    bool is_projected = true;    // and not the list of "open-displist"
    bool is_lost = false;        // there was no memory for it
    bool has_begun = false;      // something was set or drawn since the last frame,
    zl::heap::Shortage shortage; // and something may be missing since then

    // The state of the device, as it was set through the recorders.
    zl::Vec3 line_color, point_color, text_color;
    int light_model = 0, line_width = 1;
    double point_size = 1;
    SUPROP_DEV surface = {};
    MATRIX44 combined, inverse;

    zl::depth::Corner pen;
    zl::Vec3 pen_color;

    bool in_patch = false;                  // the last node is a patch that has not ended
    size_t expected_vertices = 0;           // after so many the next patch begins; 0: any number
    zl::depth::Corner next;                 // colour and normal of the vertices to come
    std::vector<zl::depth::Corner> corners; // of the patch so far

    void begin_frame()
    {
        if (!std::exchange(has_begun, true)) shortage = {};
    }
    // A node with the present state. Its entries are appended to the record.
    zl::depth::PATCH_NODE &add_patch_node(zl::depth::PATCH_NODE::Kind kind);
    void add_line(const zl::Vec3 &color, const zl::Vec3 &from, const zl::Vec3 &to);
    void add_text(const zl::Vec3 &color, const zl::Vec3 &position, const char *text);
};

namespace zl::depth
{

// That of the standard device, made when it is needed first. NULL has been reported.
ZBUFF_INFO *get_zbuff_info();

void lose_frame(ZBUFF_INFO &info);

// Whatever records, sorts or replays a frame does its work in here. When there is no memory for it,
// the frame is lost: that is reported once, nothing more of it is kept, and its end answers -1.
template <class Work> void in_frame(ZBUFF_INFO *info, const Work &work)
{
    if (!info || info->is_lost || guarded("picture", [&] { return work(*info), true; })) return;
    lose_frame(*info);
}
template <class Work> void in_frame(const Work &work)
{
    in_frame(get_zbuff_info(), work);
}

// From now on the device records. Its own operations become the direct ones.
void install_recorders(GRAPHICDEVICE *dev);

// Draws the record of a window, as exactly as that can be done while the user waits. `is_piece`
// tells the device meanwhile whether it is painting a piece of a patch that was cut.
void show_record(bool &is_piece);

// A new frame begins: what was recorded of one that never ended is dropped.
void drop_unfinished_frame();

} // namespace zl::depth

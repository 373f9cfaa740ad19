// Points, lines and patches on their way to OpenGL.
//
// Vertices are gathered with their colours, normals and texture coordinates. They are handed over
// as one array when enough have come together, or when something changes that they are drawn with.
// Patches become triangles. Lines and points are never lit.
//
// A patch without a colour shows the surface properties. With lighting, a colour given within a
// patch ends with it; one given between patches, or without lighting, holds until the surface
// properties are set.
#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>
#include <vector>

#include "devices/opengl/ogl.hh"
#include "kernel/objects/entry.hh"
#include "math/linear/vec3.hh"

using namespace zl;
using namespace zl::ogl;

int light_model_switch = 1;

namespace
{

constexpr size_t enough_vertices = 12000; // that fit into the processor's cache
constexpr int any_polygon = 0;            // number of corners, otherwise 3 or 4

struct Vertex {
    float position[3];
    float normal[3];
    float color[4];
    float texture[3];
};

enum class Kind { nothing, points, lines, patches };

// The vertices that OpenGL has not seen yet.
struct Batch {
    Kind kind = Kind::nothing;
    std::vector<Vertex> store;
    Vertex *end = nullptr, *limit = nullptr; // of the gathered ones, and of the store

    size_t complete = 0;  // how many belong to finished patches,
    bool colored = false; // which have colours of their own
    bool lit = false;
    bool transparent = false;
    std::vector<GLuint> corners; // of the triangles; empty as long as they lie one after the other
    std::vector<GLint> strips;   // where each polyline begins

    size_t size() const { return end - store.data(); }
    void resize(size_t size) { end = store.data() + size; }
    void clear()
    {
        kind = Kind::nothing;
        end = store.data();
        complete = 0;
        transparent = false;
        corners.clear();
        strips.clear();
    }
};
Batch batch;

// Where patches and lines take turns, as when triangles are drawn with their edges, one kind waits
// while the other is gathered. All patches are drawn first, then all lines.
Batch waiting;

// What the next vertex gets.
struct Pen {
    float normal[3] = {0, 0, 1};
    float texture[3] = {0, 0, 0};
    float line_color[4] = {1, 1, 1, 1};
    float point_color[4] = {1, 1, 1, 1};
    float surface_color[4] = {1, 1, 1, 1};
    float patch_color[2][4] = {{1, 1, 1, 1}, {1, 1, 1, 1}}; // without lighting and with it
    bool color_given[2] = {false, false};                   // or it is the surface's own
    VEC3 last_point = {0, 0, 0};                            // of the polyline
};
Pen pen;

struct OpenPatch {
    bool open = false;
    int corners = any_polygon;
    bool began_colored = false;
};
OpenPatch patch;

// What OpenGL was told last; -1 is unknown.
struct SentState {
    int lighting = -1;
    int color_material = -1;
    int offset = -1;         // patches lie a little behind the lines on them
    bool surface = false;    // emission and highlights
    bool reflection = false; // the surface's own colours
};
SentState sent;

// Takes all the memory that drawing the vertices needs, so that it fails only here.
void grow()
{
    const size_t size = batch.size();
    const size_t room = std::max(2 * batch.store.size(), enough_vertices + 64);
    batch.corners.reserve(3 * room);
    batch.strips.reserve(room + 1);
    batch.store.resize(room);
    batch.end = batch.store.data() + size;
    batch.limit = batch.store.data() + room;
}

// Clients draw without a message. What there is no memory for is missing in the picture, which is
// reported once.
bool has_grown()
{
    static bool is_reported;
    try {
        grow();
        is_reported = false;
        return true;
    } catch (const std::bad_alloc &) {
        if (!std::exchange(is_reported, true)) zl::report_lack_of_memory("OpenGL picture");
        return false;
    }
}

inline void add_vertex(const VEC3 p, const float color[4])
{
    if (batch.end == batch.limit && !has_grown()) [[unlikely]]
        return;
    Vertex *vertex = batch.end++;
    for (int i = 0; i < 3; i++) vertex->position[i] = float(p[i]);
    memcpy(vertex->normal, pen.normal, sizeof pen.normal);
    memcpy(vertex->color, color, sizeof vertex->color);
    memcpy(vertex->texture, pen.texture, sizeof pen.texture);
}

inline void set_color(float color[4], const double *rgb, double alpha = 1)
{
    for (int i = 0; i < 3; i++) color[i] = float(rgb[i]);
    color[3] = float(alpha);
}

// ---- the surface

// Nothing but zeros comes from devices that were never told a surface. Their patches are white.
bool has_surface(const SUPROP_DEV &surface)
{
    static const SUPROP_DEV none = {};
    return memcmp(&surface, &none, sizeof none) != 0;
}

void send_surface(const SUPROP_DEV &surface)
{
    float emission[4], specular[4];
    set_color(emission, surface.emission);
    set_color(specular, surface.specular);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, emission);
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, specular);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, float(std::clamp(surface.shininess, 0.0, 128.0)));
}

void send_reflection(const SUPROP_DEV &surface)
{
    float ambient[4] = {1, 1, 1, 1}, diffuse[4] = {1, 1, 1, 1};
    if (has_surface(surface)) {
        set_color(ambient, surface.ambient);
        set_color(diffuse, surface.diffuse, surface.opacity);
    }
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, ambient);
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, diffuse);
}

// Without lighting a surface shows what it reflects in full light.
void full_light_color(const SUPROP_DEV &surface, float color[4])
{
    VEC3 sum = {1, 1, 1};
    bool known = has_surface(surface);
    if (known)
        for (int i = 0; i < 3; i++)
            sum[i] = std::min(surface.emission[i] + surface.ambient[i] + surface.diffuse[i], 1.0);
    set_color(color, sum, known ? surface.opacity : 1);
}

// ---- handing over

void enable(int &known, GLenum ability, bool on)
{
    if (known == on) return;
    known = on;
    set_ability(ability, on);
}

void prepare()
{
    const bool patches = batch.kind == Kind::patches, lit = patches && batch.lit;
    enable(sent.offset, GL_POLYGON_OFFSET_FILL, patches); // Mesa 22 forgets it over smoothed lines
    enable(sent.lighting, GL_LIGHTING, lit);
    if (!lit) return;
    const SUPROP_DEV &surface = current_info_ogl->suprop;
    if (!sent.surface) send_surface(surface);
    sent.surface = true;
    enable(sent.color_material, GL_COLOR_MATERIAL, batch.colored);
    if (batch.colored)
        sent.reflection = false; // the colours of the vertices overwrite it
    else if (!sent.reflection) {
        send_reflection(surface);
        sent.reflection = true;
    }
}

// Patches and lines without colours of their own take those in force when their list is called.
bool has_own_colors()
{
    if (!recording.any() || batch.kind == Kind::points) return true;
    return batch.kind == Kind::lines ? recording.line_color_set : batch.colored;
}

// What a display list changes for its vertices it takes back behind them, so that it can be called
// with any state. Answers whether there is something to take back.
bool prepare_in_list()
{
    bool patches = batch.kind == Kind::patches;
    set_ability(GL_POLYGON_OFFSET_FILL, patches);
    if (batch.kind == Kind::lines && !recording.line_color_set) recording.uses_line_color = true;
    if (patches && !batch.colored && !recording.light_set && !recording.surface_set) return false;
    glPushAttrib(GL_LIGHTING_BIT | GL_CURRENT_BIT);
    if (!patches || recording.light_set) set_ability(GL_LIGHTING, patches && batch.lit);
    if (patches && recording.surface_set) {
        glDisable(GL_COLOR_MATERIAL);
        send_surface(current_info_ogl->suprop);
        send_reflection(current_info_ogl->suprop);
        glColor4fv(pen.surface_color);
    }
    if (patches && batch.colored) glEnable(GL_COLOR_MATERIAL);
    return true;
}

// A stipple pattern runs on along a polyline. Without one, all segments go to OpenGL in one call.
void send_lines(bool stippled)
{
    const std::vector<GLint> &strips = batch.strips;
    if (stippled)
        for (size_t i = 0; i + 1 < strips.size(); i++)
            glDrawArrays(GL_LINE_STRIP, strips[i], strips[i + 1] - strips[i]);
    else
        glDrawElements(GL_LINES, GLsizei(batch.corners.size()), GL_UNSIGNED_INT,
                       batch.corners.data());
}

bool are_lines_smoothed(const OGL_INFO &info)
{
    return info.smooth_lines && info.workaround != no_smooth_lines && info.logic_op == G_LOGIC_COPY;
}

// The faint rim of a smoothed segment must not hide the next one: polylines would get gaps, and
// finely sampled curves would vanish. So smoothed lines leave the depth buffer alone, and their
// cores are drawn over them unsmoothed. Smoothing goes on for the lines alone, since with it
// patches would take many times as long.
void draw_smoothed(bool stippled)
{
    glEnable(GL_LINE_SMOOTH);
    glDepthMask(GL_FALSE);
    send_lines(stippled);
    glDepthMask(GL_TRUE);
    glDisable(GL_LINE_SMOOTH);
    send_lines(stippled);
}

void draw_lines()
{
    std::vector<GLint> &strips = batch.strips;
    strips.push_back(GLint(batch.size()));
    batch.corners.clear();
    for (size_t i = 0; i + 1 < strips.size(); i++)
        for (int vertex = strips[i]; vertex + 1 < strips[i + 1]; vertex++) {
            batch.corners.push_back(vertex);
            batch.corners.push_back(vertex + 1);
        }
    bool stippled = glIsEnabled(GL_LINE_STIPPLE);
    (are_lines_smoothed(*current_info_ogl) ? draw_smoothed : send_lines)(stippled);
}

void draw_patches()
{
    if (batch.corners.empty())
        glDrawArrays(GL_TRIANGLES, 0, GLsizei(batch.complete));
    else
        glDrawRangeElements(GL_TRIANGLES, 0, GLuint(batch.complete - 1),
                            GLsizei(batch.corners.size()), GL_UNSIGNED_INT, batch.corners.data());
}

void set_array(GLenum array, bool on)
{
    (on ? glEnableClientState : glDisableClientState)(array);
}

void hand_over()
{
    const Vertex *first = batch.store.data();
    bool textured = texture_in_use();
    set_array(GL_VERTEX_ARRAY, true);
    set_array(GL_NORMAL_ARRAY, true);
    set_array(GL_COLOR_ARRAY, has_own_colors());
    set_array(GL_TEXTURE_COORD_ARRAY, textured);
    glVertexPointer(3, GL_FLOAT, sizeof(Vertex), first->position);
    glNormalPointer(GL_FLOAT, sizeof(Vertex), first->normal);
    glColorPointer(4, GL_FLOAT, sizeof(Vertex), first->color);
    if (textured) glTexCoordPointer(3, GL_FLOAT, sizeof(Vertex), first->texture);

    bool in_list = recording.any();
    bool changed = in_list && prepare_in_list();
    if (!in_list) prepare();
    switch (batch.kind) {
    case Kind::points:
        glDrawArrays(GL_POINTS, 0, GLsizei(batch.size()));
        break;
    case Kind::lines:
        draw_lines();
        break;
    case Kind::patches:
        draw_patches();
        break;
    case Kind::nothing:
        break;
    }
    if (changed) glPopAttrib();
}

// Draws the finished patches and moves the vertices behind them to the front.
void draw_complete_patches()
{
    if (batch.complete && current_info_ogl) hand_over();
    size_t left = batch.size() - batch.complete;
    std::copy_n(batch.store.data() + batch.complete, left, batch.store.data());
    batch.corners.clear();
    batch.complete = 0;
    batch.resize(left);
}

// ---- patches

// Whether the corners turn against their normals. A surface shows its lit side wherever the viewer
// stands, but OpenGL tells the sides apart by the order of the corners, and clients by the normals.
// A mirror turns the order round. A list cannot tell OpenGL so: it may be called in a mirror, too.
bool is_turned(const Vertex &a, const Vertex &b, const Vertex &c)
{
    float u[3], v[3], n[3];
    for (int i = 0; i < 3; i++) {
        u[i] = b.position[i] - a.position[i];
        v[i] = c.position[i] - a.position[i];
        n[i] = a.normal[i] + b.normal[i] + c.normal[i];
    }
    const float along = n[0] * (u[1] * v[2] - u[2] * v[1]) + n[1] * (u[2] * v[0] - u[0] * v[2]) +
                        n[2] * (u[0] * v[1] - u[1] * v[0]);
    return recording.mirrored ? along > 0 : along < 0;
}

void add_corners(size_t a, size_t b, size_t c)
{
    const Vertex *vertices = batch.store.data();
    if (is_turned(vertices[a], vertices[b], vertices[c])) std::swap(b, c);
    for (size_t corner : {a, b, c}) batch.corners.push_back(GLuint(corner));
}

// Cuts the vertices from `first` on into triangles, and drops those that make none.
void triangulate(size_t first, int corners)
{
    size_t count = batch.size() - first;
    if (corners == 3 || count == 3) {
        count -= count % 3;
        batch.resize(first + count);
        for (Vertex *a = batch.store.data() + first; a < batch.end; a += 3)
            if (is_turned(a[0], a[1], a[2])) std::swap(a[1], a[2]);
        if (!batch.corners.empty())
            for (size_t i = 0; i < count; i++) batch.corners.push_back(GLuint(first + i));
        return;
    }
    if (corners == 4) count -= count % 4;
    if (count < 3) return batch.resize(first);
    if (batch.corners.empty()) {
        batch.corners.resize(first);
        std::iota(batch.corners.begin(), batch.corners.end(), 0);
    }
    size_t step = corners == 4 ? 4 : count;
    for (size_t fan = first; fan < first + count; fan += step)
        for (size_t i = fan + 1; i + 1 < fan + step; i++) add_corners(fan, i, i + 1);
    batch.resize(first + count);
}

// Without a direction a vertex reflects no light. OpenGL brings all normals to length 1, and what
// it makes of a null vector is up to the driver: it may shine. What becomes 0 everywhere is a
// normal whose squared length overflows.
void keep_dark_what_has_no_normal(size_t first)
{
    constexpr float endless = 1e29f; // in a large or small model, too
    for (Vertex *vertex = batch.store.data() + first; vertex < batch.end; vertex++) {
        float *n = vertex->normal;
        if (n[0] == 0 && n[1] == 0 && n[2] == 0) n[0] = endless;
    }
}

void finish_patch()
{
    bool lit = light_model_switch, colored = pen.color_given[lit];
    if (batch.complete && (lit != batch.lit || colored != batch.colored)) draw_complete_patches();
    batch.lit = lit;
    batch.colored = colored;
    triangulate(batch.complete, patch.corners);
    keep_dark_what_has_no_normal(batch.complete);
    batch.complete = batch.size();
    if (batch.complete >= enough_vertices) draw_complete_patches();
}

// The state changes within a patch: what is there is drawn, and what the vertices to come need of
// it is kept. Answers how many vertices are kept.
int keep_corners(Vertex kept[3])
{
    if (!patch.open) return 0;
    const Vertex *first = batch.store.data() + batch.complete;
    int count = int(batch.end - first);
    if (patch.corners == any_polygon && count >= 3) {
        kept[0] = first[0];
        kept[1] = first[count - 1];
        return 2;
    }
    int number = patch.corners ? count % patch.corners : count;
    std::copy_n(batch.end - number, number, kept);
    return number;
}

// Whether the picture is the same when these lines and patches are drawn in another order: their
// depths must tell all.
bool can_take_turns(Kind one, Kind other)
{
    const bool takes_turns = (one == Kind::lines && other == Kind::patches) ||
                             (one == Kind::patches && other == Kind::lines);
    return takes_turns && current_info_ogl && !recording.any() && !batch.transparent &&
           current_info_ogl->logic_op == G_LOGIC_COPY && !texture_in_use() &&
           glIsEnabled(GL_DEPTH_TEST);
}

void start(Kind kind)
{
    if (batch.kind == kind) return;
    patch.open = false;
    if (can_take_turns(batch.kind, kind)) {
        if (kind == Kind::lines) batch.resize(batch.complete);
        std::swap(batch, waiting);
    } else {
        flush_draw();
    }
    batch.kind = kind;
}

// What shows through a patch has to be drawn before it.
void note_opacity(float opacity)
{
    if (opacity >= 1) return;
    if (waiting.kind != Kind::nothing) flush_draw();
    batch.kind = Kind::patches;
    batch.transparent = true;
}

void draw_waiting(Kind kind)
{
    if (waiting.kind != kind) return;
    std::swap(batch, waiting);
    if (batch.size() && current_info_ogl) hand_over();
    batch.clear();
    std::swap(batch, waiting);
}

int begin_patch(int corners)
{
    start(Kind::patches);
    batch.resize(batch.complete);
    note_opacity(pen.patch_color[light_model_switch][3]);
    patch = {true, corners, pen.color_given[light_model_switch]};
    return 0;
}

void continue_line(const VEC3 p)
{
    batch.strips.push_back(GLint(batch.size()));
    add_vertex(p, pen.line_color);
}

} // namespace

void flush_draw(void)
{
    Vertex kept[3];
    int number = 0;
    if (batch.kind == Kind::patches) {
        number = keep_corners(kept);
        if (patch.open) finish_patch();
        batch.resize(batch.complete);
    }
    draw_waiting(Kind::patches);
    if (batch.size() && current_info_ogl) hand_over();
    batch.clear();
    draw_waiting(Kind::lines);
    if (!patch.open) return;
    batch.kind = Kind::patches;
    batch.end = std::copy_n(kept, number, batch.end);
}

int g_ogl_point(const VEC3 p)
{
    start(Kind::points);
    if (batch.size() >= enough_vertices) {
        flush_draw();
        batch.kind = Kind::points;
    }
    add_vertex(p, pen.point_color);
    return 0;
}

int g_ogl_move(const VEC3 p)
{
    start(Kind::lines);
    if (batch.size() >= enough_vertices) {
        flush_draw();
        batch.kind = Kind::lines;
    }
    continue_line(p);
    std::copy_n(p, 3, pen.last_point);
    return 0;
}

int g_ogl_draw(const VEC3 p)
{
    if (batch.kind != Kind::lines) { // something else came between the points of the polyline
        start(Kind::lines);
        continue_line(pen.last_point);
    }
    add_vertex(p, pen.line_color);
    std::copy_n(p, 3, pen.last_point);
    return 0;
}

int g_ogl_begin_patch(void)
{
    return begin_patch(any_polygon);
}
int g_ogl_begin_patch3(void)
{
    return begin_patch(3);
}
int g_ogl_begin_patch4(void)
{
    return begin_patch(4);
}

int g_ogl_patch_vertex(const VEC3 p)
{
    if (patch.open) add_vertex(p, pen.patch_color[light_model_switch]);
    return 0;
}

int g_ogl_end_patch(void)
{
    if (!patch.open) return 0;
    finish_patch();
    patch.open = false;
    if (light_model_switch && !patch.began_colored && pen.color_given[1]) {
        pen.color_given[1] = false;
        memcpy(pen.patch_color[1], pen.surface_color, sizeof pen.surface_color);
    }
    return 0;
}

int g_ogl_point_color(const VEC3 rgb)
{
    set_color(pen.point_color, rgb);
    return 0;
}

int g_ogl_line_color(const VEC3 rgb)
{
    note_line_color();
    set_color(pen.line_color, rgb);
    return 0;
}

int g_ogl_patch_color(const VEC3 rgb)
{
    set_color(pen.patch_color[light_model_switch], rgb);
    pen.color_given[light_model_switch] = true;
    return 0;
}

int g_ogl_patch_color4(const VEC4 rgba)
{
    if (patch.open) note_opacity(float(rgba[3]));
    set_color(pen.patch_color[light_model_switch], rgba, rgba[3]);
    pen.color_given[light_model_switch] = true;
    return 0;
}

int g_ogl_patch_normal(const VEC3 n)
{
    const Vec3 direction = unit(n); // OpenGL takes short ones for null vectors
    for (int i = 0; i < 3; i++) pen.normal[i] = float(direction[i]);
    return 0;
}

int g_ogl_texture_coord(const VEC3 coordinate)
{
    for (int i = 0; i < 3; i++) pen.texture[i] = float(coordinate[i]);
    return 0;
}

int g_ogl_texture_coord_int(const INT3 coordinate)
{
    for (int i = 0; i < 3; i++) pen.texture[i] = float(coordinate[i]);
    return 0;
}

void zl::ogl::forget_sent_state()
{
    sent = {};
}

void zl::ogl::prepare_for_list(bool with_line_color)
{
    if (recording.active) return;
    if (recording.in_stereo) sent = {};
    batch.kind = Kind::patches;
    batch.lit = light_model_switch;
    batch.colored = pen.color_given[batch.lit];
    prepare();
    batch.kind = Kind::nothing;
    glColor4fv(with_line_color ? pen.line_color : pen.patch_color[light_model_switch]);
}

void zl::ogl::switch_light(int on)
{
    if (patch.open || recording.any()) flush_draw();
    light_model_switch = on;
    recording.light_set = true;
}

void zl::ogl::note_called_list()
{
    sent.offset = -1;
}

void zl::ogl::note_line_color()
{
    if (recording.any() && !recording.line_color_set) flush_draw();
    recording.line_color_set = true;
}

void zl::ogl::renew_colors()
{
    set_color(pen.line_color, current_info_ogl->line_color);
    set_color(pen.point_color, current_info_ogl->point_color);
}

void zl::ogl::renew_surface()
{
    full_light_color(current_info_ogl->suprop, pen.surface_color);
    for (int lit : {0, 1}) {
        memcpy(pen.patch_color[lit], pen.surface_color, sizeof pen.surface_color);
        pen.color_given[lit] = false;
    }
    sent.surface = sent.reflection = false;
}

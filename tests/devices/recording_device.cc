// The recording device. Like every graphic device it has operations without a device argument,
// which work on the current one.
#include "devices/recording_device.hh"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>

#include "devices/common/transform_matrix.hh"
#include "kernel/objects/class.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::test;

ZL_CLASS(GraphicRecorder, GraphicDevice, GRAPHICDEVICE);

namespace
{

// The drawing state, and the patch and the line that are just being drawn.
struct State {
    explicit State(RecordingDevice *owner) : owner(owner) {}
    RecordingDevice *owner;
    std::map<int, std::string> attributes;
    std::array<std::array<double, 16>, 4> matrices; // by their codes
    LIGHTSOURCE_DEV lights[MAX_NUMBER_OF_LIGHTS] = {};
    int corners = 0; // of each patch between one begin and its end; 0 when there is only one patch
    Patch patch;
    Vertex vertex;
    Vec3 pen;
    int texture = 0;
    int last_texture = 0;
};

State *current;

double (*matrix(int code))[4]
{
    return reinterpret_cast<double(*)[4]>(current->matrices[code].data());
}

// ---- attributes

size_t size_of(int type)
{
    switch (type) {
    case G_BACKGROUND_COLOR:
    case G_LINE_COLOR:
    case G_TEXT_COLOR:
    case G_POINT_COLOR:
        return sizeof(VEC3);
    case G_RESOLUTION:
    case G_ORIGIN:
        return sizeof(INT2);
    case G_ASPECTRATIO:
    case G_POINT_SIZE:
        return sizeof(double);
    case G_DEPTHCUE:
        return sizeof(DEPTHCUE_TYPE);
    case G_PATCH_SUPROP:
        return sizeof(SUPROP_DEV);
    case G_STEREO:
        return sizeof(STEREO_DEV);
    case G_CLIPPLANE:
        return sizeof(OGL_CLIPPLANE);
    }
    return sizeof(int);
}

template <class Value> void set_attribute(int type, const Value &value)
{
    current->attributes[type].assign(reinterpret_cast<const char *>(&value), sizeof value);
}

template <class Value> Value get_attribute(int type)
{
    Value value = {};
    const std::string &bytes = current->attributes[type];
    memcpy(&value, bytes.data(), std::min(bytes.size(), sizeof value));
    return value;
}

int font(int mode, void *data)
{
    static std::string name;
    if (mode == G_MODE_SET) name = static_cast<const char *>(data);
    if (mode == G_MODE_GET) *static_cast<const char **>(data) = name.c_str();
    return 1;
}

int attribute(int mode, int type, void *data)
{
    if (mode == G_MODE_ASK) {
        const int ability = current->owner->abilities[type];
        if (type == G_CLIPPLANE && data) memcpy(data, &ability, sizeof ability); // how many planes
        return ability;
    }
    if (type == G_FONT) return font(mode, data);
    if (mode == G_MODE_GET) {
        const std::string &bytes = current->attributes[type];
        memcpy(data, bytes.data(), bytes.size());
    }
    if (mode == G_MODE_SET)
        current->attributes[type].assign(static_cast<char *>(data), size_of(type));
    if (mode == G_MODE_END_FRAME) {
        current->owner->frames++;
        if (standard_graphic_device->frame_hook) standard_graphic_device->frame_hook();
    }
    return 1;
}

int transform(int mode, int code, void *data)
{
    auto given = static_cast<double(*)[4]>(data);
    if (code == G_MATRIX_COMBINED || code == G_MATRIX_INVERSE_MODEL_VIEW) {
        MATRIX44 model_view;
        g_matrix44_mult(model_view, matrix(G_MATRIX_VIEW), matrix(G_MATRIX_MODEL));
        if (code == G_MATRIX_COMBINED)
            g_matrix44_mult(given, matrix(G_MATRIX_PROJECTION), model_view);
        else
            g_matrix44_invert_gauss(model_view, given);
        return 1;
    }
    if (code > G_MATRIX_MODEL) return -1;
    transform_matrix(mode, matrix(code), static_cast<double *>(data));
    return 1;
}

Vec3 in_world(const double *p)
{
    Vec3 world;
    g_matrix44_proj_vec3(world, matrix(G_MATRIX_MODEL), p);
    return world;
}

// Normals are turned by the inverse transpose.
Vec3 normal_in_world(const double *n)
{
    MATRIX44 inverse;
    if (!g_matrix44_invert_gauss(matrix(G_MATRIX_MODEL), inverse)) return {};
    Vec3 turned;
    for (int i = 0; i < 3; i++)
        turned[i] = inverse[0][i] * n[0] + inverse[1][i] * n[1] + inverse[2][i] * n[2];
    return unit(turned);
}

// ---- drawing

int point(const VEC3 p)
{
    current->owner->points.push_back(
        {in_world(p), get_attribute<Vec3>(G_POINT_COLOR), get_attribute<double>(G_POINT_SIZE)});
    return 0;
}

int move(const VEC3 p)
{
    current->pen = in_world(p);
    return 0;
}

int draw(const VEC3 p)
{
    Vec3 from = current->pen;
    current->pen = in_world(p);
    current->owner->lines.push_back(
        {from, current->pen, get_attribute<Vec3>(G_LINE_COLOR), get_attribute<int>(G_LINE_WIDTH)});
    return 0;
}

int text(const VEC3 p, const char *text)
{
    current->owner->texts.push_back({in_world(p), text, get_attribute<Vec3>(G_TEXT_COLOR)});
    return 0;
}

int begin(int corners)
{
    current->corners = corners;
    current->patch = {};
    Vec3 texture_coord = current->vertex.texture_coord; // holds beyond the patch
    current->vertex = {};
    current->vertex.color = {1, 1, 1};
    current->vertex.texture_coord = texture_coord;
    return 0;
}
int begin_patch()
{
    return begin(0);
}
int begin_patch3()
{
    return begin(3);
}
int begin_patch4()
{
    return begin(4);
}

int end_patch()
{
    Patch &patch = current->patch;
    if (patch.vertices.empty()) return 0;
    patch.surface = get_attribute<SUPROP_DEV>(G_PATCH_SUPROP);
    patch.lit = get_attribute<int>(G_LIGHT_MODEL);
    patch.texture = current->texture;
    current->owner->patches.push_back(patch);
    patch.vertices.clear();
    return 0;
}

int patch_color(const VEC3 rgb)
{
    current->vertex.color = rgb;
    return 0;
}

int patch_color4(const VEC4 rgba)
{
    current->vertex.color = rgba;
    current->vertex.opacity = rgba[3];
    return 0;
}

int patch_normal(const VEC3 n)
{
    current->vertex.normal = normal_in_world(n);
    return 0;
}

int texture_coord(const VEC3 coordinate)
{
    current->vertex.texture_coord = coordinate;
    return 0;
}

int patch_vertex(const VEC3 p)
{
    current->vertex.position = in_world(p);
    current->patch.vertices.push_back(current->vertex);
    if (int(current->patch.vertices.size()) == current->corners) end_patch();
    return 0;
}

int message(int code, void *)
{
    current->owner->messages.push_back(code);
    return 0;
}

int user_break()
{
    return current->owner->interrupted;
}

// ---- textures and lights

int add_texture(int, int, int, int, int, int, int, int, void *, int, const void *)
{
    return ++current->last_texture;
}
int begin_texture(int texture)
{
    current->texture = texture;
    return 1;
}
int end_texture()
{
    current->texture = 0;
    return 0;
}

int generate_lightsource(int type)
{
    int first = type == G_LIGHT_AMBIENT ? 0 : 1;
    int last = type == G_LIGHT_AMBIENT ? 0 : MAX_NUMBER_OF_LIGHTS - 1;
    for (int i = first; i <= last; i++)
        if (!current->lights[i].type) {
            current->lights[i].type = type;
            return i + 1;
        }
    return 0;
}

int lightsource(int mode, int light, LIGHTSOURCE_DEV *record)
{
    LIGHTSOURCE_DEV &own = current->lights[light - 1];
    if (mode == G_MODE_GET) *record = own;
    if (mode == G_MODE_SET) own = *record;
    return 1;
}

int delete_lightsource(int light)
{
    current->lights[light - 1] = {};
    return 1;
}

// ---- the device

void unset(GRAPHICDEVICE *)
{
    current = nullptr;
}

void fill(GRAPHICDEVICE *dev)
{
    dev->message = message;
    dev->attribute = dev->attribute_direct = attribute;
    dev->transform = dev->transform_direct = transform;
    dev->point = dev->point_direct = point;
    dev->move = dev->move_direct = move;
    dev->draw = dev->draw_direct = draw;
    dev->begin_patch = dev->begin_patch_direct = begin_patch;
    dev->begin_patch3 = dev->begin_patch3_direct = begin_patch3;
    dev->begin_patch4 = dev->begin_patch4_direct = begin_patch4;
    dev->patch_color = dev->patch_color_direct = patch_color;
    dev->patch_color4 = dev->patch_color4_direct = patch_color4;
    dev->patch_normal = dev->patch_normal_direct = patch_normal;
    dev->patch_vertex = dev->patch_vertex_direct = patch_vertex;
    dev->end_patch = dev->end_patch_direct = end_patch;
    dev->text = dev->text_direct = text;
    dev->add_texture = add_texture;
    dev->begin_texture = begin_texture;
    dev->texture_coord = texture_coord;
    dev->end_texture = end_texture;
    dev->generate_lightsource = generate_lightsource;
    dev->lightsource = lightsource;
    dev->delete_lightsource = delete_lightsource;
    dev->user_break = user_break;
}

void set_defaults()
{
    for (int code = G_MATRIX_PROJECTION; code <= G_MATRIX_MODEL; code++)
        g_matrix44_set_identity(matrix(code));
    for (int type : {G_LINE_COLOR, G_TEXT_COLOR, G_POINT_COLOR}) set_attribute(type, Vec3(1, 1, 1));
    set_attribute(G_BACKGROUND_COLOR, Vec3());
    set_attribute(G_LINE_WIDTH, 1);
    set_attribute(G_POINT_SIZE, 1.0);
    set_attribute(G_LIGHT_MODEL, 1);
    set_attribute(G_ANTIALIAS, 1);
    set_attribute(G_ASPECTRATIO, 1.0);
    set_attribute(G_RESOLUTION, std::array{500, 500});
    set_attribute(G_DEPTHCUE, DEPTHCUE_TYPE{0, -1, 1, 0.1});
    set_attribute(G_PATCH_SUPROP, SUPROP_DEV{{0, 0, 0}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}, 0, 1});
}

} // namespace

extern "C" void *graphicrecorder_set_stddev()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    graphicdevice_define_stddev(self, unset);
    current = static_cast<State *>(self->dev_info);
    return self.done();
}
ZL_METHOD(GraphicRecorder, "set-stddev", graphicrecorder_set_stddev, 0);

extern "C" void *graphicrecorder_get_pick_pos(double *x, double *y, int *code)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    static int answered;
    Pick pick = {0, 0, 1002};
    auto &picks = static_cast<State *>(self->dev_info)->owner->picks;
    if (!picks.empty()) {
        pick = picks.front();
        picks.pop_front();
    }
    *x = pick.x;
    *y = pick.y;
    *code = answered = pick.code;
    return self.done(&answered);
}
ZL_METHOD(GraphicRecorder, "get-pick-pos", graphicrecorder_get_pick_pos, 0);

extern "C" void *graphicrecorder_free()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    delete static_cast<State *>(self->dev_info);
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicRecorder, "free", graphicrecorder_free, 0);

RecordingDevice::RecordingDevice(int mode)
    : abilities({{G_RASTER_ABILITY, 1},
                 {G_COLOR_ABILITY, 1},
                 {G_ZBUFF_ABILITY, 1},
                 {G_DOUBLEBUFFER, 1},
                 {G_TEXTURE_ABILITY, 1},
                 {G_LIGHT_NUMBER, MAX_NUMBER_OF_LIGHTS}}),
      dev(send(GraphicRecorder, "new-instance", "recorder"))
{
    dev->dev_info = new State(this);
    fill(dev);
    send(dev, "set-stddev");
    set_defaults();
    send(dev, "set-glbl-gr-ptch", G_TEXTURE);
    send(dev, "set-grid-patch", mode);
}

RecordingDevice::~RecordingDevice()
{
    bool is_standard = dev == standard_graphic_device;
    send(dev, "delete"); // the standard device lives on until it is replaced
    if (is_standard) graphicdevice_define_stddev(nullptr, nullptr);
}

void RecordingDevice::forget()
{
    patches.clear();
    lines.clear();
    points.clear();
    texts.clear();
    messages.clear();
    frames = 0;
}

RecordingDevice::Settings RecordingDevice::state() const
{
    const State &own = *static_cast<State *>(dev->dev_info);
    Settings settings;
    auto add = [&settings](const std::string &name, const auto &value) {
        settings[name].assign(reinterpret_cast<const char *>(&value), sizeof value);
    };
    for (const auto &[type, bytes] : own.attributes)
        settings["attribute " + std::to_string(type)] = bytes;
    for (size_t code = 0; code < own.matrices.size(); code++)
        add("matrix " + std::to_string(code), own.matrices[code]);
    add("lights", own.lights);
    add("texture", own.texture);
    add("grid_patch", dev->grid_patch);
    std::erase_if(settings, [](const auto &setting) {
        return setting.second.find_first_not_of('\0') == std::string::npos;
    });
    return settings;
}

// ---- what can be said about a drawing

Vec3 Patch::area_vector() const
{
    Vec3 sum;
    for (size_t i = 2; i < vertices.size(); i++)
        sum += cross(vertices[i - 1].position - vertices[0].position,
                     vertices[i].position - vertices[0].position);
    return sum / 2;
}

double RecordingDevice::area() const
{
    double sum = 0;
    for (const Patch &patch : patches) sum += patch.area();
    return sum;
}

double RecordingDevice::volume() const
{
    double sum = 0;
    for (const Patch &patch : patches)
        for (size_t i = 2; i < patch.vertices.size(); i++)
            sum += dot(patch.vertices[0].position,
                       cross(patch.vertices[i - 1].position, patch.vertices[i].position));
    return sum / 6;
}

double RecordingDevice::length() const
{
    double sum = 0;
    for (const Line &line : lines) sum += line.length();
    return sum;
}

namespace
{

template <class Action> void for_each_position(const RecordingDevice &device, Action action)
{
    for (const Patch &patch : device.patches)
        for (const Vertex &vertex : patch.vertices) action(vertex.position);
    for (const Line &line : device.lines) action(line.from), action(line.to);
    for (const Point &point : device.points) action(point.position);
    for (const Text &text : device.texts) action(text.position);
}

// Positions that differ by rounding alone are the same corner.
using Corner = std::array<long, 3>;
Corner corner(const Vec3 &p)
{
    return {std::lround(p[0] * 1e7), std::lround(p[1] * 1e7), std::lround(p[2] * 1e7)};
}

} // namespace

Vec3 RecordingDevice::lowest() const
{
    double infinity = std::numeric_limits<double>::infinity();
    Vec3 result(infinity, infinity, infinity);
    for_each_position(*this, [&](const Vec3 &p) {
        for (int i = 0; i < 3; i++) result[i] = std::min(result[i], p[i]);
    });
    return result;
}

Vec3 RecordingDevice::highest() const
{
    double infinity = std::numeric_limits<double>::infinity();
    Vec3 result(-infinity, -infinity, -infinity);
    for_each_position(*this, [&](const Vec3 &p) {
        for (int i = 0; i < 3; i++) result[i] = std::max(result[i], p[i]);
    });
    return result;
}

std::vector<Vec3> RecordingDevice::colors() const
{
    std::vector<Vec3> result;
    auto add = [&result](const Vec3 &color) {
        if (std::find(result.begin(), result.end(), color) == result.end()) result.push_back(color);
    };
    for (const Patch &patch : patches)
        for (const Vertex &vertex : patch.vertices) add(vertex.color);
    for (const Line &line : lines) add(line.color);
    return result;
}

int RecordingDevice::open_edges() const
{
    std::map<std::pair<Corner, Corner>, int> balance; // patches on one side less those on the other
    std::map<std::pair<Corner, Corner>, int> count;
    for (const Patch &patch : patches)
        for (size_t i = 0; i < patch.vertices.size(); i++) {
            Corner a = corner(patch.vertices[i].position);
            Corner b = corner(patch.vertices[(i + 1) % patch.vertices.size()].position);
            if (a == b) continue;
            balance[std::minmax(a, b)] += a < b ? 1 : -1;
            count[std::minmax(a, b)]++;
        }
    int open = 0;
    for (const auto &[edge, patches_there] : count)
        open += patches_there != 2 || balance[edge] != 0;
    return open;
}

int RecordingDevice::inward_normals() const
{
    int inward = 0;
    for (const Patch &patch : patches)
        for (const Vertex &vertex : patch.vertices)
            inward += dot(patch.area_vector(), vertex.normal) < 0;
    return inward;
}

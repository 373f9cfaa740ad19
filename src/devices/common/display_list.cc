// Display lists for devices that have none of their own. While a list is recorded, the device's
// drawing operations are exchanged for functions that keep what they are given. Replaying the list
// calls the device's operations with it.
#include "devices/common/display_list.hh"

#include <array>
#include <cstdio>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "kernel/system/error.hh"

using namespace zl;

namespace
{

// ---- what a list consists of

struct Plain {
    int (*GRAPHICDEVICE::*operation)();
};
struct WithVector {
    int (*GRAPHICDEVICE::*operation)(const double *);
    std::array<double, 4> value;
};
struct WithNumber {
    int (*GRAPHICDEVICE::*operation)(int);
    int number;
};
struct Attribute {
    int type;
    std::vector<double> value;
};
struct LightModel {
    int on;
};
struct ModelTransform {
    int mode;
    std::vector<double> value;
};
struct Message {
    int code;
    void *data;
};
struct Text {
    std::array<double, 3> position;
    std::string text;
};
struct LightSource {
};
using Call = std::variant<Plain, WithVector, WithNumber, Attribute, LightModel, ModelTransform,
                          Message, Text, LightSource>;

struct DisplayList {
    const GRAPHICDEVICE *dev; // the device that recorded it, NULL once that is freed
    std::vector<Call> calls;
};

// A list's number is its place; there is no list 0.
std::vector<std::unique_ptr<DisplayList>> lists(1);

DisplayList *recorded;        // the list being recorded, or NULL
GRAPHICDEVICE *recording_dev; // the device that records it,
GRAPHICDEVICE own;            // and a copy of its record with its own operations

constexpr int deepest_call = 64;
int call_depth;
bool too_deep; // ends the whole replay: lists that call themselves twice would never come to an end

// ---- recording

template <class Kind> int record(Kind call, int result = 0)
{
    recorded->calls.emplace_back(std::move(call));
    return result;
}

template <int (*GRAPHICDEVICE::*operation)()> int record_plain()
{
    return record(Plain{operation});
}

template <int (*GRAPHICDEVICE::*operation)(const double *), int size = 3>
int record_vector(const double *v)
{
    return record(WithVector{operation, {v[0], v[1], v[2], size > 3 ? v[3] : 0}});
}

std::vector<double> doubles(const void *data, int count)
{
    auto *first = static_cast<const double *>(data);
    return {first, first + count};
}

int record_attribute(int mode, int type, void *data)
{
    if (mode == G_MODE_SET && data) switch (type) {
        case G_PATCH_SUPROP:
            return record(Attribute{type, doubles(data, sizeof(SUPROP_DEV) / sizeof(double))}, 1);
        case G_LINE_COLOR:
        case G_TEXT_COLOR:
            return record(Attribute{type, doubles(data, 3)}, 1);
        case G_LIGHT_MODEL:
            return record(LightModel{*static_cast<int *>(data) != 0}, 1);
        }
    return own.attribute(mode, type, data);
}

// How many numbers describe a change of the model matrix; 0 when the change is not recorded.
int size_of_transform(int mode)
{
    switch (mode) {
    case G_TRANSFORM_RIGHT:
        return 16;
    case G_TRANSFORM_ROTATE:
    case G_TRANSFORM_ROTATE_BACK:
        return 4;
    case G_TRANSFORM_TRANSLATE_BACK:
    case G_TRANSFORM_TRANSLATE:
    case G_TRANSFORM_SCALE:
    case G_TRANSFORM_SCALE_BACK:
        return 3;
    }
    return 0;
}

// Transformations act at once too: the display method may ask for the matrix.
int record_transform(int mode, int matrix, void *data)
{
    int size = matrix == G_MATRIX_MODEL && data ? size_of_transform(mode) : 0;
    if (size) record(ModelTransform{mode, doubles(data, size)});
    return own.transform(mode, matrix, data);
}

int record_message(int code, void *data)
{
    return record(Message{code, data});
}
int record_index(int index)
{
    return record(WithNumber{&GRAPHICDEVICE::patch_vertex_index, index});
}
int record_call(int list)
{
    return record(WithNumber{&GRAPHICDEVICE::call_list, list}, 1);
}
int record_lightsource(int, int, LIGHTSOURCE_DEV *)
{
    return record(LightSource{});
}
int record_text(const VEC3 p, const char *text)
{
    return record(Text{{p[0], p[1], p[2]}, text});
}

GRAPHICDEVICE make_recorders()
{
    GRAPHICDEVICE dev = {};
    dev.message = record_message;
    dev.attribute = record_attribute;
    dev.transform = record_transform;
    dev.move = record_vector<&GRAPHICDEVICE::move>;
    dev.draw = record_vector<&GRAPHICDEVICE::draw>;
    dev.begin_patch = record_plain<&GRAPHICDEVICE::begin_patch>;
    dev.begin_patch3 = record_plain<&GRAPHICDEVICE::begin_patch3>;
    dev.begin_patch4 = record_plain<&GRAPHICDEVICE::begin_patch4>;
    dev.patch_vertex = record_vector<&GRAPHICDEVICE::patch_vertex>;
    dev.patch_vertex_index = record_index;
    dev.patch_normal = record_vector<&GRAPHICDEVICE::patch_normal>;
    dev.patch_color = record_vector<&GRAPHICDEVICE::patch_color>;
    dev.patch_color4 = record_vector<&GRAPHICDEVICE::patch_color4, 4>;
    dev.end_patch = record_plain<&GRAPHICDEVICE::end_patch>;
    dev.end_patch3 = record_plain<&GRAPHICDEVICE::end_patch3>;
    dev.end_patch4 = record_plain<&GRAPHICDEVICE::end_patch4>;
    dev.call_list = record_call;
    dev.lightsource = record_lightsource;
    dev.text = record_text;
    return dev;
}

// Copies the operations that are recorded. All others keep working directly.
void take_operations(GRAPHICDEVICE &to, const GRAPHICDEVICE &from)
{
    to.message = from.message;
    to.attribute = from.attribute;
    to.transform = from.transform;
    to.move = from.move;
    to.draw = from.draw;
    to.begin_patch = from.begin_patch;
    to.begin_patch3 = from.begin_patch3;
    to.begin_patch4 = from.begin_patch4;
    to.patch_vertex = from.patch_vertex;
    to.patch_vertex_index = from.patch_vertex_index;
    to.patch_normal = from.patch_normal;
    to.patch_color = from.patch_color;
    to.patch_color4 = from.patch_color4;
    to.end_patch = from.end_patch;
    to.end_patch3 = from.end_patch3;
    to.end_patch4 = from.end_patch4;
    to.call_list = from.call_list;
    to.lightsource = from.lightsource;
    to.text = from.text;
}

void stop_recording()
{
    take_operations(*recording_dev, own);
    recorded = nullptr;
    recording_dev = nullptr;
}

// ---- replaying

// A device may cut a value to its range in place, which does no harm to the list.
double *changeable(const std::vector<double> &value)
{
    return const_cast<double *>(value.data());
}

struct Replay {
    GRAPHICDEVICE *dev;

    void operator()(const Plain &call) const { (dev->*call.operation)(); }
    void operator()(const WithVector &call) const { (dev->*call.operation)(call.value.data()); }
    void operator()(const WithNumber &call) const
    {
        if (dev->*call.operation) (dev->*call.operation)(call.number);
    }
    void operator()(const Attribute &call) const
    {
        dev->attribute(G_MODE_SET, call.type, changeable(call.value));
    }
    void operator()(const LightModel &call) const
    {
        int on = call.on;
        dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &on);
    }
    void operator()(const ModelTransform &call) const
    {
        dev->transform(call.mode, G_MATRIX_MODEL, changeable(call.value));
    }
    void operator()(const Message &call) const { dev->message(call.code, call.data); }
    void operator()(const Text &call) const { dev->text(call.position.data(), call.text.c_str()); }
    void operator()(const LightSource &) const
    {
        fprintf(stderr, "g_dlist_call_list: Function code not implemented yet.");
    }
};

DisplayList *find_list(int number)
{
    return number > 0 && number < int(lists.size()) ? lists[number].get() : nullptr;
}

int free_number()
{
    for (int number = 1; number < int(lists.size()); number++)
        if (!lists[number]) return number;
    lists.emplace_back();
    return int(lists.size()) - 1;
}

} // namespace

int g_dlist_begin_list(int global)
{
    if (global > 0) {
        fprintf(stderr, "g_dlist_begin_list: global lists not implemented yet\n");
        return 0;
    }
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (!dev || recorded) return 0;
    int number = free_number();
    lists[number] = std::make_unique<DisplayList>(DisplayList{dev, {}});
    recorded = lists[number].get();
    recording_dev = dev;
    own = *dev;
    static const GRAPHICDEVICE recorders = make_recorders();
    take_operations(*dev, recorders);
    return number;
}

// The device gets its operations back even when another one has become the standard device.
int g_dlist_end_list()
{
    bool sound = recorded && recording_dev == standard_graphic_device;
    if (recorded) stop_recording();
    return sound || error("g_dlist_end_list: wrong device, or no list to end");
}

int g_dlist_call_list(int number)
{
    DisplayList *list = find_list(number);
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (!list || list == recorded || !dev || list->dev != dev)
        return error("g_dlist_call_list: Error");
    if (call_depth > deepest_call) {
        fprintf(stderr, "g_dlist_call_list: Recursion overflow.");
        too_deep = true;
        return 1;
    }
    call_depth++;
    for (const Call &call : list->calls)
        if (!too_deep) std::visit(Replay{dev}, call);
    if (--call_depth == 0) too_deep = false;
    return 1;
}

int g_dlist_delete_list(int number)
{
    if (recorded) return error("g_dlist_delete_list: can't delete lists while recording");
    if (!find_list(number)) return error("g_dlist_delete_list: illegal list number");
    lists[number].reset();
    return 1;
}

void zl::forget_display_lists(const GRAPHICDEVICE *dev)
{
    if (recording_dev == dev) stop_recording();
    for (auto &list : lists)
        if (list && list->dev == dev) list->dev = nullptr;
}

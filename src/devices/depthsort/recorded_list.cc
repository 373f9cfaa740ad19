// A simple display list that lives in the record of the depth sort. While it is open, what is drawn
// is kept as it is given, with changes of the surface, the matrices and the depth cue. There is one
// open list in the whole program.
#include "devices/common/attribute_table.hh"
#include "devices/common/device_state.hh"
#include "devices/common/transform_matrix.hh"
#include "devices/depthsort/record.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"

using namespace zl;
using namespace zl::depth;

namespace
{

GRAPHICDEVICE *open_dev; // the device whose list is open, or NULL,
GRAPHICDEVICE own;       // and a copy of its record with its own operations

ZBUFF_INFO &list()
{
    ZBUFF_INFO &info = *open_dev->zbuff_info;
    info.is_projected = false;
    return info;
}

template <class Work> int keep(const Work &work)
{
    in_frame(&list(), work);
    return 0;
}

// ---- recording

int g_move_direct(const VEC3 p)
{
    own.attribute(G_MODE_GET, G_LINE_COLOR, list().pen_color.v);
    list().pen.position = p;
    return 0;
}

int g_draw_direct(const VEC3 p)
{
    own.attribute(G_MODE_GET, G_LINE_WIDTH, &list().line_width);
    return keep([&](ZBUFF_INFO &list) {
        list.add_line(list.pen_color, list.pen.position, p);
        list.pen.position = p;
    });
}

template <int expected_vertices> int g_begin_patch_direct()
{
    own.attribute(G_MODE_GET, G_LIGHT_MODEL, &list().light_model);
    return keep([](ZBUFF_INFO &list) {
        list.add_patch_node(PATCH_NODE::patch).expected_vertices = expected_vertices;
    });
}

int append_to_patch(PATCH_ENTRY::Type type, const double *value)
{
    return keep([&](ZBUFF_INFO &list) {
        Record &record = list.record;
        if (!record.nodes.empty() && record.nodes.back().kind == PATCH_NODE::patch)
            record.append(type, value);
    });
}

int g_patch_vertex_direct(const VEC3 p)
{
    return append_to_patch(PATCH_ENTRY::vertex, p);
}

int g_patch_normal_direct(const VEC3 n)
{
    return append_to_patch(PATCH_ENTRY::normal, n);
}

int g_patch_color_direct(const double *rgb)
{
    return append_to_patch(PATCH_ENTRY::color, rgb);
}

int g_end_patch_direct()
{
    return 0;
}

int g_text_direct(const VEC3 p, const char *text)
{
    Vec3 color;
    own.attribute(G_MODE_GET, G_TEXT_COLOR, color.v);
    return keep([&](ZBUFF_INFO &list) {
        if (text) list.add_text(color, p, text);
    });
}

void add(const Change &change)
{
    keep([&](ZBUFF_INFO &list) {
        std::vector<Change> &changes = list.record.changes;
        list.add_patch_node(PATCH_NODE::change).index = int(changes.size());
        changes.push_back(change);
    });
}

// Where it is inlined, GCC 16 warns of the types that the value doesn't have.
[[gnu::noinline]] int g_attribute_dlist(int mode, int type, void *data)
{
    if (mode == G_MODE_SET && data) {
        if (type == G_PATCH_SUPROP) list().surface = as<SUPROP_DEV>(data);
        if (type == G_DEPTHCUE) add({.cue = as<DEPTHCUE_TYPE>(data)});
    }
    return own.attribute(mode, type, data);
}

// The call is kept as it is: devices differ in their unit of angles.
int g_transform_dlist(int mode, int matrix, void *data)
{
    const bool takes_matrix = mode >= G_MODE_SET && mode <= G_TRANSFORM_LEFT;
    if (data && matrix >= G_MATRIX_PROJECTION && matrix <= G_MATRIX_MODEL &&
        (takes_matrix || is_step(mode))) {
        Change change = {.mode = mode, .matrix = matrix};
        const int numbers = takes_matrix ? 16 : mode <= G_TRANSFORM_ROTATE_BACK ? 4 : 3;
        memcpy(change.value, data, numbers * sizeof(double));
        add(change);
    }
    return own.transform(mode, matrix, data);
}

// Gives a device the recorders, or back the operations that it had before.
void exchange_operations(GRAPHICDEVICE &dev, bool records)
{
    auto choose = [&](auto operation, auto recorder) {
        dev.*operation = records ? recorder : own.*operation;
    };
    choose(&GRAPHICDEVICE::move, g_move_direct);
    choose(&GRAPHICDEVICE::draw, g_draw_direct);
    choose(&GRAPHICDEVICE::begin_patch, g_begin_patch_direct<0>);
    choose(&GRAPHICDEVICE::begin_patch3, g_begin_patch_direct<3>);
    choose(&GRAPHICDEVICE::begin_patch4, g_begin_patch_direct<4>);
    choose(&GRAPHICDEVICE::patch_vertex, g_patch_vertex_direct);
    choose(&GRAPHICDEVICE::patch_normal, g_patch_normal_direct);
    choose(&GRAPHICDEVICE::patch_color, g_patch_color_direct);
    choose(&GRAPHICDEVICE::patch_color4, g_patch_color_direct);
    choose(&GRAPHICDEVICE::end_patch, g_end_patch_direct);
    choose(&GRAPHICDEVICE::end_patch3, g_end_patch_direct);
    choose(&GRAPHICDEVICE::end_patch4, g_end_patch_direct);
    choose(&GRAPHICDEVICE::text, g_text_direct);
    choose(&GRAPHICDEVICE::attribute, g_attribute_dlist);
    choose(&GRAPHICDEVICE::transform, g_transform_dlist);
}

// ---- drawing

void draw_patch(GRAPHICDEVICE *dev, Record &record, const PATCH_NODE &node)
{
    const int corners = node.expected_vertices;
    (corners == 3 ? dev->begin_patch3 : corners == 4 ? dev->begin_patch4 : dev->begin_patch)();
    record.play(node, dev->patch_color, dev->patch_normal, dev->patch_vertex);
    (corners == 3 ? dev->end_patch3 : corners == 4 ? dev->end_patch4 : dev->end_patch)();
}

void apply(GRAPHICDEVICE *dev, Change change)
{
    if (change.matrix)
        dev->transform(change.mode, change.matrix, change.value);
    else
        set(dev, G_DEPTHCUE, change.cue);
}

} // namespace

void g_zbuff_draw_unsorted()
{
    ZBUFF_INFO *info = get_zbuff_info();
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (!info || info->record.nodes.empty()) return;
    if (dev == open_dev || dev->move == g_move) {
        error("g_zbuff_draw_unsorted: the device records what it draws");
        return;
    }
    Record &record = info->record;
    SavedAttribute<int> saved_model(dev, G_LIGHT_MODEL), saved_width(dev, G_LINE_WIDTH);
    int light_model = saved_model.value, width = saved_width.value, surface = -1;
    auto changes_to = [](int &last, int value) { return std::exchange(last, value) != value; };
    for (const PATCH_NODE &node : record.nodes) switch (node.kind) {
        case PATCH_NODE::line:
            if (changes_to(width, node.line_width)) set(dev, G_LINE_WIDTH, width);
            set(dev, G_LINE_COLOR, record.value(node, 0).v);
            dev->move(record.value(node, 1));
            dev->draw(record.value(node, 2));
            break;
        case PATCH_NODE::text:
            set(dev, G_TEXT_COLOR, record.value(node, 0).v);
            dev->text(record.value(node, 1), record.texts[node.index].c_str());
            break;
        case PATCH_NODE::change:
            apply(dev, record.changes[node.index]);
            break;
        default:
            if (changes_to(light_model, node.light_model)) set(dev, G_LIGHT_MODEL, light_model);
            if (changes_to(surface, node.index)) set(dev, G_PATCH_SUPROP, record.surfaces[surface]);
            draw_patch(dev, record, node);
        }
}

/// From now on the device keeps lines, patches and texts instead of drawing them, until
/// "close-displist". Not for a device that sorts by depth. Answers NULL on failure.
extern "C" void *graphicdevice_open_displist()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (open_dev) return self.fail("graphicdevice_open_displist: cannot handle 2 lists");
    if (self->move == g_move)
        return self.fail("graphicdevice_open_displist: _direct functions already in use");
    StandardDevice standard(self);
    if (!get_zbuff_info()) return self.done(nullptr);
    watch(open_dev, static_cast<GRAPHICDEVICE *>(self));
    own = *open_dev;
    exchange_operations(*open_dev, true);
    get(self, G_PATCH_SUPROP, list().surface);
    return self.done();
}
ZL_METHOD(GraphicDevice, "open-displist", graphicdevice_open_displist, 0);

/// The device draws again. The list is kept. Answers NULL when there was no memory for it: then it
/// is empty.
extern "C" void *graphicdevice_close_displist()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (open_dev != self)
        return self.fail("graphicdevice_close_displist: cannot handle 2 lists OR no list");
    exchange_operations(*open_dev, false);
    const bool is_lost = std::exchange(list().is_lost, false);
    watch(open_dev, static_cast<GRAPHICDEVICE *>(nullptr));
    return self.done_if(!is_lost);
}
ZL_METHOD(GraphicDevice, "close-displist", graphicdevice_close_displist, 0);

/// Draws the closed list, as often as it is wanted.
extern "C" void *graphicdevice_disp_displist()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (open_dev == self) return self.fail("graphicdevice_disp_displist: the list is still open");
    StandardDevice standard(self);
    g_zbuff_draw_unsorted();
    return self.done();
}
ZL_METHOD(GraphicDevice, "disp-displist", graphicdevice_disp_displist, 0);

/// Empties the list.
extern "C" void *graphicdevice_del_displist()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    StandardDevice standard(self);
    g_zbuff_delete();
    return self.done();
}
ZL_METHOD(GraphicDevice, "del-displist", graphicdevice_del_displist, 0);

// The item editor's work in the control window: marking with the mouse, the frames around the
// marked item and the print area, and writing either as PostScript.
#include <algorithm>
#include <utility>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/control/buffers.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "projects/tools/items/item_edit.hh"
#include "zolpa/manager/ctl_ps.h"

using namespace zl;
using namespace zl::item_edit;

namespace
{

LAYER *ps_select; // the print area

struct Edges {
    double left, bottom, right, top; // y grows downwards

    explicit Edges(void *item)
    {
        int state;
        g_get_abs_pos(static_cast<ITEM *>(item), &left, &bottom, &right, &top, &state);
    }
};

// The layer that an item stands in, or is.
const LAYER *layer_of(const ITEM *item)
{
    return g_has_superclass(item, Layer) ? reinterpret_cast<const LAYER *>(item)
                                         : layer_around(item);
}

// Takes a layer out of the window until the end of the block.
class Lifted
{
public:
    explicit Lifted(LAYER *layer)
    {
        if (!layer || !layer->manager) return;
        watch(lifted, layer);
        send(layer->manager, "remove-layer", layer);
    }
    ~Lifted()
    {
        if (lifted && standard_manager) send(standard_manager, "add-layer", lifted);
        watch(lifted, nullptr);
    }
    Lifted(const Lifted &) = delete;
    explicit operator bool() const { return lifted; }

private:
    LAYER *lifted = nullptr;
};

// At first it covers the whole window.
LAYER *print_area(const MANAGER *manager)
{
    if (ps_select || !manager->menu) return ps_select;
    const double *size = manager->menu->constr_size;
    watch(ps_select, send(Layer, "new-instance", "Print-Area"));
    send(ps_select, "set-pref-size", size[0], size[1]);
    send(ps_select, "set-pref-pos", 0.0, size[1]);
    return ps_select;
}

// ---- PostScript

bool record(MANAGER *manager, const Edges &edges, const char *path)
{
    CONTROLDEVICE *host = control_device();
    CONTROLPS *tee = host ? send(ControlPS, "new-instance", path) : nullptr;
    if (!tee) return false;
    const double width = manager->menu->constr_size[0], height = manager->menu->constr_size[1];
    const double left = std::max(edges.left, 0.0), right = std::min(edges.right, width);
    const double top = std::max(edges.top, 0.0), bottom = std::min(edges.bottom, height);
    send(tee, "set-stddev");
    tee->write_header(left, height - bottom, right, height - top, height);
    GRECT_LIST *area = grect_list_append(nullptr, grect_alloc(left, top, right, bottom));
    if (GRECT_LIST *rest = send(manager->menu, "mark-refresh-region", area)) {
        error("hier ist was flasch");
        grect_list_free(rest);
    }
    send(manager, "check-refresh");
    FILE *file = static_cast<CTL_INFO_PS *>(tee->info)->file;
    const bool is_written = fflush(file) == 0 && !ferror(file);
    send(host, "set-stddev");
    send(tee, "delete");
    return is_written;
}

// The picture has no marks, and shows what lies under the editor.
bool write_doc_file(MANAGER *manager, void *item, const std::string &path)
{
    const Edges edges(item);
    bool is_written;
    {
        const bool is_in_editor = marked_item == item && layer_of(marked_item) == edit_layer;
        const Lifted area(ps_select), editor(is_in_editor ? nullptr : edit_layer);
        ITEM *kept = marked_item;
        watch(marked_item, nullptr);
        if (kept) send(kept, "set-refresh", 1);
        send(manager, "check-refresh");
        g_item_free_all_colors(); // the file has to learn them
        is_written = record(manager, edges, path.c_str());
        watch(marked_item, kept);
    }
    if (is_written) g_infobox(path.c_str(), "Wrote PostScript file");
    return is_written;
}

// ---- the mouse

bool is_on_frame(LAYER *layer, const CTL_EVENT *event)
{
    if (!layer->border) return false;
    const Edges edges(layer);
    return event->x <= edges.left + 0.3 || event->x >= edges.right - 0.3 ||
           event->y >= edges.bottom - 0.3 ||
           event->y <= edges.top + (layer->border & bfTitle ? 1 : 0.3);
}

// The layer from which the one with the event was opened, however indirectly.
const LAYER *root_layer(const MANAGER *manager, const CTL_EVENT *event)
{
    const LAYER *layer = manager->mouse_active ? layer_of(manager->mouse_active) : event->layer;
    for (int steps = 0; layer && layer->creator && steps < 100; steps++)
        layer = layer_of(as_item(layer->creator));
    return layer;
}

bool is_for_marking(const MANAGER *manager, const CTL_EVENT *event)
{
    if (!editor_active || !event->layer ||
        !(event->type & (EV_PRESS | EV_RELEASE | EV_HELD | EV_MOTION)))
        return false;
    if (event->layer == ps_select || strcmp(event->layer->name, "msgbox") == 0) return false;
    const LAYER *root = root_layer(manager, event);
    return !root ||
           (root != edit_layer && root != ps_select && strcmp(root->name, "restore-layers") != 0);
}

// Answers whether the event is used up. The item never learns that it was pressed.
bool mark_with(MANAGER *manager, const CTL_EVENT *event)
{
    static ITEM *pressed;
    if (manager->mouse_active) return false; // since before marking began
    ITEM *item = send(event->layer, "get-item", event->x, event->y);
    if (event->type == EV_PRESS && !(event->state & EV_BUTTONS)) watch(pressed, item);
    if (event->type != EV_RELEASE) return true;
    const bool is_click = item && item == pressed;
    watch(pressed, nullptr);
    if (is_click && event->code == EV_BUTTON1) send(manager, "mark-item", item);
    if (is_click && event->code == EV_BUTTON2) send(manager, "mark-item", nullptr);
    if (is_click && event->code == EV_BUTTON3 && marked_item && marked_item->group)
        send(manager, "mark-item", marked_item->group);
    return true;
}

void *editing_cause_action(CTL_EVENT *event)
{
    ZL_RECEIVER(MANAGER);
    if (!event) return self.done(send_stored(self, "old-cause-action", event));
    if (!event->layer) event->layer = send(self, "get-layer", event->x, event->y);
    if (event->type == EV_CTLKEY && key_ps_interface) {
        const char *const commands[] = {"switch-ps", "layer-write-ps", "marked-write-ps"};
        if (size_t(event->code - KEY_F1) < std::size(commands)) {
            send(Manager, commands[event->code - KEY_F1]);
            event->layer = send(self, "get-layer", event->x, event->y);
        }
    }
    if (ps_select && event->layer == ps_select && !is_on_frame(ps_select, event)) {
        const Lifted area(ps_select);
        event->layer = send(self, "get-layer", event->x, event->y);
    }
    if (is_for_marking(self, event) && mark_with(self, event)) return self.done();
    return self.done(send_stored(self, "old-cause-action", event));
}

// ---- the marks

void *editing_check_refresh()
{
    ZL_RECEIVER(MANAGER);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.done();
    const bool two_buffers = has_two_buffers(device);
    const Lifted area(ps_select);
    void *result = send_stored(self, "old-check-refresh");
    auto draw_marks = [&] {
        if (marked_item && send(marked_item, "is-visible") && g_has_to_be_drawn(marked_item))
            g_item_clip_draw(marked_item, "draw-line");
        if (area) send(ps_select, "draw-frame"); // nothing lies above it
    };
    if (two_buffers) {
        draw_marks();
        device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    }
    draw_marks();
    if (!two_buffers) device->update();
    return self.done(result);
}

void draw_outline(CONTROLDEVICE *device, int color, const Edges &edges)
{
    const double u = device->get_unit_per_pixel(); // inside, where the item paints over it again
    g_3d_rect_single_line(device, color, color, edges.left, edges.bottom - u, edges.right - u,
                          edges.top);
}

// ---- replacing methods

void replace_method(const char *name, ZL_CODE function)
{
    send(Manager, "delete-method", name);
    send(Manager, "add-method", name, function);
}

ZL_CODE function_of(const char *name)
{
    const METHOD *method = send(Manager, "find-method", name);
    return method ? method->function : nullptr;
}

const struct {
    const char *name, *old_name;
    ZL_CODE function;
} replaced[] = {
    {"cause-action", "old-cause-action", reinterpret_cast<ZL_CODE>(editing_cause_action)},
    {"check-refresh", "old-check-refresh", reinterpret_cast<ZL_CODE>(editing_check_refresh)}};

// The body of a command that buttons send to the class.
template <class Command> void *with_manager(Command command)
{
    ZL_RECEIVER(INSTANCE, on_both);
    return self.done_if(standard_manager && standard_manager->menu && command(standard_manager));
}

} // namespace

void item_edit::take_over_manager()
{
    for (const auto &method : replaced) {
        const ZL_CODE old = function_of(method.name);
        if (!old || function_of(method.old_name)) continue;
        replace_method(method.name, method.function);
        send(Manager, "add-method", method.old_name, old);
    }
}

void item_edit::give_manager_back()
{
    if (ps_select && ps_select->manager) send(ps_select->manager, "remove-layer", ps_select);
    for (const auto &method : replaced) {
        const ZL_CODE old = function_of(method.old_name);
        if (!old) continue;
        send(Manager, "delete-method", method.old_name);
        replace_method(method.name, old);
    }
}

/// Draws the yellow frame around the marked item.
extern "C" void *item_draw_line()
{
    ZL_RECEIVER(ITEM);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.fail("item_draw_line: no ctldev");
    draw_outline(device, YELLOW_COLOR, Edges(self));
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Item, "draw-line", item_draw_line, 0);

extern "C" void *layer_draw_frame()
{
    ZL_RECEIVER(LAYER);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.fail("layer_draw_frame: no ctldev");
    const Edges outer(self);
    draw_outline(device, YELLOW_COLOR, outer);
    if (!self->border) return self.done();
    Edges inner = outer;
    inner.left += 0.25;
    inner.right -= 0.25;
    inner.bottom -= 0.25;
    inner.top += self->border & bfTitle ? 1 : 0.25;
    if (inner.left < inner.right && inner.top < inner.bottom)
        draw_outline(device, LIGHT_ON_COLOR, inner);
    if (!(self->border & bfTitle) || !self->label) return self.done();
    const double u = device->get_unit_per_pixel(), middle = (outer.left + outer.right) / 2;
    const double half =
        std::min(device->stringwidth(self->label) + 8 * u, inner.right - inner.left) / 2;
    const double bottom = inner.top - 3 * u, top = outer.top + 4 * u;
    g_filled_rect(device, BLACK_COLOR, middle - half, bottom, middle + half, top);
    device->set_text_color(TEXT_COLOR);
    g_print_label(device, u, self->label, 0, 0, outer.left + 4 * u, bottom, outer.right - 4 * u,
                  top);
    device->set_color(BACKGROUND_COLOR);
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Layer, "draw-frame", layer_draw_frame, 0);

/// Shows or hides the print area.
extern "C" void *manager_switch_ps()
{
    return with_manager([](MANAGER *manager) {
        LAYER *area = print_area(manager);
        return bool(send(manager, area->manager ? "remove-layer" : "add-layer", area));
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "switch-ps", manager_switch_ps, 0);

/// Writes what lies in the print area to "ctl.eps".
extern "C" void *manager_layer_write_ps()
{
    return with_manager([](MANAGER *manager) {
        // An area that was never shown has no place yet.
        return write_doc_file(manager, ps_select ? ps_select : manager->menu, "ctl.eps");
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "layer-write-ps", manager_layer_write_ps, 0);

/// Writes the marked item to NAME.eps in the working directory.
extern "C" void *manager_marked_write_ps()
{
    return with_manager([](MANAGER *manager) {
        if (!marked_item) return true;
        std::string name = marked_item->name;
        std::ranges::replace(name, '/', '_');
        return write_doc_file(manager, marked_item, name + ".eps");
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "marked-write-ps", manager_marked_write_ps, 0);

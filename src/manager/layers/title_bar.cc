// Layer_Head, the title bar of a layer: its label between grip lines, and square buttons at the
// right end. Iconize_Button is the one that minimizes the layer.
#include <algorithm>
#include <vector>

#include "kernel/objects/addon.hh"
#include "manager/items/members.hh"
#include "manager/layers/layer_parts.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/icon_button.h"

using namespace zl;

/// The title bar of a layer.
ZL_CLASS(Layer_Head, Group, GROUP);
/// The button in a title bar that takes the layer out of sight.
ZL_CLASS(Iconize_Button, Button, ICONBUTTON);
ZL_ADDON_USER(IconDescr, Iconize_Button, ICONBUTTON, icon);

namespace
{

// The preferred sizes of title buttons are multiples of the bar's height. While this lives they are
// control units.
class ScaledSizes
{
public:
    explicit ScaledSizes(const GROUP *head) : height(head->constr_size[1])
    {
        if (!(height > 0)) height = 1;
    }
    ~ScaledSizes()
    {
        for (auto [item, width, height] : old) {
            item->pref_size[0] = width;
            item->pref_size[1] = height;
        }
    }
    ScaledSizes(const ScaledSizes &) = delete;
    ScaledSizes &operator=(const ScaledSizes &) = delete;

    void add(ITEM *item)
    {
        double *size = item->pref_size;
        old.push_back({item, size[0], size[1]});
        if (size[0] != MENU_MAX_SIZE && !(item->item_flags & ITEM_RELATIVE_WIDTH))
            size[0] *= height;
        if (size[1] != MENU_MAX_SIZE && !(item->item_flags & ITEM_RELATIVE_HEIGHT))
            size[1] *= height;
    }

private:
    struct Old {
        ITEM *item;
        double width, height;
    };
    std::vector<Old> old;
    double height;
};

void draw_grip_lines(CONTROLDEVICE *device, double from, double to, double top)
{
    device->set_color(WHITE_COLOR);
    for (int line = 1; line <= 4; line++) {
        device->moveto(from, top + line / 6.0);
        device->drawto(to, top + line / 6.0);
    }
}

// A label that would reach under the buttons stands beside them.
void make_room(const GROUP *head, double text_width, double &left, double &right)
{
    const double width = right - left, middle = width / 2;
    double from = 0, to = width;
    for (const ITEM *button : members(head)) {
        const double start = button->constr_pos[0], end = start + button->constr_size[0];
        if (!g_has_to_be_drawn(button)) continue;
        if (start < middle)
            from = std::max(from, end);
        else
            to = std::min(to, start);
    }
    if (from <= middle - text_width / 2 && middle + text_width / 2 <= to) return;
    right = left + to;
    left += from;
}

void draw_title(CONTROLDEVICE *device, GROUP *head, LAYER *layer)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(head), &left, &bottom, &right, &top, &state);
    g_filled_rect(device, g_item_realize_color(as_item(layer)), left, bottom, right, top);
    const double u = device->get_unit_per_pixel();
    const double text_width = device->stringwidth(layer->label) + 6 * u;
    make_room(head, text_width, left, right);
    if (text_width < right - left - 24 * u) {
        const double middle = (left + right) / 2;
        draw_grip_lines(device, left + 4 * u, middle - text_width / 2, top);
        draw_grip_lines(device, middle + text_width / 2, right - 4 * u, top);
    }
    device->set_text_color(layer->textcolor_index);
    g_print_label(device, u, layer->label, 0, 0, left, bottom, right, top);
    device->set_text_color(TEXT_COLOR);
}

} // namespace

extern "C" void *layer_head_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GROUP *head = send(self, "^new-instance", name);
    if (!head) return self.fail("layer_head_new_instance: no instance");
    send(head, "set-redraw-flag", 0);
    send(head, "set-rel-size-mode", 1, 0);
    return self.done(head);
}
ZL_METHOD(Layer_Head, "new-instance", layer_head_new_instance, 0);

extern "C" void *layer_head_add_inter(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    ScaledSizes sizes(self);
    if (item) sizes.add(item);
    send(self, "^add-inter", item);
    return self.done();
}
ZL_METHOD(Layer_Head, "add-inter", layer_head_add_inter, 0);

extern "C" void *layer_head_calc_inter()
{
    ZL_RECEIVER(GROUP);
    ScaledSizes sizes(self);
    for (ITEM *member : members(self)) sizes.add(member);
    send(self, "^calc-inter");
    return self.done();
}
ZL_METHOD(Layer_Head, "calc-inter", layer_head_calc_inter, 0);

extern "C" void *layer_head_free_place_draw()
{
    ZL_RECEIVER(GROUP);
    CONTROLDEVICE *device = control_device();
    if (device && g_has_superclass(self->group, Layer))
        draw_title(device, self, reinterpret_cast<LAYER *>(self->group));
    return self.done();
}
ZL_METHOD(Layer_Head, "free-place-draw", layer_head_free_place_draw, 0);

// ---- the button

extern "C" void *iconize_button_new_instance(const char *method, INSTANCE *target, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    ITEM *button = send(self, "^new-instance", method, target, name);
    if (!button) return self.fail("");
    send(button, "new-icondescr");
    send(button, "icon-alloc", 2);
    send(button, "prepare-icon-button");
    send(button, "set-draw-method", "draw-icon-button");
    // A square that looks pressed in or raised, with a bar above the middle.
    send(button, "set-this-icon", 0,
         "C(L)M(0,.5)L(0,0)L(+1)L(1,1)L(-.5)C(U)L(-.5)L(0,.5)L(+.5)L(+0,.5)");
    send(button, "set-this-icon", 1,
         "C(U)M(0,.5)L(0,0)L(+1)L(1,1)L(-.5)C(L)L(-.5)L(0,.5)L(+.5)L(+0,.5)");
    return self.done(button);
}
ZL_METHOD(Iconize_Button, "new-instance", iconize_button_new_instance, 0);

extern "C" void *iconize_button_draw_icon_button()
{
    ZL_RECEIVER(INTERACTIVE);
    send(self, "default-draw");
    bool minimized = g_has_superclass(self->target, Layer) &&
                     is_minimized(reinterpret_cast<LAYER *>(self->target));
    send(self, "draw-icon", minimized ? 0 : 1);
    return self.done();
}
ZL_METHOD(Iconize_Button, "draw-icon-button", iconize_button_draw_icon_button, 0);

extern "C" void *iconize_button_free()
{
    ZL_RECEIVER(INTERACTIVE);
    send(self, "free-icondescr");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Iconize_Button, "free", iconize_button_free, 0);

// IconButton, a button with a small drawing on its face.
#include "zolpa/widgets/icon_button.h"

#include "kernel/objects/addon.hh"
#include "widgets/face.hh"

using namespace zl;

ZL_CLASS(IconButton, Button, ICONBUTTON);
ZL_ADDON_USER(IconDescr, IconButton, ICONBUTTON, icon);

enum { inactive_icon, pressed_icon, resting_icon, icon_count };

/// Makes a button with small drawings on its face, one each for an inactive, a pressed and a
/// resting button: see the add-on IconDescr.
extern "C" void *iconbutton_new_instance(const char *method, INSTANCE *target, const char *label)
{
    ZL_RECEIVER(CLASS, on_class);
    ICONBUTTON *button = send(self, "^new-instance", method, target, label);
    if (!button) return self.done(nullptr);
    send(button, "new-icondescr");
    send(button, "icon-alloc", int(icon_count));
    send(button, "prepare-icon-button");
    send(button, "set-draw-method", "draw-icon-button");
    return self.done(button);
}
ZL_METHOD(IconButton, "new-instance", iconbutton_new_instance, 0);

extern "C" void *iconbutton_free()
{
    ZL_RECEIVER(ICONBUTTON);
    send(self, "free-icondescr");
    return self.done(send(self, "^free"));
}
ZL_METHOD(IconButton, "free", iconbutton_free, 0);

/// Draws the button with the icon for its state.
extern "C" void *iconbutton_draw_icon_button()
{
    ZL_RECEIVER(ICONBUTTON);
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(self), &left, &bottom, &right, &top, &state);
    send(self, "default-draw");
    int icon = state == INACTIVE ? inactive_icon : self->state ? resting_icon : pressed_icon;
    send(self, "draw-icon", icon);
    return self.done();
}
ZL_METHOD(IconButton, "draw-icon-button", iconbutton_draw_icon_button, 0);

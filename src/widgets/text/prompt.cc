// Prompt, a button that lets the user type a line of text into its group and sends it to the
// target. Input does this better; Prompt stays for the programs that have it.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "manager/layers/clipping.hh"
#include "manager/main_loop/main_loop.hh"
#include "manager/standard.hh"
#include "widgets/buttons/press.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

ZL_CLASS(Prompt, Button, PROMPT);

namespace
{

constexpr double unset = -1;

// Where the user types, in the control window. Without a region of its own the prompt takes the row
// that it stands in.
GRECT typing_place(PROMPT *prompt)
{
    double x = 0, y = prompt->constr_pos[1];
    double width = prompt->group ? std::floor(prompt->group->constr_size[0]) : 0;
    double height = prompt->constr_size[1];
    if (prompt->region[0] != unset && prompt->region[1] != unset) {
        x = prompt->region[0], y = prompt->region[1];
        width = prompt->region[2], height = prompt->region[3];
    }
    double left, top;
    int state;
    g_get_offset(as_item(prompt->group), &left, &top, &state);
    GRECT place = {};
    place.x0 = left + x;
    place.x1 = place.x0 + width;
    place.y1 = top + y;
    place.y0 = place.y1 - height;
    return place;
}

// Draws straight into the window, not into the buffer that is shown later.
class DirectDrawing
{
public:
    explicit DirectDrawing(CONTROLDEVICE *device) : device(device) { set(0); }
    ~DirectDrawing() { set(1); }
    DirectDrawing(const DirectDrawing &) = delete;
    DirectDrawing &operator=(const DirectDrawing &) = delete;

private:
    void set(int buffered) { device->attribute(G_MODE_SET, G_DOUBLEBUFFER, &buffered); }
    CONTROLDEVICE *device;
};

void clear(CONTROLDEVICE *device, const GRECT &place)
{
    g_filled_rect(device, BACKGROUND_COLOR, place.x0, place.y1, place.x1, place.y0);
}

// Answers false when the user gave up.
bool read_line(PROMPT *prompt, CONTROLDEVICE *device, const GRECT &place, char *line)
{
    DirectDrawing direct(device);
    const char *display = prompt->display ? prompt->display : "";
    double margin = 4 * device->get_unit_per_pixel();
    double x = place.x0 + margin;
    double y = (place.y0 + place.y1 + device->stringheight("Jj")) / 2;
    clear(device, place);
    device->set_text_color(TEXT_COLOR);
    device->draw_string(x, y, display);
    x += device->stringwidth(display);
    bool cancelled = device->read_string(x, y, line, place.x1 - margin - x);
    clear(device, place);
    return !cancelled;
}

// The line was written over whatever is there, other layers included.
void draw_again(PROMPT *prompt, const GRECT &place)
{
    if (!prompt->group) return;
    grect_list_free(send(prompt->group, "mark-refresh-region", add_rect(nullptr, place)));
    if (standard_manager) refresh_area(standard_manager, add_rect(nullptr, place));
}

} // namespace

/// Makes a button that asks for a line of text, after a text on display, and sends the target a
/// copy, which the target owns. New programs take Input.
extern "C" void *prompt_new_instance(const char *method, INSTANCE *target, const char *label,
                                     const char *display)
{
    ZL_RECEIVER(CLASS, on_class);
    PROMPT *prompt = send(self, "^new-instance", method, target, label);
    if (!prompt) return self.fail("Can't create prompt instance");
    fprintf(stderr, "WARNING: Your program makes use of the outdated class Prompt!\n"
                    "         Better use Input instead.\n");
    send(prompt, "set-display", display);
    send(prompt, "set-prompt-region", unset, unset, unset, unset);
    return self.done(prompt);
}
ZL_METHOD(Prompt, "new-instance", prompt_new_instance, 0);

extern "C" void *prompt_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name, nullptr));
}
ZL_METHOD(Prompt, "new-item", prompt_new_item, 0);

extern "C" void *prompt_free()
{
    ZL_RECEIVER(PROMPT);
    g_strfree(self->display);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Prompt, "free", prompt_free, 0);

/// The text in front of what the user types.
extern "C" void *prompt_set_display(const char *text)
{
    ZL_RECEIVER(PROMPT);
    self->display = g_strchange(self->display, text);
    return self.done();
}
ZL_METHOD(Prompt, "set-display", prompt_set_display, 0);

/// Where the user types: x, lower edge, width and height in the group. With -1 for x and y this is
/// the row of the button.
extern "C" void *prompt_set_prompt_region(double x, double y, double width, double height)
{
    ZL_RECEIVER(PROMPT);
    const double region[] = {x, y, width, height};
    std::copy_n(region, 4, self->region);
    return self.done();
}
ZL_METHOD(Prompt, "set-prompt-region", prompt_set_prompt_region, 0);

// The receiver of the text owns it.
extern "C" void *prompt_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PROMPT);
    CONTROLDEVICE *device = control_device();
    if (event->type != EV_RELEASE || !device) return self.done();
    Held held(self);
    GRECT place = typing_place(self);
    char line[257];
    bool typed = read_line(self, device, place, line);
    draw_again(self, place);
    INSTANCE *receiver = receiver_of(as_button(self));
    if (typed && receiver && self->method) send_stored(receiver, self->method, new_text(line));
    send(self, "set-refresh", 1);
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(Prompt, "cause-action", prompt_cause_action, 0);

// Input, the text field: its variable, its settings and how it looks. How the value becomes text
// and text the value stands in input_value.cc, what the user does in input_editing.cc.
#include "widgets/text/input.hh"
#include "kernel/memory/new_record.hh"

#include <algorithm>
#include <cstring>

#include "kernel/objects/sending.hh"
#include "kernel/resources/rcdev.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "widgets/face.hh"
#include "widgets/text/input_history.hh"

using namespace zl;

/// A text field that shows a variable of the client and lets the user type another value. Return
/// stores it and performs the action of the field; Up and Down recall what was typed before.
ZL_CLASS(Input, Interactive, INPUT);

namespace
{

// The buffer has one byte more than the longest text needs with its final 0.
bool make_text(INPUT *field, int size)
{
    size = std::max(size, 1);
    char *text = char_alloc(size + 1L);
    if (!text) return false;
    memset(text, 0, size + 1L);
    if (field->text) char_free(field->text, field->max_size + 1L);
    field->text = text;
    field->max_size = size;
    field->cursor = field->first_shown = 0;
    field->unchanged = field->editing;
    return true;
}

void read_settings()
{
    static bool done;
    if (done) return;
    done = true;
    g_resourcedev_parse(Input, "/Input");
    input_history::read();
}

} // namespace

// ---- made and freed

/// Makes a text field for a variable of the client, or for none yet. `max_size` counts the
/// characters of the longest text and its final 0; a text variable (dfString) must have at least as
/// many bytes.
extern "C" void *input_new_instance(void *variable, const char *name, int declaration_format,
                                    int max_size)
{
    ZL_RECEIVER(CLASS, on_class);
    read_settings();
    INPUT *field = send(self, "^new-instance", name);
    if (!field) return self.fail("Can't create input instance");
    field->vhdl = g_vhdl_new(nullptr, dfDouble);
    send(field, "set-add-action", nullptr, "cancel-action");
    send(field, "set-eval", "default-eval", "inv-default-eval");
    send(field, "set-tab-action", "goto-next-input-send");
    bool whole = field->vhdl && make_text(field, max_size) &&
                 send(field, "set-var-and-type", variable, declaration_format);
    if (whole) return self.done(field);
    send(field, "delete");
    return self.fail("Can't create input instance");
}
ZL_METHOD(Input, "new-instance", input_new_instance, 0);

extern "C" void *input_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, name, dfDouble, 21));
}
ZL_METHOD(Input, "new-item", input_new_item, 0);

extern "C" void *input_free()
{
    ZL_RECEIVER(INPUT);
    input_history::forget(self);
    for (char *text : {self->eval, self->inv_eval, self->tab_action, self->print_format})
        g_strfree(text);
    if (self->text) char_free(self->text, self->max_size + 1L);
    g_vhdl_free(self->vhdl);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Input, "free", input_free, 0);

// ---- the section "/Input" of the resource files

extern "C" void *input_get_rclist()
{
    ZL_RECEIVER(CLASS, on_both);
    G_LIST *list = g_rclist_add(inherited_settings(), "save_history", &input_history::save, RC_INT);
    return self.done(g_rclist_add(list, "history_size", &input_history::size, RC_INT));
}
ZL_METHOD(Input, "get-rclist", input_get_rclist, 0);

extern "C" void *input_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(CLASS, on_both);
    return self.done_if(take_setting("/Input", item, list));
}
ZL_METHOD(Input, "resource", input_resource, 0);

// The manager sends this when its main loop ends.
extern "C" void *input_write_history()
{
    ZL_RECEIVER(CLASS, on_class);
    if (input_history::save) input_history::write();
    return self.done();
}
ZL_METHOD(Input, "write-history", input_write_history, 0);

// ---- the variable

/// Binds the field to another variable, or to none for NULL: dfInt, dfFloat, dfDouble or dfString.
extern "C" void *input_set_var_and_type(void *variable, int declaration_format)
{
    ZL_RECEIVER(INPUT);
    VHDL *handler = g_vhdl_new(variable, declaration_format);
    if (!handler) return self.done(nullptr);
    g_vhdl_free(self->vhdl);
    self->vhdl = handler;
    g_vhdl_set_text_size(handler, self->max_size);
    self->unchanged = self->editing; // what was typed was meant for the other variable
    send(self, "update");
    return self.done();
}
ZL_METHOD(Input, "set-var-and-type", input_set_var_and_type, 0);

/// Binds the field to another variable of the same type, or to none.
extern "C" void *input_set_variable(void *variable)
{
    ZL_RECEIVER(INPUT);
    return self.done(send(self, "set-var-and-type", variable, self->vhdl->declaration_format));
}
ZL_METHOD(Input, "set-variable", input_set_variable, 0);

/// Says that the variable is of another type.
extern "C" void *input_set_type(int declaration_format)
{
    ZL_RECEIVER(INPUT);
    return self.done(send(self, "set-var-and-type", self->vhdl->value, declaration_format));
}
ZL_METHOD(Input, "set-type", input_set_type, 0);

/// Stores the type of the variable.
extern "C" void *input_get_type(int *declaration_format)
{
    ZL_RECEIVER(INPUT);
    if (!declaration_format) return self.fail("NULL pointer in input-get-type");
    *declaration_format = self->vhdl->declaration_format;
    return self.done();
}
ZL_METHOD(Input, "get-type", input_get_type, 0);

/// The size of the longest text with its final 0. A text variable must have at least as many bytes.
extern "C" void *input_set_max_size(int size)
{
    ZL_RECEIVER(INPUT);
    if (!make_text(self, size)) return self.fail("input_set_max_size: not enough memory");
    g_vhdl_set_text_size(self->vhdl, self->max_size);
    send(self, "update");
    return self.done();
}
ZL_METHOD(Input, "set-max-size", input_set_max_size, 0);

/// The value that a second click stores. Takes a pointer to a value of the variable's type.
extern "C" void *input_set_default_value(const void *value)
{
    ZL_RECEIVER(INPUT);
    if (!value) return self.fail("input_set_default_value: NULL pointer");
    int type = self->vhdl->declaration_format;
    if (type == dfDouble) memcpy(&self->default_value, value, sizeof(double));
    if (type == dfInt || type == dfFloat) memcpy(&self->default_value, value, sizeof(int));
    return self.done();
}
ZL_METHOD(Input, "set-default-value", input_set_default_value, 0);

// ---- other settings

/// How the value is printed while nobody types. "%1$" stands for the value and "%2$" for the label,
/// as in "%2$s: %1$.3f".
extern "C" void *input_set_print_format(const char *format)
{
    ZL_RECEIVER(INPUT);
    char *copy = new_optional_text(format);
    g_strfree(self->print_format);
    self->print_format = copy;
    send(self, "update");
    return self.done();
}
ZL_METHOD(Input, "set-print-format", input_set_print_format, 0);

/// Names the method that stores the text in the variable, and the one that shows the variable as
/// text.
extern "C" void *input_set_eval(const char *eval, const char *inv_eval)
{
    ZL_RECEIVER(INPUT);
    store_method(self->eval, eval);
    store_method(self->inv_eval, inv_eval);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Input, "set-eval", input_set_eval, 0);

/// The method that the field sends itself when the user presses Tab. Usually the next field gets
/// the keyboard; "complete-from-instance" lets the target complete the text.
extern "C" void *input_set_tab_action(const char *method)
{
    ZL_RECEIVER(INPUT);
    store_method(self->tab_action, method);
    return self.done();
}
ZL_METHOD(Input, "set-tab-action", input_set_tab_action, 0);

extern "C" void *input_copy_text_send()
{
    ZL_RECEIVER(INPUT);
    send(self, "copy-text", self->text);
    return self.done();
}
ZL_METHOD(Input, "copy-text-send", input_copy_text_send, 0);

// ---- drawing

namespace
{

double width_of(const CONTROLDEVICE *device, const char *text, int length)
{
    return device->stringwidth(std::string(text, length).c_str());
}

// The beginning of a number would be another number: one that is too long gets fewer digits.
std::string text_at_rest(const INPUT *field, const Face &inner)
{
    std::string text = field->text + field->first_shown;
    char *end;
    const double number = parse_number(text.c_str(), &end);
    if (text.empty() || *end || field->vhdl->declaration_format == dfString) return text;
    const double room = inner.right - inner.left - 2 * inner.u;
    DecimalPoint point;
    for (int digits = 14; digits > 0 && inner.device->stringwidth(text.c_str()) > room; digits--)
        text = format("%.*g", digits, number);
    return text;
}

// The cursor is a block behind the next character. All of the text is marked while the next
// character would replace it.
void draw_cursor(const INPUT *field, const Face &inner)
{
    double left = inner.left, right = inner.right;
    if (!field->fresh) {
        const char *text = field->text + field->first_shown, *next = field->text + field->cursor;
        left += 2 * inner.u + width_of(inner.device, text, int(next - text));
        right = std::min(right, left + width_of(inner.device, *next ? next : " ", 1));
    }
    if (left < right) g_filled_rect(inner.device, RED_COLOR, left, inner.bottom, right, inner.top);
}

} // namespace

void zl::show_cursor(INPUT *field)
{
    const int length = int(strlen(field->text));
    field->cursor = std::min(field->cursor, length);
    field->first_shown = std::min(field->first_shown, field->cursor);
    CONTROLDEVICE *device = control_device();
    if (!device) return;
    const double room =
        field->constr_size[0] - 8 * device->get_unit_per_pixel() - device->stringwidth(" ");
    int &first = field->first_shown;
    while (first < field->cursor &&
           width_of(device, field->text + first, field->cursor - first) >= room)
        first++;
}

extern "C" void *input_draw()
{
    ZL_RECEIVER(INPUT);
    const Face face(as_item(self));
    if (!face) return self.done();
    Face inner = face.inset(4);
    g_filled_rect(face.device, face.color, inner.left, inner.bottom, inner.right, inner.top);
    if (self->editing) {
        draw_cursor(self, inner);
        inner.text_color = TEXT_COLOR;
    }
    constexpr int centred = 0, left_aligned = 2;
    if (self->editing)
        inner.print(self->text + self->first_shown, left_aligned);
    else
        inner.print(text_at_rest(self, inner).c_str(), centred);
    const bool usable = face.active && self->vhdl->value;
    const int upper = usable && self->editing ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    const int lower = usable && !self->editing ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    g_standard_border(face.device, face.u, upper, lower, face.background, face.left, face.bottom,
                      face.right, face.top);
    return self.done();
}
ZL_METHOD(Input, "draw", input_draw, 0);

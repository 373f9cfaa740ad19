// Texts of a panel, with a frame (Textmessage) or without (StaticText).
#include <cstdio>
#include <cstring>

#include "kernel/memory/new_record.hh"
#include "manager/standard.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/texts.h"

using namespace zl;

/// A text in a pressed-in frame.
ZL_CLASS(Textmessage, Item, TEXTMESSAGE);
/// A text without a frame.
ZL_CLASS(StaticText, Textmessage, TEXTMESSAGE);

/// Makes an item that shows a text in a pressed-in frame.
extern "C" void *textmessage_new_instance(const char *text)
{
    ZL_RECEIVER(CLASS, on_class);
    TEXTMESSAGE *message = send(self, "^new-instance", text);
    if (!message) return self.fail("Can't create textmessage instance");
    send(message, "set-pref-size", 12.0, 1.0);
    send(message, "set-fill-mode", mfSouthEast);
    message->border = bfBorder;
    send(message, "set-align", afLeft);
    send(message, "set-text", text);
    return self.done(message);
}
ZL_METHOD(Textmessage, "new-instance", textmessage_new_instance, 0);

extern "C" void *textmessage_free()
{
    ZL_RECEIVER(TEXTMESSAGE);
    self->text = g_strfree(self->text);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Textmessage, "free", textmessage_free, 0);

/// Shows a copy of another text, or none for NULL.
extern "C" void *textmessage_set_text(const char *text)
{
    ZL_RECEIVER(TEXTMESSAGE);
    char *copy = new_optional_text(text);
    g_strfree(self->text);
    self->text = copy;
    send(self, "update");
    return self.done();
}
ZL_METHOD(Textmessage, "set-text", textmessage_set_text, 0);

/// Copies as much of the text as the buffer holds, and returns the buffer.
extern "C" void *textmessage_get_text(char *buffer, int length)
{
    ZL_RECEIVER(TEXTMESSAGE);
    if (!buffer || length <= 0) return self.fail("textmessage_get_text: len <= 0");
    snprintf(buffer, size_t(length), "%s", self->text ? self->text : "");
    return self.done(buffer);
}
ZL_METHOD(Textmessage, "get-text", textmessage_get_text, 0);

/// Where the text stands: the sum of a horizontal and a vertical flag, such as afLeft + afTop.
extern "C" void *textmessage_set_align(int flags)
{
    ZL_RECEIVER(TEXTMESSAGE);
    if (flags > (afLeft | afRight | afTop | afBottom))
        fprintf(stderr, "textmessage_set_align: illegal value\n");
    switch (flags & (afLeft | afRight)) {
    case afCenter:
        self->horizontal = 0;
        break;
    case afRight:
        self->horizontal = 1;
        break;
    case afLeft:
        self->horizontal = 2;
        break;
    default:
        fprintf(stderr, "textmessage_set_align: illegal value for x\n");
    }
    if ((flags & (afTop | afBottom)) == (afTop | afBottom))
        fprintf(stderr, "textmessage_set_align: illegal value for y\n");
    else
        self->vertical = flags & (afTop | afBottom);
    return self.done();
}
ZL_METHOD(Textmessage, "set-align", textmessage_set_align, 0);

/// bfBorder for a frame, bfNoBorder for none.
extern "C" void *textmessage_change_border(int border)
{
    ZL_RECEIVER(TEXTMESSAGE);
    self->border = border;
    return self.done();
}
ZL_METHOD(Textmessage, "change-border", textmessage_change_border, 0);

extern "C" void *textmessage_copy_text_send()
{
    ZL_RECEIVER(TEXTMESSAGE);
    send(self, "copy-text", self->text ? self->text : "");
    return self.done();
}
ZL_METHOD(Textmessage, "copy-text-send", textmessage_copy_text_send, 0);

extern "C" void *textmessage_draw()
{
    ZL_RECEIVER(TEXTMESSAGE);
    Face face(as_item(self));
    if (!face) return self.done();
    if (self->border & bfBorder) {
        face.draw(Bevel::sunken);
        face = face.inset(4);
    } else {
        g_filled_rect(face.device, face.color, face.left, face.bottom, face.right, face.top);
    }
    face.print(self->text, self->horizontal, self->vertical);
    return self.done();
}
ZL_METHOD(Textmessage, "draw", textmessage_draw, 0);

// ---- without a frame

/// Makes an item that shows a text without a frame.
extern "C" void *statictext_new_instance(const char *name, const char *text)
{
    ZL_RECEIVER(CLASS, on_class);
    TEXTMESSAGE *message = send(self, "^new-instance", name);
    if (!message) return self.fail("Can't create statictext instance");
    send(message, "set-text", text);
    send(message, "change-border", bfNoBorder);
    return self.done(message);
}
ZL_METHOD(StaticText, "new-instance", statictext_new_instance, 0);

extern "C" void *statictext_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, ""));
}
ZL_METHOD(StaticText, "new-item", statictext_new_item, 0);

// Scrollbar, a value bar whose variable is the first visible part of a longer whole.
#include <algorithm>

#include "kernel/objects/class.hh"
#include "widgets/bars/bar1d.hh"

using namespace zl;

ZL_CLASS(Scrollbar, Bar1d, SCROLLBAR);

namespace
{

// The thumb reaches the end of the track when the end of the whole is visible.
void fit(SCROLLBAR *bar)
{
    const double hidden = std::max(bar->total_size - bar->bar_size, 0.0);
    bar->min_value = 0;
    bar->max_value = hidden;
    bar->scale = hidden > 0 ? hidden : 1;
    if (auto *drawn = reinterpret_cast<PURESCROLLBAR *>(bar->pure)) {
        double part = bar->total_size > 0 ? bar->bar_size / bar->total_size : 1;
        drawn->thumb_fraction = std::min(part, 1.0);
        send(drawn, "set-refresh", 1);
    }
    send(bar, "update");
}

} // namespace

/// Makes a scroll bar for a variable of the client: the number of the first row on show. It lies or
/// stands, as its size suggests.
extern "C" void *scrollbar_new_instance(void *variable, const char *label, int declaration_format)
{
    ZL_RECEIVER(CLASS, on_class);
    SCROLLBAR *bar =
        send(self, "^new-instance", label, variable, declaration_format, BAR_SCROLLBAR);
    if (!bar) return self.fail("Can't create scrollbar instance");
    bar->offset = 0;
    bar->scale = 1;
    bar->min_value = 0;
    bar->max_value = 0;
    send(bar, "set-redraw-flag", 0);
    send(bar, "update");
    return self.done(bar);
}
ZL_METHOD(Scrollbar, "new-instance", scrollbar_new_instance, 0);

extern "C" void *scrollbar_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, name, dfDouble));
}
ZL_METHOD(Scrollbar, "new-item", scrollbar_new_item, 0);

/// The number of all rows. It must be positive.
extern "C" void *scrollbar_set_total_size(double total)
{
    ZL_RECEIVER(SCROLLBAR);
    if (!(total > 0)) return self.done(nullptr);
    self->total_size = total;
    fit(self);
    return self.done();
}
ZL_METHOD(Scrollbar, "set-total-size", scrollbar_set_total_size, 0);

/// The number of rows on show. It must be positive.
extern "C" void *scrollbar_set_bar_size(double size)
{
    ZL_RECEIVER(SCROLLBAR);
    if (!(size > 0)) return self.done(nullptr);
    self->bar_size = size;
    fit(self);
    return self.done();
}
ZL_METHOD(Scrollbar, "set-bar-size", scrollbar_set_bar_size, 0);

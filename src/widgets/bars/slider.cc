// Slider, a value bar that shows a fixed range, by default from 0 to 1.
#include "widgets/bars/bar1d.hh"

#include "kernel/objects/class.hh"

using namespace zl;

ZL_CLASS(Slider, Ruler, BAR1D);

/// Makes a slider for a variable of the client, or for none yet. It shows the range from 0 to 1
/// until "set-min-max", "set-offset" and "set-scale" say otherwise.
extern "C" void *slider_new_instance(void *variable, const char *label, int declaration_format)
{
    ZL_RECEIVER(CLASS, on_class);
    BAR1D *slider =
        send(self, "@Bar1d:new-instance", label, variable, declaration_format, BAR_SLIDER);
    if (!slider) return self.fail("Can't create slider instance");
    slider->offset = 0;
    slider->scale = 1;
    slider->min_value = 0;
    slider->max_value = 1;
    place_mark(slider);
    return self.done(slider);
}
ZL_METHOD(Slider, "new-instance", slider_new_instance, 0);

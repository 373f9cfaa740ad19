// Ruler, the value bar with everything: a scrolling axis, a text field and two arrows. A bounded
// ruler is born with a range.
#include "widgets/bars/bar1d.hh"

#include "kernel/objects/class.hh"

using namespace zl;

/// The value bar with everything: a scrolling axis, a text field and two arrows.
ZL_CLASS(Ruler, Bar1d, BAR1D);
/// A ruler that is made with a range.
ZL_CLASS(Bounded_Ruler, Ruler, BAR1D);

/// Makes a ruler for a variable of the client, or for none yet: a bar that shows a part of an
/// endless axis, with a text field and two arrows. The variable must live as long as the ruler is
/// bound to it.
extern "C" void *ruler_new_instance(void *variable, const char *label, int declaration_format)
{
    ZL_RECEIVER(CLASS, on_class);
    BAR1D *ruler = send(self, "^new-instance", label, variable, declaration_format, BAR_RULER);
    return ruler ? self.done(ruler) : self.fail("Can't create ruler instance");
}
ZL_METHOD(Ruler, "new-instance", ruler_new_instance, 0);

extern "C" void *ruler_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, name, dfDouble));
}
ZL_METHOD(Ruler, "new-item", ruler_new_item, 0);

// ---- all settings at once

/// Takes all settings of a record.
extern "C" void *ruler_set_config(const RULERCONFIG *config)
{
    ZL_RECEIVER(BAR1D);
    if (!config) return self.fail("ruler_set_config: no settings");
    send(self, "set-scale", config->scale);
    send(self, "set-min-max", config->min_value, config->max_value);
    // A bar that doesn't show its value moves on, and the settings before tell how far.
    send(self, "set-offset", config->offset);
    send(self, "set-step-size", config->step_size);
    send(self, "fix-min-max", config->fix_min, config->fix_max);
    return self.done();
}
ZL_METHOD(Ruler, "set-config", ruler_set_config, 0);

/// Takes the usual settings for dfInt, dfFloat or dfDouble.
extern "C" void *ruler_set_default_config(int declaration_format)
{
    ZL_RECEIVER(BAR1D);
    RULERCONFIG config;
    bool known = declaration_format >= dfInt && declaration_format <= dfDouble;
    if (known) send(self, "set-config", g_rulerconfig_set_default(&config, declaration_format));
    return self.done();
}
ZL_METHOD(Ruler, "set-default-config", ruler_set_default_config, 0);

/// Stores all settings in a record.
extern "C" void *ruler_get_config(RULERCONFIG *config)
{
    ZL_RECEIVER(BAR1D);
    if (!config) return self.fail("ruler_get_config: no settings");
    *config = {self->offset,
               self->scale,
               self->min_value,
               self->max_value,
               self->step_size,
               (self->fix_flags & BAR_MIN_FIXED) != 0,
               (self->fix_flags & BAR_MAX_FIXED) != 0};
    return self.done();
}
ZL_METHOD(Ruler, "get-config", ruler_get_config, 0);

// ---- with a range

/// Makes a ruler whose variable stays between two values.
extern "C" void *bounded_ruler_new_instance(void *variable, const char *label,
                                            int declaration_format, double min, double max)
{
    ZL_RECEIVER(CLASS, on_class);
    BAR1D *ruler = send(self, "^new-instance", variable, label, declaration_format);
    if (!ruler) return self.fail("Can't create bounded_ruler instance");
    ruler->min_value = min;
    ruler->max_value = max;
    return self.done(ruler);
}
ZL_METHOD(Bounded_Ruler, "new-instance", bounded_ruler_new_instance, 0);

extern "C" void *bounded_ruler_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, name, dfDouble, 0.0, 1.0));
}
ZL_METHOD(Bounded_Ruler, "new-item", bounded_ruler_new_item, 0);

// CoordSys: its settings, and how they are stored. coordsys_axes.cc draws it, and coordsys_panel.cc
// lets the user change it.
#include "zolpa/scene/coordsys.h"

#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "widgets/composite.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/manager/item.h"

using namespace zl;

/// Axes with marks, values, arrows and labels, through a box or along its edges.
ZL_CLASS(CoordSys, TreeObject, COORDSYS);

/// Makes three axes that cross in the middle of the box from -1 to 1.
extern "C" void *coordsys_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    COORDSYS *system = send(self, "^new-instance", name);
    if (!system) return self.fail("");
    for (int i = 0; i < 3; i++) {
        system->min[i] = -1;
        system->max[i] = 1;
        system->positions[i] = CS_VARIABLE;
        system->arrows[i] = system->label_places[i] = system->mark_places[i] =
            CS_VARIABLE | CS_MIN_MIN;
        system->variable_position[i] = 0.5;
        system->axes[i] = g_create_coordaxis();
        system->labels[i][0] = "xyz"[i];
        strcpy(system->formats[i], "%f");
        system->marks[i] = 5;
        system->skip[i] = system->first[i] = 1;
    }
    system->radius = system->arrow_size = 2;
    system->arrow_distance = 1;
    system->discretisation = 8;
    system->mark_factor = 1.5;
    return self.done(system);
}
ZL_METHOD(CoordSys, "new-instance", coordsys_new_instance, 0);

extern "C" void *coordsys_free()
{
    ZL_RECEIVER(COORDSYS);
    close_layer(self->config_layer);
    for (int i = 0; i < 3; i++) {
        delete_coordaxis(self->axes[i]);
        close_layer(self->expert_layers[i]);
    }
    return self.done(send(self, "^free"));
}
ZL_METHOD(CoordSys, "free", coordsys_free, 0);

/// Copies all settings into `target`, or for NULL into a new object that the caller owns.
extern "C" void *coordsys_softcopy(COORDSYS *target)
{
    ZL_RECEIVER(COORDSYS);
    COORDSYS *copy = send(self, "^softcopy", target), settings = *self;
    if (!copy) return self.done(nullptr);
    reinterpret_cast<INSTANCE &>(settings) = *reinterpret_cast<INSTANCE *>(copy);
    settings.config_layer = copy->config_layer;
    std::ranges::copy(copy->expert_layers, settings.expert_layers);
    std::ranges::copy(copy->axes, settings.axes);
    *copy = settings;
    return self.done(copy);
}
ZL_METHOD(CoordSys, "softcopy", coordsys_softcopy, METHOD_UPDATES);

namespace
{

// The body of a method that puts all axes in the same places.
void *place_axes(int places)
{
    ZL_RECEIVER(COORDSYS);
    std::ranges::fill(self->positions, places);
    for (LAYER *layer : {self->config_layer, self->expert_layers[0], self->expert_layers[1],
                         self->expert_layers[2]})
        if (layer) send(layer, "update");
    return self.done();
}

// Other programs may have written one character more than a field holds.
bool code_texts(XDR *xdrs, char (&texts)[3][CS_TEXT_SIZE])
{
    for (char *text : texts) {
        char buffer[CS_TEXT_SIZE + 1] = "", *pointer = buffer;
        memcpy(buffer, text, CS_TEXT_SIZE - 1);
        if (!xdr_string(xdrs, &pointer, CS_TEXT_SIZE)) return false;
        snprintf(text, CS_TEXT_SIZE, "%.*s", CS_TEXT_SIZE - 1, buffer);
    }
    return true;
}

bool code_settings(XDR *xdrs, COORDSYS &s)
{
    int version = 2;
    return g_xdr_version(xdrs, &version) &&
           (version >= 1 || error("coordsys_xdr: unknown version")) && g_xdr_vec3(xdrs, s.min) &&
           g_xdr_vec3(xdrs, s.max) && g_xdr_int3(xdrs, s.positions) && g_xdr_int3(xdrs, s.arrows) &&
           g_xdr_vec3(xdrs, s.variable_position) && xdr_double(xdrs, &s.radius) &&
           xdr_double(xdrs, &s.arrow_size) && xdr_double(xdrs, &s.arrow_distance) &&
           xdr_int(xdrs, &s.end_rounded) && xdr_int(xdrs, &s.discretisation) &&
           g_xdr_int3(xdrs, s.label_places) && g_xdr_int3(xdrs, s.marks) &&
           g_xdr_int3(xdrs, s.mark_places) && xdr_double(xdrs, &s.mark_factor) &&
           g_xdr_int3(xdrs, s.skip) && g_xdr_int3(xdrs, s.first) &&
           g_xdr_vec3(xdrs, s.text_offset[0]) && g_xdr_vec3(xdrs, s.text_offset[1]) &&
           g_xdr_vec3(xdrs, s.text_offset[2]) && code_texts(xdrs, s.labels) &&
           (version == 1 || (g_xdr_int3(xdrs, s.marks) && code_texts(xdrs, s.formats)));
}

} // namespace

/// Draws each axis once, through the variable position.
extern "C" void *coordsys_set_3_sys_send()
{
    return place_axes(CS_VARIABLE);
}
ZL_METHOD(CoordSys, "set-3-sys-send", coordsys_set_3_sys_send, changes);

/// Draws the twelve edges of the box.
extern "C" void *coordsys_set_bound_sys_send()
{
    return place_axes(CS_EDGES);
}
ZL_METHOD(CoordSys, "set-bound-sys-send", coordsys_set_bound_sys_send, changes);

extern "C" void *coordsys_xdr(XDR *xdrs)
{
    ZL_RECEIVER(COORDSYS);
    COORDSYS settings = *self;
    if (!code_settings(xdrs, settings)) return self.done(nullptr);
    *self = settings;
    return self.done();
}
ZL_METHOD(CoordSys, "xdr", coordsys_xdr, changes);

// A panel for tests of items: a layer in a recorded control window, with a manager that only
// listens, and items that count how often they are drawn.
#pragma once

#include "kernel/objects/class.hh"
#include "manager/items/members.hh"
#include "manager/recording_control.hh"
#include "manager/standard.hh"

struct PROBE {
    INTERACTIVE_FIELDS
    int draws;
    int updates;
    int backgrounds;
};

struct LISTENER {
    MANAGER_FIELDS
    int redraws;
};

ZL_CLASS(Probe, Interactive, PROBE);
ZL_CLASS(Plain_Layer, Layer, LAYER);
ZL_CLASS(Listener, Manager, LISTENER);

extern "C" inline void *probe_draw()
{
    zl::Self<PROBE> self(zl::on_instance);
    auto *item = reinterpret_cast<ITEM *>(static_cast<PROBE *>(self));
    CONTROLDEVICE *device = zl::control_device();
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    g_filled_rect(device, g_item_realize_color(item), left, bottom, right, top);
    self->draws++;
    return self.done();
}
ZL_METHOD(Probe, "draw", probe_draw, 0);

extern "C" inline void *probe_update()
{
    zl::Self<PROBE> self(zl::on_instance);
    self->updates++;
    return self.done(send(self, "^update"));
}
ZL_METHOD(Probe, "update", probe_update, 0);

extern "C" inline void *probe_draw_background()
{
    zl::Self<PROBE> self(zl::on_instance);
    self->backgrounds++;
    return self.done(send(self, "^draw-background"));
}
ZL_METHOD(Probe, "draw-background", probe_draw_background, 0);

// A layer without a title bar, which is visible as soon as it has a manager.
extern "C" inline void *plain_layer_new_instance(const char *name)
{
    zl::Self<CLASS> self(zl::on_class);
    LAYER *layer = send(self, "@Group:new-instance", name);
    layer->item_flags |= ITEM_PLACED;
    return self.done(layer);
}
ZL_METHOD(Plain_Layer, "new-instance", plain_layer_new_instance, 0);

extern "C" inline void *plain_layer_free()
{
    zl::Self<LAYER> self(zl::on_instance);
    return self.done(send(self, "@Group:free"));
}
ZL_METHOD(Plain_Layer, "free", plain_layer_free, 0);

extern "C" inline void *plain_layer_is_visible()
{
    zl::Self<LAYER> self(zl::on_instance);
    return self->manager ? self.done() : self.done(nullptr);
}
ZL_METHOD(Plain_Layer, "is-visible", plain_layer_is_visible, 0);

extern "C" inline void *listener_new_instance(const char *name)
{
    zl::Self<CLASS> self(zl::on_class);
    return self.done(send(self, "@Root:new-instance", name));
}
ZL_METHOD(Listener, "new-instance", listener_new_instance, 0);

extern "C" inline void *listener_free()
{
    zl::Self<LISTENER> self(zl::on_instance);
    return self.done(send(self, "@Root:free"));
}
ZL_METHOD(Listener, "free", listener_free, 0);

extern "C" inline void *listener_set_graphic_redraw(int flag)
{
    zl::Self<LISTENER> self(zl::on_instance);
    self->redraws = flag;
    return self.done();
}
ZL_METHOD(Listener, "set-graphic-redraw", listener_set_graphic_redraw, 0);

namespace zl::test
{

class Panel : public testing::Test
{
protected:
    Panel()
    {
        manager = send(Listener, "new-instance", "manager");
        standard_manager = reinterpret_cast<MANAGER *>(manager);
        layer = new_layer("panel", 0, 0, 12, 20);
    }
    ~Panel() override
    {
        if (layer) send(layer, "delete");
        standard_manager = nullptr;
        send(manager, "delete");
    }

    LAYER *new_layer(const char *name, double left, double top, double width, double height)
    {
        LAYER *made = send(Plain_Layer, "new-instance", name);
        made->manager = standard_manager;
        send(made, "set-constr-size", width, height);
        made->constr_pos[0] = left;
        made->constr_pos[1] = top + height;
        return made;
    }

    // The group has the only reference.
    template <class Record>
    Record *add(void *group, CLASS *isa, const char *name, double width, double height,
                int fill_mode = mfNorthWest)
    {
        Record *item = send(isa, "new-instance", name);
        send(item, "set-pref-size", width, height);
        send(item, "set-fill-mode", fill_mode);
        send(group, "add-inter", item);
        return item;
    }
    PROBE *add_probe(void *group, const char *name, double width = 2, double height = 1,
                     int fill_mode = mfNorthWest)
    {
        return add<PROBE>(group, Probe, name, width, height, fill_mode);
    }

    void refresh() { send(layer, "check-refresh", 0); }

    RecordingControl control;
    LISTENER *manager;
    LAYER *layer;
};

} // namespace zl::test

// A click on one of 500 buttons, against drawing the whole panel. The device draws nothing, so that
// only the search for the item and the refresh are measured.
#include "kernel/objects/class.hh"
#include "manager/standard.hh"
#include "measure.hh"

using namespace zl;

ZL_CLASS(Face, Interactive, INTERACTIVE);

extern "C" void *face_draw()
{
    Self<ITEM> self(on_instance);
    CONTROLDEVICE *device = control_device();
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(self, &left, &bottom, &right, &top, &state);
    g_button(device, 0.04, "face", g_item_realize_color(self), 10, 11, 9, left, bottom, right, top);
    return self.done();
}
ZL_METHOD(Face, "draw", face_draw, 0);

static int *clipping()
{
    static int kind[] = {1, 1000};
    return kind;
}

template <class Work> static double microseconds(Work work)
{
    constexpr int repetitions = 100;
    return 1e6 / repetitions * least_seconds(20, [=] {
               for (int i = 0; i < repetitions; i++) work();
           });
}

int main()
{
    link_own_declarations();
    CONTROLDEVICE *device = send(ControlDevice, "new-instance", "nowhere");
    device->kind_of_clipping = clipping;
    controldevice_define_stddev(device, nullptr);
    MANAGER *manager = send(Manager, "@Root:new-instance", "manager");
    LAYER *panel = send(Layer, "@Group:new-instance", "panel");
    panel->manager = manager;
    panel->item_flags |= ITEM_PLACED;
    panel->constr_pos[0] = 0;
    panel->constr_pos[1] = 50;
    panel->constr_size[0] = 20;
    panel->constr_size[1] = 50;

    ITEM *face = nullptr;
    const double building = seconds_for([&] {
        for (int i = 0; i < 500; i++) {
            face = send(Face, "new-instance", "face");
            send(face, "set-pref-size", 2.0, 1.0);
            send(panel, "@Group:add-inter", face);
        }
    });
    double layout = microseconds([&] { send(panel, "@Group:calc-inter"); });
    double whole = microseconds([&] {
        send(panel, "@Group:set-refresh", 1);
        send(panel, "@Group:check-refresh", 0);
    });
    double click = microseconds([&] {
        ITEM *hit =
            send(panel, "@Group:get-item", face->constr_pos[0] + 1, face->constr_pos[1] - 0.5);
        send(hit, "set-refresh", 1);
        send(panel, "@Group:check-refresh", 0);
    });
    printf("500 buttons: built in %.1f ms, layout %.0f us, all drawn %.1f us, a click %.2f us, "
           "ratio %.0f (aim 20 or more)\n",
           1e3 * building, layout, whole, click, whole / click);
    return 0;
}

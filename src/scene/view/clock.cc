// Clock, which shows a time as a bar and a dial, and the project that adds one with its panel.
#include "zolpa/scene/clock.h"

#include <rpc/xdr.h>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "projects/project.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/widgets.h"

using namespace zl;

/// Shows how far a time has run, as a bar and as a dial. Its `position` in the window is the middle
/// at first.
ZL_CLASS(Clock, TreeObject, CLOCK);

namespace
{

Vec3 on_rim(const CLOCK *clock, double turns)
{
    return Vec3(sin(2 * M_PI * turns), cos(2 * M_PI * turns), 0) * clock->radius + clock->centre;
}

// Clients set `segments` by themselves. Answers false when there is no memory, or no segment.
bool fill_table(CLOCK *clock)
{
    const long size = (clock->segments + 1L) * long(sizeof(VEC3));
    void *table = clock->segments < 1 ? nullptr
                  : clock->table      ? g_mem_realloc(clock->table, MEM_UNKNOWN_SIZE, size)
                                      : g_mem_alloc(size);
    if (!table) return error("Can't get memory for clocktable.");
    clock->table = static_cast<VEC3 *>(table);
    for (int j = 0; j <= clock->segments; j++)
        on_rim(clock, double(j) / clock->segments).copy_to(clock->table[j]);
    return true;
}

bool has_table(const CLOCK *clock)
{
    long size;
    return clock->segments > 0 && g_get_mem_block_info(clock->table, nullptr, &size) &&
           size >= (clock->segments + 1L) * long(sizeof(VEC3));
}

bool place_dial(CLOCK *clock)
{
    clock->radius = clock->width / 2;
    (Vec3(1, 1.02, 0) * clock->radius + clock->position).copy_to(clock->centre);
    return fill_table(clock);
}

void fill(GRAPHICDEVICE *dev, CLOCK *clock, std::vector<Vec3> corners)
{
    dev->begin_patch();
    dev->patch_color(clock->color);
    for (Vec3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

void outline(GRAPHICDEVICE *dev, std::vector<Vec3> points)
{
    dev->move(points[0]);
    for (size_t i = 1; i < points.size(); i++) dev->draw(points[i]);
}

void draw_bar(GRAPHICDEVICE *dev, CLOCK *clock, double fraction)
{
    const Vec3 corner = clock->position, right(clock->width, 0, 0), down(0, -clock->height, 0);
    outline(dev, {corner, corner + right, corner + right + down, corner + down, corner});
    const Vec3 filled = right * fraction;
    fill(dev, clock, {corner, corner + filled, corner + filled + down, corner + down});
}

// In the first turn what is still to come is filled, in the second what has passed, and so on.
void draw_dial(GRAPHICDEVICE *dev, CLOCK *clock, double fraction)
{
    const double turns = clock->turns * fraction, completed = floor(turns);
    const double hand = clock->segments * (turns - completed);
    const bool fills_past = fmod(completed, 2) != 0;
    std::vector<Vec3> sector = {clock->centre}, rest = {on_rim(clock, turns)};
    for (int i = 0; i <= clock->segments; i++) {
        const int j = fills_past ? i : clock->segments - i;
        ((fills_past ? j <= hand : j >= hand) ? sector : rest).emplace_back(clock->table[j]);
    }
    sector.push_back(rest.front());
    fill(dev, clock, sector);
    outline(dev, rest);
}

} // namespace

/// Returns a new clock for the times from 0 to 1, which follows the main time. The caller owns it.
extern "C" void *clock_new_instance(const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("new-instance is a class method !");
    CLOCK *clock = send(self, "^new-instance", name);
    if (!clock) return self.fail("Can't create Clock instance.");
    clock->time = 0.5;
    clock->t_end = 1;
    clock->turns = 1;
    clock->segments = 24;
    clock->flags = CLOCK_BAR | CLOCK_DIAL | CLOCK_SYNC;
    clock->width = 0.8;
    clock->height = 0.1;
    clock->color[0] = 1;
    if (place_dial(clock)) return self.done(clock);
    send(clock, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Clock, "new-instance", clock_new_instance, 0);

extern "C" void *clock_free()
{
    ZL_RECEIVER(CLOCK);
    if (self->table) g_mem_free(self->table, MEM_UNKNOWN_SIZE);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Clock, "free", clock_free, 0);

namespace
{

// Makes the clock like another one.
bool take_over(CLOCK *clock, CLOCK settings)
{
    settings.table = clock->table;
    reinterpret_cast<INSTANCE &>(settings) = *reinterpret_cast<INSTANCE *>(clock);
    *clock = settings;
    return fill_table(clock);
}

} // namespace

// The rim is computed, and not in the file.
extern "C" void *clock_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CLOCK);
    constexpr int most_segments = 10000;
    int version = 1;
    CLOCK clock = *self;
    const bool coded = g_xdr_version(xdrs, &version) && xdr_double(xdrs, &clock.time) &&
                       xdr_double(xdrs, &clock.t_start) && xdr_double(xdrs, &clock.t_end) &&
                       xdr_int(xdrs, &clock.turns) && xdr_int(xdrs, &clock.segments) &&
                       xdr_int(xdrs, &clock.flags) && g_xdr_vec3(xdrs, clock.position) &&
                       g_xdr_vec3(xdrs, clock.centre) && xdr_double(xdrs, &clock.width) &&
                       xdr_double(xdrs, &clock.height) && xdr_double(xdrs, &clock.radius) &&
                       g_xdr_vec3(xdrs, clock.color);
    if (!coded || xdrs->x_op != XDR_DECODE) return self.done_if(coded);
    if (clock.segments < 1 || clock.segments > most_segments)
        return self.fail("clock_xdr: impossible number of segments");
    return self.done_if(take_over(self, clock));
}
ZL_METHOD(Clock, "xdr", clock_xdr, changes);

extern "C" void *clock_softcopy(CLOCK *target)
{
    ZL_RECEIVER(CLOCK);
    CLOCK *copy = send(self, "^softcopy", target);
    if (copy && copy != self) take_over(copy, *self);
    return self.done(copy);
}
ZL_METHOD(Clock, "softcopy", clock_softcopy, METHOD_UPDATES);

void *clock_new_coords()
{
    ZL_RECEIVER(CLOCK);
    return self.done_if(place_dial(self));
}

/// Draws the bar and the dial, as the flags say.
extern "C" void *clock_display()
{
    Self<CLOCK> self(on_instance);
    GRAPHICDEVICE *dev = self ? graphic_device() : nullptr;
    if (!dev) return self.fail("");
    const double range = self->t_end - self->t_start;
    if (!(range > 0)) return self.fail("t_end must be bigger then t_start!");
    const double fraction = self->time / range > 0 ? std::min(self->time / range, 1.0) : 0;

    WithoutDepthCue without_cue(dev);
    SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
    SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW),
        projection(dev, G_MATRIX_PROJECTION);
    SavedAttribute color(dev, G_LINE_COLOR, Vec3(self->color));
    if (self->flags & CLOCK_BAR) draw_bar(dev, self, fraction);
    if (self->flags & CLOCK_DIAL && (has_table(self) || fill_table(self)))
        draw_dial(dev, self, fraction);
    return self.done();
}
ZL_METHOD(Clock, "display", clock_display, METHOD_UPDATES);

extern "C" void *clock_is_time_dependent()
{
    Self<CLOCK> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Clock, "is-time-dependent", clock_is_time_dependent, 0);

/// Returns the address of the clock's time, for a ruler.
extern "C" void *clock_get_time_var()
{
    Self<CLOCK> self(on_instance);
    return self ? self.done(&self->time) : self.refuse();
}
ZL_METHOD(Clock, "get-time-var", clock_get_time_var, 0);

/// Sets the time, if the clock follows the main time.
extern "C" void *clock_syncronize(double time)
{
    ZL_RECEIVER(CLOCK);
    if (self->flags & CLOCK_SYNC) self->time = time;
    return self.done();
}
ZL_METHOD(Clock, "syncronize", clock_syncronize, changes);

/// Switches between following the main time and keeping a time of its own.
extern "C" void *clock_switch_sync_send()
{
    ZL_RECEIVER(CLOCK);
    self->flags ^= CLOCK_SYNC;
    return self.done();
}
ZL_METHOD(Clock, "switch-sync-send", clock_switch_sync_send, changes);

// ---- the project

namespace
{

GROUP *panel;
CLOCK *edited;

GROUP *make_panel()
{
    auto ruler = [](const char *name, const char *label, int type) -> ITEM * {
        return new_item(Ruler, I_Name, name, I_Label, label, I_RSizeX, 1.0, I_SizeY, 1.0,
                        I_FillMode, mfNorthWest, I_Var, nullptr, type, I_End);
    };
    ITEM *width = ruler("width", "width", dfDouble);
    send(width, "set-eval-fn", g_eval_exp_fn, g_eval_log_fn);
    ITEM *color = new_item(Color_Sel, I_Name, "color", I_Label, "color", I_RSizeX, 1.0, I_SizeY,
                           3.0, I_FillMode, mfNorthWest, I_Var, nullptr, I_End);
    ITEM *analog = new_item(Checkbox, I_Name, "analog", I_Label, "analog", I_RSizeX, 1.0 / 3,
                            I_SizeY, 1.0, I_End);
    ITEM *flags =
        new_item(CheckField, I_Name, "flags", I_Label, "flags", I_Border, 0, I_RSizeX, 1.0, I_SizeY,
                 1.0, I_FillMode, mfNorthWest, I_NewBox, CLOCK_DIAL, analog, I_End);
    watch(panel, new_item(Group, I_Name, "clock", I_Label, "clock: -", I_Size, 12.0, 10.0, I_Border,
                          3, I_Item, width, I_Item, ruler("freq", "frequency multiplier", dfInt),
                          I_Item, color, I_Item, flags, I_End));
    return panel;
}

void let_go(INSTANCE *, void *);

void edit(CLOCK *clock)
{
    forget(edited, let_go, nullptr);
    edited = clock;
    when_freed(edited, let_go, nullptr);
    if (!panel) return;
    auto bind = [](const char *name, const char *method, void *variable) {
        ITEM *item = send(panel, "get-entry-by-name", name, 0);
        send(item, method, variable);
    };
    send(panel, "set-label", format("clock: %s", clock ? clock->name : "-").c_str());
    send(panel, "set", clock ? ACTIVE : INACTIVE);
    bind("width", "set-variable", clock ? &clock->width : nullptr);
    bind("freq", "set-variable", clock ? &clock->turns : nullptr);
    bind("color", "set-var", clock ? clock->color : nullptr);
    bind("flags", "set-variable", clock ? &clock->flags : nullptr);
}

void let_go(INSTANCE *, void *)
{
    edit(nullptr);
}

} // namespace

extern "C" void *project_clock_add()
{
    ZL_RECEIVER(PROJECT);
    CLOCK *clock = send(Clock, "new-instance", "clock");
    return self.done(send(self, "set-object", clock));
}

extern "C" void *project_clock_uif(INSTANCE *current)
{
    ZL_RECEIVER(PROJECT);
    edit(find_in<CLOCK>(current, Clock));
    return self.done();
}

ZL_PROJECT("clock", project_clock_setup, offered)
{
    project.on_add("clock-add", project_clock_add);
    project.on_update("clock-uif", project_clock_uif);
    project.item(make_panel);
}

// Lets the user choose a rectangle of the graphic window: rulers move a frame over the picture.
#include <algorithm>
#include <optional>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/dialogs/wait_states.hh"
#include "manager/items/members.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "projects/project.hh"
#include "projects/tools/video/capture.hh"
#include "widgets/composite.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

using namespace zl;
using video::Area;

namespace
{

enum SavedPicture { save, restore, release }; // what "output-state" does

struct Axis {
    double *min, *max;
    double shift = 0, applied_shift = 0;

    double extent() const { return *max - *min; }
    void resize(double new_extent)
    {
        const double centre = (*min + *max) / 2;
        *min = centre - new_extent / 2;
        *max = centre + new_extent / 2;
    }
};

struct Selection {
    Axis x, y;
    double aspect = 0; // height by width; 0 when it is free
    double scale = 1, applied_scale = 1;
    bool y_changed_last = false;
    int running = 1;
    bool cancelled = true;
    char *display_method = nullptr; // the manager's own
    LAYER *layer = nullptr;
    bool has_saved_picture = false, is_first = true;
    Area shown = {}; // the frame that was drawn last

    Area area() const { return {*x.min, *y.min, *x.max, *y.max}; }
};

Selection *selection; // there is one at a time

// ---- the frame

// While it exists, lines are drawn sharply, and in the coordinates of the window.
class Overlay
{
public:
    explicit Overlay(GRAPHICDEVICE *dev) : dev(dev)
    {
        int is_smoothed = 0;
        get(dev, G_ANTIALIAS, is_smoothed);
        if (is_smoothed) smoothing.emplace(dev, G_ANTIALIAS, 0);
    }

    void draw_rectangle(const Area &r, double z = 1) const
    {
        dev->move(Vec3(r.x0, r.y0, z));
        for (auto [x, y] : {std::pair(r.x1, r.y0), {r.x1, r.y1}, {r.x0, r.y1}, {r.x0, r.y0}})
            dev->draw(Vec3(x, y, z));
    }
    void draw_nodes(const Area &r, double z = 1) const
    {
        constexpr double node = 0.013;
        for (double x : {r.x0, (r.x0 + r.x1) / 2, r.x1})
            for (double y : {r.y0, (r.y0 + r.y1) / 2, r.y1})
                draw_rectangle({x - node, y - node, x + node, y + node}, z);
    }
    void draw_with_nodes(const Area &r, const Vec3 &rgb, double z) const
    {
        set(dev, G_LINE_COLOR, rgb);
        draw_rectangle(r, z);
        draw_nodes(r, z);
    }

private:
    GRAPHICDEVICE *dev;
    std::optional<SavedAttribute<int>> smoothing;
    SavedAttribute<Vec3> color{dev, G_LINE_COLOR, {1, 1, 1}};
    SavedMatrix model{dev, G_MATRIX_MODEL}, view{dev, G_MATRIX_VIEW},
        projection{dev, G_MATRIX_PROJECTION};
};

// It has to be seen on any background.
void draw_frame(GRAPHICDEVICE *dev, const Area &r)
{
    const Overlay overlay(dev);
    // What is sorted by depth forgets its logic operation.
    int unused = 0;
    if (dev->attribute(G_MODE_ASK, G_ZBUFF_ABILITY, nullptr) == 1 &&
        dev->attribute(G_MODE_ASK, G_LOGIC_OP, &unused) == 1) {
        SavedAttribute<int> logic(dev, G_LOGIC_OP, G_LOGIC_XOR);
        overlay.draw_rectangle(r);
        set(dev, G_LOGIC_OP, int(G_LOGIC_OR_REVERSE));
        return overlay.draw_nodes(r);
    }
    int size[2] = {1, 1};
    get(dev, G_RESOLUTION, size);
    SavedAttribute<int> stipple(dev, G_LINE_STIPPLE, 0xaaaa);
    const double inset = 2.75 / std::max(size[0], 1);
    overlay.draw_rectangle(r);
    set(dev, G_LINE_COLOR, Vec3());
    overlay.draw_rectangle({r.x0 + inset, r.y0 + inset, r.x1 - inset, r.y1 - inset});
}

// The picture is not drawn again: the old frame is painted over with the background.
void move_frame(GRAPHICDEVICE *dev, const Area &from, const Area &to)
{
    const Vec3 red = {1, 0, 0}, dark_blue = {0, 0, 0.3};
    Vec3 background;
    get(dev, G_BACKGROUND_COLOR, background);
    const Overlay overlay(dev);
    overlay.draw_with_nodes(from, background, 0.999);
    overlay.draw_with_nodes(to, length(background - red) < 0.5 ? dark_blue : red, 1);
}

double distance(const Area &a, const Area &b)
{
    return std::abs(a.x0 - b.x0) + std::abs(a.y0 - b.y0) + std::abs(a.x1 - b.x1) +
           std::abs(a.y1 - b.y1);
}

// ---- the rulers

// Answers whether a bound has changed.
bool apply_rulers(Selection &s)
{
    auto bounds = [&s] { return std::tuple(*s.x.min, *s.x.max, *s.y.min, *s.y.max); };
    const auto before = bounds();
    const double factor = s.scale > 0 ? s.scale / std::exchange(s.applied_scale, s.scale) : 1;
    for (Axis *axis : {&s.x, &s.y}) {
        const double way = axis->shift - std::exchange(axis->applied_shift, axis->shift);
        *axis->min += way;
        *axis->max += way;
        if (factor != 1) axis->resize(factor * axis->extent());
        if (*axis->min > *axis->max) std::swap(*axis->min, *axis->max);
    }
    if (s.aspect > 0 && s.y.extent() != s.aspect * s.x.extent()) {
        if (s.y_changed_last)
            s.x.resize(s.y.extent() / s.aspect);
        else
            s.y.resize(s.aspect * s.x.extent());
    }
    return bounds() != before;
}

void follow_rulers()
{
    if (selection && apply_rulers(*selection) && selection->layer) send(selection->layer, "update");
}

template <class... More>
void add_ruler(const char *name, double *variable, double usual, bool is_y, double offset,
               const More &...more)
{
    ITEM *ruler = new_item(Ruler, I_Name, name, I_Var, variable, dfDouble, more..., I_Scale, 0.1,
                           I_Offset, offset, I_StepSize, 0.001, I_DefaultValue, usual, I_Self,
                           I_Method, is_y ? "region-changed-y" : "region-changed-x", I_FillMode,
                           mfNorthEast, I_RSizeX, 1.0, I_Redraw, 1, I_End);
    send(selection->layer, "add-inter", ruler);
}

void fill_panel(GRAPHICDEVICE *dev, Selection &s)
{
    send(s.layer, "set-name", "select-region");
    send(s.layer, "set-label", "area select");
    send(s.layer, "set-redraw-flag", 1);
    send(s.layer, "set-pref-pos", MENU_AUTO_POSITION, MENU_AUTO_POSITION);
    send(s.layer, "set-pref-size", 10.0, 10.25);
    for (auto [name, method] : {std::pair("cancel", "region-cancel"), {"ok", "region-ok"}}) {
        ITEM *button = new_item(Button, I_Name, name, I_Instance, dev, I_Method, method, I_FillMode,
                                mfSouthEast, I_Redraw, 0, I_End);
        send(s.layer, "add-inter", button);
    }
    add_ruler("trans x", &s.x.shift, 0, false, 0.05);
    add_ruler("trans y", &s.y.shift, 0, true, 0.05);
    add_ruler("scale", &s.scale, 1, false, 0, I_EvalFn, &g_eval_exp_fn, &g_eval_log_fn);
    add_ruler("xmin", s.x.min, -1, false, 0, I_PosY, 4.5, I_Expert);
    add_ruler("xmax", s.x.max, 1, false, 0, I_PosY, 5.5, I_Expert);
    add_ruler("ymin", s.y.min, -1, true, 0, I_PosY, 6.5, I_Expert);
    add_ruler("ymax", s.y.max, 1, true, 0, I_PosY, 7.5, I_Expert);
}

void *changed(bool is_y)
{
    ZL_RECEIVER(INSTANCE);
    if (selection) selection->y_changed_last = is_y;
    return self.done(send(self, "recalc-frame"));
}

void *ended(bool is_cancelled)
{
    ZL_RECEIVER(INSTANCE);
    if (!selection) return self.done();
    selection->running = 0;
    selection->cancelled = is_cancelled;
    return self.done();
}

} // namespace

/// The user changes a rectangle of the window, which reaches from -1 to 1, until he presses "ok" or
/// "cancel"; then the answer is NULL. With the flag 1 the rectangle keeps its shape.
extern "C" void *graphicdevice_select_region(double *xmin, double *ymin, double *xmax, double *ymax,
                                             int flags)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("graphicdevice-select-region: no manager");
    if (!xmin || !ymin || !xmax || !ymax)
        return self.fail("graphicdevice-select-region: NULL argument");
    if (selection) return self.fail("graphicdevice-select-region: a selection is open already");
    Held held(self);
    Selection s = {{xmin, xmax}, {ymin, ymax}};
    if (flags & 1 && s.x.extent() != 0) s.aspect = std::abs(s.y.extent() / s.x.extent());
    selection = &s;
    watch(s.layer, begin_waiting(manager));
    fill_panel(self, s);
    send(manager, "add-layer", s.layer);
    send(manager, "get-display-method", &s.display_method);
    send(manager, "set-display-method", "region-disp");
    draw_once(manager);

    send(manager, "process-events", &s.running);

    send(manager, "set-display-method", s.display_method);
    g_strfree(s.display_method);
    if (s.has_saved_picture) send(self, "output-state", release, nullptr);
    if (s.layer) unbind_members(as_group(s.layer));
    watch(s.layer, nullptr);
    send(manager, "enable-menu");
    send(manager, "set-graphic-redraw", 1);
    selection = nullptr;
    return self.done_if(!s.cancelled);
}
ZL_PROJECT_METHOD("rgbvideo", GraphicDevice, "select-region", graphicdevice_select_region, 0);

/// Draws the object and the frame of the region that "select-region" lets the user choose. The
/// object is drawn once, if the device can keep its picture.
extern "C" void *root_region_disp()
{
    ZL_RECEIVER(INSTANCE);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev || !selection) return self.done(nullptr);
    Selection &s = *selection;
    s.has_saved_picture = s.has_saved_picture && send(dev, "output-state", restore, nullptr);
    if (!s.has_saved_picture && names_method(s.display_method)) send_stored(self, s.display_method);
    if (std::exchange(s.is_first, false))
        s.has_saved_picture = bool(send(dev, "output-state", save, nullptr));
    s.shown = s.area();
    draw_frame(dev, s.shown);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Root, "region-disp", root_region_disp, 0);

/// During a "select-region": follows the rulers with the frame alone, for a picture that takes too
/// long to draw. NULL when no selection is open.
extern "C" void *graphicdevice_redraw_frame()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!selection) return self.done(nullptr);
    follow_rulers();
    send(standard_manager, "low-display-quality");
    const Area area = selection->area();
    if (!(distance(area, selection->shown) > 0.001)) return self.done();
    StandardDevice standard(self);
    move_frame(self, std::exchange(selection->shown, area), area);
    self->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", GraphicDevice, "redraw-frame", graphicdevice_redraw_frame, 0);

extern "C" void *ruler_recalc_frame()
{
    ZL_RECEIVER(INSTANCE);
    follow_rulers();
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "recalc-frame", ruler_recalc_frame, 0);

extern "C" void *ruler_region_changed_x()
{
    return changed(false);
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "region-changed-x", ruler_region_changed_x, 0);

extern "C" void *ruler_region_changed_y()
{
    return changed(true);
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "region-changed-y", ruler_region_changed_y, 0);

extern "C" void *graphicdevice_region_ok()
{
    return ended(false);
}
ZL_PROJECT_METHOD("rgbvideo", GraphicDevice, "region-ok", graphicdevice_region_ok, 0);

extern "C" void *graphicdevice_region_cancel()
{
    return ended(true);
}
ZL_PROJECT_METHOD("rgbvideo", GraphicDevice, "region-cancel", graphicdevice_region_cancel, 0);

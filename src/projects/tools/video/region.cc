// Lets the user choose a rectangle of the graphic window: rulers move a frame over the picture.
#include <algorithm>
#include <optional>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/dialogs/wait_states.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "projects/project.hh"
#include "widgets/composite.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

using namespace zl;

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
};

Selection *selection; // there is one at a time

// ---- the frame

void draw_rectangle(GRAPHICDEVICE *dev, double x0, double y0, double x1, double y1)
{
    dev->move(Vec3(x0, y0, 1));
    for (auto [x, y] : {std::pair(x1, y0), {x1, y1}, {x0, y1}, {x0, y0}}) dev->draw(Vec3(x, y, 1));
}

void draw_rectangle_with_nodes(GRAPHICDEVICE *dev, double x0, double y0, double x1, double y1)
{
    constexpr double node = 0.013;
    SavedAttribute<int> logic(dev, G_LOGIC_OP, G_LOGIC_XOR);
    draw_rectangle(dev, x0, y0, x1, y1);
    set(dev, G_LOGIC_OP, int(G_LOGIC_OR_REVERSE));
    for (double x : {x0, (x0 + x1) / 2, x1})
        for (double y : {y0, (y0 + y1) / 2, y1})
            draw_rectangle(dev, x - node, y - node, x + node, y + node);
}

// It has to be seen on any background.
void draw_frame(GRAPHICDEVICE *dev, double x0, double y0, double x1, double y1)
{
    int is_smoothed = 0, size[2] = {1, 1};
    get(dev, G_ANTIALIAS, is_smoothed);
    get(dev, G_RESOLUTION, size);
    std::optional<SavedAttribute<int>> smoothing;
    if (is_smoothed) smoothing.emplace(dev, G_ANTIALIAS, 0);
    SavedAttribute<Vec3> color(dev, G_LINE_COLOR, {1, 1, 1});
    SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW),
        projection(dev, G_MATRIX_PROJECTION);
    // What is sorted by depth forgets its logic operation.
    int unused = 0;
    if (dev->attribute(G_MODE_ASK, G_ZBUFF_ABILITY, nullptr) == 1 &&
        dev->attribute(G_MODE_ASK, G_LOGIC_OP, &unused) == 1)
        return draw_rectangle_with_nodes(dev, x0, y0, x1, y1);
    SavedAttribute<int> stipple(dev, G_LINE_STIPPLE, 0xaaaa);
    const double inset = 2.75 / std::max(size[0], 1);
    draw_rectangle(dev, x0, y0, x1, y1);
    set(dev, G_LINE_COLOR, Vec3());
    draw_rectangle(dev, x0 + inset, y0 + inset, x1 - inset, y1 - inset);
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
    Self<INSTANCE> self(on_instance);
    if (!self) return self.refuse();
    if (selection) selection->y_changed_last = is_y;
    return self.done(send(self, "recalc-frame"));
}

void *ended(bool is_cancelled)
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.refuse();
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
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.refuse();
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("graphicdevice-select-region: no manager");
    if (!xmin || !ymin || !xmax || !ymax)
        return self.fail("graphicdevice-select-region: NULL argument");
    if (selection) return self.fail("graphicdevice-select-region: a selection is open already");
    Held held(static_cast<GRAPHICDEVICE *>(self));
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
    if (s.layer) unbind_members(reinterpret_cast<GROUP *>(s.layer));
    watch(s.layer, nullptr);
    send(manager, "enable-menu");
    send(manager, "set-graphic-redraw", 1);
    selection = nullptr;
    return self.done_if(!s.cancelled);
}
ZL_PROJECT_METHOD("rgbvideo", GraphicDevice, "select-region", graphicdevice_select_region, 0);

// The object is drawn once, if the device can keep its picture.
extern "C" void *root_region_disp()
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.refuse();
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev || !selection) return self.done(nullptr);
    Selection &s = *selection;
    s.has_saved_picture = s.has_saved_picture && send(dev, "output-state", restore, nullptr);
    if (!s.has_saved_picture && names_method(s.display_method)) send_stored(self, s.display_method);
    if (std::exchange(s.is_first, false))
        s.has_saved_picture = bool(send(dev, "output-state", save, nullptr));
    draw_frame(dev, *s.x.min, *s.y.min, *s.x.max, *s.y.max);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Root, "region-disp", root_region_disp, 0);

extern "C" void *ruler_recalc_frame()
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.refuse();
    if (selection && apply_rulers(*selection) && selection->layer) send(selection->layer, "update");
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

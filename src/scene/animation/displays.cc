// Computed animations in the picture: the state at the present time, or many side by side.
#include <algorithm>
#include <rpc/xdr.h>

#include "devices/common/device_state.hh"
#include "scene/animation/time_object.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::animation;

// ---- the settings for many frames

/// The panel for many frames side by side.
ZL_CLASS(MultiDisp_Param, Group, MULTIDISP_PARAM);

extern "C" void *multidisp_param_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MULTIDISP_PARAM *panel = send(self, "^new-instance", name);
    if (!panel) return self.fail("multidisp_param_new_instance: ^ failed");
    panel->hor_num = panel->ver_num = 2;
    panel->max_time = 1;
    send(panel, "change-border", bfBorder | bfTitle);
    send(panel, "set-fill-mode", mfSouthEast);
    send(panel, "set-pref-size", 12.0, 9.25);
    const struct {
        const char *label;
        void *variable;
        int type;
        double min, max;
    } rulers[] = {{"dist y", &panel->dist_y, dfDouble, -1, 1},
                  {"dist x", &panel->dist_x, dfDouble, -1, 1},
                  {"offset y", &panel->offset_y, dfDouble, -1, 1},
                  {"offset x", &panel->offset_x, dfDouble, -1, 1},
                  {"max time", &panel->max_time, dfDouble, 0, 1},
                  {"min time", &panel->min_time, dfDouble, 0, 1},
                  {"ver num", &panel->ver_num, dfInt, 1, 5},
                  {"hor num", &panel->hor_num, dfInt, 1, 5}};
    for (const auto &[label, variable, type, min, max] : rulers) {
        ITEM *ruler = new_item(Ruler, I_Name, label, I_Var, variable, type, I_RSizeX, 1.0, I_MinMax,
                               min, max, I_Offset, min, I_Scale, max - min, I_End);
        if (!ruler) return self.done(send(panel, "delete"));
        send(panel, "add-inter", ruler);
    }
    return self.done(panel);
}
ZL_METHOD(MultiDisp_Param, "new-instance", multidisp_param_new_instance, 0);

/// Sets the numbers of columns and rows, the first and the last time, the offset of the whole grid
/// and the distances between its pictures.
extern "C" void *multidisp_param_set_values(int columns, int rows, double min_time, double max_time,
                                            double offset_x, double offset_y, double dist_x,
                                            double dist_y)
{
    ZL_RECEIVER(MULTIDISP_PARAM);
    if (columns < 1 || rows < 1)
        return self.fail("multidisp_param_new_instance: hnum and vnum must be positive");
    if (!(min_time >= 0 && min_time <= 1 && max_time >= 0 && max_time <= 1))
        return self.fail("multidisp_param_new_instance: mint and maxt must be in [0, 1]");
    self->hor_num = columns;
    self->ver_num = rows;
    self->min_time = min_time;
    self->max_time = max_time;
    self->offset_x = offset_x;
    self->offset_y = offset_y;
    self->dist_x = dist_x;
    self->dist_y = dist_y;
    send(self, "update");
    return self.done();
}
ZL_METHOD(MultiDisp_Param, "set-values", multidisp_param_set_values, 0);

extern "C" void *multidisp_param_xdr(XDR *xdrs)
{
    ZL_RECEIVER(MULTIDISP_PARAM);
    int version = 1;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    MULTIDISP_PARAM p = *static_cast<MULTIDISP_PARAM *>(self);
    bool coded = xdr_int(xdrs, &p.hor_num) && xdr_int(xdrs, &p.ver_num);
    for (double *value : {&p.min_time, &p.max_time, &p.offset_x, &p.offset_y, &p.dist_x, &p.dist_y})
        coded = coded && xdr_double(xdrs, value);
    if (!coded || xdrs->x_op != XDR_DECODE) return self.done_if(coded);
    if (long(p.hor_num) * p.ver_num > G_MAX_FRAMES)
        return self.fail("multidisp_param_xdr: impossible number of pictures");
    return self.done(send(self, "set-values", p.hor_num, p.ver_num, p.min_time, p.max_time,
                          p.offset_x, p.offset_y, p.dist_x, p.dist_y));
}
ZL_METHOD(MultiDisp_Param, "xdr", multidisp_param_xdr, 0);

// ---- displays

namespace
{

// There is one for all objects. It has the name that it is first asked for by.
MULTIDISP_PARAM *grid_settings(const char *name = "Time_Object multi-disp")
{
    static MULTIDISP_PARAM *mdparam;
    if (!mdparam) mdparam = send(MultiDisp_Param, "new-instance", name);
    if (!mdparam) error("time_object_multi_dsip: can't create default param");
    return mdparam;
}

bool offer(MULTIDISP_PARAM *settings)
{
    if (settings && standard_manager && standard_manager->drawing &&
        send(standard_manager, "new-handle", settings, 1))
        send(standard_manager, "add-inter", settings);
    return settings;
}

// The pictures stand in reading order, in the middle of the window. `draw` gets the time of each.
template <class Draw> bool draw_grid(double row_distance, const Draw &draw)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return error("time_object_multi_display: can't get graphicdevice");
    const MULTIDISP_PARAM &grid = *grid_settings();
    const int columns = grid.hor_num, rows = grid.ver_num;
    const double scale = 1.0 / std::max(columns, rows);
    const double step = (grid.max_time - grid.min_time) / std::max(1.0 * columns * rows - 1, 1.0);
    MATRIX44 projection, tile;
    device->transform(G_MODE_GET, G_MATRIX_PROJECTION, projection);
    g_matrix44_set_identity(tile);
    tile[0][0] = tile[1][1] = scale;
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < columns; column++) {
            const double time = grid.min_time + (1.0 * row * columns + column) * step;
            tile[0][3] = grid.offset_x + (2 * column + 1 - columns) * scale + column * grid.dist_x;
            tile[1][3] = grid.offset_y - (2 * row + 1 - rows) * scale - row * row_distance;
            device->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, tile);
            draw(time);
            device->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
        }
    return true;
}

} // namespace

/// Draws the object as its class chooses: here with "geometry-disp".
extern "C" void *time_object_display()
{
    ZL_RECEIVER(TIME_OBJECT);
    send(self, "geometry-disp");
    return self.done();
}
ZL_METHOD(Time_Object, "display", time_object_display, METHOD_UPDATES);

/// Displays the geometry as it is at the present time, which is kept between 0 and 1.
extern "C" void *time_object_geometry_disp()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->geometry) return self.done();
    g_check_bounds(self->time, 0, 1);
    if (CHAIN *state = fetch_state(self, self->geometry, *self->time))
        send(state, "universal", "display");
    return self.done();
}
ZL_METHOD(Time_Object, "geometry-disp", time_object_geometry_disp, METHOD_UPDATES);

/// Displays the states at several times side by side. A panel sets which, and where.
extern "C" void *time_object_multi_disp()
{
    ZL_RECEIVER(TIME_OBJECT);
    return self.done_if(offer(grid_settings()) && send(self, "multi-display"));
}
ZL_METHOD(Time_Object, "multi-disp", time_object_multi_disp, METHOD_UPDATES);

/// Displays the states at several times side by side, without a panel. Subclasses choose another
/// geometry here.
extern "C" void *time_object_multi_display()
{
    ZL_RECEIVER(TIME_OBJECT);
    return self.done_if(send(self, "do-multi-display", self->geometry));
}
ZL_METHOD(Time_Object, "multi-display", time_object_multi_display, METHOD_UPDATES);

/// Draws the states of a chain of series side by side.
extern "C" void *time_object_do_multi_display(const CHAIN *geometry)
{
    ZL_RECEIVER(TIME_OBJECT);
    const MULTIDISP_PARAM *grid = grid_settings();
    auto draw = [&](double time) {
        if (CHAIN *state = fetch_state(self, geometry, time)) send(state, "universal", "display");
    };
    return self.done_if(grid && (!geometry || draw_grid(grid->dist_y, draw)));
}
ZL_METHOD(Time_Object, "do-multi-display", time_object_do_multi_display, METHOD_UPDATES);

/// "multi-disp" with the object's own "lines-disp" for each picture, or "display" where it has
/// none. Here "dist y" brings the rows closer.
extern "C" void *time_object_multi_lines_disp()
{
    ZL_RECEIVER(TIME_OBJECT);
    MULTIDISP_PARAM *grid = grid_settings("MultiDisp Default");
    const bool has_lines = bool(send(self, "find-method", "lines-disp"));
    const double present = *self->time;
    auto draw = [&](double time) {
        *self->time = time;
        has_lines ? send(self, "lines-disp") : send(self, "display");
    };
    const bool drawn = offer(grid) && (!self->geometry || draw_grid(-grid->dist_y, draw));
    *self->time = present;
    return self.done_if(drawn);
}
ZL_METHOD(Time_Object, "multi-lines-disp", time_object_multi_lines_disp, METHOD_UPDATES);

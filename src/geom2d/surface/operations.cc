// What is done to all grids of a surface's model alike: smoothing, scaling, refining, and the
// reports of areas, lengths and periods over time.
#include <optional>

#include "geom2d/minimise/areas.hh"
#include "geom2d/surface/surface.hh"
#include "kernel/objects/sending.hh"
#include "math/linear/box.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

// ---- smoothing

namespace
{

int mollifies = 10;

bool is_drawing_with(std::string_view method)
{
    const MANAGER *manager = standard_manager;
    return manager && manager->drawing && names_method(manager->display_method) &&
           g_strip_method(manager->display_method) == method;
}

Panel mollify_panel()
{
    int *with_boundary = send(Geom2d, "get-mollify-bnd");
    return {new_item(Ruler, I_Name, "mollifies", I_Var, &mollifies, dfInt, I_MinMax, 1, 10000,
                     I_Offset, 1, I_Scale, 10, I_End),
            new_item(Checkbox, I_Name, "mollify boundary", I_Var, with_boundary, I_Size, 12.0, 1.0,
                     I_FillMode, 6, I_End)};
}

} // namespace

/// Sends the method to all grids of the model, 10 times at first. While "mollify-send" is the
/// manager's display method, a picture only shows the panel with the settings.
extern "C" void *surface_mollify(const char *method)
{
    Self<SURFACE> self(on_instance);
    if (!self || !self->model) return self.refuse();
    if (!method) return self.fail("surface_mollify: method missing");
    if (is_drawing_with("mollify-send"))
        show_panel(surface_mollify, mollify_panel);
    else
        for (int i = 0; i < mollifies; i++) send_stored(self->model, method);
    return self.done();
}
ZL_METHOD(Surface, "mollify", surface_mollify, changes);

/// Smooths all grids of the model.
extern "C" void *surface_mollify_send()
{
    Self<SURFACE> self(on_instance);
    return self ? self.done(send(self, "mollify", "mollify-send")) : self.refuse();
}
ZL_METHOD(Surface, "mollify-send", surface_mollify_send, changes);

// ---- changing the triangles

namespace
{

template <class... Arguments> void *tell_model(Name message, Arguments... arguments)
{
    ZL_RECEIVER(SURFACE);
    g_check_bounds(self->time, 0, 1);
    return self.done_if(self->model && send(self->model, message, *self->time, arguments...));
}

} // namespace

/// Refines the model at the present time by the criterion on show, and its neighbours in time
/// alike.
extern "C" void *surface_refine_send()
{
    return tell_model("refine");
}
ZL_METHOD(Surface, "refine-send", surface_refine_send, changes);

/// Coarsens the model at the present time, and its neighbours in time alike.
extern "C" void *surface_coarsen_send()
{
    return tell_model("coarsen");
}
ZL_METHOD(Surface, "coarsen-send", surface_coarsen_send, changes);

/// Flips edges of the current frame towards better angles, and those of its neighbours alike.
extern "C" void *surface_equiangulate_send()
{
    return tell_model("equiangulate", "equiangulate-send");
}
ZL_METHOD(Surface, "equiangulate-send", surface_equiangulate_send, changes);

/// Flips edges of the current frame towards equal numbers of triangles around the points, and those
/// of its neighbours alike.
extern "C" void *surface_equinumerate_send()
{
    return tell_model("equiangulate", "equinumerate-send");
}
ZL_METHOD(Surface, "equinumerate-send", surface_equinumerate_send, changes);

/// Refines all grids of the model as the one that was drawn last is marked. Returns NULL when one
/// has other triangles, and stays as it is.
extern "C" void *surface_refine_all_send()
{
    ZL_RECEIVER(SURFACE);
    if (!self->model) return self.fail("surface_refine_all_send: no model for refine");
    if (!self->object) return self.fail("surface_refine_all_send: no inter for refine");
    GEOM2D *pattern = as_geom2d(self->object->object);
    if (!pattern) return self.fail("surface_refine_all_send: no geom2d for copy refine");
    if (!pattern->refine) send(pattern, "set-rfc-field-send");
    bool all_done = true;
    for (const CHAIN *link : links_of(self->model)) {
        if (!series_in(link))
            return self.fail("surface_refine_all_send: no model->object for refine");
        for (const TIMESTEP *step : steps_in(link))
            for (GEOM2D *grid : grids_of(step))
                if (send(grid, "copy-refine", pattern))
                    send(grid, "refine-local-send");
                else
                    all_done = false;
    }
    return self.done_if(all_done);
}
ZL_METHOD(Surface, "refine-all-send", surface_refine_all_send, changes);

// ---- reports

namespace
{

struct Row {
    GEOM2D *grid;
    double time;
    enum { pre, post, current } kind;
    std::vector<GEOM2D *> pieces; // the grid, and those of its reflected copies

    void print_label() const
    {
        constexpr const char *labels[] = {"pre ", "post", "curr"};
        printf("%5.3f %s: ", time, labels[kind]);
    }
};

// The grids of the model's steps, and between two steps that of the present time, too.
std::vector<Row> rows_of(SURFACE *surface)
{
    std::vector<Row> rows;
    auto add = [&](double time, auto kind, const std::vector<CHAIN *> &links, auto grid_in) {
        Row row = {nullptr, time, kind, {}};
        for (const CHAIN *link : links)
            if (GEOM2D *grid = as_geom2d(grid_in(link))) row.pieces.push_back(grid);
        if (row.pieces.empty()) return;
        row.grid = row.pieces[0];
        rows.push_back(row);
    };
    auto add_step = [&](const TIMESTEP *step, auto kind, INSTANCE *TIMESTEP::*side) {
        add(step->time, kind, links_of(surface->model), [=](const CHAIN *link) {
            const TIMESTEP *its_step = step_at(link, step->time);
            return its_step ? its_step->*side : nullptr;
        });
    };
    for (const TIMESTEP *step : steps_in(surface->model)) {
        if (as_geom2d(step->pre_object)) add_step(step, Row::pre, &TIMESTEP::pre_object);
        if (as_geom2d(step->post_object) && step->post_object != step->pre_object)
            add_step(step, Row::post, &TIMESTEP::post_object);
    }
    CHAIN *state =
        send(surface, "is-on-step") ? nullptr : send(surface, "get-object", *surface->time);
    add(*surface->time, Row::current, links_of(state), [](auto *link) { return link->object; });
    return rows;
}

// Moves the centre of the whole to the origin. Answers its longest side.
double centre(const std::vector<GEOM2D *> &grids)
{
    Box box;
    for (const GEOM2D *grid : grids) box.widen(grid);
    if (box.is_empty()) return 0;
    for (GEOM2D *grid : grids) send(grid, "translate", -box.centre());
    return std::ranges::max(box.size().v);
}

// The title is a print format for the names of the surface and of its class.
void *report(const char *title, auto print_row, const char *function = __builtin_FUNCTION())
{
    ZL_RECEIVER(SURFACE);
    if (!series_in(self->model)) return self.fail(Report("%s: can't find geometry", function));
    printf(title, self->name, self->isa->name);
    for (const Row &row : rows_of(self)) print_row(row);
    printf("\n");
    return self.done();
}

double width_of(const GEOM2D *grid)
{
    if (!grid->number_of_points || !grid->x) return 0;
    const auto [least, most] = std::minmax_element(grid->x, grid->x + grid->number_of_points);
    return *most - *least;
}

// Answers the period when there is exactly one.
std::optional<double> print_periods(GEOM2D *grid)
{
    G2PERIODS *list = send(grid, "compute-periods");
    std::optional<double> only;
    for (int i = 0; list && i < list->number_of_periods; i++) {
        const auto [first, second, period] = list->periods[i];
        printf("(%d/%d, %.8f)   ", first, second, period);
        if (list->number_of_periods == 1) only = period;
    }
    printf("\n");
    if (list) send(list, "delete");
    return only;
}

} // namespace

/// Centres the model in every frame, as a whole.
extern "C" void *surface_center_send()
{
    ZL_RECEIVER(SURFACE);
    for (const Row &row : rows_of(self)) centre(row.pieces);
    return self.done_if(self->model);
}
ZL_METHOD(Surface, "center-send", surface_center_send, changes);

/// Centres the model in every frame and scales it to reach from -1 to 1, as a whole. Prints the
/// factors.
extern "C" void *surface_normalize_send()
{
    return report("\nNormalize factor(s) for surface \"%s\" of Class %s:\n", [](const Row &row) {
        const double before = width_of(row.grid);
        const double size = centre(row.pieces), scale = size > 0 ? 2 / size : 1;
        const MATRIX44 m = {{scale}, {0, scale}, {0, 0, scale}};
        for (GEOM2D *piece : row.pieces) send(piece, "matrix-mult", m);
        row.print_label();
        printf("%.8f\n", before > 0 ? width_of(row.grid) / before : 1.0);
    });
}
ZL_METHOD(Surface, "normalize-send", surface_normalize_send, changes);

/// Prints the area of the model in every frame.
extern "C" void *surface_compute_area_send()
{
    return report("\nArea(s) for surface \"%s\" of Class %s:\n", [](const Row &row) {
        const double area = is_sound(row.grid) ? area_of(mesh_of(row.grid), false) : NAN;
        row.print_label();
        printf("%.8f\n", area);
    });
}
ZL_METHOD(Surface, "compute-area-send", surface_compute_area_send, METHOD_UPDATES);

/// Prints the lengths of its boundary curves.
extern "C" void *surface_compute_bndlen_send()
{
    return report("\nBoundary lengths for surface %s:\n", [](const Row &row) {
        row.print_label();
        send(row.grid, "compute-bndlen-send");
    });
}
ZL_METHOD(Surface, "compute-bndlen-send", surface_compute_bndlen_send, METHOD_UPDATES);

/// Prints its periods, and the time at which a single period passes through 0.
extern "C" void *surface_compute_periods_send()
{
    std::optional<double> before;
    double time_before = 0;
    return report("\nPeriods for surface %s:\n", [&](const Row &row) {
        if (row.kind == Row::current) {
            printf("%12.10f curr: ", row.time);
            send(row.grid, "compute-periods-send");
            return;
        }
        row.print_label();
        const std::optional<double> period = print_periods(row.grid);
        if (row.kind == Row::post)
            send(row.grid, "compute-periods-send");
        else if (before && period && *before * *period < 0)
            printf("zero at   : %.8f\n",
                   std::lerp(time_before, row.time, *before / (*before - *period)));
        before = period;
        time_before = row.time;
    });
}
ZL_METHOD(Surface, "compute-periods-send", surface_compute_periods_send, METHOD_UPDATES);

// The parameter lines of surfaces over a domain: how they are made, drawn and printed.
#include <optional>
#include <span>

#include "devices/common/device_state.hh"
#include "geom2d/build/grids.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "scene/tree/scene.hh"
#include "surfaces/explicit/explicit.hh"
#include "zolpa/devices/printing.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::parametric;
using namespace zl::surface;

// ---- making them

CHAIN *g_chain_assure_len(CHAIN *chain, int n, CLASS *isa)
{
    CHAIN **place = &chain;
    for (int i = 0; i < n; i++, place = reinterpret_cast<CHAIN **>(&(*place)->next_scene)) {
        if (!*place && !(*place = send(Chain, "new-instance", ""))) break;
        if (isa && !(*place)->object) (*place)->object = send(isa, "new-instance", "");
    }
    return chain;
}

namespace
{

// The horizontal lines are those of constant u.
void assign_family(GEOM2D *grid, bool horizontal, const std::vector<Shape> &parts,
                   const Numbering &number)
{
    CHAIN *&family = horizontal ? grid->hor : grid->ver;
    if (!family) family = send(Chain, "new-instance", horizontal ? "hor" : "ver");
    int count = 0;
    for (const Shape &shape : parts) count += horizontal ? shape.u.lines : shape.v.lines;
    const std::vector<CONS *> lines = lines_of(g_chain_assure_len(family, count, Cons));
    if (int(lines.size()) < count) return;
    auto next = lines.begin();
    for (int part = 0; part < int(parts.size()); part++) {
        const Shape &shape = parts[part];
        const Axis across = horizontal ? shape.u : shape.v, along = horizontal ? shape.v : shape.u;
        for (int at = 0; at < across.points(); at += across.step) {
            CONS *line = g_cons_check(*next++, grid, shape.line_length(along, at));
            for (int k = 0; line && k < line->number_of_points; k++)
                line->vertex[k] = horizontal ? number(part, at, k) : number(part, k, at);
        }
    }
}

} // namespace

void parametric::assign_lines(GEOM2D *grid, const std::vector<Shape> &parts,
                              const Numbering &number)
{
    for (bool horizontal : {true, false}) assign_family(grid, horizontal, parts, number);
}

void parametric::assign_lines(EXPLICIT *surface, int points, const Numbering &number)
{
    std::vector<Shape> parts;
    for (int part = 0; part < surface->domain_parm->num_parts; part++)
        parts.emplace_back(surface->domain_parm, part);
    for (const CHAIN *link : links_of(surface->model))
        for (const TIMESTEP *step : steps_in(link))
            if (GEOM2D *grid = as_geom2d(step->pre_object);
                grid && grid->number_of_points >= points)
                assign_lines(grid, parts, number);
}

/// Gives all computed grids of the model their parameter lines. Returns NULL when there is no
/// model, or the domain has not exactly one part.
extern "C" void *explicit_assign_cons_send()
{
    ZL_RECEIVER(EXPLICIT);
    if (!is_usable(self->domain_parm) || !series_in(self->model)) return self.done(nullptr);
    if (self->domain_parm->num_parts > 1) {
        printf("geom2d_compute_pipeline: only one part supported\n");
        return self.done(nullptr);
    }
    const Shape shape(self->domain_parm, 0);
    assign_lines(self, shape.u.points() * shape.v.points(),
                 [&](int, int i, int j) { return i * shape.v.points() + j; });
    return self.done();
}
ZL_METHOD(Explicit, "assign-cons-send", explicit_assign_cons_send, changes);

// ---- drawing them

namespace
{

using Lines = std::span<CONS *const>;

// Whether the first lines are those of such a part: each one meets all of the other direction.
bool begin_with(const Shape &shape, Lines hor, Lines ver, const GEOM2D *grid)
{
    auto fit = [&](Lines lines, Axis across, Axis along) {
        int fitting = 0;
        for (const CONS *line : lines.first(std::min<size_t>(lines.size(), across.lines)))
            if (line->number_of_points == shape.line_length(along, fitting * across.step) &&
                lies_on(line, mesh_of(grid)))
                fitting++;
        return fitting == across.lines;
    };
    if (!fit(hor, shape.u, shape.v) || !fit(ver, shape.v, shape.u)) return false;
    for (int a = 0; a < shape.u.lines; a++)
        for (int b = 0; b < shape.v.lines - (shape.is_triangle ? a : 0); b++)
            if (hor[a]->vertex[b * shape.v.step] != ver[b]->vertex[a * shape.u.step]) return false;
    return true;
}

// The part with which the lines begin. Copies and files have no domain, but they have its lines.
std::optional<Shape> first_part(Lines hor, Lines ver, const GEOM2D *grid)
{
    if (hor.size() < 2 || ver.size() < 2) return {};
    const int u_end = ver[0]->number_of_points - 1, v_end = hor[0]->number_of_points - 1;
    const bool is_triangle = hor[1]->number_of_points < hor[0]->number_of_points;
    for (int su = 1; su <= u_end; su++)
        for (int sv = 1; u_end % su == 0 && sv <= v_end; sv++) {
            const Shape shape({u_end / su + 1, su}, {v_end / sv + 1, sv}, is_triangle);
            if (v_end % sv == 0 && begin_with(shape, hor, ver, grid)) return shape;
        }
    return {};
}

void draw_part(GRAPHICDEVICE *device, const GEOM2D *grid, const Shape &shape, Lines hor, Lines ver)
{
    auto visit = [=](int point) {
        device->patch_normal(grid->normal[point]);
        device->patch_vertex(point_at(grid, point));
    };
    auto follow = [=](const CONS *line, int from, int to) {
        for (int k = from; k != to; k += to > from ? 1 : -1) visit(line->vertex[k]);
    };
    const int su = shape.u.step, sv = shape.v.step;
    // No line runs along the third side of a triangle. Its points are found by their numbers,
    // unless sewing has changed these.
    const TriangleGrid triangle = {shape.u.points()};
    const int first = hor.front()->vertex[0];
    const bool is_in_order = hor.back()->vertex[0] == first + triangle.points() - 1;
    for (int a = 0; a < shape.u.cells(); a++) {
        const int cells = shape.v.cells() - (shape.is_triangle ? a : 0);
        for (int b = 0; b < cells; b++) {
            device->begin_patch();
            follow(hor[a], b * sv, (b + 1) * sv);
            if (shape.is_triangle && b == cells - 1) { // cut in half by the third side
                visit(hor[a]->vertex[cells * sv]);
                for (int k = 1; is_in_order && k < su; k++)
                    visit(first + triangle.at(a * su + k, cells * sv - k));
            } else {
                follow(ver[b + 1], a * su, (a + 1) * su);
                follow(hor[a + 1], (b + 1) * sv, b * sv);
            }
            follow(ver[b], (a + 1) * su, a * su);
            device->end_patch();
        }
    }
}

} // namespace

bool parametric::draw_cells(GRAPHICDEVICE *device, GEOM2D *grid)
{
    if (!grid || !update_normals(grid) || !grid->normal) return false;
    const std::vector<CONS *> all_hor = lines_of(grid->hor), all_ver = lines_of(grid->ver);
    Lines hor = all_hor, ver = all_ver;
    while (const std::optional<Shape> part = first_part(hor, ver, grid)) {
        draw_part(device, grid, *part, hor, ver);
        hor = hor.subspan(part->u.lines);
        ver = ver.subspan(part->v.lines);
    }
    return hor.size() < all_hor.size();
}

/// Displays the parameter lines. A device that fills patches gets one for each cell between them.
extern "C" void *explicit_lines_disp()
{
    ZL_RECEIVER(EXPLICIT);
    auto give_up = [&](const char *reason) {
        printf("explicit_lines_disp: %s\n", reason);
        return self.done(nullptr);
    };
    send(self, "assign-cons-send");
    CHAIN *state = send(self, "get-object", *self->time);
    if (!state) return give_up("no ->inter for display");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return give_up("can't get graphicdevice");
    if (device->grid_patch == G_GRID) {
        send(self, "hor-disp");
        send(self, "ver-disp");
        return self.done();
    }
    for (const CHAIN *link : links_of(state))
        if (!draw_cells(device, as_geom2d(link->object))) return give_up("not enough lines");
    return self.done();
}
ZL_METHOD(Explicit, "lines-disp", explicit_lines_disp, METHOD_UPDATES);

// ---- methods for clients to add

void *instance_lines_disp()
{
    ZL_RECEIVER(INSTANCE);
    printf("instance_lines_disp\n");
    const MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("instance_lines_disp: can't get manager");
    const char *method = manager->display_method;
    const bool is_other = names_method(method) && strcmp(g_strip_method(method), "lines-disp") != 0;
    return self.done(send_stored(self, is_other ? method : "display"));
}

void *scene_lines_disp()
try {
    ZL_RECEIVER(SCENE);
    printf("scene_lines_disp\n");
    if (!graphic_device()) return self.fail("scene_lines_disp: can't get grdev");
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    if (self->suprop) printf("\tsuprop\n");
    if (self->matrix_flag) printf("\tmatrix\n");
    const std::string method = names_method(self->method) ? self->method : "lines-disp";
    if (self->object && !hides_object(method.c_str())) {
        SceneSettings settings(self);
        send_stored(self->object, method.c_str());
    }
    if (self->next_scene) send_stored(self->next_scene, method.c_str());
    return self.done();
} catch (...) {
    return without_memory(__func__);
}

namespace
{

// Answers what went wrong, or NULL.
const char *print(GRAPHICDEVICE *screen, INSTANCE *object, const char *method, const char *file)
{
    StandardDevice comes_back(screen);
    GRAPHICDEVICE *paper = send(GraphicPs, "get-stddev");
    if (!paper || !send(screen, "copy", paper, file)) return "can't create psdev";
    send(paper, "set-filename", file);
    int flag = 0;
    send(paper, "get-print-butt-flag", &flag);
    send(paper, "set-print-butt-flag", 1);
    send(paper, "set-stddev");
    if (object) send_stored(object, method);
    const bool written = paper->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr) >= 0;
    send(paper, "set-print-butt-flag", flag);
    return written ? nullptr : "can't write the file";
}

void *print_chosen_file(FILELIST *list, const char *method, const char *function)
{
    ZL_RECEIVER(CLASS, on_both);
    auto fail = [&](const char *why) { return self.fail(Report("%s: %s", function, why)); };
    GRAPHICDEVICE *screen = graphic_device();
    if (!screen) return fail("can't get grdev");
    if (!send(Manager, "get-stdmgr")) return fail("can't get mgr");
    if (!list) return fail("no file list");
    const char *failure =
        list->result ? print(screen, animation::current_object(), method, list->result) : nullptr;
    g_hide_layer(as_item(list));
    return failure ? fail(failure) : self.done();
}

} // namespace

void *filelist_print_send(FILELIST *list)
{
    return print_chosen_file(list, "lines-disp", __func__);
}

void *filelist_print_multi_send(FILELIST *list)
{
    return print_chosen_file(list, "multi-lines-disp", __func__);
}

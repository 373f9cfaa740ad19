// Minimising a surface and computing its conjugate, for one frame or for all. The grids do the
// work. The domain keeps what a grid was before its last step: the grid is the image of a harmonic
// map from there, and that map has a conjugate.
#include "devices/common/device_state.hh"
#include "geom2d/minimise/progress_window.hh"
#include "geom2d/surface/surface.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

namespace
{

// The place of the earlier or of the later grid, in the step of any family.
using Side = INSTANCE *TIMESTEP::*;
constexpr Side pre = &TIMESTEP::pre_object, post = &TIMESTEP::post_object;

const char *name_of(Side side)
{
    return side == pre ? "pre" : "post";
}

GEOM2D *grid_in(const TIMESTEP *step, Side side)
{
    return as_geom2d(step->*side);
}

bool begins_with(const GEOM2D *fine, const GEOM2D *coarse)
{
    const size_t size = coarse->number_of_points * sizeof(double);
    for (auto axis : {&GEOM2D::x, &GEOM2D::y, &GEOM2D::z})
        if (!(fine->*axis) || !(coarse->*axis) || memcmp(fine->*axis, coarse->*axis, size))
            return false;
    return true;
}

// How the two grids of a step are related. The main one has no fewer points than the other.
struct Pair {
    enum { alone, identical, coarser_copy, independent } relation;
    Side main = pre, other = post;

    explicit Pair(const TIMESTEP *step)
    {
        const GEOM2D *a = grid_in(step, pre), *b = grid_in(step, post);
        if (!a || (b && b->number_of_points > a->number_of_points)) {
            std::swap(main, other);
            std::swap(a, b);
        }
        relation = !b ? alone : a == b ? identical : begins_with(a, b) ? coarser_copy : independent;
    }

    // Those that are computed.
    std::vector<Side> sides() const
    {
        return relation == independent ? std::vector{main, other} : std::vector{main};
    }

    // Takes the other side from a step of another family, where one grid stands for both.
    bool split(TIMESTEP *step) const
    {
        if (!(step->*other) || step->*other != step->*main) return false;
        refer(step->*other, nullptr);
        return true;
    }
};

GEOM2D *copy_into(TIMESTEP *step, Side side, const GEOM2D *grid)
{
    if (!grid_in(step, side)) refer(step->*side, nullptr);
    INSTANCE *copy = send(grid, "softcopy", step->*side);
    if (copy) step->*side = copy;
    return as_geom2d(copy);
}

// Goes to the current frame. Answers the step of the model there, or NULL after a report.
TIMESTEP *current_step(SURFACE *surface, const char *function)
{
    send(surface, "set-frame", surface->frame);
    TIMESTEP *step = step_at(surface->model, *surface->time);
    if (!grids_of(step).empty()) return step;
    error(Report("%s: %s", function,
                 step ? "no geometry available" : "model timestep not available"));
    return nullptr;
}

bool has_model_and_domain(const SURFACE *surface, const char *function)
{
    const char *complaint = surface->model && surface->model == surface->domain
                                ? "model == domain not possible"
                            : !series_in(surface->model)  ? "no model/object available"
                            : !series_in(surface->domain) ? "no domain/object available"
                                                          : nullptr;
    return !complaint || error(Report("%s: %s", function, complaint));
}

// Until `work` answers false. Frame and time are as before afterwards.
void for_frames(SURFACE *surface, auto work)
{
    const int frame = surface->frame;
    const double time = *surface->time;
    for (int i = 0; i < surface->num_of_frames; i++)
        if (!send(surface, "set-frame", i) || !work(i)) break;
    send(surface, "set-frame", frame);
    send(surface, "set-time", time);
}

// ---- minimising

bool is_aborted()
{
    return bool(send(MinInfo, "get-abort"));
}

void show_iterate()
{
    const MANAGER *manager = standard_manager;
    if (g_batch_mode || !manager || manager->graphic_enabled != 1 || !send(MinInfo, "get-display"))
        return;
    INSTANCE *current = animation::current_object();
    GRAPHICDEVICE *device = current ? graphic_device() : nullptr;
    if (!device) return;
    const SavedAttribute<Vec3> green(device, G_LINE_COLOR, {0, 1, 0});
    device->clear();
    send_stored(current,
                names_method(manager->display_method) ? manager->display_method : "display");
    device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

void follow_refined(GEOM2D *coarse, const GEOM2D *fine)
{
    if (!own_points(coarse)) return;
    for (int i = 0; i < coarse->number_of_points; i++) put_point(coarse, i, point_at(fine, i));
    coarse->flag &= ~GEOM2D_NORMALS_VALID;
    send(coarse, "assign-bnd-send");
}

// The grids of the step agree again afterwards, wherever the run ends. Without a domain nothing is
// kept for the conjugate.
bool improve(TIMESTEP *step, TIMESTEP *domain, const char *method)
{
    const Pair pair(step);
    if (domain && pair.relation == Pair::independent) pair.split(domain);
    for (Side side : pair.sides())
        if (domain && !copy_into(domain, side, grid_in(step, side))) return false;
    for (Side side : pair.sides()) {
        if (side == pair.other && is_aborted()) break;
        send(MinInfo, "set-object", name_of(side));
        if (!send_stored(step->*side, method)) return false;
        send(step->*side, "assign-bnd-send");
    }
    if (pair.relation == Pair::coarser_copy)
        follow_refined(grid_in(step, pair.other), grid_in(step, pair.main));
    return true;
}

// Where the points of a grid were.
class Places
{
public:
    explicit Places(GEOM2D *grid) : grid(grid)
    {
        for (int i = 0; i < grid->number_of_points; i++) points.push_back(point_at(grid, i));
    }
    void restore() const
    {
        for (int i = 0; i < int(points.size()) && i < grid->number_of_points; i++)
            put_point(grid, i, points[i]);
        send(grid, "follow-points");
    }

private:
    GEOM2D *grid;
    std::vector<Vec3> points;
};

// One loop, for the surface and its reflected copies: they go on fitting together. So one that the
// user ends before all are done counts as none.
bool improve_all(SURFACE *surface, const char *method)
{
    const double time = *surface->time;
    if (!step_at(surface->domain, time))
        return error("surface_minimize_frame: domain timestep not available");
    const std::vector<CHAIN *> pieces = links_of(surface->model),
                               domains = links_of(surface->domain);
    std::vector<Places> before;
    for (size_t i = 0; i < pieces.size(); i++) {
        TIMESTEP *step = step_at(pieces[i], time);
        if (grids_of(step).empty()) continue;
        for (GEOM2D *grid : grids_of(step))
            if (pieces.size() > 1) before.emplace_back(grid);
        TIMESTEP *domain = i < domains.size() ? step_at(domains[i], time) : nullptr;
        const bool is_improved = improve(step, domain, method);
        if (is_improved && !is_aborted()) continue;
        for (const Places &places : before) places.restore();
        return is_improved;
    }
    return true;
}

TIMESTEP *append_frame(SURFACE *surface)
{
    send(surface, "set-time", 1.0);
    if (send(surface, "insert-step-send")) return current_step(surface, "surface_minimize_frame");
    error("surface_minimize_frame: can't insert new step");
    return nullptr;
}

void *run_with_window(const char *title, Name driver, const char *method)
{
    ZL_RECEIVER(SURFACE);
    const Held held(self); // the user is served meanwhile
    if (!send(MinInfo, "open", title)) return self.done(nullptr);
    const bool done = bool(send(self, driver, method));
    send(MinInfo, "close");
    return self.done_if(done);
}

} // namespace

/// Sends the method to the grids of the current frame, as often as MinInfo says. With its option
/// "store" every loop makes a new last frame. Returns the receiver, also when the user has aborted
/// the run, or NULL when a grid refuses.
extern "C" void *surface_minimize_frame(const char *method)
{
    ZL_RECEIVER(SURFACE);
    if (!method) return self.fail("surface_minimize_frame: method missing");
    if (!has_model_and_domain(self, "surface_minimize_frame")) return self.done(nullptr);
    const bool stores = bool(send(MinInfo, "get-store"));
    int loops = 1;
    send(MinInfo, "get-loops", &loops);
    for (int loop = 0; loop < loops && !is_aborted(); loop++) {
        if (!(stores ? append_frame(self) : current_step(self, "surface_minimize_frame")))
            return self.done(nullptr);
        send(MinInfo, "set-frame", self->frame + 1);
        send(MinInfo, "set-loop", loop + 1);
        if (!improve_all(self, method)) return self.done(nullptr);
        show_iterate();
    }
    return self.done();
}
ZL_PROJECT_METHOD("dual", Surface, "minimize-frame", surface_minimize_frame, changes);

/// Sends the method to the surface in each of its frames. Returns NULL when it fails in one.
extern "C" void *surface_minimize_video(const char *method)
{
    ZL_RECEIVER(SURFACE);
    if (send(MinInfo, "get-store")) {
        g_msgbox("Surface \"minimize-video\"",
                 "The \"store\" option can only\nbe used with -step methods!", mbfOk);
        return self.done(nullptr);
    }
    if (!method) return self.fail("surface_minimize_video: method missing");
    if (!series_in(self->model)) return self.fail("surface_minimize_video: no model/object");
    bool all_done = true;
    for_frames(self, [&](int) {
        if (is_aborted()) return false;
        if (!send_stored(self, method)) all_done = false;
        return true;
    });
    return self.done_if(all_done);
}
ZL_PROJECT_METHOD("dual", Surface, "minimize-video", surface_minimize_video, changes);

/// Minimises the current frame in R3 with a fixed boundary, by exact steps.
extern "C" void *surface_diri_lu_send()
{
    return run_with_window("Dirichlet LU Info", "minimize-frame", "diri-lu-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-lu-send", surface_diri_lu_send, changes);

/// Minimises all frames in R3 with a fixed boundary, by exact steps.
extern "C" void *surface_diri_lu_vd_send()
{
    return run_with_window("Dirichlet LU Info", "minimize-video", "diri-lu-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-lu-vd-send", surface_diri_lu_vd_send, changes);

/// Minimises the current frame in R3 by conjugate gradients. The boundary slides as it may.
extern "C" void *surface_diri_sp_cg_send()
{
    return run_with_window("Dirichlet CG Info", "minimize-frame", "diri-sp-cg-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-sp-cg-send", surface_diri_sp_cg_send, changes);

/// Minimises all frames in R3 by conjugate gradients. The boundary slides as it may.
extern "C" void *surface_diri_sp_cg_vd_send()
{
    return run_with_window("Dirichlet CG Info", "minimize-video", "diri-sp-cg-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-sp-cg-vd-send", surface_diri_sp_cg_vd_send, changes);

/// Minimises the current frame in the 3-sphere or in hyperbolic space.
extern "C" void *surface_diri_r4_cg_send()
{
    return run_with_window("Dirichlet R4 Info", "minimize-frame", "diri-r4-cg-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-r4-cg-send", surface_diri_r4_cg_send, changes);

/// Minimises all frames in the 3-sphere or in hyperbolic space.
extern "C" void *surface_diri_r4_cg_vd_send()
{
    return run_with_window("Dirichlet R4 Info", "minimize-video", "diri-r4-cg-send");
}
ZL_PROJECT_METHOD("dual", Surface, "diri-r4-cg-vd-send", surface_diri_r4_cg_vd_send, changes);

// ---- the conjugate

namespace
{

bool is_domain_of(const GEOM2D *domain, const GEOM2D *grid)
{
    if (!domain) return error("surface_dual: domain not found, conjugation impossible");
    return (domain->number_of_points == grid->number_of_points &&
            domain->number_of_elements == grid->number_of_elements) ||
           error("surface_dual: domain unusable");
}

// The caller owns it.
GEOM2D *conjugate_of(const GEOM2D *grid, GEOM2D *domain, const char *method)
{
    GEOM2D *conjugate = send(grid, "softcopy", nullptr);
    if (conjugate && !send_stored(conjugate, method, domain)) refer(conjugate, nullptr);
    return conjugate;
}

// The first points of a refined grid, with the triangles of the coarse one.
bool coarsen_like(GEOM2D *grid, const GEOM2D *coarse)
{
    if (!grid || !triang::grow(grid, 0, coarse->number_of_elements) ||
        !triang::copy_elements(mesh_of(coarse), mesh_of(grid)))
        return false;
    grid->number_of_points = coarse->number_of_points;
    forget_refinement(grid);
    send(coarse, "softcopy-lines", grid);
    send(coarse, "softcopy-bnd-curve", grid);
    send(grid, "assign-bnd-send");
    send(grid, "make-bnd-send");
    return true;
}

} // namespace

/// Computes the conjugate of the current frame: a copy of each grid is sent the method, with the
/// grid's domain. Returns the receiver, or NULL with the conjugate as it was.
extern "C" void *surface_dual(const char *method)
{
    ZL_RECEIVER(SURFACE);
    if (!method) return self.fail("surface_dual: method missing");
    if (!has_model_and_domain(self, "surface_dual")) return self.done(nullptr);
    const TIMESTEP *step = current_step(self, "surface_dual");
    if (!step) return self.done(nullptr);
    const Pair pair(step);
    constexpr const char *relations[] = {"only one object", "objects are identical",
                                         "only refined object is dualized",
                                         "two different objects"};
    puts(relations[pair.relation]);
    const TIMESTEP *domain = step_at(self->domain, *self->time);
    for (Side side : pair.sides())
        if (!is_domain_of(grid_in(domain, side), grid_in(step, side))) return self.done(nullptr);
    TIMESTEP *target = step_at(self->conjugate, *self->time);
    if (!target) return self.fail("surface_dual: conjugate timestep not available");
    for (Side side : pair.sides()) {
        printf("dualizing %s_object\n", name_of(side));
        GEOM2D *conjugate = conjugate_of(grid_in(step, side), grid_in(domain, side), method);
        if (!conjugate) return self.done(nullptr);
        if (pair.relation >= Pair::coarser_copy && pair.split(target))
            fprintf(stderr, "splitting conjugate pre- and post-object\n");
        const bool stored = copy_into(target, side, conjugate);
        send(conjugate, "delete");
        if (!stored) return self.done(nullptr);
    }
    if (pair.relation != Pair::coarser_copy) return self.done();
    printf("correcting the other object\n");
    GEOM2D *coarse = grid_in(step, pair.other), *fine = grid_in(target, pair.main);
    if (target == step) return follow_refined(coarse, fine), self.done();
    return self.done_if(coarsen_like(copy_into(target, pair.other, fine), coarse));
}
ZL_PROJECT_METHOD("dual", Surface, "dual", surface_dual, changes);

/// Computes the conjugate of the current frame, which has been minimised since its last change.
extern "C" void *surface_dual_send()
{
    Self<SURFACE> self(on_instance);
    return self ? self.done(send(self, "dual", "dual-harm")) : self.refuse();
}
ZL_PROJECT_METHOD("dual", Surface, "dual-send", surface_dual_send, changes);

/// Computes the conjugates of all frames, which have been minimised since their last change.
/// Returns NULL when it fails in one.
extern "C" void *surface_dual_vd_send()
{
    ZL_RECEIVER(SURFACE);
    if (!self->geometry || !self->domain || !self->conjugate) {
        fprintf(stderr, "surface_dual_vd_send: no geometry/domain/conjugate\n");
        return self.done(nullptr);
    }
    bool all_done = true;
    for_frames(self, [&](int frame) {
        printf("surface_dual_vd_send on frame = %d\n", frame);
        if (!send(self, "dual-send")) all_done = false;
        return true;
    });
    return self.done_if(all_done);
}
ZL_PROJECT_METHOD("dual", Surface, "dual-vd-send", surface_dual_vd_send, changes);

// The project "build" and its class Surface_Build: surfaces from corners and boundary curves, their
// life and their parameter lines. The builders of grids are in geom2d/build/grids.cc.
#include "devices/common/device_state.hh"
#include "scene/tree/scene.hh"
#include "surfaces/build/build.hh"

using namespace zl;
using namespace zl::build;
using namespace zl::geom2d;
using namespace zl::surface;
using parametric::Shape;

CLASS *Surface_Build;

// ---- life

/// Returns a new surface without corners. Its name is that of its task file.
extern "C" void *surface_build_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SURFACE_BUILD *surface = send(self, "^new-instance", name);
    if (!surface) return self.fail("Can't create surface_build instance");
    surface->build_parm = send(Build_Parm, "new-instance", "build_parm");
    return self.done(surface);
}
ZL_PROJECT_METHOD("build", Surface_Build, "new-instance", surface_build_new_instance, 0);

extern "C" void *surface_build_free()
{
    ZL_RECEIVER(SURFACE_BUILD);
    refer(self->build_parm, nullptr);
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("build", Surface_Build, "free", surface_build_free, 0);

/// Makes the families anew. The geometry gets a link for each part, with room for its grids.
extern "C" void *surface_build_list_alloc()
{
    ZL_RECEIVER(SURFACE_BUILD);
    const BUILD_PARM *parm = self->build_parm;
    const int parts = is_usable(parm) ? parm->num_of_parts : 0;
    auto room = [=](int part) {
        const Shape shape = shape_of(parm->parts[part]);
        return shape.u.points() * shape.v.points();
    };
    if (!send(self, "^list-alloc", parts ? room(0) : 0, 4)) return self.done(nullptr);
    CHAIN *last = self->geometry;
    for (int i = 1; i < parts; i++) {
        CHAIN *link = new_family({"build", "build", "build", true}, self->num_of_frames, room(i),
                                 parm->parts[i].num_of_vertices);
        if (!link) return self.fail("surface_build_list_alloc: can't alloc memory");
        last->next_scene = as_scene(link);
        last = link;
    }
    if (self->isa == Surface_Build) send(self, "set-task", self->task);
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "list-alloc", surface_build_list_alloc, changes);

/// Frees the families, the parameters, the corners and the parts.
extern "C" void *surface_build_list_free()
{
    ZL_RECEIVER(SURFACE_BUILD);
    send(self, "^list-free");
    send(self->build_parm, "list-free");
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "list-free", surface_build_list_free, changes);

/// Empties the grids of all parts, and drops their reflected copies.
extern "C" void *surface_build_reset_send()
{
    ZL_RECEIVER(SURFACE_BUILD);
    CHAIN *first = self->geometry;
    if (!first || !is_usable(self->build_parm)) return self.done(send(self, "^reset-send"));
    drop_reflected_copies(reinterpret_cast<SURFACE *>(static_cast<SURFACE_BUILD *>(self)),
                          self->build_parm->num_of_parts);
    for (CHAIN *part : links_of(first))
        if (part->object) send(part->object, "reset");
    // A family that is reset keeps its first link only.
    SCENE *others = std::exchange(first->next_scene, nullptr);
    send(self, "^reset-send");
    first->next_scene = others;
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "reset-send", surface_build_reset_send, changes);

/// Merges the parts and their reflected copies, and switches the rulers of the corners off.
extern "C" void *surface_build_merge_send()
{
    ZL_RECEIVER(SURFACE_BUILD);
    send(self, "^merge-send");
    BUILD_PARM *parm = self->build_parm;
    send(parm, "set", INACTIVE);
    for (int i = 0; parm->parts && i < parm->num_of_parts; i++) parm->parts[i].flag = 1;
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "merge-send", surface_build_merge_send, changes);

/// Switches the rulers of the corners and of the parameters off, or on again.
extern "C" void *surface_build_switch_comp_send()
{
    ZL_RECEIVER(SURFACE_BUILD);
    send(self->build_parm, "switch-send");
    return self.done(send(self, "^switch-comp-send"));
}
ZL_PROJECT_METHOD("build", Surface_Build, "switch-comp-send", surface_build_switch_comp_send,
                  changes);

// ---- files

extern "C" void *surface_build_get_extension()
{
    return answer_extension(Surface_Build, "*.bd");
}
ZL_PROJECT_METHOD("build", Surface_Build, "get-extension", surface_build_get_extension, 0);

/// Empties the receiver, reads the file with its name and the extension "bd" in a directory, which
/// ends with a slash or is empty, and builds all frames. Moving a ruler builds them anew. Returns
/// the receiver, or NULL.
extern "C" void *surface_build_read_data(const char *directory)
{
    ZL_RECEIVER(SURFACE_BUILD);
    SURFACE_BUILD *surface = self;
    send(self, "list-free");
    auto mistake = [](const char *what) {
        return format("surface_build_read_data: %s: %s\n", err_in_inp, what);
    };
    parametric::TaskHead file;
    if (!file.read(as_animation(surface), directory, "bd",
                   {"surface_build-read-data: can't open inputfile\n",
                    "surface_build-read-data: error in inputfile: unknown task\n",
                    mistake("unknown frame no."), mistake("error in time_parm")}))
        return self.done(nullptr);
    if (!g_build_parm_get_data(file.stream(), surface, surface->name, directory, surface->time)) {
        send(self, "list-free");
        return self.fail(mistake("error in build_parm").c_str());
    }
    if (!send(self, "list-alloc")) return self.done(nullptr);
    send(self, "update");
    send(self, "compute-video-send");
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "read-data", surface_build_read_data, changes);

/// Writes or reads what has been computed. The corners and the parts are not stored.
extern "C" void *surface_build_xdr(XDR *xdrs)
{
    return parametric::code_as_surface(xdrs, Surface_Build);
}
ZL_PROJECT_METHOD("build", Surface_Build, "xdr", surface_build_xdr, changes);

// ---- parameter lines

void build::assign_lines(GEOM2D *grid, const BUILD_PART &part)
{
    const Shape shape = shape_of(part);
    auto assign = [&](const auto &numbers) {
        if (grid->number_of_points < numbers.points()) return;
        parametric::assign_lines(grid, {shape},
                                 [&](int, int i, int j) { return numbers.at(i, j); });
    };
    if (shape.is_triangle)
        assign(TriangleGrid{shape.u.points()});
    else
        assign(QuadrangleGrid{shape.u.points(), shape.v.points()});
}

/// Gives the grids of all parts of the model their parameter lines. Returns NULL after
/// "merge-send", and when the model has more links than there are parts.
extern "C" void *surface_build_assign_cons_send()
{
    ZL_RECEIVER(SURFACE_BUILD);
    const BUILD_PARM *parm = self->build_parm;
    if (!is_usable(parm) || parm->parts[0].flag == 1) return self.done(nullptr);
    const std::vector<CHAIN *> links = links_of(self->model);
    const size_t parts = parm->num_of_parts;
    if (links.size() == 1 && parts > 1) {
        printf("sb: assign-cons not possible, maybe already merged\n");
        return self.done(nullptr);
    }
    for (size_t i = 0; i < std::min(links.size(), parts); i++)
        for (const TIMESTEP *step : steps_in(links[i]))
            for (GEOM2D *grid : grids_of(step)) assign_lines(grid, parm->parts[i]);
    if (links.size() > parts) printf("sb: error: num_part does not match num_of_chains\n");
    return self.done_if(links.size() <= parts);
}
ZL_PROJECT_METHOD("build", Surface_Build, "assign-cons-send", surface_build_assign_cons_send,
                  changes);

/// Displays the parameter lines. A device that fills patches gets one for each cell between them.
extern "C" void *surface_build_lines_disp()
{
    ZL_RECEIVER(SURFACE_BUILD);
    send(self, "assign-cons-send");
    CHAIN *state = send(self, "get-object", *self->time);
    if (!state) return self.fail("sb_lines_disp: no ->inter for display\n");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("surface_build_lines_disp: can't get graphicdevice\n");
    if (device->grid_patch == G_GRID) {
        send(self, "hor-disp");
        send(self, "ver-disp");
        return self.done();
    }
    for (const CHAIN *link : links_of(state))
        if (!parametric::draw_cells(device, as_geom2d(link->object)))
            return self.fail("surface_build_lines_disp: not enough lines\n");
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "lines-disp", surface_build_lines_disp, METHOD_UPDATES);

// ---- the project

extern "C" void *project_build_add()
{
    return add_new_object(Surface_Build, "build");
}

ZL_PROJECT("build", project_build_setup, offered)
{
    project.needs("surface");
    /// A surface of triangles and quadrangles between corners: the first guess for a soap film.
    project.new_class(Surface, Surface_Build, "Surface_Build", sizeof(SURFACE_BUILD));
    /// The corners and parts of a Surface_Build, with their rulers.
    project.new_class(Root, Build_Parm, "Build_Parm", sizeof(BUILD_PARM));
    project.on_add("build-add", project_build_add);
    project.version(3, 4);
}

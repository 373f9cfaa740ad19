// Continuing a surface across its boundary: which families are reflected, in which way each, and
// how their copies are appended and taken away again.
#include "geom2d/surface/surface.hh"
#include "math/linear/box.hh"
#include "projects/project.hh"
#include "scene/tree/scene.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

namespace
{

struct Family {
    CHAIN *SURFACE::*chain;
    int bit, task;
    bool lies_in_space; // the others lie in the plane or on the sphere
};

constexpr Family families[] = {{&SURFACE::geometry, REFLECT_GEOMETRY, G_TASK_GEOMETRY, true},
                               {&SURFACE::domain, REFLECT_DOMAIN, G_TASK_DOMAIN, false},
                               {&SURFACE::gauss, REFLECT_GAUSS, G_TASK_GAUSS, false},
                               {&SURFACE::conjugate, REFLECT_CONJUGATE, G_TASK_CONJUGATE, true}};

// Its links; none when the family is not to be reflected.
std::vector<CHAIN *> chosen_links(const SURFACE *surface, const Family &family)
{
    const int chosen = surface->reflection->object;
    const bool is_chosen =
        chosen & family.bit || (chosen & REFLECT_MODEL && surface->task == family.task);
    return links_of(is_chosen ? surface->*family.chain : nullptr);
}

// What a reflection of a surface is for its conjugate.
int partner_of(int kind)
{
    for (auto [a, b] : {std::pair(REFLECT_PLANE, REFLECT_LINE),
                        {REFLECT_H3_PLANE, REFLECT_H3_LINE},
                        {REFLECT_S3_PLANE, REFLECT_S3_LINE}})
        if (kind & (a | b)) return kind & a ? b : a;
    return kind;
}

// The user's choice is meant for the model.
int kind_for(const SURFACE *surface, const Family &family)
{
    const int kind = surface->reflection->type, task = surface->task;
    if (kind & REFLECT_AUTOMATIC || task == family.task) return kind;
    if (task == G_TASK_GEOMETRY || task == G_TASK_CONJUGATE)
        return family.lies_in_space ? partner_of(kind) : REFLECT_AUTOMATIC;
    if (task == G_TASK_GAUSS || task == G_TASK_DOMAIN || task == G_TASK_NEWTON)
        return family.lies_in_space && kind & REFLECT_CIRCLE ? REFLECT_AUTOMATIC : kind;
    printf("rfl_ctrl: error, no task determined\n");
    return kind;
}

int kind_that_suits(const BND_CURVE *curve, bool lies_in_space)
{
    switch (lies_in_space ? curve->restriction : BND_NONE) {
    case BND_PLANE:
        return REFLECT_PLANE;
    case BND_STRAIGHT:
        return REFLECT_LINE;
    case BND_S3LINE:
        return REFLECT_S3_LINE;
    case BND_S3PLANE:
        return REFLECT_S3_PLANE;
    }
    const TRIANG1D *line = triang::points_of(curve);
    if (g_triang1d_linear(line)) return REFLECT_LINE;
    if (lies_in_space && g_triang1d_planar(line)) return REFLECT_PLANE;
    if (!lies_in_space && g_triang1d_circle(line)) return REFLECT_CIRCLE;
    printf("rfl_ctrl: error, no reflect_type determined\n");
    return 0;
}

int automatic_kind(const CHAIN *link, int index, bool lies_in_space)
{
    const GEOM2D *grid = first_grid(link);
    const BND_CURVE *curve =
        grid && index >= 0 && index < curve_count(grid) ? curve_at(grid, index) : nullptr;
    if (curve && curve->number_of_points) return kind_that_suits(curve, lies_in_space);
    printf("rfl_crtl: no boundary found for reflection\n          of object = %s\n",
           link->object ? link->object->name : link->name);
    return 0;
}

void append_copies(SURFACE *surface, const Family &family, const std::vector<CHAIN *> &marks)
{
    const REFLECTION_CONTROL *control = surface->reflection;
    const std::vector<CHAIN *> links = chosen_links(surface, family);
    if (links.empty()) return;
    if (links.size() != marks.size() || size_t(control->pick_object) >= links.size()) {
        printf("rfl_ctrl: some inconsistencies in length of \n          object = %s\n",
               links.front()->name);
        return;
    }
    const CHAIN *picked = links[control->pick_object];
    int kind = kind_for(surface, family);
    if (kind & REFLECT_AUTOMATIC)
        kind = automatic_kind(picked, control->pick_component, family.lies_in_space);
    CHAIN *last = links.back();
    for (size_t i = 0; kind && i < links.size(); i++) {
        if (marks[i]->flags != REFLECT_SELECTED || !series_in(links[i])) continue;
        INSTANCE *image = send(links[i]->object, "reflect", series_in(picked), kind,
                               control->pick_component, control->orientation);
        if (!image) continue;
        CHAIN *link = send(Chain, "new-instance", "reflect");
        if (!link) return void(send(image, "delete"));
        link->object = image;
        std::exchange(last, link)->next_scene = as_scene(link);
    }
}

} // namespace

// Nearer than 0.0001 of a length of 1, or of a small curve, is the same place.
int bnd_cmp_3d(const BND_CURVE *a, int i, const BND_CURVE *b, int j)
{
    Box box;
    for (int k = 0; k < a->number_of_points; k++) box.add(point_at(a, k));
    return length(point_at(a, i) - point_at(b, j)) <= 1e-4 * box.reduction();
}

/// Appends to each chosen family the reflected copies of those of its series whose links in
/// `object` are marked REFLECT_SELECTED. `reflection` says where the mirror is, and of which kind.
/// A family that cannot be reflected is left out with a message. The copies are minimised and
/// refined with the surface, and go when it is computed anew.
extern "C" void *surface_reflect()
{
    ZL_RECEIVER(SURFACE);
    if (!self->reflection) return self.fail("no reflect structure available in surface");
    const std::vector<CHAIN *> marks = links_of(self->object);
    if (marks.empty()) return self.fail("no inter object");
    self->reflection->last_link = int(marks.size()) - 1;
    make_missing_lines(self);
    for (const Family &family : families) append_copies(self, family, marks);
    mark_links(self, REFLECT_UNSELECTED);
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "reflect", surface_reflect, changes);

void surface::drop_reflected_copies(SURFACE *surface, int computed)
{
    for (const Family &family : families) {
        const int own = family.task == G_TASK_GEOMETRY ? computed : 1;
        const std::vector<CHAIN *> links = links_of(surface->*family.chain);
        if (int(links.size()) > own) refer(links[own - 1]->next_scene, nullptr);
    }
    if (surface->reflection) surface->reflection->last_link = computed - 1;
}

/// Takes away the copies of the last "reflect". Sent again, it takes away one more series each
/// time.
extern "C" void *surface_reflect_delete_send()
{
    ZL_RECEIVER(SURFACE);
    if (!self->reflection) return self.done(nullptr);
    int &last = self->reflection->last_link;
    for (const Family &family : families)
        if (const auto links = chosen_links(self, family); size_t(last) < links.size())
            refer(links[last]->next_scene, nullptr);
    if (last > 0) last--;
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "reflect-delete-send", surface_reflect_delete_send, changes);

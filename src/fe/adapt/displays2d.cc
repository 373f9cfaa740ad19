// Pictures of the refinement of triangles: what will be bisected next, and how often it has been.
#include "devices/common/device_state.hh"
#include "fe/adapt/records.hh"
#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"

using namespace zl;
using namespace zl::adapt;
using namespace zl::triang;

namespace
{

constexpr Vec3 red = {1, 0, 0}, green = {0, 1, 0}, yellow = {1, 1, 0};

bool can_be_drawn(ADAPT2D *mesh)
{
    return is_readable(mesh) && has_sound_neighbours(mesh);
}

// The edge that the next refinement bisects for the triangle's own sake, or -1.
int marked_edge(const ADAPT2D *mesh, int e)
{
    const REFINE2D &record = mesh->refine[e];
    return record.flag == G_REFINE && record.edge <= 2 ? record.edge : -1;
}

Vec3 corner(const ADAPT2D *mesh, int e, int k)
{
    return point_at(mesh, mesh->vertex[e][k % 3]);
}

void draw_edges(GRAPHICDEVICE *device, const ADAPT2D *mesh)
{
    const Vec3 *color = nullptr;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int other = mesh->neighbour ? mesh->neighbour[e][k] : -1;
            if (other >= 0 && other < e) continue;
            const int others = other >= 0 ? marked_edge(mesh, other) : -1;
            const bool cut =
                marked_edge(mesh, e) == k || (others >= 0 && mesh->neighbour[other][others] == e);
            if (const Vec3 *wanted = cut ? &red : &green; wanted != color)
                set(device, G_LINE_COLOR, *(color = wanted));
            device->move(corner(mesh, e, k + 1));
            device->draw(corner(mesh, e, k + 2));
        }
}

void draw_level(GRAPHICDEVICE *device, const ADAPT2D *mesh, int e, const Vec3 &color)
{
    Vec3 p[3];
    for (int k = 0; k < 3; k++)
        p[k] = {mesh->x[mesh->vertex[e][k]], mesh->y[mesh->vertex[e][k]], 0};
    if (device->grid_patch == G_GRID) {
        const Vec3 centre = (p[0] + p[1] + p[2]) / 3;
        for (Vec3 &point : p) point = centre + 0.9 * (point - centre);
        set(device, G_LINE_COLOR, color);
        device->move(p[2]);
        for (const Vec3 &point : p) device->draw(point);
    } else {
        device->begin_patch();
        device->patch_color(color);
        for (const Vec3 &point : p) device->patch_vertex(point);
        device->end_patch();
    }
}

} // namespace

/// Draws the edges, in red those at which marked triangles will be bisected, and the new edges in
/// yellow.
extern "C" void *adapt2d_refine_display()
{
    ZL_RECEIVER(ADAPT2D);
    if (!has_records<ADAPT2D>(self))
        return self.fail("adapt2d_refine_display: no refine field for display");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("adapt2d_refine_display: can't get std-graphicdevice");
    if (!can_be_drawn(self)) return self.done(nullptr);
    SavedAttribute<Vec3> line_color(device, G_LINE_COLOR);
    draw_edges(device, self);
    set(device, G_LINE_COLOR, yellow);
    for (int e = 0; e < self->number_of_elements; e++) {
        const int k = marked_edge(self, e);
        if (k < 0) continue;
        device->move((corner(self, e, k + 1) + corner(self, e, k + 2)) / 2);
        device->draw(corner(self, e, k));
    }
    return self.done();
}
ZL_METHOD(Adapt2d, "refine-display", adapt2d_refine_display, METHOD_UPDATES);

/// Displays the triangles in the plane z = 0, from red to yellow by how often they were bisected. A
/// ruler sets the level that is yellow.
extern "C" void *adapt2d_deg_fine_disp()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("deg-fine-disp: can't manage classes");
    if (!has_records<ADAPT2D>(self)) return self.fail("deg-fine-disp: no structure refine");
    static int max_level = 8;
    show_panel(adapt2d_deg_fine_disp, [] {
        return Panel{send(Ruler, "new-instance", &max_level, "max refine-level", dfInt)};
    });
    GRAPHICDEVICE *device = graphic_device();
    if (!device || !can_be_drawn(self)) return self.done(nullptr);
    SavedAttribute unlit(device, G_LIGHT_MODEL, 0);
    SavedAttribute<Vec3> line_color(device, G_LINE_COLOR);
    max_level = std::max(max_level, 1);
    for (int e = 0; e < self->number_of_elements; e++)
        draw_level(device, self, e,
                   {1, std::min(1.0, double(self->refine[e].level) / max_level), 0});
    return self.done();
}
ZL_METHOD(Adapt2d, "deg-fine-disp", adapt2d_deg_fine_disp, METHOD_UPDATES);

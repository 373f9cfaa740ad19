// Spades: a curtain that stands on a polyline in the clip plane, and shows the function where it
// cuts through the mesh. Each segment carries a panel, and each point a post.
#include "kernel/objects/held.hh"
#include "kernel/objects/upcast.hh"
#include "manager/standard.hh"
#include "mesh/core/extent.hh"
#include "mesh3d/clip/colored_section.hh"
#include "meshdisp/frame/shown_place.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/mesh3d/clip.h"
#include "zolpa/triang/triang.h"

using namespace zl;
using namespace zl::display;

namespace
{

struct Panel {
    Vec3 from, along; // the segment
    Vec3 normal;
    MATRIX44 unfolding; // turns it round the posts before it, into the plane of the first panel

    double distance(const Vec3 &point) const
    {
        return height_above_plane(point, normal, dot(from, normal));
    }
    // 0 at its first post, and 1 at the second.
    double position(const Vec3 &point) const
    {
        return dot(point - from, along) / dot(along, along);
    }
};

struct Post {
    Vec3 point;
    double low = HUGE_VAL, high = -HUGE_VAL; // where panels have touched it, above the point
};

struct Curtain {
    Vec3 up; // the normal of the clip plane
    std::vector<Panel> panels;
    std::vector<Post> posts;
} curtain;

int shows_spades = 0, rotate_flat = 0;
ShownPlace place;

Curtain curtain_over(const std::vector<Vec3> &polyline)
{
    Curtain made = {unit(g_mplane_parm), {}, {}};
    for (const Vec3 &point : polyline) made.posts.push_back({point});
    for (size_t j = 0; j + 1 < polyline.size(); j++) {
        const Vec3 along = polyline[j + 1] - polyline[j];
        Panel panel = {polyline[j], along, unit(cross(along, made.up)), {}};
        g_matrix44_set_identity(panel.unfolding);
        if (j > 0) {
            const Panel &before = made.panels.back();
            VEC3 post[2];
            panel.from.copy_to(post[0]);
            (panel.from + made.up).copy_to(post[1]);
            MATRIX44 turn;
            g_line_rotate_sc(post, dot(cross(panel.normal, before.normal), made.up),
                             dot(panel.normal, before.normal), turn);
            g_matrix44_mult(panel.unfolding, before.unfolding, turn);
        }
        made.panels.push_back(panel);
    }
    return made;
}

// Gives the device the model matrix of one panel after the other, while "rotate flat" is on.
class Unfolding
{
public:
    explicit Unfolding(Frame &frame) : dev(frame.dev)
    {
        frame.keep_matrix(G_MATRIX_MODEL);
        dev->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    }

    void go_to(Panel &panel)
    {
        if (!rotate_flat || std::exchange(current, &panel) == &panel) return;
        dev->transform(G_MODE_SET, G_MATRIX_MODEL, model);
        dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_MODEL, panel.unfolding);
    }

private:
    GRAPHICDEVICE *const dev;
    MATRIX44 model = {};
    const Panel *current = nullptr;
};

class PanelPainter
{
public:
    explicit PanelPainter(MeshFrame<GENMESH3D> &frame)
        : frame(frame), painter(frame, in_texture_mode(frame)), unfolding(frame),
          met(depth_of_interest(frame.mesh) + 2)
    {
        for (size_t j = 0; j < curtain.panels.size(); j++) met[0].push_back(j);
    }

    // False when the user has broken it off.
    bool draw()
    {
        return walk_sections(
            frame, by_nothing,
            [&](HELEMENT3D *element, int depth) { return next_step(element, depth); },
            [&](HELEMENT3D *element, int depth, const MESH_COLORED_VALUES &shown) {
                for (size_t j : met[depth + 1]) draw_cut(element, shown, j);
            });
    }

private:
    // `bulge` is how far the element's descendants may stand out of it.
    static bool may_meet(const Panel &panel, const HELEMENT3D *element, double bulge = 0)
    {
        bool behind = false, in_front = false, after_start = false, before_end = false;
        for (const double *vertex : std::span(element->vertex, vertex_count(element))) {
            const double distance = panel.distance(vertex);
            behind |= distance < bulge;
            in_front |= distance >= -bulge;
            after_start |= panel.position(vertex) > 0;
            before_end |= panel.position(vertex) < 1;
        }
        return behind && in_front && after_start && before_end;
    }

    // Notes which panels the element meets, and skips it when there are none.
    int next_step(HELEMENT3D *element, int depth)
    {
        if (user_breaks(frame.dev)) return MESH_INTERRUPTED;
        std::vector<size_t> &own = met[depth + 1];
        own.clear();
        const double bulge = bulge_of(element);
        for (size_t j : met[depth]) {
            const Panel &panel = curtain.panels[j];
            if (may_meet(panel, element) ||
                (bulge > 0 && may_meet(panel, element, bulge) && bends.seen(element)))
                own.push_back(j);
        }
        if (own.empty()) return MESH_SKIP;
        const bool descends = element->has_children && depth < frame.mesh->level_of_interest;
        return within_set(frame.context.dat_set, element, descends ? MESH_DESCEND : MESH_ACT);
    }

    void draw_cut(HELEMENT3D *element, const MESH_COLORED_VALUES &shown, size_t j)
    {
        Panel &panel = curtain.panels[j];
        double distance[MESH3D_MAX_VERTEX], position[MESH3D_MAX_VERTEX];
        for (int i = 0; i < vertex_count(element); i++) {
            distance[i] = panel.distance(shown.point[i]);
            position[i] = panel.position(shown.point[i]);
        }
        unfolding.go_to(panel);
        sections.for_each(element->descr, shown.point, distance, [&](Section section) {
            polygon.take(section, shown, position);
            polygon.trim([](double position) { return position; });
            polygon.trim([](double position) { return 1 - position; });
            for (const ColoredSection::Corner &corner : polygon) {
                if (corner.extra < 1e-9) touch(curtain.posts[j], corner.point);
                if (corner.extra > 1 - 1e-9) touch(curtain.posts[j + 1], corner.point);
            }
            polygon.unpack([&](Corners corners, const double *values) {
                if (frame.is_wire())
                    draw_outline(frame.dev, corners);
                else
                    painter.fill(corners, values);
            });
        });
    }

    static void touch(Post &post, const Vec3 &point)
    {
        const double height = dot(point - post.point, curtain.up);
        post.low = std::min(post.low, height);
        post.high = std::max(post.high, height);
    }

    MeshFrame<GENMESH3D> &frame;
    const ValuePainter painter;
    Unfolding unfolding;
    std::vector<std::vector<size_t>>
        met; // all panels, then those that the element of each depth meets
    Bends bends;
    Sections sections{Side::above};
    ColoredSection polygon;
};

bool draw_posts(Frame &frame)
{
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    if (!line) return false;
    frame.at_end([line] { send(line, "delete"); });
    if (!send(line, "list-alloc", 2)) return false;
    line->number_of_points = 2;
    frame.keep<SUPROP_DEV>(G_PATCH_SUPROP); // setting it ends the grey
    Unfolding unfolding(frame);
    for (size_t j = 0; j < curtain.posts.size(); j++) {
        const Post &post = curtain.posts[j];
        if (!(post.low < post.high)) continue;
        for (int end = 0; end < 2; end++) {
            const Vec3 point = post.point + curtain.up * (end ? post.high : post.low);
            line->x[end] = point[0];
            line->y[end] = point[1];
            line->z[end] = point[2];
        }
        unfolding.go_to(curtain.panels[j ? j - 1 : 0]);
        if (!frame.is_wire()) frame.dev->patch_color(Vec3(0.5, 0.5, 0.5));
        if (!send(line, "tube-disp")) return false;
    }
    return true;
}

void show_picked(GENMESH3D *mesh, GRAPHICDEVICE *dev, const std::vector<Vec3> &polyline)
{
    auto *object = as_instance(mesh);
    g_disp_instance_on_stddev(object, "clip-isoline-disp", 1, 0, standard_manager);
    {
        // The line lies in the section, and would be lost in it.
        SavedAttribute on_top(dev, G_ZBUFFER, 0);
        for (size_t i = 0; i < polyline.size(); i++) (i ? dev->draw : dev->move)(polyline[i]);
    }
    g_disp_instance_on_stddev(nullptr, nullptr, 0, 1, standard_manager);
}

} // namespace

/// Shows the section of "clip-isoline-disp" until a polyline has been picked on it, and from then
/// on a scalar function, or the length of a vector, on upright panels along that line. "rotate
/// flat" unfolds them into one plane. Returns NULL when the user breaks it off.
extern "C" void *genmesh3d_spades_disp()
{
    static ControlPanel panel(
        "GenMesh3d: spades-disp",
        {button("pick spades", "sp-pick-polygon").when([](const Frame &) { return !shows_spades; }),
         button("edit ground plane", "sp-set-mode-to-plane").when(is_set(shows_spades)),
         bar_button(), checkbox("rotate flat", rotate_flat)});
    MeshFrame<GENMESH3D> frame(genmesh3d_spades_disp, "");
    if (!frame) return frame.done();
    if (!frame.use_colorbar("GenMesh3d: spades-disp", false)) return frame.fail();
    frame.use_function("scalar", "vector", "default");
    frame.show(panel);
    place.note(frame);
    if (!shows_spades) return send(frame.mesh, "clip-isoline-disp") ? frame.done() : frame.fail();
    if (!frame.context.f_data) return frame.fail("sp_projection: no function");
    if (!PanelPainter(frame).draw()) return frame.fail();
    frame.restore();
    if (!draw_posts(frame)) return frame.fail();
    send(frame.colorbar, "display");
    return frame.done();
}
ZL_METHOD(GenMesh3d, "spades-disp", genmesh3d_spades_disp, METHOD_UPDATES);

/// Lets the user pick the polyline of "spades-disp" on the clip plane: the left button adds a point
/// of the mesh, the right one accepts and the middle one aborts. Returns NULL, and changes nothing,
/// unless two points or more were accepted.
extern "C" void *genmesh3d_sp_pick_polygon()
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail("GenMesh3d: sp-pick-polygon: no standard graphic device");
    if (!send(Manager, "get-stdmgr"))
        return self.fail("GenMesh3d: sp-pick-polygon: cound not get standard manager");
    Held held(self);
    const InShownPlace in(place, self);
    std::vector<Vec3> polyline;
    int key;
    do {
        Located<HELEMENT3D> at;
        Vec3 point;
        key = G_PICK_MIDDLE;
        send(self, "get-picked-point", &at.element, &at.coord[0], &point[0], &key);
        const bool is_new =
            polyline.empty() || length(cross(point - polyline.back(), g_mplane_parm)) > 0;
        if (key == G_PICK_LEFT && at.element && is_new) polyline.push_back(point);
        show_picked(self, dev, polyline);
    } while (key != G_PICK_MIDDLE && key != G_PICK_RIGHT);
    if (key == G_PICK_MIDDLE || polyline.size() < 2) return self.done(nullptr);
    curtain = curtain_over(polyline);
    shows_spades = 1;
    return self.done();
}
ZL_METHOD(GenMesh3d, "sp-pick-polygon", genmesh3d_sp_pick_polygon, METHOD_UPDATES);

/// Makes "spades-disp" show the clip plane again.
extern "C" void *genmesh3d_sp_set_mode_to_plane()
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("");
    shows_spades = 0;
    return self.done();
}
ZL_METHOD(GenMesh3d, "sp-set-mode-to-plane", genmesh3d_sp_set_mode_to_plane, 0);

// New scenes for what is made from a mesh: its clipped part, its boundary, its smooth pieces; and
// for a mesh from a file.
#include <cstdio>

#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "scene/tree/scene.hh"
#include "triang/improve/feature_edges.hh"
#include "triang/topology/links.hh"
#include "zolpa/math.h"
#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// The chain owns the new scene, which is not moved, and that the object. Without an object there is
// no scene.
SCENE *add_behind(SCENE *scene, const std::string &name, void *object)
{
    if (!object) return nullptr;
    SCENE *added = send(Scene, "new-instance", name.c_str());
    if (!added) {
        send(object, "delete");
        return nullptr;
    }
    added->object = static_cast<INSTANCE *>(object);
    added->next_scene = scene->next_scene;
    return scene->next_scene = added;
}

// The manager's current object if that is a scene.
SCENE *current_or(SCENE *scene)
{
    INSTANCE *current = standard_manager ? standard_manager->current : nullptr;
    return g_has_superclass(current, Scene) ? reinterpret_cast<SCENE *>(current) : scene;
}

// The parts of a surface between its sharp edges, one after the other.
class Pieces
{
public:
    explicit Pieces(const TRIANG2D *mesh)
        : mesh(mesh), element_numbers(mesh->number_of_elements, -1),
          point_numbers(mesh->number_of_points, -1)
    {
    }

    // Finds the next piece and answers how many triangles it has. They are numbered depth first.
    int find_next()
    {
        for (int e : elements) element_numbers[e] = taken;
        elements.clear();
        while (start < mesh->number_of_elements && element_numbers[start] != -1) start++;
        if (start == mesh->number_of_elements) return 0;
        const double least_cosine = cosine_of_degrees(g_edge_angle);
        std::vector<Link> way; // with the side to cross next
        auto enter = [&](int e) {
            element_numbers[e] = elements.size();
            elements.push_back(e);
            way.push_back({e, 0});
        };
        for (enter(start); !way.empty();) {
            const int e = way.back().element, f = mesh->neighbour[e][way.back().side];
            if (++way.back().side == 3) way.pop_back();
            if (f >= 0 && element_numbers[f] == -1 && cosine_between(mesh, e, f) >= least_cosine)
                enter(f);
        }
        return elements.size();
    }

    TRIANG2D *make(const std::string &name)
    {
        std::ranges::sort(elements);
        std::vector<int> points;
        for (int e : elements)
            for (int point : mesh->vertex[e]) {
                if (point_numbers[point] >= 0) continue;
                point_numbers[point] = points.size();
                points.push_back(point);
            }
        auto *piece = new_mesh<TRIANG2D>(mesh->isa, name.c_str(), points.size(), elements.size());
        if (!piece) return nullptr;
        for (int e : elements)
            for (int k = 0; k < 3; k++) {
                const int own = element_numbers[e], other = mesh->neighbour[e][k];
                piece->vertex[own][k] = point_numbers[mesh->vertex[e][k]];
                piece->neighbour[own][k] = other < 0 ? -1 : std::max(element_numbers[other], -1);
            }
        for (size_t i = 0; i < points.size(); i++) {
            piece->x[i] = mesh->x[points[i]];
            piece->y[i] = mesh->y[points[i]];
            piece->z[i] = mesh->z[points[i]];
            point_numbers[points[i]] = -1;
        }
        return piece;
    }

private:
    static constexpr int taken = -2; // by an earlier piece
    const TRIANG2D *mesh;
    int start = 0;
    std::vector<int> elements;                       // of the piece
    std::vector<int> element_numbers, point_numbers; // there, or -1
};

} // namespace

SCENE *zl::show_part_behind(SCENE *scene, void *part, const char *name)
{
    // Objects that pass messages on answer themselves, whatever came of it.
    if (part == scene->object) return nullptr;
    SCENE *added = part ? add_scene_behind(scene, name) : nullptr;
    if (added) {
        added->object = static_cast<INSTANCE *>(part);
        tell_tree_changed();
    } else if (part) {
        send(part, "delete");
    }
    return added;
}

/// When the scene shows its object clipped by a plane or a ball, puts what is left of it into a new
/// scene behind this one.
extern "C" void *scene_fix_clip_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("fix-clip-send : can't manage classes");
    if (!self->object) return self.fail("fix-clip-send : missing object");
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    const std::string method = self->method ? g_strip_method(self->method) : "";
    if (method == "clip-plane-disp" || method == "clip-ball-disp") {
        INSTANCE *part = send(self->object, "fix-clip-send");
        // A scene answers with itself, and has put the part behind it.
        if (part != self->object) return self.done_if(show_part_behind(self, part));
    }
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "fix-clip-send", scene_fix_clip_send, changes);

/// Puts the boundary of the object, a `Triang3d`, into a new scene behind the manager's current
/// one.
extern "C" void *scene_generate_boundary_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("generate boundary: can't get scene");
    if (!g_has_superclass(self->object, Triang3d)) {
        error("The object-class has to be Triang3d.");
        return self.done();
    }
    TRIANG2D *boundary = send(self->object, "generate-boundary");
    if (!add_behind(current_or(self), format("%.254s_b", self->name), boundary))
        return self.done(nullptr);
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "generate-boundary-send", scene_generate_boundary_send, changes);

/// Cuts copies of the object, a `Triang2d`, along the edges that are sharper than `g_edge_angle`.
/// Each piece gets a new scene behind the manager's current one.
extern "C" void *scene_split_surfaces_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("split-surfaces: can't get scene");
    if (!g_has_superclass(self->object, Triang2d)) {
        error("The object-class has to be Triang2d.");
        return self.done();
    }
    auto *mesh = reinterpret_cast<TRIANG2D *>(self->object);
    if (!mesh->z) return self.fail("Missing z-coordinates.");
    if (!is_linked(mesh)) return self.done(nullptr);
    Pieces pieces(mesh);
    bool added = true;
    for (int number = 1, size; added && (size = pieces.find_next()); number++) {
        if (size == mesh->number_of_elements)
            printf("\nCannot found any edge!\n");
        else
            added = add_behind(current_or(self), format("%.255s%i", self->name, number),
                               pieces.make(format("%.255s%i", mesh->name, number)));
    }
    tell_tree_changed();
    return self.done_if(added);
}
ZL_METHOD(Scene, "split-surfaces-send", scene_split_surfaces_send, changes);

/// Reads a solid with "read-nastran" of `Triang3d`, into a new scene behind this one. Returns that
/// scene, or NULL.
extern "C" void *scene_read_nastran_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("scene_read_nastran_send: no scene");
    TRIANG3D *solid = send(Triang3d, "read-nastran");
    SCENE *added = add_behind(self, "nastran-read", solid);
    if (!added) return self.done(nullptr);
    tell_tree_changed();
    if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
    return self.done(added);
}
ZL_METHOD(Scene, "read-nastran-send", scene_read_nastran_send, changes);

// Parts of the boundary of a solid. The user picks a smooth part and gives it a code, which is kept
// in the neighbour entries of its faces; a display shows the faces with one code.
#include <cstdio>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "manager/standard.hh"
#include "triang/build/boundary.hh"
#include "triang/display/face.hh"
#include "triang/improve/feature_edges.hh"
#include "triang/picking/pick_loop.hh"
#include "widgets/composite.hh"
#include "widgets/display_panel.hh"
#include "zolpa/triang/algorithms.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/texts.h"

using namespace zl;
using namespace zl::triang;

namespace
{

int bound_value = -1;
const char *const not_negative = "The boundary-value has to be less than Null.";

// What was picked last.
TRIANG3D *chosen_mesh;
auto &chosen_faces = *new std::vector<Link>;

// The faces that can be reached from one without crossing a sharp edge, depth first.
std::vector<Link> smooth_part(const TRIANG3D *mesh, Link start)
{
    const double least_cosine = cosine_of_degrees(g_edge_angle);
    std::vector<Link> part;
    std::vector<bool> reached(4L * mesh->number_of_elements);
    struct Step {
        Link face;
        Vec3 normal;
        int edges_done = 0;
    };
    std::vector<Step> way;
    auto enter = [&](Link face, const Vec3 &normal) {
        reached[4L * face.element + face.side] = true;
        part.push_back(face);
        way.push_back({face, normal});
    };
    enter(start, Face(mesh, start.element, start.side).normal);
    while (!way.empty()) {
        Step &step = way.back();
        if (step.edges_done == 3) {
            way.pop_back();
            continue;
        }
        const auto [e, k] = step.face;
        const Link face = boundary_face_beyond(mesh, e, k, (k + ++step.edges_done) % 4);
        if (face.side < 0) error("Error in tetrahedration.");
        if (face.side < 0 || reached[4L * face.element + face.side]) continue;
        const Vec3 normal = Face(mesh, face.element, face.side).normal;
        if (dot(normal, step.normal) >= least_cosine) enter(face, normal);
    }
    return part;
}

// Answers false when the pick hit the solid but none of its boundary faces.
bool choose_at(TRIANG3D *mesh, const PickLoop &picks)
{
    VEC3 point;
    VEC4 coords;
    int e = -1;
    send(mesh, "find-pick-boundary", point, picks.x, picks.y, &e, coords);
    if (e < 0 || e >= mesh->number_of_elements) return true;
    int k = 0;
    while (k < 4 && !(std::abs(coords[k] - 1e-7) < 1e-5 && mesh->neighbour[e][k] < 0)) k++;
    if (k == 4) return error("Picked tetrahedron not identyfied as at boundary.");
    watch(chosen_mesh, mesh);
    chosen_faces = smooth_part(mesh, {e, k});
    picks.show([&] {
        for (Link face : chosen_faces) Face(mesh, face.element, face.side).draw(picks.device);
    });
    return true;
}

bool choose(TRIANG3D *mesh)
{
    watch(chosen_mesh, nullptr);
    PickLoop picks(mesh, "left   : choose a surface", "middle : change to display-mode",
                   "right  : stop picking and save the choice");
    while (picks.next()) {
        if (picks.key == G_PICK_MIDDLE) picks.redraw();
        if (picks.key == G_PICK_LEFT && !choose_at(mesh, picks)) return false;
    }
    picks.redraw();
    return chosen_mesh;
}

LAYER *make_panel(TRIANG3D *mesh)
{
    LAYER *layer = new_item(Layer, I_Name, "change boundary value", I_FillMode, mfNorthWest, I_Size,
                            10.0, 7.5, I_Pos, 0.0, 11.5, I_End);
    if (!layer) return nullptr;
    ITEM *const members[] = {
        new_item(Textmessage, I_Text,
                 "      A surface is chosen.\n You can change its boundary-value:", I_Size, 9.5,
                 2.0, I_Pos, 0.0, 2.0, I_ColorIndex, 0, I_End),
        new_item(Textmessage, I_Text, "   Boundary-value ==>", I_Size, 6.0, 1.5, I_Pos, 0.8, 3.5,
                 I_End),
        new_item(Input, I_Name, "Bndval Input", I_Var, &bound_value, dfInt, 5, I_Size, 2.0, 1.5,
                 I_Pos, 6.8, 3.5, I_Instance, mesh, I_Method, "set-bound-value", I_End),
        new_item(Button, I_Name, "another selection by picking", I_Instance, mesh, I_Method,
                 "boundary-ident-send", I_Size, 8.0, 1.2, I_Pos, 0.8, 4.7, I_End),
        new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "remove", I_Size, 8.0, 1.0,
                 I_Pos, 0.8, 6.2, I_End)};
    for (ITEM *member : members) {
        if (!member) continue;
        send(layer, "add-inter", member);
        send(member, "delete");
    }
    return layer;
}

// There is one panel, and it acts on one mesh.
void offer_panel(TRIANG3D *mesh)
{
    static LAYER *panel;
    static TRIANG3D *target;
    if (!standard_manager) return;
    if (target != mesh) close_layer(panel);
    watch(target, mesh);
    if (!panel) watch(panel, make_panel(mesh));
    if (panel) send(standard_manager, "add-layer", panel);
}

} // namespace

/// The left mouse button chooses a part of the boundary, up to the edges that are sharper than
/// `g_edge_angle`. The middle one shows the whole solid again. After the right one a panel asks for
/// the code of the chosen part.
extern "C" void *triang3d_boundary_ident_send()
{
    ZL_RECEIVER(TRIANG3D);
    TRIANG3D *mesh = self;
    if (!is_linked(mesh)) return self.done(nullptr);
    Held held(mesh);
    if (choose(mesh)) offer_panel(mesh);
    return self.done();
}
ZL_METHOD(Triang3d, "boundary-ident-send", triang3d_boundary_ident_send, changes);

/// Gives the part that "boundary-ident-send" has chosen in this solid the code of its panel.
extern "C" void *triang3d_set_bound_value()
{
    ZL_RECEIVER(TRIANG3D);
    TRIANG3D *mesh = self;
    auto is_there = [=](Link face) { // the solid may have changed since
        return mesh->neighbour && face.element < mesh->number_of_elements &&
               mesh->neighbour[face.element][face.side] < 0;
    };
    if (chosen_mesh != mesh || !std::ranges::all_of(chosen_faces, is_there)) {
        error("No surface is chosen. Please use boundary-ident-send");
    } else if (bound_value >= 0) {
        error(not_negative);
    } else if (own_arrays(mesh)) {
        for (Link face : chosen_faces) mesh->neighbour[face.element][face.side] = bound_value;
        printf("\nZOLPA: Set boundary-value of %zu trianglefaces on %i.\n", chosen_faces.size(),
               bound_value);
    }
    return self.done();
}
ZL_METHOD(Triang3d, "set-bound-value", triang3d_set_bound_value, changes);

/// Draws the faces with this boundary code, which is negative.
extern "C" void *triang3d_select_boundary(int code)
{
    ZL_RECEIVER(TRIANG3D);
    if (code >= 0) return self.fail(not_negative);
    TRIANG3D *mesh = self;
    const GRAPHICDEVICE *device = graphic_device();
    if (!device || !is_readable(mesh) || !has_neighbours(mesh)) return self.done(nullptr);
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 4; k++)
            if (mesh->neighbour[e][k] == code) Face(mesh, e, k).draw(device);
    return self.done();
}
ZL_METHOD(Triang3d, "select-boundary", triang3d_select_boundary, changes);

/// Displays the faces with one boundary code, which a ruler chooses.
extern "C" void *triang3d_select_boundary_disp()
{
    ZL_RECEIVER(TRIANG3D);
    show_panel(triang3d_select_boundary_disp, [] {
        return Panel{new_item(Ruler, I_Name, "boundary-value (to displ)", I_Var, &bound_value,
                              dfInt, I_MinMax, -10000.0, -1.0, I_Scale, 5.0, I_Offset, -6.0,
                              I_End)};
    });
    send(self, "select-boundary", bound_value);
    return self.done();
}
ZL_METHOD(Triang3d, "select-boundary-disp", triang3d_select_boundary_disp, changes);

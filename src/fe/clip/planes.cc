// The planes that cut tetrahedral meshes: the clipping modes, the list of planes, their rulers, and
// the buttons of the project "clipping".
#include "fe/clip/planes.hh"

#include <deque>

#include "fe/clip/sides.hh"
#include "projects/tool_layer.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

CLIP_ISOLINE_SCALE zl::fe::scal_isoline = {0.5, 0.5, 0, 0, 0, 1};
CLIP_VECT_SCALE zl::fe::scal_vect = {0, 0.1};
CLIP_FUNCTION zl::fe::current_funct;
void *zl::fe::current_parm;

extern "C" void *triang3d_clip_planes_rulers(int, CLIP_CALLBACK, void *, COLORBAR *);

namespace
{

using Equation = std::array<double, 4>;

int clipping_flag = G_CLIP_SINGLE;
bool is_set_up;
std::deque<Equation> other_planes; // those that follow g_plane_parm
VEC3 trans = {0.5, 0, 1};          // where the planes of the octant meet
int count = 1;                     // of the parallel planes on each side,
double delta = 0;                  // and their distance

Equation current_plane()
{
    return std::to_array(g_plane_parm);
}

// ---- the rulers

int shown_mode;

ControlPanel &rulers()
{
    auto with_plane = [](const Frame &) { return shown_mode != G_CLIP_OCTANT; };
    auto octant = [](const Frame &) { return shown_mode == G_CLIP_OCTANT; };
    auto multi = [](const Frame &) { return shown_mode == G_CLIP_MULTI; };
    static ControlPanel panel("clip-planes",
                              {timed_ruler("normal x", g_plane_parm[0]).when(with_plane),
                               timed_ruler("normal y", g_plane_parm[1]).when(with_plane),
                               timed_ruler("normal z", g_plane_parm[2], -1).when(with_plane),
                               timed_ruler("distance", g_plane_parm[3]).when(with_plane),
                               timed_ruler("trans x", trans[0], 0.5).when(octant),
                               timed_ruler("trans y", trans[1]).when(octant),
                               timed_ruler("trans z", trans[2], 1, "trans_z").when(octant),
                               timed_ruler("multi delta", delta).when(multi),
                               ruler("multi count", count, {.scale = 10}).when(multi)});
    return panel;
}

void add_clipping_rulers(Frame &frame, int mode)
{
    const char *const labels[] = {"clip-single-plane", "clip-oct-plane", "clip-multi-plane"};
    shown_mode = mode;
    rulers().relabel(labels[mode]);
    frame.show(rulers());
}

void make_next_current()
{
    std::ranges::copy(other_planes.front(), g_plane_parm);
    other_planes.pop_front();
    rulers().update();
}

// ---- the planes of a mode

// The frame of the three methods that cut. They share their panel.
class Cuts : public Frame
{
public:
    Cuts(int shown, const char *refusal, CLIP_CALLBACK callback, void *data, COLORBAR *bar)
        : Frame(reinterpret_cast<void *(*)()>(ZL_CODE(triang3d_clip_planes_rulers)), refusal),
          callback(callback), data(data)
    {
        if (!*this) return;
        colorbar = bar;
        set_up_planes();
        add_clipping_rulers(*this, shown);
    }

    bool with(double *equation, int mode) const
    {
        return bool(send(object, "clip", plane, equation, callback, data, mode, colorbar));
    }

    Vec3 view_direction() const
    {
        MATRIX44 inverse;
        g_matrix44_set_identity(inverse);
        dev->transform(G_MODE_GET, G_MATRIX_INVERSE_MODEL_VIEW, inverse);
        return inverse[2];
    }

private:
    CLIP_CALLBACK callback;
    void *data;
};

Equation turned(Equation equation, bool is_turned)
{
    for (double &entry : equation) entry = is_turned ? 0 - entry : entry;
    return equation;
}

void *set_mode(int mode, const char *refusal)
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.fail(refusal);
    clipping_flag = mode;
    return self.done();
}

} // namespace

void zl::fe::set_up_planes()
{
    is_set_up = true;
}

int zl::fe::clipping_mode(const Frame &frame)
{
    const int *mode = send(frame.object, "get-clipping-flag-send");
    return mode ? *mode : G_CLIP_SINGLE;
}

void *zl::fe::clip_with_planes(Frame &frame, CLIP_CALLBACK callback, void *data)
{
    if (!send(frame.object, "clip-planes-rulers", clipping_mode(frame), callback, data,
              frame.colorbar))
        return frame.fail();
    return frame.done();
}

// ---- cutting

/// Shows the rulers of a clipping mode, and sends "clip" for each of its planes, with the other
/// three arguments.
extern "C" void *triang3d_clip_planes_rulers(int mode, CLIP_CALLBACK callback, void *data,
                                             COLORBAR *colorbar)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("clip-planes-rulers : can't manage classes");
    const char *method = mode == G_CLIP_OCTANT  ? "clip-oct-rulers"
                         : mode == G_CLIP_MULTI ? "clip-multi-rulers"
                                                : "clip-single-rulers";
    return self.done_if(send(self, method, mode, callback, data, colorbar));
}
ZL_METHOD(Triang3d, "clip-planes-rulers", triang3d_clip_planes_rulers, METHOD_UPDATES);

// Each plane of the list cuts by itself: with several, the boundary would hide their sections.
extern "C" void *triang3d_clip_single_rulers(int mode, CLIP_CALLBACK callback, void *data,
                                             COLORBAR *colorbar)
{
    Cuts cuts(G_CLIP_SINGLE, "clip-single-rulers : can't manage classes", callback, data, colorbar);
    if (!other_planes.empty()) mode = G_CLIP_MULTI;
    if (!cuts || !cuts.with(g_plane_parm, mode)) return cuts.fail();
    for (Equation equation : std::deque(other_planes)) cuts.with(equation.data(), mode);
    return cuts.done();
}
ZL_METHOD(Triang3d, "clip-single-rulers", triang3d_clip_single_rulers, METHOD_UPDATES);

extern "C" void *triang3d_clip_oct_rulers(int mode, CLIP_CALLBACK callback, void *data,
                                          COLORBAR *colorbar)
{
    Cuts cuts(G_CLIP_OCTANT, "clip-oct-rulers : can't manage classes", callback, data, colorbar);
    if (!cuts) return cuts.done();
    const Vec3 view = cuts.view_direction();
    for (Equation equation :
         {turned({1, 0, 0, trans[0]}, view[0] < 0), turned({0, 1, 0, trans[1]}, view[1] < 0),
          turned({0, 0, 1, trans[2]}, view[2] >= 0)})
        if (!cuts.with(equation.data(), mode)) return cuts.fail();
    return cuts.done();
}
ZL_METHOD(Triang3d, "clip-oct-rulers", triang3d_clip_oct_rulers, METHOD_UPDATES);

extern "C" void *triang3d_clip_multi_rulers(int mode, CLIP_CALLBACK callback, void *data,
                                            COLORBAR *colorbar)
{
    Cuts cuts(G_CLIP_MULTI, "clip-multi-rulers : can't manage classes", callback, data, colorbar);
    if (!cuts) return cuts.done();
    const Equation middle =
        turned(current_plane(), cuts.is_wire() && dot(cuts.view_direction(), g_plane_parm) > 0);
    for (long i = -long(count); i <= count; i++) {
        Equation equation = middle;
        equation[3] += double(i) * delta;
        if (!cuts.with(equation.data(), mode)) return cuts.fail();
    }
    return cuts.done();
}
ZL_METHOD(Triang3d, "clip-multi-rulers", triang3d_clip_multi_rulers, METHOD_UPDATES);

// ---- the mode and the list, which every object can be asked for

/// Returns the address of an int that holds the clipping mode.
extern "C" void *root_get_clipping_flag_send()
{
    Self<INSTANCE> self(on_both);
    return self.done(&clipping_flag);
}
ZL_METHOD(Root, "get-clipping-flag-send", root_get_clipping_flag_send, 0);

/// From the next picture on, tetrahedral meshes are cut by each plane of the list.
extern "C" void *root_set_clip_single_send()
{
    return set_mode(G_CLIP_SINGLE, "set-clip-single-send: can't manage classes");
}
ZL_METHOD(Root, "set-clip-single-send", root_set_clip_single_send, 0);

/// From the next picture on, tetrahedral meshes are cut by three planes through a point, parallel
/// to those of the coordinates.
extern "C" void *root_set_clip_octant_send()
{
    return set_mode(G_CLIP_OCTANT, "set-clip-octant-send: can't manage classes");
}
ZL_METHOD(Root, "set-clip-octant-send", root_set_clip_octant_send, 0);

/// From the next picture on, tetrahedral meshes are cut by a stack of planes parallel to the
/// current one.
extern "C" void *root_set_clip_multi_send()
{
    return set_mode(G_CLIP_MULTI, "set-clip-multi-send : can't manage classes");
}
ZL_METHOD(Root, "set-clip-multi-send", root_set_clip_multi_send, 0);

/// Puts a copy of the current plane behind it into the list. Returns NULL until a clip display has
/// been drawn.
extern "C" void *root_clip_new_send()
{
    ZL_RECEIVER(INSTANCE);
    if (is_set_up) other_planes.push_front(current_plane());
    return self.done_if(is_set_up);
}
ZL_METHOD(Root, "clip-new-send", root_clip_new_send, 0);

/// Makes the next plane of the list the current one. Returns NULL until a clip display has been
/// drawn.
extern "C" void *root_clip_next_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!is_set_up) return self.done(nullptr);
    other_planes.push_back(current_plane());
    make_next_current();
    return self.done();
}
ZL_METHOD(Root, "clip-next-send", root_clip_next_send, 0);

/// Takes the current plane out of the list. Returns NULL for the last one, which stays.
extern "C" void *root_clip_del_send()
{
    ZL_RECEIVER(INSTANCE);
    if (other_planes.empty()) return self.done(nullptr);
    make_next_current();
    return self.done();
}
ZL_METHOD(Root, "clip-del-send", root_clip_del_send, 0);

/// Sets the current plane, three scales of "clip-isoline-disp" and the two of "clip-vect-disp".
extern "C" void *manager_set_clip_parm(double normal_x, double normal_y, double normal_z,
                                       double distance, double range, double position,
                                       double height, double mesh_width, double vect_length)
{
    ZL_RECEIVER(MANAGER);
    std::ranges::copy(Equation{normal_x, normal_y, normal_z, distance}, g_plane_parm);
    scal_isoline.range = range;
    scal_isoline.position = position;
    scal_isoline.height = height;
    scal_vect = {mesh_width, vect_length};
    return self.done();
}
ZL_METHOD(Manager, "set-clip-parm", manager_set_clip_parm, 0);

// ---- the project

namespace
{

GROUP *clipping_group;

// The buttons have no target: they send to the manager's current object.
GROUP *new_clipping_group()
{
    auto button = [](const char *text, const char *method, double width, double x, double y) {
        return new_item(Button, I_Name, text, I_Method, method, I_Size, width, 1, I_Pos, x, y,
                        I_End);
    };
    ITEM *const members[] = {
        new_item(Textmessage, I_Text, "  Project\n \"clipping\"", I_Size, 3.5, 2.3, I_Pos, 0, 2.3,
                 I_End),
        button("single", "set-clip-single-send", 2.2, 3.85, 1.1),
        button("octant", "set-clip-octant-send", 2.2, 6.4, 1.1),
        button("multi", "set-clip-multi-send", 2.2, 8.95, 1.1),
        new_item(StaticText, I_Text, "  single:", I_Size, 2.55, 1, I_Pos, 3.85, 2.2, I_End),
        button("new", "clip-new-send", 1.5833, 6.4, 2.2),
        button("next", "clip-next-send", 1.5833, 7.9833, 2.2),
        button("del", "clip-del-send", 1.5833, 9.567, 2.2)};
    GROUP *group = new_item(Group, I_Name, "clipping", I_Border, 1, I_Size, 12, 2.8, I_HelpText,
                            "What cuts tetrahedral meshes in their clip displays:\n"
                            "single: each plane of a list, which new, next and del change\n"
                            "octant: three planes through a point\n"
                            "multi: parallel planes",
                            I_End);
    for (ITEM *member : members) send(group, "add-inter", member);
    return group;
}

} // namespace

extern "C" void *project_clipping_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (clipping_group || g_batch_mode) return self.done();
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.done(nullptr);
    watch(clipping_group, new_clipping_group());
    send(manager, "add-inter", clipping_group);
    return self.done();
}

extern "C" void *project_clipping_exit()
{
    ZL_RECEIVER(PROJECT);
    close_tool_layer(clipping_group);
    return self.done();
}

extern "C" void *project_clipping_add()
{
    Self<PROJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}

ZL_PROJECT("clipping", project_clipping_setup, offered)
{
    project.on_init("clipping-init", project_clipping_init);
    project.on_exit("clipping-exit", project_clipping_exit);
    project.on_add("clipping-add", project_clipping_add);
}

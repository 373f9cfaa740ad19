// The level that the user has chosen: its lines on an Fe2d, its surface in an Fe3d, and new scenes
// with that surface or with what lies below or above it.
#include "fe/display/face_painter.hh"
#include "scene/tree/scene.hh"

using namespace zl;
using namespace zl::display;

namespace
{

double level = 0.1;
VEC3 weights = {1, 1, 1};

// The length of a vector whose components are weighted.
void normfunct(FE3D *self, int element, const double *coord, double *value)
{
    Vec3 v;
    self->f(self, element, coord, v);
    *value = length({weights[0] * v[0], weights[1] * v[1], weights[2] * v[2]});
}

// What "level" and its kin are given for an object.
FE3D_FUNCTION function_for(const INSTANCE *object)
{
    const auto *fe = reinterpret_cast<const FE3D *>(object);
    const bool is_vector = g_has_superclass(object, Fe3d) && fe->f && fe->dimension_of_value == 3;
    return is_vector ? normfunct : nullptr;
}

void *display_level(void *(*display)(), ControlPanel &panel)
{
    Frame frame(display, "level : can't manage classes");
    if (!frame) return frame.done();
    frame.show(panel);
    return send(frame.object, "level", function_for(frame.object), level) ? frame.done()
                                                                          : frame.fail();
}

void *fix_in_new_scene(const char *method, const char *refusal, const char *no_object)
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail(refusal);
    if (!self->object) return self.fail(no_object);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    INSTANCE *object = self->object;
    // A scene would pass the message on without its arguments.
    if (g_has_superclass(object, Scene))
        return self.done_if(send(object, (std::string(method) + "-send").c_str()));
    SCENE *added = show_part_behind(self, send(object, method, function_for(object), level));
    if (added) send(added, "set-method", "display");
    return self.done_if(added);
}

} // namespace

/// Draws the lines on which the function has the level of the panel.
extern "C" void *fe2d_level_disp()
{
    static ControlPanel panel("fe2d-level", {timed_ruler("level", level, 0.1)});
    return display_level(fe2d_level_disp, panel);
}
ZL_METHOD(Fe2d, "level-disp", fe2d_level_disp, METHOD_UPDATES);

/// Draws the surface on which the function, or the length of its vector, has the level of the
/// panel. Three components are multiplied by the weights of the panel first.
extern "C" void *fe3d_level_disp()
{
    auto weight = [](const char *label, double &variable) {
        return timed_ruler(label, variable, 1).when([](const Frame &frame) {
            return reinterpret_cast<const FE3D *>(frame.object)->dimension_of_value == 3;
        });
    };
    static ControlPanel panel("fe3d-level",
                              {timed_ruler("level", level, 0.1), weight("weight[0]", weights[0]),
                               weight("weight[1]", weights[1]), weight("weight[2]", weights[2]),
                               fe::degree_ruler(g_level_ref_degree)});
    return display_level(fe3d_level_disp, panel);
}
ZL_METHOD(Fe3d, "level-disp", fe3d_level_disp, METHOD_UPDATES);

/// Puts the level surface of the object, as "level-disp" shows it, into a new scene behind this
/// one.
extern "C" void *scene_fix_level_send()
{
    return fix_in_new_scene("fix-level", "fix-level : can't manage classes",
                            "fix-level : missing object");
}
ZL_METHOD(Scene, "fix-level-send", scene_fix_level_send, changes);

/// Puts the part of the object that lies below the level of "level-disp" into a new scene behind
/// this one.
extern "C" void *scene_fix_sub_level_send()
{
    return fix_in_new_scene("fix-sub-level", "fix-sub-level : can't manage classes",
                            "fix-sub-level : missing object");
}
ZL_METHOD(Scene, "fix-sub-level-send", scene_fix_sub_level_send, changes);

/// Puts the part of the object that lies above the level of "level-disp" into a new scene behind
/// this one.
extern "C" void *scene_fix_super_level_send()
{
    return fix_in_new_scene("fix-super-level", "fix-super-level : can't manage classes",
                            "fix-super-level : missing object");
}
ZL_METHOD(Scene, "fix-super-level-send", scene_fix_super_level_send, changes);

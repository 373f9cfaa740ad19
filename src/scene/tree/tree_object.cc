// TreeObject, the base of all objects that hang in the display tree. It answers for a single object
// what scenes ask all that hang below them; see scene_walks.cc.
#include "zolpa/kernel/tree_object.h"

#include <algorithm>
#include <cfloat>

#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"

using namespace zl;

/// What can hang in the display tree.
ZL_CLASS(TreeObject, Root, INSTANCE);

/// Tells where the user can go from the object on show: 3 by 3 cells around it, row by row, each
/// with a mark. Here these are the ways back; 'p' marks them.
extern "C" void *treeobject_follow(INSTANCE **links, char *marks)
{
    ZL_RECEIVER(INSTANCE);
    constexpr int up = 1, left = 3, centre = 4;
    std::fill_n(links, 9, nullptr);
    std::fill_n(marks, 9, ' ');
    const MANAGER *manager = standard_manager;
    if (!manager) return self.done();
    links[centre] = manager->current;
    const INSTANCE_NODE *top = manager->instances;
    if (!top || !top->next || (top->kind != 'n' && top->kind != 'd')) return self.done();
    const int back = top->kind == 'n' ? up : left;
    links[back] = top->next->object;
    marks[back] = 'p';
    return self.done();
}
ZL_METHOD(TreeObject, "follow", treeobject_follow, 0);

/// Returns the receiver if it belongs to the class or uses the add-on, and otherwise NULL. Scenes
/// go on to all that hangs below them.
extern "C" void *treeobject_find_object(const void *class_or_addon)
{
    ZL_RECEIVER(INSTANCE);
    const bool found = class_or_addon && g_is_kind_of(self, class_or_addon);
    return self.done_if(found);
}
ZL_METHOD(TreeObject, "find-object", treeobject_find_object, 0);

/// Sends the receiver `method`, which takes no arguments, and returns the result. Scenes go on
/// until there is one.
extern "C" void *treeobject_first_match_in_tree(const char *method)
{
    ZL_RECEIVER(INSTANCE);
    return self.done(send_stored(self, method));
}
ZL_METHOD(TreeObject, "first-match-in-tree", treeobject_first_match_in_tree, 0);

// ---- time: most objects have none

/// Returns NULL. Objects that have a time return themselves, and its address from "get-time-var".
extern "C" void *treeobject_is_time_dependent()
{
    ZL_RECEIVER(INSTANCE);
    return self.done(nullptr);
}
ZL_METHOD(TreeObject, "is-time-dependent", treeobject_is_time_dependent, 0);

extern "C" void *treeobject_get_times(double *, double *)
{
    ZL_RECEIVER(INSTANCE);
    return self.done();
}
ZL_METHOD(TreeObject, "get-times", treeobject_get_times, 0);

/// Sets the time of objects that have one.
extern "C" void *treeobject_set_time(double)
{
    ZL_RECEIVER(INSTANCE);
    return self.done();
}
ZL_METHOD(TreeObject, "set-time", treeobject_set_time, 0);

/// Tells the main time to objects that follow it.
extern "C" void *treeobject_syncronize(double)
{
    ZL_RECEIVER(INSTANCE);
    return self.done();
}
ZL_METHOD(TreeObject, "syncronize", treeobject_syncronize, 0);

/// Draws nothing: the display method of an object that is not to be seen.
extern "C" void *treeobject_no_disp()
{
    Self<INSTANCE> self(on_instance);
    return self.done();
}
ZL_METHOD(TreeObject, "no-disp", treeobject_no_disp, METHOD_UPDATES);

// ---- what the user is told

/// Shows the range of the object's function values in a box.
extern "C" void *treeobject_show_min_max_send()
{
    ZL_RECEIVER(INSTANCE);
    double min = DBL_MAX, max = -DBL_MAX;
    send(self, "get-min-max", &min, &max);
    const std::string text =
        max >= min ? format("minimum = %g\nmaximum = %g", min, max) : "No minimum/maximum found.";
    g_infobox("minimum/maximum", text.c_str());
    return self.done();
}
ZL_METHOD(TreeObject, "show-min-max-send", treeobject_show_min_max_send, 0);

/// Shows the size of the box around the object. Flat objects have none.
extern "C" void *treeobject_show_bnd_box_send()
{
    ZL_RECEIVER(INSTANCE);
    VEC3 min = {DBL_MAX, DBL_MAX, DBL_MAX}, max = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
    send(self, "get-bnd-box", &min[0], &max[0], &min[1], &max[1], &min[2], &max[2]);
    const bool found = max[0] > min[0] && max[1] > min[1] && max[2] > min[2];
    const std::string text = found ? format("x: [%g,%g]\ny: [%g,%g]\nz: [%g,%g]", min[0], max[0],
                                            min[1], max[1], min[2], max[2])
                                   : "No bounding box found.";
    g_infobox("bounding box", text.c_str());
    return self.done();
}
ZL_METHOD(TreeObject, "show-bnd-box-send", treeobject_show_bnd_box_send, 0);

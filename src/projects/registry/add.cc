// Adding a project, which is how the user asks for one: it is used, its object joins the scenes,
// and the message line tells its version. Also the lists "add project" and "del project".
#include <cstdio>
#include <cstring>
#include <set>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "manager/navigation.hh"
#include "manager/standard.hh"
#include "projects/registry/entries.hh"
#include "zolpa/widgets/lists.h"

using namespace zl;

namespace
{

// The first scene of a chain that has no object; a new one at its end when there is none.
INSTANCE *empty_scene(INSTANCE *scene, const char *name)
{
    for (std::set<INSTANCE *> seen; seen.insert(scene).second;) {
        const Neighbours around(scene);
        if (!around.right()) return scene;
        if (!around.below()) {
            INSTANCE *added = send(class_named("Scene"), "new-instance", name);
            if (!added) return nullptr;
            send(scene, "set-next", added);
            send(added, "delete"); // the chain alone holds it
            return added;
        }
        scene = around.below();
    }
    return nullptr;
}

// Answers false when the user would rather do without the project.
bool place_object(PROJECT *project, MANAGER *manager)
{
    INSTANCE *object = project->object, *current = manager->current;
    const bool is_ours = !project->object_placed;
    INSTANCE *scene = g_has_superclass(current, class_named("Scene"))
                          ? empty_scene(current, project->name)
                          : nullptr;
    if (scene) {
        send(scene, "set-object", object);
        project->object_placed = 1;
    } else {
        watch(project->object, nullptr);
    }
    if (is_ours) send(object, "delete");
    if (!scene)
        return g_msgbox("Project Add",
                        "The current object must be a scene to add\n"
                        "an object. The object will be deleted now.\n"
                        "Continue adding the project?",
                        mbfYes | mbfNo) != mbfNo;
    send(manager, "recalc-cross");
    send(manager, "set-graphic-redraw", 1);
    return true;
}

void show_imprint(const PROJECT *project, MANAGER *manager)
{
    const std::string name = format("Project %s", project->name);
    std::string version, author;
    if (project->version >= 0) {
        version = format("Version %d.%d", project->version >> 8, project->version & 0xff);
        if (project->date) version += format(" - %s", project->date);
    }
    if (project->author) author = format("by %s", project->author);
    auto line = [](const std::string &text) { return text.empty() ? nullptr : text.c_str(); };
    send(manager, "set-message", line(name), line(version), line(author));
}

} // namespace

/// Uses the project, sends it its add method, and puts its object into the first free scene of the
/// chain that is on show. Undone by "remove".
extern "C" void *project_add()
{
    ZL_RECEIVER(PROJECT);
    if (!send(self, "use", 0)) return self.done(nullptr);
    self->add_count++;
    if (names_method(self->add_method)) send_stored(self, self->add_method);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (manager && self->object && !place_object(self, manager)) {
        send(self, "remove");
        return self.done(nullptr);
    }
    if (manager && has_imprint(self)) show_imprint(self, manager);
    return self.done();
}
ZL_METHOD(Project, "add", project_add, 0);

/// Undoes one "add". The project's object stays in its scene.
extern "C" void *project_remove()
{
    ZL_RECEIVER(PROJECT);
    if (self->add_count == 0) return self.fail("project_remove: add count zero");
    self->add_count--;
    send(self, "unuse");
    return self.done();
}
ZL_METHOD(Project, "remove", project_remove, 0);

// The "add" that g_project_add has put off. Other projects may have the cross dependencies told
// before there is an object.
extern "C" void *project_do_add(INSTANCE *current)
{
    ZL_RECEIVER(PROJECT);
    MANAGER *manager = standard_manager;
    if (!manager || !current) return self.done(nullptr);
    send(manager, "remove-cross-depend", self, "do-add");
    send(self, "add");
    g_ctl_draw_procedure(manager);
    return self.done();
}
ZL_METHOD(Project, "do-add", project_do_add, 0);

PROJECT *g_project_add(const char *name)
{
    auto refuse = [name](const char *pattern) -> PROJECT * {
        fprintf(stderr, pattern, name ? name : "NULL");
        return nullptr;
    };
    if (g_batch_mode) return refuse("g_project_add: batch mode, can't add %s\n");
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return refuse("g_project_add: can't get Manager\n");
    PROJECT *project = project_named(name);
    if (!project) return refuse("g_project_add: can't find and add %s\n");
    if (manager->current) {
        send(project, "add");
        g_ctl_draw_procedure(manager);
    } else {
        send(manager, "add-cross-depend", project, "do-add");
    }
    return project;
}

// ---- the lists of the manager page

namespace
{

// An empty list is filled; a full one has the user's choice.
void serve_list(XLIST *list, bool adds)
{
    constexpr const char *no_entry = "no entry";
    if (send(list, "list-is-empty")) {
        for (INSTANCE *each = Project->first_instance; each; each = each->next) {
            auto *project = reinterpret_cast<const PROJECT *>(each);
            if (project->add_count > 0 || (adds && !(project->flags & PROJECT_HIDDEN)))
                send(list, "add-to-list", project->name);
        }
        if (send(list, "list-is-empty")) send(list, "add-to-list", no_entry);
        return;
    }
    if (list->result && strcmp(list->result, no_entry) != 0) {
        PROJECT *project = project_named(list->result);
        if (project && (adds || project->add_count > 0)) // it may have been typed
            send(project, adds ? "add" : "remove");
        else
            g_infobox(list->result, "Unknown project.");
    }
    send(list, "remove-list");
    g_hide_layer(as_item(list));
}

} // namespace

extern "C" void *xlist_add_project()
{
    ZL_RECEIVER(XLIST);
    serve_list(self, true);
    return self.done();
}
ZL_METHOD(XList, "add-project", xlist_add_project, 0);

extern "C" void *xlist_remove_project()
{
    ZL_RECEIVER(XLIST);
    serve_list(self, false);
    return self.done();
}
ZL_METHOD(XList, "remove-project", xlist_remove_project, 0);

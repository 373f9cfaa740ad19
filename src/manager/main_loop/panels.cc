// The control panels of display methods. While a frame is drawn, a display method asks with
// "new-handle", by a key of its own, whether it has to make its panel, and then adds the items with
// "add-inter":
//
//     if (send(manager, "new-handle", surface_display, 1)) send(manager, "add-inter", ruler);
//
// The panels form a chain in the order in which the methods asked. As long as they ask in the same
// order in every frame, their panels stay; from the first difference on all are made anew.
#include "manager/main_loop/panels.hh"
#include "kernel/memory/new_record.hh"

#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "manager/main_loop/main_loop.hh"

using namespace zl;

namespace
{

bool frame_begins; // nobody asked in this frame yet
HANDLE_NODE *current_panel;

void item_freed(INSTANCE *item, void *data)
{
    auto *panel = static_cast<HANDLE_NODE *>(data);
    for (int i = 0; i < panel->count; i++)
        if (as_instance(panel->items[i]) == item) panel->items[i] = nullptr;
}

// The chain ends with an empty panel without a key.
HANDLE_NODE *new_panel(const void *key, int count, HANDLE_NODE *next)
{
    return new HANDLE_NODE{key, count, next, count > 0 ? new ITEM *[count]() : nullptr};
}

void delete_panels(MANAGER *manager, HANDLE_NODE *&first)
{
    while (HANDLE_NODE *panel = first) {
        first = panel->next;
        for (int i = 0; i < panel->count; i++) {
            ITEM *item = panel->items[i];
            if (!item) continue;
            panel->items[i] = nullptr;
            forget(item, item_freed, panel);
            send(manager, "remove-inter", item);
        }
        if (current_panel == panel) current_panel = nullptr;
        delete[] panel->items;
        delete panel;
    }
}

// Puts a panel behind `link`, in the place of all that follow there.
void replace_rest(MANAGER *manager, HANDLE_NODE *&link, const void *key, int count)
{
    delete_panels(manager, link);
    link = current_panel = new_panel(key, count, new_panel(nullptr, 0, nullptr));
}

HANDLE_NODE *last_panel(const MANAGER *manager)
{
    HANDLE_NODE *panel = manager->handles;
    while (panel && panel->next && panel->next->key) panel = panel->next;
    return panel;
}

} // namespace

void zl::begin_panels()
{
    frame_begins = true;
}

void zl::add_to_panel(const MANAGER *manager, ITEM *item)
{
    HANDLE_NODE *panel = last_panel(manager);
    for (int i = 0; panel && i < panel->count; i++) {
        if (panel->items[i]) continue;
        panel->items[i] = item;
        when_freed(item, item_freed, panel);
        return;
    }
}

void zl::shorten_panel(const MANAGER *manager)
{
    HANDLE_NODE *panel = last_panel(manager);
    if (panel && panel->count > 0 && !panel->items[panel->count - 1]) panel->count--;
}

/// For display methods, while they draw: returns the manager when the method has to make its
/// `count` control items now and hand them over with "add-inter", and NULL when they are still
/// there from the picture before. The key tells methods apart; a NULL key removes the items of all.
extern "C" void *manager_new_handle(const void *key, int count)
{
    ZL_RECEIVER(MANAGER);
    if (!key) {
        delete_panels(self, self->handles);
        return self.done();
    }
    if (!self->drawing) return self.done(nullptr);
    bool first = frame_begins || !current_panel;
    frame_begins = false;
    if (!first && current_panel->key == key) return self.done(nullptr);
    HANDLE_NODE *&next = first ? self->handles : current_panel->next;
    if (next && next->key == key) {
        current_panel = next;
        return self.done(nullptr);
    }
    replace_rest(self, next, key, count);
    return self.done();
}
ZL_METHOD(Manager, "new-handle", manager_new_handle, 0);

void zl::release_panels(MANAGER *manager)
{
    delete_panels(manager, manager->handles);
    while (manager->cross) send(manager, "remove-cross-depend", manager->cross->object, nullptr);
}

// ---- cross dependencies: who is told when another object comes on show

namespace
{

void cross_object_freed(INSTANCE *object, void *data);

// Takes out the first entry of the object and the method, or of any method.
bool remove_cross(MANAGER *manager, const INSTANCE *object, const char *method)
{
    CROSS_NODE **link = &manager->cross;
    auto fits = [&](const CROSS_NODE *node) {
        return node->object == object && (!method || strcmp(node->method, method) == 0);
    };
    while (*link && !fits(*link)) link = &(*link)->next;
    CROSS_NODE *node = *link;
    if (!node) return false;
    *link = node->next;
    g_strfree(node->method);
    delete node;
    manager->cross_changed = 1;
    return true;
}

void cross_object_freed(INSTANCE *object, void *data)
{
    remove_cross(static_cast<MANAGER *>(data), object, nullptr);
}

CROSS_NODE *next_undone(const MANAGER *manager)
{
    CROSS_NODE *node = manager->cross;
    while (node && node->done) node = node->next;
    return node;
}

} // namespace

/// Sends the object this method, with the object on show as its argument, whenever another one
/// comes on show.
extern "C" void *manager_add_cross_depend(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(MANAGER);
    if (!object || !method) return self.fail("manager_add_cross_depend: NULL argument");
    CROSS_NODE **end = &self->cross;
    for (; *end; end = &(*end)->next)
        if ((*end)->object == object && strcmp((*end)->method, method) == 0) return self.done();
    *end = new CROSS_NODE{nullptr, object, new_text(method), 0};
    when_freed(object, cross_object_freed, static_cast<MANAGER *>(self));
    self->cross_changed = 1;
    return self.done();
}
ZL_METHOD(Manager, "add-cross-depend", manager_add_cross_depend, 0);

/// Takes back "add-cross-depend"; a NULL method stands for all methods of the object.
extern "C" void *manager_remove_cross_depend(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(MANAGER);
    int removed = 0;
    for (; remove_cross(self, object, method); removed++)
        forget(object, cross_object_freed, static_cast<MANAGER *>(self));
    if (!removed) return self.fail("Instance not found in cross-dependend list");
    return self.done();
}
ZL_METHOD(Manager, "remove-cross-depend", manager_remove_cross_depend, 0);

// What is told may add and remove dependencies: the walk looks for the next one from the start.
void zl::tell_cross_dependencies(MANAGER *manager)
{
    for (CROSS_NODE *node = manager->cross; node; node = node->next) node->done = 0;
    while (CROSS_NODE *node = next_undone(manager)) {
        node->done = 1;
        send_stored(node->object, node->method, manager->current);
    }
}

// ---- the user level: whether experts' items are shown

/// Shows the items of this user level and those below: 0 for everybody, 1 for experts.
extern "C" void *manager_set_user_level(int level)
{
    ZL_RECEIVER(MANAGER);
    if (self->user_level == level) return self.done();
    self->user_level = level;
    send(self, "user-level-changed");
    return self.done();
}
ZL_METHOD(Manager, "set-user-level", manager_set_user_level, 0);

extern "C" void *manager_user_level_changed()
{
    ZL_RECEIVER(MANAGER);
    if (self->menu) {
        const double *size = self->menu->constr_size;
        refresh_area(self, grect_list_append(nullptr, grect_alloc(0, 0, size[0], size[1])));
    }
    send(self, "check-refresh");
    return self.done();
}
ZL_METHOD(Manager, "user-level-changed", manager_user_level_changed, 0);

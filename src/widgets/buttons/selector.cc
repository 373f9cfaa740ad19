// Selector, radio buttons that choose pages. The page of the current button is shown in the group
// around the selector; the others are in no group.
#include <cstring>
#include <vector>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

ZL_CLASS(Selector, Radio, SELECTOR);

namespace
{

// NULL for a button that chooses no page, or whose page is gone.
GROUP *page_of(const ITEM *item)
{
    if (!g_has_superclass(item, Button)) return nullptr;
    auto *button = reinterpret_cast<const BUTTON *>(item);
    const char *action = g_strip_method(button->action);
    bool chooses_page = action && strcmp(action, "selector-action") == 0;
    if (!chooses_page || !g_has_superclass(button->target, Group)) return nullptr;
    return reinterpret_cast<GROUP *>(button->target);
}

std::vector<GROUP *> pages_of(SELECTOR *selector)
{
    std::vector<GROUP *> pages;
    for (ITEM *member : members(as_group(selector)))
        if (GROUP *page = page_of(member)) pages.push_back(page);
    return pages;
}

} // namespace

/// Makes a group of buttons that choose pages. It shows the chosen page beside itself, in the group
/// that it stands in, and deletes the hidden ones when it is freed.
extern "C" void *selector_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SELECTOR *selector = send(self, "^new-instance", name);
    if (!selector) return self.done(nullptr);
    send(selector, "set-add-action", "def-add-inter-action", "send-remove-inter-action");
    return self.done(selector);
}
ZL_METHOD(Selector, "new-instance", selector_new_instance, 0);

// The page on show ends with the group that it stands in, the others with the selector.
extern "C" void *selector_free()
{
    ZL_RECEIVER(SELECTOR);
    watch(self->page, nullptr);
    for (GROUP *page : pages_of(self))
        if (!page->group) send(page, "delete");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Selector, "free", selector_free, 0);

/// Adds a page, and returns its new button, which has this size and the name of the page.
extern "C" void *selector_add_group(GROUP *page, double width, double height)
{
    ZL_RECEIVER(SELECTOR);
    if (!page) return self.fail("");
    BUTTON *button = send(Button, "new-instance", "update", page, page->name);
    if (!button) return self.done(nullptr);
    send(button, "set-pref-size", width, height);
    send(button, "set-redraw-flag", 0);
    send(self, "add-inter", button);
    send(button, "set-action", "selector-action");
    return self.done(button);
}
ZL_METHOD(Selector, "add-group", selector_add_group, 0);

// ---- the page on show

/// Shows a page in place of the one before, or none for NULL. The buttons stay as they are.
extern "C" void *selector_select_group(GROUP *page)
{
    ZL_RECEIVER(SELECTOR);
    GROUP *place = self->group;
    if (self->page) {
        place = self->page->group;
        if (place) send(place, "remove-inter", self->page);
    }
    watch(self->page, page);
    if (page && place) send(place, "add-inter", page);
    return self.done();
}
ZL_METHOD(Selector, "select-group", selector_select_group, 0);

/// Shows the page of a button, and marks the button.
extern "C" void *selector_active_this(BUTTON *button)
{
    ZL_RECEIVER(SELECTOR);
    if (!button) return self.done(nullptr);
    send(self, "select-group", page_of(as_item(button)));
    return self.done(send(self, "^active-this", button));
}
ZL_METHOD(Selector, "active-this", selector_active_this, 0);

// A page that was chosen before the selector had a place appears together with it.
extern "C" void *selector_def_add_inter_action()
{
    ZL_RECEIVER(SELECTOR);
    send(self, "send-add-inter-action");
    if (self->page && !self->page->group && self->group) send(self->group, "add-inter", self->page);
    return self.done();
}
ZL_METHOD(Selector, "def-add-inter-action", selector_def_add_inter_action, 0);

/// Lays out all pages that are as large as possible, so that recorded clicks find their items.
extern "C" void *selector_calc_groups()
{
    ZL_RECEIVER(SELECTOR);
    std::vector<GROUP *> largest = pages_of(self);
    std::erase_if(largest, [](const GROUP *page) {
        return page->pref_size[0] != MENU_MAX_SIZE && page->pref_size[1] != MENU_MAX_SIZE;
    });
    if (largest.empty()) return self.done();
    GROUP *shown = self->page;
    send(self, "select-group", nullptr);
    for (GROUP *page : largest) send(self, "select-group", page);
    send(self, "select-group", shown);
    return self.done();
}
ZL_METHOD(Selector, "calc-groups", selector_calc_groups, 0);

// The action of the page buttons.
extern "C" void *button_selector_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    Held held(self);
    send(self, "radio-action", event);
    if (!self->group) return self.fail("");
    GROUP *page = page_of(as_item(self));
    send(self->group, "select-group", page);
    if (page && page->action) send_stored(page, page->action, event);
    return self.done();
}
ZL_METHOD(Button, "selector-action", button_selector_action, 0);

// ---- what concerns hidden pages, too

extern "C" void *selector_path_to_item(const char *path)
{
    ZL_RECEIVER(SELECTOR);
    if (g_strempty(path)) return self.done(nullptr);
    if (ITEM *found = send(self, "^path-to-item", path)) return self.done(found);
    for (GROUP *page : pages_of(self))
        if (ITEM *found = send(page, "path-to-item", path)) return self.done(found);
    return self.done(nullptr);
}
ZL_METHOD(Selector, "path-to-item", selector_path_to_item, 0);

extern "C" void *selector_set_redraw_flag(int flag)
{
    ZL_RECEIVER(SELECTOR);
    send(self, "^set-redraw-flag", flag);
    for (GROUP *page : pages_of(self)) send(page, "set-redraw-flag", flag);
    return self.done();
}
ZL_METHOD(Selector, "set-redraw-flag", selector_set_redraw_flag, 0);

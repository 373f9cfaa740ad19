// Items that stay in the control window for as long as a display method registers them in every
// frame:
//
//     send(manager, "display-item", surface_display, ruler, nullptr);
#include <algorithm>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

constexpr int last_option = 5;

struct Entry {
    const void *key; // of the display method
    ITEM *item;      // held
    MANAGER *manager;
    bool used; // registered in this frame
};

std::vector<Entry> &entries = *new std::vector<Entry>;

bool is_registered(const ITEM *item)
{
    return std::ranges::find(entries, item, &Entry::item) != entries.end();
}

void manager_freed(INSTANCE *manager, void *item);

// Somebody deleted the item more often than he held it.
void item_freed(INSTANCE *item, void *manager)
{
    forget(manager, manager_freed, item);
    std::erase_if(entries, [item](const Entry &entry) { return (void *)entry.item == item; });
}

// The entry's reference is the caller's now.
ITEM *take_out(std::vector<Entry>::iterator place)
{
    const Entry entry = *place;
    entries.erase(place);
    forget(entry.item, item_freed, entry.manager);
    forget(entry.manager, manager_freed, entry.item);
    return entry.item;
}

void manager_freed(INSTANCE *manager, void *item)
{
    auto place = std::ranges::find_if(entries, [&](const Entry &entry) {
        return entry.item == item && (const void *)entry.manager == manager;
    });
    if (place != entries.end()) send(take_out(place), "delete");
}

} // namespace

/// Shows an item for the display method with the given key, until a frame is drawn in which the
/// method does not register it again. The manager holds a reference so long. The third argument is
/// not used; the option lies between 0 and 5.
extern "C" void *manager_display_item_for_opt(const void *key, ITEM *item, void *, int option)
{
    ZL_RECEIVER(MANAGER);
    if (option < 0) return self.fail("manager_display_item_for_opt: opt < 0");
    if (option > last_option) return self.fail("manager_display_item_for_opt: opt > 5");
    if (!item) return self.fail("manager_display_item: no item");
    for (Entry &entry : entries) {
        if (entry.key != key || entry.item != item) continue;
        entry.used = true;
        return self.done();
    }
    const bool is_shown = is_registered(item); // for another method
    entries.push_back({key, item, self, true});
    item->refcount++;
    when_freed(item, item_freed, static_cast<MANAGER *>(self));
    when_freed(self, manager_freed, item);
    if (!is_shown) send(self, "add-inter", item);
    return self.done();
}
ZL_METHOD(Manager, "display-item-for-opt", manager_display_item_for_opt, 0);

/// "display-item-for-opt" with option 0.
extern "C" void *manager_display_item(const void *key, ITEM *item, void *unused)
{
    ZL_RECEIVER(MANAGER);
    return self.done(send(self, "display-item-for-opt", key, item, unused, 0));
}
ZL_METHOD(Manager, "display-item", manager_display_item, 0);

int mgr_disp_item_reset(void)
{
    for (Entry &entry : entries) entry.used = false;
    return 0;
}

int mgr_disp_item_clean(MANAGER *manager)
{
    for (;;) {
        auto place = std::ranges::find(entries, false, &Entry::used);
        if (place == entries.end()) return 0;
        ITEM *item = take_out(place);
        GROUP *group = nullptr;
        if (!is_registered(item)) {
            group = item->group;
            send(manager, "remove-inter", item);
        }
        send(item, "delete");
        if (group) send(group, "calc-inter");
    }
}

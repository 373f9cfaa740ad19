// Family lists: objects under small numbers.
#include "zolpa/widgets/family.h"

#include <algorithm>

#include "zolpa/kernel/memory.h"

namespace
{

bool resize_slots(FAM *family, int count)
{
    const long size = sizeof *family->slots;
    void *slots = nullptr;
    if (count)
        slots = g_mem_realloc(family->slots, family->slot_count * size, count * size);
    else if (family->slots)
        g_mem_free(family->slots, family->slot_count * size);
    if (count && !slots) return false;
    family->slots = static_cast<FAM_ENTRY **>(slots);
    family->slot_count = count;
    return true;
}

FAM_ENTRY *entry_of(const FAM *family, int id)
{
    return id >= 0 && id < family->slot_count ? family->slots[id] : nullptr;
}

void *move_cursor(FAM *family, FAM_ENTRY *entry)
{
    family->cursor = entry;
    return entry ? entry->object : nullptr;
}

} // namespace

FAM *g_fam_new()
{
    auto *family = static_cast<FAM *>(g_mem_alloc(sizeof(FAM)));
    if (family) *family = {};
    return family;
}

void g_fam_free(FAM *family)
{
    if (!family) return;
    while (family->newest) g_fam_remove_id(family, family->newest->id);
    resize_slots(family, 0);
    g_mem_free(family, sizeof *family);
}

int g_fam_add(FAM *family, void *object, int *id)
{
    if (!family->newest) resize_slots(family, 0);
    FAM_ENTRY **slots = family->slots;
    const int free_slot = int(std::find(slots, slots + family->slot_count, nullptr) - slots);
    if (free_slot == family->slot_count && !resize_slots(family, free_slot + 1)) return 0;
    auto *entry = static_cast<FAM_ENTRY *>(g_mem_alloc(sizeof(FAM_ENTRY)));
    family->slots[free_slot] = entry;
    if (!entry) return 0;
    *entry = {free_slot, family->newest, nullptr, object};
    (family->newest ? family->newest->previous : family->oldest) = entry;
    family->newest = entry;
    if (id) *id = free_slot;
    return 1;
}

void *g_fam_remove_id(FAM *family, int id)
{
    FAM_ENTRY *entry = entry_of(family, id);
    if (!entry) return nullptr;
    (entry->previous ? entry->previous->next : family->newest) = entry->next;
    (entry->next ? entry->next->previous : family->oldest) = entry->previous;
    family->slots[id] = nullptr;
    if (family->cursor == entry) family->cursor = nullptr;
    void *object = entry->object;
    g_mem_free(entry, sizeof *entry);
    return object;
}

int g_fam_remove_object(FAM *family, const void *object)
{
    const FAM_ENTRY *entry = family->newest;
    while (entry && entry->object != object) entry = entry->next;
    const int id = entry ? entry->id : -1;
    g_fam_remove_id(family, id);
    return id;
}

void *g_fam_get_object(const FAM *family, int id)
{
    const FAM_ENTRY *entry = entry_of(family, id);
    return entry ? entry->object : nullptr;
}

void *g_fam_get_first_object(FAM *family)
{
    return move_cursor(family, family->newest);
}

void *g_fam_get_next_object(FAM *family)
{
    return move_cursor(family, family->cursor ? family->cursor->next : nullptr);
}

void *g_fam_get_last_object(FAM *family)
{
    return move_cursor(family, family->oldest);
}

void *g_fam_get_prev_object(FAM *family)
{
    return move_cursor(family, family->cursor ? family->cursor->previous : nullptr);
}

int g_fam_get_number_of_entries(const FAM *family)
{
    return family->slot_count;
}

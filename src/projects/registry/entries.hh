// What the five lists of a project hold. Entries live as long as their project, that is for ever.
#pragma once

#include <string>
#include <vector>

#include "projects/project.hh"

namespace zl
{

// A class or an add-on: given by its variable, or by a name that is looked up at the first use.
struct ClassLink {
    CLASS **variable = nullptr;
    std::string name = {};
    CLASS *found = nullptr;

    CLASS *get() const { return variable ? *variable : found; }
    bool needs_lookup() const { return !variable && !found; }
};

struct RequiredEntry {
    std::string name;
    PROJECT *project = nullptr;
};

struct ClassEntry {
    struct AddonUse {
        ClassLink addon;
        int offset;
    };
    ClassLink superclass;
    CLASS **variable;
    std::string name;
    int instance_size;
    std::vector<AddonUse> addons = {};
};

struct AddonEntry {
    ClassLink base;
    CLASS **variable;
    std::string name;
    int data_size;
    CLASS **parent = nullptr;
    int shared = 0;
};

struct MethodEntry {
    ClassLink isa;
    std::string name;
    ZL_CODE function;
    int flags = changes;
    unsigned signature = 0;
    bool added = false;
};

struct ItemEntry {
    ITEM *item; // NULL once somebody has freed it
    const void *row;
    int page;
};

template <class Entry> Entry *append(G_LIST *list, Entry entry)
{
    auto *kept = new Entry(std::move(entry));
    g_list_add_tail(list, kept);
    return kept;
}

ItemEntry *append_item(PROJECT *project, ITEM *item, const void *row, int page);

// Hands an item to the standard manager.
void show_item(const ItemEntry &entry);

// Whether the message line tells of the project while it is added.
inline bool has_imprint(const PROJECT *project)
{
    return project->version >= 0 || !g_strempty(project->date) || !g_strempty(project->author);
}

} // namespace zl

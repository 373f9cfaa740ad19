// The texts that lists show.
#include "widgets/lists/string_list.hh"

#include <algorithm>
#include <cstring>

namespace
{

// What stands in front is ordered by itself.
bool stands_in_front(const char *string, int mode)
{
    size_t length = strlen(string);
    char mark = mode == LIST_SLASH_FIRST ? '/' : mode == LIST_PARENTHESIS_FIRST ? ')' : 0;
    return mark && length && string[length - 1] == mark;
}

bool comes_before(const char *entry, const char *string, int mode)
{
    if (mode < LIST_SORTED || mode > LIST_PARENTHESIS_FIRST) return true;
    bool entry_in_front = stands_in_front(entry, mode);
    if (entry_in_front != stands_in_front(string, mode)) return entry_in_front;
    return strcmp(entry, string) < 0;
}

STRING_LIST *new_node(const char *string, int key)
{
    auto *node = static_cast<STRING_LIST *>(g_mem_alloc(sizeof(STRING_LIST)));
    if (node) *node = {nullptr, g_strdup(string ? string : ""), key};
    return node;
}

void free_node(STRING_LIST *node)
{
    g_strfree(node->string);
    g_mem_free(node, sizeof *node);
}

} // namespace

char *g_string_list_add_in(STRING_LIST **list, const char *string, int key, int mode)
{
    STRING_LIST *node = new_node(string, key);
    if (!node) return nullptr;
    while (*list && comes_before((*list)->string, node->string, mode)) list = &(*list)->next;
    node->next = *list;
    *list = node;
    return node->string;
}

int g_string_list_delete_one(STRING_LIST **list, const char *string)
{
    while (*list && strcmp((*list)->string, string) != 0) list = &(*list)->next;
    STRING_LIST *node = *list;
    if (!node) return 0;
    *list = node->next;
    free_node(node);
    return 1;
}

void g_string_list_delete_all(STRING_LIST **list)
{
    while (STRING_LIST *node = *list) {
        *list = node->next;
        free_node(node);
    }
}

void g_string_list_find_match(const STRING_LIST *first, const char *prefix, char **first_match,
                              char **last_match, int *common)
{
    const size_t length = strlen(prefix);
    *first_match = *last_match = nullptr;
    *common = 0;
    for (const STRING_LIST *node = first; node; node = node->next) {
        if (strncmp(node->string, prefix, length) != 0) continue;
        if (!*first_match) {
            *first_match = node->string;
            *common = static_cast<int>(strlen(node->string));
        }
        *last_match = node->string;
        int same = 0;
        while (same < *common && node->string[same] == (*first_match)[same]) same++;
        *common = same;
    }
}

// ---- with an index

STRING_LIST *zl::add_entry(STRING_LIST **list, STRING_INDEX &index, const char *string, int key,
                           int mode)
{
    STRING_LIST *node = new_node(string, key);
    if (!node) return nullptr;
    auto &entries = index.entries;
    auto stands_before = [&](const STRING_LIST *entry) {
        return comes_before(entry->string, node->string, mode);
    };
    if (entries.empty()) index.order = mode;
    auto place = index.order == mode
                     ? std::partition_point(entries.begin(), entries.end(), stands_before)
                     : std::find_if_not(entries.begin(), entries.end(), stands_before);
    if (index.order != mode) index.order = LIST_APPEND;
    if (place != entries.begin()) list = &place[-1]->next;
    node->next = *list;
    *list = node;
    entries.insert(place, node);
    return node;
}

void zl::remove_entry(STRING_LIST **list, STRING_INDEX &index, size_t number)
{
    if (number > 0) list = &index.entries[number - 1]->next;
    *list = index.entries[number]->next;
    free_node(index.entries[number]);
    index.entries.erase(index.entries.begin() + ptrdiff_t(number));
}

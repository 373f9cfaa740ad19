// The texts that lists show.
#include <cstring>

#include "kernel/class.hh"
#include "zolpa/lists.h"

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

void free_node(STRING_LIST *node)
{
    g_strfree(node->string);
    g_mem_free(node, sizeof *node);
}

} // namespace

char *g_string_list_add_in(STRING_LIST **list, const char *string, int key, int mode)
{
    auto *node = static_cast<STRING_LIST *>(g_mem_alloc(sizeof(STRING_LIST)));
    if (!node) return nullptr;
    *node = {nullptr, g_strdup(string), key};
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

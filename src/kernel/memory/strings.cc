// Kernel strings: each occupies a block of exactly its length plus one byte.
#include <cstring>

#include "zolpa/kernel/memory.h"

char *g_strdup(const char *text)
{
    return g_strchange(nullptr, text);
}
char *g_krnl_strdup(const char *text)
{
    return g_strdup(text);
}

char *g_strfree(char *text)
{
    if (text) g_mem_free(text, strlen(text) + 1);
    return nullptr;
}

char *g_strchange(char *old, const char *text)
{
    if (!text) text = "";
    size_t size = strlen(text) + 1, old_size = old ? strlen(old) + 1 : 0;
    bool part_of_old = old && text >= old && text < old + old_size;
    if (part_of_old) memmove(old, text, size);
    auto *changed = static_cast<char *>(g_mem_realloc(old, old_size, size));
    if (changed && !part_of_old) memcpy(changed, text, size);
    return changed;
}

char *g_strcat(char *text, const char *tail)
{
    if (!tail) tail = "";
    size_t length = text ? strlen(text) : 0, added = strlen(tail) + 1;
    bool own_end = text && tail + added == text + length + 1; // moves with the text
    auto *joined = static_cast<char *>(g_mem_realloc(text, text ? length + 1 : 0, length + added));
    if (joined) memmove(joined + length, own_end ? joined + length + 1 - added : tail, added);
    return joined;
}

char *g_strcut(char *text, int length)
{
    if (!text || length < 0 || strlen(text) < static_cast<size_t>(length)) return text;
    auto *cut = static_cast<char *>(g_mem_realloc(text, strlen(text) + 1, length + 1));
    if (cut) cut[length] = '\0';
    return cut;
}

int g_strempty(const char *text)
{
    return !text || !*text;
}

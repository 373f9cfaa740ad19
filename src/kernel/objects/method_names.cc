// The codes of method names: a number for every distinct name, and the form in which objects store
// names.
#include <cstring>
#include <ctime>
#include <string>
#include <string_view>
#include <unordered_map>

#include "kernel/objects/exported.hh"
#include "kernel/objects/method_table.hh"

namespace
{

constexpr int code_mask = (1 << 21) - 1;

// Codes hold for this process only. They start at the clock, so that nobody stores them.
int next_code()
{
    static int last = 0;
    last = (last ? last + 1 : static_cast<int>(time(nullptr))) & code_mask;
    if (!last) last = 1; // 0 stands for a name without a code
    return last;
}

struct TextHash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

int registered_code(std::string_view name)
{
    static auto &codes = *new std::unordered_map<std::string, int, TextHash, std::equal_to<>>;
    auto known = codes.find(name);
    if (known == codes.end()) known = codes.emplace(name, next_code()).first;
    return known->second;
}

} // namespace

const char *zl::skip_prefixes(const char *name)
{
    if (name[0] == '@')
        if (const char *colon = strchr(name, ':')) name = colon + 1;
    return name + strspn(name, "~=^");
}

int zl::code_of(const char *name)
{
    return has_code(name) ? read_code(name) : registered_code(skip_prefixes(name));
}

int g_get_string_mhcode(const char *name)
try {
    return zl::code_of(name);
} catch (...) {
    return zl::without_memory(__func__);
}

char *g_convert_method(const char *name)
try {
    if (!name) return nullptr;
    if (zl::has_code(name)) return g_strdup(name);
    int code = zl::code_of(name);
    size_t length = strlen(name) + 1;
    char *coded = static_cast<char *>(g_mem_alloc(zl::code_length + length));
    if (!coded) return nullptr;
    coded[0] = '#';
    for (int byte = 1; byte <= 3; byte++) coded[byte] = 0x80 | (code >> (21 - 7 * byte) & 0x7F);
    memcpy(coded + zl::code_length, name, length);
    return coded;
} catch (...) {
    return zl::without_memory(__func__);
}

const char *g_strip_method(const char *name)
{
    return name && zl::has_code(name) ? name + zl::code_length : name;
}

// The codes of method names: a number for every distinct name, the form in which objects store
// names, and the cache that knows literal names by their address.
#include <cstring>
#include <ctime>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kernel/method_table.hh"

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

int registered_code(const char *name)
{
    static auto &codes = *new std::unordered_map<std::string, int>;
    int &code = codes[name];
    if (!code) code = next_code();
    return code;
}

const char *skip_prefixes(const char *name)
{
    if (name[0] == '@')
        if (const char *colon = strchr(name, ':')) name = colon + 1;
    return name + strspn(name, "~=^");
}

// Literal names by their address: a table with open addressing, at most half full.
class LiteralCodes
{
public:
    int &at(const char *literal)
    {
        if (2 * used >= slots.size()) grow();
        Slot &slot = find(literal);
        if (!slot.literal) {
            slot.literal = literal;
            used++;
        }
        return slot.code;
    }
    void clear()
    {
        slots.assign(slots.size(), Slot());
        used = 0;
    }

private:
    struct Slot {
        const char *literal = nullptr;
        int code = 0;
    };
    Slot &find(const char *literal)
    {
        size_t mask = slots.size() - 1;
        size_t place = reinterpret_cast<size_t>(literal) * 0x9E3779B97F4A7C15u >> 40 & mask;
        while (slots[place].literal && slots[place].literal != literal) place = (place + 1) & mask;
        return slots[place];
    }
    void grow()
    {
        std::vector<Slot> old = std::move(slots);
        slots.assign(old.empty() ? 4096 : 2 * old.size(), Slot());
        for (const Slot &slot : old)
            if (slot.literal) find(slot.literal) = slot;
    }
    std::vector<Slot> slots;
    size_t used = 0;
};

LiteralCodes &literal_codes = *new LiteralCodes;

} // namespace

int g_get_string_mhcode(const char *name)
{
    return zl::has_code(name) ? zl::read_code(name) : registered_code(skip_prefixes(name));
}

int g_get_mhcode(const char *literal)
{
    int &code = literal_codes.at(literal);
    if (!code) code = g_get_string_mhcode(literal);
    return code;
}

void g_flush_const_method_cache(void)
{
    literal_codes.clear();
}

char *g_convert_method(const char *name)
{
    if (!name) return nullptr;
    if (zl::has_code(name)) return g_strdup(name);
    int code = g_get_string_mhcode(name);
    size_t length = strlen(name) + 1;
    char *coded = static_cast<char *>(g_mem_alloc(zl::code_length + length));
    if (!coded) return nullptr;
    coded[0] = '#';
    for (int byte = 1; byte <= 3; byte++) coded[byte] = 0x80 | (code >> (21 - 7 * byte) & 0x7F);
    memcpy(coded + zl::code_length, name, length);
    return coded;
}

const char *g_strip_method(const char *name)
{
    return name && zl::has_code(name) ? name + zl::code_length : name;
}

// "parse" of the resource device: walks the resource text to one section and sends every value of
// it to a receiver.
//
//     # a comment
//     Section = {
//         flag;
//         numbers = 1, 2.5;
//         text = "begins here, "
//                "ends here";
//         group = { ... }
//         INCLUDE = "/Other";
//     }
#include <cctype>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <utility>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

constexpr size_t longest_word = 255;

// Limits for texts that include themselves, are nested without end or full of errors.
constexpr int most_levels = 64;
constexpr int most_includes = 1000;
constexpr int most_reports = 100;
constexpr int deepest_group = 100;

bool is_space(char c)
{
    return isspace(static_cast<unsigned char>(c));
}
bool is_punctuation(char c)
{
    return ispunct(static_cast<unsigned char>(c));
}

enum class Outcome { failed, not_found, good };

// The walk of one "parse". Its position lies in the level, where reports and nested parses look for
// it. Every function that reads something answers false after a report, or when the receiver wants
// no more.
class Walk
{
public:
    // `includer` is the walk whose INCLUDE statement began this one, or NULL.
    Walk(RESOURCEDEV *device, RC_LEVEL *level, const void *receiver, const Walk *includer)
        : device(device), level(level), receiver(receiver), includer(includer),
          cursor(level->cursor)
    {
    }
    void run(std::string_view section);

private:
    // The text may change whenever the receiver runs: it is never kept, and read within its bounds.
    char at(long position) const
    {
        return position < device->text_length ? device->text[position] : '\0';
    }
    char here() const { return at(cursor); }
    bool fail(const char *message) { return fail(message, cursor); }
    bool fail(const char *message, long position);

    void skip_layout();
    bool step_past(char expected);
    bool value_list_ends();
    std::string read_word();
    bool read_escape(std::string &text);
    std::optional<std::string> read_string();
    std::string read_number_text();

    bool group(std::string_view rest);
    bool statement(std::string_view rest);
    bool include(std::string_view rest);
    bool is_in_progress() const;
    bool is_on_the_way() const;
    bool strings(const std::string &identifier);
    bool numbers(const std::string &identifier);
    bool deliver(const std::string &identifier, void *value, int type, int index, bool continued);

    bool skip_value(int depth);
    bool skip_group(int depth);
    bool skip_strings();
    bool skip_numbers();

    RESOURCEDEV *device;
    RC_LEVEL *level;
    const void *receiver;
    const Walk *includer;
    long &cursor;
    long group_start = -1; // of the innermost group that the walk is in
};

Outcome parse_section(RESOURCEDEV *device, const char *path, const void *receiver,
                      const char *method, void *data, const Walk *includer);

bool Walk::fail(const char *message, long position)
{
    device->reports++;
    send(device, "print-error", message, device->text ? device->text + position : nullptr);
    return false;
}

// ---- words

// Passes white space and the lines that begin with '#'.
void Walk::skip_layout()
{
    for (;; cursor++) {
        if (here() == '#' && (cursor == 0 || at(cursor - 1) == '\n'))
            while (here() && here() != '\n') cursor++;
        if (!is_space(here())) return;
    }
}

bool Walk::step_past(char expected)
{
    skip_layout();
    if (here() != expected) return false;
    cursor++;
    return true;
}

// The last list of the text needs no semicolon.
bool Walk::value_list_ends()
{
    return step_past(';') || !here();
}

std::string Walk::read_word()
{
    std::string word;
    for (; here() && !is_space(here()) && (here() == '_' || !is_punctuation(here())); cursor++)
        if (word.size() < longest_word) word += here();
    return word;
}

// Behind a backslash: the code of a character in two hexadecimal or three octal digits, 'n' or 't',
// or any character that stands for itself. A newline is left out.
bool Walk::read_escape(std::string &text)
{
    char c = here();
    if (!c) return false;
    cursor++;
    const char digits[] = {c, here(), at(cursor + 1), '\0'};
    bool hexadecimal = tolower(c) == 'x' && strspn(digits + 1, "0123456789abcdefABCDEF") == 2;
    bool octal = strspn(digits, "0123456789") == 3;
    if (hexadecimal || octal) {
        text += static_cast<char>(hexadecimal ? strtol(digits + 1, nullptr, 16)
                                              : strtol(digits, nullptr, 8));
        cursor += 2;
    } else if (c != '\n') {
        text += c == 'n' ? '\n' : c == 't' ? '\t' : c;
    }
    return true;
}

// A string in quotes, together with those that follow it without a comma.
std::optional<std::string> Walk::read_string()
{
    std::string text;
    if (here() != '"') return {};
    while (here() == '"') {
        cursor++;
        for (char c; (c = here()) != '"';) {
            if (!c) return {};
            cursor++;
            if (c != '\\')
                text += c;
            else if (!read_escape(text))
                return {};
        }
        cursor++;
        skip_layout();
    }
    return text;
}

std::string Walk::read_number_text()
{
    std::string text;
    auto belongs = [](char c) {
        return c && !is_space(c) && (strchr("-.+", c) || !is_punctuation(c));
    };
    for (; belongs(here()); cursor++) text += here();
    return text;
}

// ---- values

bool Walk::deliver(const std::string &identifier, void *value, int type, int index, bool continued)
{
    RC_ITEM item = {device, identifier.c_str(), value, type, index, 1, continued};
    return bool(send(receiver, level->method, &item, level->data));
}

bool Walk::strings(const std::string &identifier)
{
    for (int index = 0; !value_list_ends(); index++) {
        std::optional<std::string> text = read_string();
        if (!text) return fail("string format error");
        bool continued = step_past(',');
        if (!deliver(identifier, text->data(), RC_STRING, index, continued)) return false;
    }
    return true;
}

// An int when every character belongs to one that fits, otherwise a double.
bool Walk::numbers(const std::string &identifier)
{
    for (int index = 0; !value_list_ends(); index++) {
        std::string text = read_number_text();
        char *end;
        double real = parse_number(text.c_str(), &end);
        if (text.size() > longest_word || end == text.c_str()) return fail("float format error");
        long whole = strtol(text.c_str(), &end, 10);
        bool is_int = !*end && whole >= INT_MIN && whole <= INT_MAX;
        int integer = is_int ? static_cast<int>(whole) : 0;
        bool continued = step_past(',');
        if (!(is_int ? deliver(identifier, &integer, RC_INT, index, continued)
                     : deliver(identifier, &real, RC_DOUBLE, index, continued)))
            return false;
    }
    return true;
}

// Whether this INCLUDE statement, of which the string has been read, led here.
bool Walk::is_in_progress() const
{
    for (const RC_LEVEL *other : entries<RC_LEVEL>(device->levels))
        if (other != level && other->cursor == cursor) return true;
    return false;
}

// Whether an INCLUDE statement of the same group led here, without a receiver in between.
bool Walk::is_on_the_way() const
{
    const Walk *walk = includer;
    while (walk && walk->group_start != group_start) walk = walk->includer;
    return walk;
}

// Sends the values of another section to the same receiver. Above the section looked for, that
// other section may have a part of the same name, and need not. The way to it may lead through this
// group again, whose INCLUDE statements are then passed over.
bool Walk::include(std::string_view rest)
{
    std::optional<std::string> path = read_string();
    if (!path || path->empty()) return fail("include path string format error");
    if (path->back() != '/') *path += '/';
    bool pass_over = !rest.empty() && is_on_the_way();
    if (path->size() + rest.size() + 1 > longest_word || (rest.empty() && is_in_progress()) ||
        (!pass_over && ++device->includes > most_includes))
        return fail("include path too long or too many recursion levels");
    if (!pass_over) {
        *path += rest;
        Outcome outcome =
            parse_section(device, path->c_str(), receiver, level->method, level->data, this);
        if (outcome == Outcome::failed || (outcome == Outcome::not_found && rest.empty()))
            return fail("can't process INCLUDE");
        if (outcome == Outcome::good) level->found = 1;
    }
    return step_past(';') || fail("; expected");
}

// ---- statements. `rest` is the path from here to the section, empty inside the section.

bool Walk::group(std::string_view rest)
{
    long outer_start = std::exchange(group_start, cursor++);
    while (!step_past('}')) {
        if (!here()) return fail("Can't find match for '{'", group_start);
        if (!statement(rest)) return false;
    }
    group_start = outer_start;
    return true;
}

bool Walk::statement(std::string_view rest)
{
    // A text that goes round in circles, or is no resource text at all, ends all walks.
    if (device->includes > most_includes || device->reports > most_reports) {
        level->error = 1;
        return false;
    }
    if (rest.empty()) level->found = 1;
    skip_layout();
    std::string identifier = read_word();
    if (identifier.empty()) return fail("identifier expected");
    if (step_past(';')) {
        int flag = 1;
        return !rest.empty() || deliver(identifier, &flag, RC_INT, 0, false);
    }
    if (!step_past('=')) return fail("= expected");
    skip_layout();

    if (here() == '"' && identifier == "INCLUDE") return include(rest);
    if (rest.empty()) {
        if (here() == '"') return strings(identifier);
        if (here() != '{') return numbers(identifier);
        if (!deliver(identifier, nullptr, RC_GROUP, 0, false)) return false;
    } else if (size_t name = rest.find('/'); here() == '{' && identifier == rest.substr(0, name)) {
        return group(rest.substr(name + 1));
    }
    skip_value(0); // reports what is wrong with it, and the walk goes on behind it
    return true;
}

void Walk::run(std::string_view section)
{
    skip_layout();
    if (here() == '{') {
        group(section);
        return;
    }
    do skip_layout();
    while (here() && statement(section));
}

// ---- values outside the section

bool Walk::skip_value(int depth)
{
    if (here() == '{') return skip_group(depth);
    return here() == '"' ? skip_strings() : skip_numbers();
}

bool Walk::skip_group(int depth)
{
    long brace = cursor++;
    if (depth > deepest_group) return fail("error skipping brace", brace);
    while (!step_past('}')) {
        if (!here()) return fail("Can't find match for '{'", brace);
        if (read_word().empty()) return fail("can't skip identifier");
        if (step_past(';')) continue;
        if (!step_past('=')) return fail("can't skip '='");
        skip_layout();
        if (!skip_value(depth + 1)) return fail("error skipping brace");
    }
    return true;
}

bool Walk::skip_strings()
{
    while (!step_past(';')) {
        if (!here()) return fail("Can't find match for \"");
        if (!read_string()) return fail("error skipping string");
        step_past(',');
    }
    return true;
}

bool Walk::skip_numbers()
{
    while (!step_past(';')) {
        if (!here()) return fail("End of File");
        std::string text = read_number_text();
        char *end;
        parse_number(text.c_str(), &end);
        if (end == text.c_str()) return fail("error skipping double");
        step_past(',');
    }
    return true;
}

// ---- paths

// The section's path from the top of the text, or from the group at hand when it begins with '='.
std::string section_path(const char *path, const RC_LEVEL *enclosing)
{
    std::string base = enclosing ? enclosing->path : "/";
    std::string section = !path || !*path  ? base
                          : path[0] == '/' ? path
                          : path[0] == '=' ? std::string("/") + (path + 1)
                                           : base + path;
    if (section.back() != '/') section += '/';
    return section;
}

// The level of a parse, which the device keeps until the parse ends.
class OpenLevel
{
public:
    OpenLevel(RESOURCEDEV *device, const char *path, const char *method, void *data)
        : device(device), level(static_cast<RC_LEVEL *>(g_mem_alloc(sizeof(RC_LEVEL))))
    {
        if (!level) throw std::bad_alloc();
        const RC_LEVEL *enclosing = top_level(device);
        const bool from_group = path && path[0] == '=' && enclosing;
        *level = {nullptr, from_group ? enclosing->cursor : 0, nullptr, 0, 0, device, data};
        level->path = g_strdup(section_path(path, enclosing).c_str());
        level->method = g_strdup(method ? method : "resource");
        if (level->path && level->method && g_list_add_head(device->levels, level)) return;
        free_level(level);
        throw std::bad_alloc();
    }
    ~OpenLevel()
    {
        if (!is_innermost()) return;
        g_list_rem_head(device->levels);
        free_level(level);
    }
    OpenLevel(const OpenLevel &) = delete;
    OpenLevel &operator=(const OpenLevel &) = delete;

    bool is_innermost() const { return top_level(device) == level; }
    RC_LEVEL *operator->() const { return level; }
    operator RC_LEVEL *() const { return level; }

private:
    RESOURCEDEV *device;
    RC_LEVEL *level;
};

Outcome parse_section(RESOURCEDEV *device, const char *path, const void *receiver,
                      const char *method, void *data, const Walk *includer)
{
    if (!device->text) return Outcome::not_found;
    if (!top_level(device)) device->includes = device->reports = 0;
    if (g_list_count_entries(device->levels) >= most_levels) {
        send(device, "print-error", "include path too long or too many recursion levels", nullptr);
        return Outcome::failed;
    }
    const OpenLevel level(device, path, method, data);
    const std::string section = level->path + 1;
    Walk(device, level, receiver, includer).run(section);

    if (!level.is_innermost()) {
        error("resourcedev_parse: recursion error");
        return Outcome::failed;
    }
    return level->error ? Outcome::failed : level->found ? Outcome::good : Outcome::not_found;
}

} // namespace

/// Sends every value of a section, such as "/Manager", to the receiver: `method`, or "resource" for
/// NULL, with an RC_ITEM and `data`. It goes on while the answers are not NULL. When a group was
/// sent, the path "=" means that group. Returns NULL when the section is missing or has an error.
extern "C" void *resourcedev_parse(const char *path, const void *receiver, const char *method,
                                   void *data)
{
    ZL_RECEIVER(RESOURCEDEV);
    // A receiver that deletes the device does so when the walk has ended.
    self->refcount++;
    const bool is_found = guarded("resourcedev_parse", [&] {
        return parse_section(self, path, receiver, method, data, nullptr) == Outcome::good;
    });
    if (self->refcount == 0) return self.done(send(self, "delete"));
    self->refcount--;
    return self.done_if(is_found);
}
ZL_METHOD(ResourceDev, "parse", resourcedev_parse, 0);

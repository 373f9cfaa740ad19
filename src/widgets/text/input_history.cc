// What the user typed into text fields, and the file that keeps it from one run to the next.
//
// A record of the file has three lines: the type of the variable and the lengths of the two texts
// that follow; the path of the field; what was typed.
#include "widgets/text/input_history.hh"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <deque>
#include <memory>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/system/text.hh"

using namespace zl;

int input_history::size = 100;
int input_history::save;

namespace
{

constexpr char file_name[] = ".zolpa_input_history";
constexpr int longest_text = 0x10000; // longer ones are damage

struct Entry {
    int type = dfDouble;
    bool in_progress = false;     // keeps what is being typed
    const INPUT *field = nullptr; // NULL until the field of a saved entry is found
    std::string path;             // of the field, when the entry is to be saved
    std::string text;
};

std::deque<Entry> entries; // the newest first
size_t position;

std::string path_of(INPUT *field)
{
    char *path = send(field, "get-item-path");
    std::string result = path ? path : "";
    g_strfree(path);
    return result;
}

bool belongs_to(Entry &entry, INPUT *field)
{
    if (!entry.field && !entry.path.empty() && entry.path == path_of(field)) entry.field = field;
    return entry.field == field;
}

void add_entry(Entry entry)
{
    while (!entries.empty() && int(entries.size()) >= input_history::size) entries.pop_back();
    entries.push_front(std::move(entry));
    position = 0;
}

// ---- the file

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

bool read_numbers(FILE *file, int (&numbers)[3])
{
    char line[64];
    if (!fgets(line, sizeof line, file)) return false;
    const char *at = line, *end = line + strlen(line);
    for (int &number : numbers) {
        auto [next, problem] = std::from_chars(at, end, number);
        char behind = &number == &numbers[2] ? '\n' : ' ';
        if (problem != std::errc() || next == end || *next != behind) return false;
        at = next + 1;
    }
    return at == end;
}

bool read_text(FILE *file, int length, std::string &text)
{
    if (length < 0 || length > longest_text) return false;
    text.resize(length);
    return fread(text.data(), 1, length, file) == size_t(length) && fgetc(file) == '\n';
}

bool read_entry(FILE *file, Entry &entry)
{
    int numbers[3];
    if (!read_numbers(file, numbers)) return false;
    entry.type = numbers[0];
    return read_text(file, numbers[1], entry.path) && read_text(file, numbers[2], entry.text);
}

bool is_saved(const Entry &entry)
{
    return !entry.in_progress && !entry.path.empty() && entry.path.size() <= longest_text &&
           entry.text.size() <= longest_text;
}

bool write_entries(FILE *file)
{
    for (auto entry = entries.rbegin(); entry != entries.rend(); entry++) {
        if (!is_saved(*entry)) continue;
        std::string head =
            format("%d %zu %zu\n", entry->type, entry->path.size(), entry->text.size());
        for (const std::string &part : {head, entry->path + "\n", entry->text + "\n"})
            fwrite(part.data(), 1, part.size(), file);
    }
    return !ferror(file);
}

} // namespace

// Whatever else has the name of the file, such as a pipe, is left alone.
void input_history::read()
{
    int descriptor = open(file_name, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0) return;
    struct stat status;
    bool is_file = fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
    File file(is_file ? fdopen(descriptor, "r") : nullptr, fclose);
    if (!file) {
        close(descriptor);
        return;
    }
    for (Entry entry; read_entry(file.get(), entry); entry = {}) add_entry(std::move(entry));
}

// The old file stays whole until the new one is complete.
void input_history::write()
{
    std::string name = format("%s.XXXXXX", file_name);
    int descriptor = mkstemp(name.data());
    if (descriptor < 0) return;
    FILE *file = fdopen(descriptor, "w");
    bool written = file && write_entries(file);
    if (file ? fclose(file) != 0 : close(descriptor) != 0) written = false;
    if (!written || rename(name.c_str(), file_name) != 0) unlink(name.c_str());
}

// ---- entries

void input_history::add(INPUT *field, const std::string &text)
{
    int type = field->vhdl->declaration_format;
    std::erase_if(entries, [&](Entry &entry) {
        return !entry.in_progress && entry.type == type && entry.text == text &&
               belongs_to(entry, field);
    });
    bool keep = save && field->vhdl->value;
    add_entry({type, false, field, keep ? path_of(field) : "", text});
}

void input_history::begin_edit(INPUT *field, const std::string &text)
{
    std::erase_if(entries, [](const Entry &entry) { return entry.in_progress; });
    // What the field shows before its first edit can be recalled, too.
    if (std::ranges::none_of(entries, [=](Entry &entry) { return belongs_to(entry, field); }))
        add(field, text);
    entries.push_front({field->vhdl->declaration_format, true, field, "", text});
    position = 0;
}

void input_history::end_edit(const INPUT *field)
{
    auto is_edit = [=](const Entry &entry) { return entry.in_progress && entry.field == field; };
    if (std::erase_if(entries, is_edit)) position = 0;
}

void input_history::go_to_newest()
{
    position = 0;
}

const std::string *input_history::recall(INPUT *field, Direction direction, bool any_field)
{
    if (entries.empty()) return nullptr;
    if (position >= entries.size()) position = entries.size() - 1;
    const bool older = direction == Direction::older;
    if (older && entries[position].in_progress) entries[position].text = field->text;
    const size_t end = older ? entries.size() - 1 : 0;
    while (position != end) {
        Entry &entry = entries[older ? ++position : --position];
        if (entry.type == field->vhdl->declaration_format && entry.text != field->text &&
            (any_field || belongs_to(entry, field)))
            return &entry.text;
    }
    return nullptr;
}

void input_history::forget(const INPUT *field)
{
    end_edit(field);
    for (Entry &entry : entries)
        if (entry.field == field) entry.field = nullptr;
}

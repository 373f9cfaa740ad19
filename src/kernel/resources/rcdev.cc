// ResourceDev: the resource text, the files that it was read from, and reports about errors in it.
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "kernel/system/text.hh"

using namespace zl;

/// The text of resource files, from which classes read their settings.
ZL_CLASS(ResourceDev, Device, RESOURCEDEV);

namespace
{

RESOURCEDEV *standard_device;

// ---- sources

RC_SOURCE *add_source(RESOURCEDEV *device, const char *name, long start = 0, long length = 0)
{
    auto *source = static_cast<RC_SOURCE *>(g_mem_alloc(sizeof(RC_SOURCE)));
    if (!source) return nullptr;
    *source = {g_strdup(name), start, length};
    g_list_add_tail(device->sources, source);
    return source;
}

void free_source(RC_SOURCE *source)
{
    g_strfree(source->name);
    g_mem_free(source, sizeof *source);
}

void forget_sources(RESOURCEDEV *device)
{
    while (void *source = g_list_rem_head(device->sources))
        free_source(static_cast<RC_SOURCE *>(source));
}

// What is left of a source's piece when the text was cut since.
std::string_view piece(const RESOURCEDEV *device, const RC_SOURCE *source)
{
    if (source->start >= device->text_length) return {};
    return std::string_view(device->text, device->text_length)
        .substr(source->start, source->length);
}

// ---- text

// Answers false, and leaves the text as it was, when there is no room.
bool append(RESOURCEDEV *device, const std::string &added)
{
    if (added.empty()) return true;
    char *text = device->text_length + added.size() < INT_MAX
                     ? g_strcat(device->text, added.c_str())
                     : nullptr;
    if (!text) return error("resourcedev: no memory for the resource text");
    device->text = text;
    device->text_length += added.size();
    return true;
}

void forget_text(RESOURCEDEV *device)
{
    device->text = g_strfree(device->text);
    device->text_length = 0;
}

std::string file_path(const char *name)
{
    const char *home = getenv("HOME");
    return name[0] == '~' && home ? std::string(home) + (name + 1) : name;
}

// Only plain files of plain text have an end and a content that can be joined with others.
std::optional<std::string> read_text(int file)
{
    struct stat info;
    if (fstat(file, &info) != 0 || !S_ISREG(info.st_mode) || info.st_size >= INT_MAX) return {};
    std::string text(info.st_size, '\0');
    size_t length = 0;
    while (length < text.size()) {
        ssize_t count = read(file, text.data() + length, text.size() - length);
        if (count < 0) return {};
        if (count == 0) break;
        length += count;
    }
    text.resize(length);
    if (text.find('\0') != text.npos) return {};
    return text;
}

// An earlier source with the same text.
RC_SOURCE *find_double(const RESOURCEDEV *device, const RC_SOURCE *source, const std::string &text)
{
    for (RC_SOURCE *earlier : entries<RC_SOURCE>(device->sources)) {
        if (earlier == source) break;
        if (earlier->length && piece(device, earlier) == text) return earlier;
    }
    return nullptr;
}

void read_source(RESOURCEDEV *device, RC_SOURCE *source)
{
    int file = open(file_path(source->name).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) {
        fprintf(stderr, "resourcedev_init: Cannot open \"%s\" for reading.\n", source->name);
        return;
    }
    std::optional<std::string> read = read_text(file);
    close(file);
    if (!read) error("can't read file");
    std::string text = read.value_or("");

    RC_SOURCE *earlier = find_double(device, source, text);
    if (earlier) {
        fprintf(stderr, "resourcedev_init: \"%s\" already read as \"%s\".\n", source->name,
                earlier->name);
        text.clear();
    }
    source->start = device->text_length;
    source->length = append(device, text + "\n") ? text.size() : 0;
}

// ---- error reports

// The source whose piece holds the position, or the blanks behind the piece. What stands before all
// files, the built-in text, counts for the first one.
const RC_SOURCE *source_at(const RESOURCEDEV *device, long position)
{
    const RC_SOURCE *found = nullptr;
    for (const RC_SOURCE *source : entries<RC_SOURCE>(device->sources))
        if (!found || (source->length && source->start <= position)) found = source;
    return found;
}

std::string source_names(const RESOURCEDEV *device)
{
    std::string names;
    for (const RC_SOURCE *source : entries<RC_SOURCE>(device->sources))
        names += (names.empty() ? "" : ", ") + std::string(source->name);
    return names;
}

// Column and line, from 1. In all lines but the first the column counts the newline before it.
void print_place(const RESOURCEDEV *device, long start, long position)
{
    long line = 1, line_start = start;
    for (long i = start; i <= position && i < device->text_length; i++)
        if (device->text[i] == '\n') line++, line_start = i;
    fprintf(stderr, "\tPosition is %ld/%ld\n", position + 1 - line_start, line);
}

} // namespace

void zl::free_level(RC_LEVEL *level)
{
    g_strfree(level->path);
    g_strfree(level->method);
    g_mem_free(level, sizeof *level);
}

// ---- life

/// Makes a device without text, which the caller owns. The user's settings are in that of
/// "get-stddev".
extern "C" void *resourcedev_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    RESOURCEDEV *device = send(self, "^new-instance", name);
    if (!device) return self.fail("resourcedev_new_instance: can't create instance");
    device->mode = 1;
    device->sources = send(G_List, "new-instance", "RcFileNames");
    device->levels = send(G_List, "new-instance", "RcPathStack");
    return self.done(device);
}
ZL_METHOD(ResourceDev, "new-instance", resourcedev_new_instance, 0);

extern "C" void *resourcedev_free()
{
    ZL_RECEIVER(RESOURCEDEV);
    while (void *level = g_list_rem_head(self->levels)) free_level(static_cast<RC_LEVEL *>(level));
    forget_sources(self);
    forget_text(self);
    send(self->levels, "delete");
    send(self->sources, "delete");
    if (standard_device == self) standard_device = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(ResourceDev, "free", resourcedev_free, METHOD_UPDATES);

static void copy_content(RESOURCEDEV *copy, const RESOURCEDEV *original)
{
    for (const RC_SOURCE *source : entries<RC_SOURCE>(original->sources))
        add_source(copy, source->name, source->start, source->length);
    if (original->text) append(copy, original->text);
    for (const RC_LEVEL *walked : entries<RC_LEVEL>(original->levels)) {
        auto *level = static_cast<RC_LEVEL *>(g_mem_alloc(sizeof(RC_LEVEL)));
        if (!level) return;
        *level = *walked;
        level->path = g_strdup(level->path);
        level->method = g_strdup(level->method);
        level->device = copy;
        g_list_add_tail(copy->levels, level);
    }
}

/// Returns a copy of this name with the same text and files. The caller owns it.
extern "C" void *resourcedev_softcopy(const char *name)
{
    ZL_RECEIVER(RESOURCEDEV);
    RESOURCEDEV *copy = send(self, "^softcopy", nullptr);
    if (!copy) return self.done(nullptr);
    if (name) send(copy, "set-name", name);
    copy_content(copy, self);
    return self.done(copy);
}
ZL_METHOD(ResourceDev, "softcopy", resourcedev_softcopy, METHOD_UPDATES);

/// Returns a copy with the same text and files. The caller owns it.
extern "C" void *resourcedev_hardcopy()
{
    ZL_RECEIVER(RESOURCEDEV);
    RESOURCEDEV *copy = send(self, "^hardcopy");
    if (copy) copy_content(copy, self);
    return self.done(copy);
}
ZL_METHOD(ResourceDev, "hardcopy", resourcedev_hardcopy, METHOD_UPDATES);

// ---- the standard device

/// Returns the device from which all classes read their settings. The first call reads `~/.zolparc`
/// and `./.zolparc`. It is not the caller's.
extern "C" void *resourcedev_get_stddev()
{
    ZL_RECEIVER(CLASS, on_class);
    if (standard_device) return self.done(standard_device);
    RESOURCEDEV *device = send(ResourceDev, "new-instance", "stddev");
    if (!device) return self.fail("resourcedev_get_stddev: can't create stddev");
    send(device, "append-string", "default zolparc", default_resources);
    send(device, "set-filename", "~/.zolparc");
    send(device, "append-filename", "./.zolparc");
    send(device, "init");
    send(device, "set-stddev");
    return self.done(standard_device);
}
ZL_METHOD(ResourceDev, "get-stddev", resourcedev_get_stddev, 0);

/// Makes this the device from which all classes read their settings.
extern "C" void *resourcedev_set_stddev()
{
    ZL_RECEIVER(RESOURCEDEV);
    standard_device = self;
    return self.done();
}
ZL_METHOD(ResourceDev, "set-stddev", resourcedev_set_stddev, 0);

// ---- sources and text

/// Makes this the only file that "init" reads.
extern "C" void *resourcedev_set_filename(const char *path)
{
    ZL_RECEIVER(RESOURCEDEV);
    forget_sources(self);
    if (!add_source(self, path)) return self.done(nullptr);
    return self.done();
}
ZL_METHOD(ResourceDev, "set-filename", resourcedev_set_filename, 0);

/// Adds a file to those that "init" reads.
extern "C" void *resourcedev_append_filename(const char *path)
{
    ZL_RECEIVER(RESOURCEDEV);
    if (!add_source(self, path)) return self.done(nullptr);
    return self.done();
}
ZL_METHOD(ResourceDev, "append-filename", resourcedev_append_filename, 0);

/// Appends a text. Reports about it call it "sym: " and the name.
extern "C" void *resourcedev_append_string(const char *name, const char *text)
{
    ZL_RECEIVER(RESOURCEDEV);
    std::string added = text ? text : "";
    long start = added.empty() ? 0 : self->text_length;
    if (!added.empty() && !append(self, added + "\n")) return self.done(nullptr);
    std::string source = format("sym: %s", name ? name : "");
    if (!add_source(self, source.c_str(), start, added.size())) return self.done(nullptr);
    return self.done();
}
ZL_METHOD(ResourceDev, "append-string", resourcedev_append_string, 0);

/// Takes away the text that came last, if it has this name, and otherwise returns NULL.
extern "C" void *resourcedev_remove_string(const char *name)
{
    ZL_RECEIVER(RESOURCEDEV);
    G_LIST_NODE *last = self->sources->tail;
    auto *source = last ? static_cast<RC_SOURCE *>(last->data) : nullptr;
    if (!source || source->name != format("sym: %s", name ? name : "")) return self.done(nullptr);
    // An empty text has no place of its own: nothing is cut for it.
    if (source->length && source->start < self->text_length) {
        self->text = g_strcut(self->text, source->start);
        self->text_length = source->start;
    }
    g_list_rem_tail(self->sources);
    free_source(source);
    return self.done();
}
ZL_METHOD(ResourceDev, "remove-string", resourcedev_remove_string, 0);

/// Empties the text. The list of files stays.
extern "C" void *resourcedev_reset()
{
    ZL_RECEIVER(RESOURCEDEV);
    forget_text(self);
    for (RC_SOURCE *source : entries<RC_SOURCE>(self->sources)) source->start = source->length = 0;
    return self.done();
}
ZL_METHOD(ResourceDev, "reset", resourcedev_reset, 0);

/// Reads all files of the list and appends them to the text. Those that can't be opened are
/// reported and passed over.
extern "C" void *resourcedev_init()
{
    ZL_RECEIVER(RESOURCEDEV);
    long length = self->text_length;
    for (RC_SOURCE *source : entries<RC_SOURCE>(self->sources)) read_source(self, source);
    if (self->text_length == length) fprintf(stderr, "resourcedev_init: No resources found\n");
    return self.done();
}
ZL_METHOD(ResourceDev, "init", resourcedev_init, 0);

/// Reports an error at a place in the text, for NULL where the innermost "parse" stands, and stops
/// that.
extern "C" void *resourcedev_print_error(const char *message, const char *place)
{
    ZL_RECEIVER(RESOURCEDEV);
    RC_LEVEL *level = top_level(self);
    if (!level) fprintf(stderr, "rcd_stat: NULL return value!!\n");
    long position = place ? place - self->text : level ? level->cursor : 0;
    if (position < 0 || position > self->text_length) position = 0;
    const RC_SOURCE *source = source_at(self, position);
    long start = source && source->start <= position ? source->start : 0;
    fprintf(stderr,
            "ZOLPA: error in file \"%s\" at char %ld\nloaded files: \"%s\", total pos %ld\n"
            "\tstopped processing of file\n\t%s\n",
            source ? source->name : "", position - start, source_names(self).c_str(), position,
            message);
    print_place(self, start, position);
    if (level) level->error = 1;
    return self.done();
}
ZL_METHOD(ResourceDev, "print-error", resourcedev_print_error, 0);

// FileList, the list from which the user chooses a file: its current directory, which several lists
// can share, the line with the filter, and what is checked before the client gets a path.
#include "zolpa/widgets/file_list.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include <unistd.h>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "widgets/lists/file_paths.hh"
#include "zolpa/kernel/packed_file.h"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/input.h"

using namespace zl;
using file_paths::longest;

ZL_CLASS(FileList, XList, FILELIST);

namespace
{

// ---- members

std::string pattern_from(const char *given)
{
    const std::string text = given ? given : "";
    if (text.find('*') != text.npos) return text;
    return (text.starts_with('.') ? "*" : "*.") + text;
}

void add_to_filter_row(FILELIST *list, ITEM *item, double share, int fill_mode)
{
    if (!item) return;
    send(item, "set-rel-size-mode", 1, 0);
    send(item, "set-pref-size", share, 1.0);
    send(item, "set-fill-mode", fill_mode);
    send(item, "set-instance", list);
    send(item, "set-method", "filter-changed");
    send(list, "add-first-inter", item);
}

// ---- the current directory

// Answers false when there is no working directory to begin with.
bool prepare_paths(FILELIST *list)
{
    if (!list->start_dir) {
        char directory[longest + 1];
        if (!getcwd(directory, longest)) {
            error("list-read-directory: can't get current directory");
            perror("getcwd");
            return false;
        }
        list->start_dir = new_text(strcmp(directory, "/") ? strcat(directory, "/") : directory);
    }
    if (!*list->path_ref) *list->path_ref = new_text(list->start_dir);
    if (g_strempty(list->pattern)) list->pattern = g_strchange(list->pattern, "*");
    return true;
}

// The lists that have the directory of one that is freed go on from there by themselves.
void release_sharers(const FILELIST *owner)
{
    for (const CLASS *isa : class_and_subclasses(FileList))
        for (INSTANCE *object = isa->first_instance; object; object = object->next) {
            auto *list = reinterpret_cast<FILELIST *>(object);
            if (list->path_owner != owner) continue;
            if (owner->path) list->path = g_strchange(list->path, owner->path);
            list->path_ref = &list->path;
            list->path_owner = nullptr;
        }
}

// ---- the choice

// Moves on when the chosen name begins somewhere else or is that of a directory.
void follow_choice(FILELIST *list)
{
    const std::string_view name = list->choice;
    if (!name.ends_with('/') && !name.starts_with('~') && !name.starts_with('/')) return;
    g_filelist_change_dir(list, list->choice);
    send(list, "calc-filter");
}

// Makes the choice a whole path. Answers false when it is not that of a file.
bool resolve_choice(FILELIST *list)
{
    if (strcmp(list->choice, "~") == 0) strcpy(list->choice, "~/");
    follow_choice(list);
    if (!list->choice[0]) return false;
    std::string path = *list->path_ref + std::string(list->choice);
    const bool is_directory = file_paths::is_directory(path);
    if (is_directory) path += '/';
    if (path.size() > longest) {
        fputs("Length of Path + Filename was too long.\n", stderr);
        return false;
    }
    strcpy(list->choice, path.c_str());
    if (is_directory) follow_choice(list);
    return !is_directory;
}

bool exists(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

// A file that is packed while it is written gets the ending for that.
bool may_use(const FILELIST *list, const std::string &path)
{
    const int mode = list->open_mode & FILELIST_MODIFY;
    if (mode & FILELIST_WRITE && (exists(path) || (list->gz && exists(path + ".gz")))) {
        const char *question =
            mode == FILELIST_WRITE ? "Really WRITE file?" : "Really MODIFY file?";
        if (g_msgbox(nullptr, question, mbfYes | mbfNo) != mbfYes) return false;
    }
    const bool opens = mode == FILELIST_READ
                           ? access(path.c_str(), R_OK) == 0
                           : !exists(path) || access(path.c_str(), R_OK | W_OK) == 0;
    if (!opens) g_infobox(path.c_str(), "File cannot be opened");
    return opens;
}

void tell_client(FILELIST *list)
{
    if (list->gz) list->open_mode |= FILELIST_PACKED;
    if (list->target)
        send_stored(list->target, list->method, list);
    else
        send_stored(list, list->method);
    list->open_mode &= ~FILELIST_PACKED;
}

// Completes the last part of a path among the entries of its own directory.
void complete_path(FILELIST *list, char *text, size_t size)
{
    std::string_view name = text;
    const std::string directory = file_paths::follow(*list->path_ref, list->start_dir, name);
    std::string common;
    int matches = 0;
    for (const std::string &entry : file_paths::entries(directory, list->pattern, list->gz)) {
        if (!entry.starts_with(name)) continue;
        if (matches++ == 0) common = entry;
        common.erase(std::ranges::mismatch(common, entry).in1, common.end());
    }
    if (!matches) return;
    const size_t kept = name.data() - text;
    snprintf(text + kept, size - kept, "%s", common.c_str());
    if (matches > 1) fputc('\a', stderr);
}

} // namespace

void g_filelist_change_dir(FILELIST *list, char *text)
try {
    if (!prepare_paths(list)) return;
    std::string_view rest = text;
    const std::string directory = file_paths::follow(*list->path_ref, list->start_dir, rest);
    *list->path_ref = g_strchange(*list->path_ref, directory.c_str());
    memmove(text, rest.data(), rest.size() + 1);
} catch (...) {
    without_memory(__func__);
}

// ---- made and freed

/// Makes a list of the files that fit a pattern: "*.st;*.gr", or just an ending such as "st". The
/// flags are one of FILELIST_READ, _WRITE and _MODIFY, and perhaps FILELIST_PACKED. The target is
/// sent the method with the list, whose `result` is the chosen path, or NULL after "cancel".
extern "C" void *filelist_new_instance(const char *method, INSTANCE *target, const char *name,
                                       const char *pattern, int flags)
{
    ZL_RECEIVER(CLASS, on_class);
    FILELIST *list = send(self, "^new-instance", method, target, name);
    if (!list) return self.fail("filelist_new_instance: can't get instance");
    list->open_mode = flags & ~FILELIST_PACKED;
    list->path_ref = &list->path;
    list->pattern = new_text(pattern_from(pattern).c_str());
    list->sorting_mode = LIST_SLASH_FIRST;
    const bool has_box = flags & FILELIST_PACKED;
    if (has_box) {
        list->gz = flags & FILELIST_READ || g_gzip;
        add_to_filter_row(list, send(Checkbox, "new-instance", "gz", &list->gz), 0.1, mfNorthEast);
    }
    ITEM *filter = send(Input, "new-instance", list->filter_text, "filter", dfString,
                        int(sizeof list->filter_text));
    add_to_filter_row(list, filter, has_box ? 0.9 : 1.0, mfNorthWest);
    return self.done(list);
}
ZL_METHOD(FileList, "new-instance", filelist_new_instance, 0);

extern "C" void *filelist_new_item(const char *)
{
    ZL_RECEIVER(CLASS, on_class);
    fputs("filelist_new_item: not implemented\n", stderr);
    return self.done(nullptr);
}
ZL_METHOD(FileList, "new-item", filelist_new_item, 0);

extern "C" void *filelist_free()
{
    ZL_RECEIVER(FILELIST);
    release_sharers(self);
    self->path_owner = nullptr;
    self->path_ref = nullptr;
    for (char **text : {&self->start_dir, &self->path, &self->pattern, &self->shown_path})
        *text = g_strfree(*text);
    return self.done(send(self, "^free"));
}
ZL_METHOD(FileList, "free", filelist_free, 0);

/// From now on the list has the current directory of the other one.
extern "C" void *filelist_share_path(FILELIST *other)
{
    ZL_RECEIVER(FILELIST);
    if (!g_has_superclass(other, FileList))
        return self.fail("filelist_share_path: can only share path with another FileList");
    FILELIST *owner = other->path_owner ? other->path_owner : other;
    if (owner == self) return self.done();
    self->path_owner = owner;
    self->path_ref = &owner->path;
    send(self, "add-side-effect", other);
    send(other, "add-side-effect", self);
    return self.done();
}
ZL_METHOD(FileList, "share-path", filelist_share_path, 0);

// ---- what is listed

/// Reads the current directory again.
extern "C" void *filelist_get_files()
{
    ZL_RECEIVER(FILELIST);
    if (!prepare_paths(self)) return self.done(nullptr);
    send(self, "remove-list");
    send(self, "add-to-list", g_list_homedir_label);
    for (const std::string &entry : file_paths::entries(*self->path_ref, self->pattern, self->gz))
        send(self, "add-to-list", entry.c_str());
    return self.done();
}
ZL_METHOD(FileList, "get-files", filelist_get_files, 0);

extern "C" void *filelist_calc_filter()
{
    ZL_RECEIVER(FILELIST);
    if (!prepare_paths(self)) return self.done(nullptr);
    self->shown_path = g_strchange(self->shown_path, *self->path_ref);
    const std::string text = self->shown_path + std::string(self->pattern);
    if (text.size() > longest) return self.fail("filelist_calc_filter: string too long");
    strcpy(self->filter_text, text.c_str());
    if (ITEM *filter = send(self, "get-entry-by-name", "filter", 0)) send(filter, "update");
    return self.done();
}
ZL_METHOD(FileList, "calc-filter", filelist_calc_filter, 0);

// A line without a directory is a pattern for the one where the list began.
extern "C" void *filelist_filter_changed()
{
    ZL_RECEIVER(FILELIST);
    if (!prepare_paths(self)) return self.done(nullptr);
    std::string line = self->filter_text;
    if (line.find('/') == line.npos) line.insert(0, g_list_homedir_label);
    g_filelist_change_dir(self, line.data());
    self->pattern = g_strchange(self->pattern, line.c_str());
    send(self, "calc-filter");
    return self.done(send(self, "get-files"));
}
ZL_METHOD(FileList, "filter-changed", filelist_filter_changed, 0);

// A list that shares its directory may find it changed.
extern "C" void *filelist_update()
{
    ZL_RECEIVER(FILELIST);
    const char *path = self->path_ref ? *self->path_ref : nullptr;
    const bool moved = path && (!self->shown_path || strcmp(path, self->shown_path) != 0);
    if (moved && send(self, "is-visible")) {
        send(self, "calc-filter");
        send(self, "get-files");
    }
    return self.done(send(self, "^update"));
}
ZL_METHOD(FileList, "update", filelist_update, 0);

extern "C" void *filelist_activate_input()
{
    ZL_RECEIVER(FILELIST);
    send(self, "calc-filter");
    return self.done(send(self, "^activate-input"));
}
ZL_METHOD(FileList, "activate-input", filelist_activate_input, 0);

// ---- choosing

// A directory is entered; a file goes to the client. Afterwards the choice is a plain name again.
extern "C" void *filelist_chose_ready()
{
    ZL_RECEIVER(FILELIST);
    FILELIST *list = self;
    Held held(list);
    list->result = nullptr;
    if (!prepare_paths(list)) return self.done(nullptr);
    const bool is_file = resolve_choice(list);
    const std::string path = list->choice; // events are served while the user is asked
    const bool has_client = is_file && names_method(list->method);
    const bool refused = has_client && !may_use(list, path);
    if (is_file && !refused) {
        list->result = strcpy(list->choice, path.c_str());
        list->result_key = list->name_key;
    }
    if (!has_client)
        send(list, "get-files");
    else if (!refused)
        tell_client(list);
    follow_choice(list);
    send(list, "focus-element", list->choice);
    send(list, "mark-side-effect");
    return self.done_if(!refused);
}
ZL_METHOD(FileList, "chose-ready", filelist_chose_ready, 0);

/// Completes the name of a file or directory as far as possible. The text lies in a buffer of
/// `size` bytes.
extern "C" void *filelist_complete_input(char *text, int size)
{
    ZL_RECEIVER(FILELIST);
    const bool is_listed = bool(send(self, "^complete-input", text, size));
    if (!is_listed && text && strchr(text, '/') && int(strlen(text)) < size && prepare_paths(self))
        complete_path(self, text, size_t(size));
    return self.done();
}
ZL_METHOD(FileList, "complete-input", filelist_complete_input, 0);

// The directories of file lists: how they are reached, and what they hold.
#include "widgets/lists/file_paths.hh"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include <dirent.h>
#include <sys/stat.h>

#include "zolpa/kernel/memory.h"
#include "zolpa/widgets/file_list.h"

const char *const g_list_homedir_label = " < H o m e > /";

namespace zl::file_paths
{
namespace
{

std::string users_home(const std::string &otherwise)
{
    const char *home = getenv("HOME");
    if (!home || !*home) return otherwise;
    return std::string_view(home).ends_with('/') ? home : home + std::string("/");
}

std::string parent_of(const std::string &directory)
{
    const size_t slash = directory.size() > 1 ? directory.rfind('/', directory.size() - 2) : 0;
    return slash == std::string::npos ? directory : directory.substr(0, slash + 1);
}

// A directory whose own name begins with a tilde can be entered like any other.
std::string step(const std::string &directory, const std::string &start, const std::string &name)
{
    if (name == "/") return name;
    if (name == "./") return directory;
    if (name == "../") return parent_of(directory);
    if (name == g_list_homedir_label) return start;
    if (name[0] == '~' && (name == "~/" || !is_directory(directory + name)))
        return users_home(start);
    return directory + name;
}

std::vector<std::string> split(const std::string &patterns, bool packed)
{
    std::vector<std::string> parts;
    for (size_t at = 0; at <= patterns.size();) {
        const size_t end = std::min(patterns.find(';', at), patterns.size());
        const std::string part = patterns.substr(at, end - at);
        parts.push_back(part);
        if (packed) parts.insert(parts.end(), {part + ".gz", part + ".bz2"});
        at = end + 1;
    }
    return parts;
}

// Most file systems tell the type with the name, which saves a system call for each file.
int type_of(DIR *directory, const dirent *entry)
{
    if (entry->d_type != DT_UNKNOWN && entry->d_type != DT_LNK) return entry->d_type;
    struct stat status;
    if (fstatat(dirfd(directory), entry->d_name, &status, 0) != 0) return DT_UNKNOWN;
    return IFTODT(status.st_mode);
}

} // namespace

bool is_directory(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

std::string follow(std::string directory, const std::string &start, std::string_view &text)
{
    for (size_t slash; (slash = text.find('/')) != text.npos;) {
        std::string next = step(directory, start, std::string(text.substr(0, slash + 1)));
        if (next.size() <= longest)
            directory = next;
        else
            fputs("Path is too long.\n", stderr);
        text.remove_prefix(std::min(text.find_first_not_of('/', slash), text.size()));
    }
    return directory;
}

std::vector<std::string> entries(const std::string &directory, const std::string &patterns,
                                 bool packed)
{
    DIR *stream = opendir(directory.c_str());
    if (!stream) return {"../"};
    const std::vector<std::string> parts = split(patterns, packed);
    std::vector<std::string> directories, files;
    while (const dirent *entry = readdir(stream)) {
        const char *name = entry->d_name;
        if (name[0] == '.' && name[1] != '.') continue;
        auto fits = [name](const std::string &part) {
            return g_wildcard_match(part.c_str(), name);
        };
        const int type = type_of(stream, entry);
        if (type == DT_DIR) directories.push_back(name + std::string("/"));
        if (type == DT_REG && std::ranges::any_of(parts, fits)) files.emplace_back(name);
    }
    closedir(stream);
    std::ranges::sort(directories);
    std::ranges::sort(files);
    directories.insert(directories.end(), std::move_iterator(files.begin()),
                       std::move_iterator(files.end()));
    return directories;
}

} // namespace zl::file_paths

// The search for headers, sources and class definitions in a directory and in its folder "RCS".
#include "library.hh"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <optional>

namespace zlgen
{
namespace
{

constexpr size_t longest_name = 12;
constexpr size_t longest_path = 133;

// Whether the character means nothing to make and to the shell.
bool is_harmless(unsigned char c)
{
    return isalnum(c) || c >= 128 || c == '_' || c == '.' || c == '+' || c == '-';
}

std::string shortdir(const Library &library, const std::string &path)
{
    const std::string &standard = library.standard_directory, &home = library.home;
    if (!standard.empty() && path.starts_with(standard)) return "$S" + path.substr(standard.size());
    if (!home.empty() && path.starts_with(home)) return "$(HOME)" + path.substr(home.size());
    return path;
}

// The component of the path before the first "RCS", or its last one.
std::string dirnam(const std::string &path)
{
    if (path.size() > longest_path) fail("\nERROR: %s path too long\n", path.c_str());
    std::string key;
    for (const auto &component : std::filesystem::path(path)) {
        if (component == "RCS") break;
        if (!component.empty()) key = component;
    }
    std::ranges::replace_if(key, std::not_fn(is_harmless), '_');
    return key;
}

// Directories of the same name must not share their variables.
std::string unused_key(const Library &library, std::string key)
{
    while (key == library.preprocessor.key ||
           std::ranges::count(library.directories, key, &Directory::key))
        key += '_';
    return key;
}

// Sorted, so that the makefile does not depend on the file system.
std::optional<std::vector<std::string>> entries(const std::string &path)
{
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(path, error), end; !error && entry != end;
         entry.increment(error))
        names.push_back(entry->path().filename());
    if (error) return {};
    std::ranges::sort(names);
    return names;
}

void store_item(const std::string &directory, const std::string &entry, const std::string &wanted,
                Files &files)
{
    size_t dot = entry.rfind('.');
    if (dot == std::string::npos) return;
    std::string name = entry.substr(0, dot), extension = entry.substr(dot);
    if (extension != wanted && extension + ",v" != wanted) return;
    if (name.size() > longest_name)
        printf("\n\nERROR: filename '%s' on %s\n\twithout extension longer than %zu characters, "
               "File ignored.\n",
               entry.c_str(), directory.c_str(), longest_name);
    else if (name.empty() || name[0] == '-' || !std::ranges::all_of(name, is_harmless))
        printf("\n\nERROR: filename '%s' on %s\n\tcannot stand in a makefile, File ignored.\n",
               entry.c_str(), directory.c_str());
    else
        files.push_back({directory, name, extension});
}

} // namespace

Files look(Library &library, const std::string &path, const std::string &extension)
{
    auto names = entries(path);
    if (!names) fail("\nERROR: No source directory '%s'\n", path.c_str());
    const std::string directory = shortdir(library, path);
    Files files;
    for (const std::string &name : *names) store_item(directory, name, extension, files);
    const size_t outside = files.size();
    if (auto controlled = entries(path + "/RCS"))
        for (const std::string &name : *controlled)
            store_item(directory + "/RCS", name, extension, files);

    if (outside > 0 && files.size() > outside)
        printf("\n\nWARNING: files in %s\n\t      and %s/RCS/*", path.c_str(), path.c_str());
    if (!std::ranges::all_of(files, &File::is_controlled))
        library.plain_directories.push_back(path);
    printf("   %s", extension.substr(0, extension.find(',')).c_str());
    return files;
}

Directory scan_directory(Library &library, const std::string &path)
{
    Directory directory{unused_key(library, dirnam(path)), look(library, path, ".h,v"), {}};
    std::ranges::reverse(directory.headers);
    head_var(library, directory);
    directory.sources = look(library, path, ".c,v");
    return directory;
}

} // namespace zlgen

// The library definition file: a first line with the library's name, then words that are separated
// by white space.
#include "library.hh"

#include <filesystem>
#include <iomanip>
#include <optional>

namespace zlgen
{
namespace
{

constexpr size_t longest_word = 254;
constexpr size_t path_limit = 133;

class Reader
{
public:
    Reader(std::istream &file, Library &library) : file(file), library(library) {}
    bool read();

private:
    std::optional<std::string> next_word();
    std::string word_after(const char *keyword);
    std::string resolve(const std::string &directory) const;
    void first_line();
    void skip_comment();
    void version();
    void standard_directory();
    void preprocessor_directory();
    std::string source_directory();
    void machine();
    void machine_item(const std::string &word);
    void put_cmds();
    void destination();
    void protect_sources() const;

    std::istream &file;
    Library &library;
    int preprocessors = 0, destinations = 0;
};

std::optional<std::string> Reader::next_word()
{
    std::string word;
    if (!(file >> std::setw(longest_word + 1) >> word)) return {};
    if (word.size() > longest_word)
        fail("\nERROR: Word longer than %zu characters\n\t%.40s...\n", longest_word, word.c_str());
    return word;
}

std::string Reader::word_after(const char *keyword)
{
    auto word = next_word();
    if (!word) fail("\nERROR: %s ends after '%s'\n", library.definition_file.c_str(), keyword);
    return *word;
}

std::string Reader::resolve(const std::string &directory) const
{
    constexpr std::string_view standard = "$src_path";
    if (directory.starts_with('~')) return library.home + directory.substr(1);
    if (directory.starts_with(standard))
        return library.standard_directory + directory.substr(standard.size());
    return directory;
}

void Reader::first_line()
{
    for (const char *expected : {"Zolpa", "definition", "for", "lib"})
        if (next_word() != expected)
            fail("\nERROR: %s does not begin with 'Zolpa definition for lib'\n",
                 library.definition_file.c_str());
    library.name = word_after("lib");
    printf("Library name: %s\n", library.name.c_str());
    fprintf(library.makefile, "# file created by  %s %s %s\nHOME=%s\nSHELL=/bin/sh\n",
            library.program.c_str(), library.definition_file.c_str(), library.machine.c_str(),
            library.home.c_str());
}

void Reader::skip_comment()
{
    for (std::string word; word != "*/";)
        if (!(file >> word))
            fail("\nERROR: Comment not closed in %s\n", library.definition_file.c_str());
}

void Reader::version()
{
    std::string id = word_after("version");
    if (!library.version.empty()) fail("\nERROR: Second version id given: %s\n", id.c_str());
    library.version = id;
    printf("Current version id: %s\n", id.c_str());
}

void Reader::standard_directory()
{
    std::string word = word_after("$src_path");
    if (!library.standard_directory.empty())
        fail("\nERROR: Second standard source dir given\n\t%s\n", word.c_str());
    if (library.home.size() + word.size() >= path_limit)
        fail("\nERROR: Standard source directory too long\n\t%s%s\n", library.home.c_str(),
             word.c_str());
    library.standard_directory = resolve(word);
    const char *path = library.standard_directory.c_str();
    printf("Std. source dir (%s): %s\n", "$src_path", path);
    fprintf(library.makefile, "# standard source (S) directory\nS=%s\n", path);
}

void Reader::preprocessor_directory()
{
    std::string word = word_after("$zpp_path");
    if (library.home.size() + word.size() >= path_limit)
        fail("\nERROR: zpp source directory too long\n\t%s%s\n", library.home.c_str(),
             word.c_str());
    std::string path = resolve(word);
    printf("   PreProc. dir (%s): %s", "$zpp_path", path.c_str());
    fprintf(library.makefile, "G=%s\n", path.c_str());
    library.preprocessor = scan_directory(library, path);
    printf("\n");
    preprocessors++;
}

// Returns the last component of the directory's path.
std::string Reader::source_directory()
{
    std::string path = resolve(word_after("source"));
    printf("  For files");
    Directory directory = scan_directory(library, path);
    library.directories.push_back(std::move(directory));
    for (File &file : look(library, path, ".def,v")) library.class_definitions.push_back(file);
    return path.substr(path.rfind('/') + 1);
}

void Reader::machine()
{
    std::string type = word_after("machine");
    bool is_chosen = type == library.machine;
    if (is_chosen) printf("Machine (type %s) found:\n", type.c_str());
    for (auto word = next_word(); word != "dest"; word = next_word()) {
        if (!word || (is_chosen && (word == "end." || word == "machine")))
            fail("\nERROR: No destination given for machine type %s\n", type.c_str());
        if (word == "/*")
            skip_comment();
        else if (is_chosen)
            machine_item(*word);
    }
    if (is_chosen)
        destination();
    else
        word_after("dest");
}

void Reader::machine_item(const std::string &word)
{
    if (word == "source") {
        printf("  on machine dir '%s'\n", source_directory().c_str());
    } else if (word == "commands") {
        put_cmds();
        if (library.commands.has_ldflags) printf("  LDFLAGS found, create shared library\n");
    }
}

// Joins words to makefile lines: "CC = gcc" gives CC=gcc, and "CFLAGS= -O2 \file" gives
// CFLAGS= -O2 file.
void Reader::put_cmds()
{
    Commands &commands = library.commands;
    const size_t earlier_lines = commands.lines.size();
    bool continues = false;
    for (auto word = next_word(); word != "end_of_commands"; word = next_word()) {
        if (!word || word == "machine" || word == "dest")
            fail("\nERROR: No '%s' given for machine type %s\n", "end_of_commands",
                 library.machine.c_str());
        commands.has_ldflags |= word->starts_with("LDFLAGS");
        commands.has_ld_tmp_dir |= word->starts_with("LD_TMP_DIR");

        char first = word->front();
        bool is_value = std::string_view("\\+-0123456789").find(first) != std::string_view::npos;
        bool begins_line = first != '=' && !is_value && !continues;
        if (begins_line || commands.lines.size() == earlier_lines) commands.lines.emplace_back();
        commands.lines.back() += is_value ? " " + word->substr(first == '\\') : *word;
        continues = first == '=' ? word == "=" : word->ends_with('=');
    }
    commands.blocks++;
}

void Reader::destination()
{
    std::string word = word_after("dest");
    printf("Destination directory is %s\n", word.c_str());
    library.target_directory = word.starts_with('~') ? resolve(word) : word;
    fprintf(library.makefile, "\n# Destination directory (target) is %s\nT=%s\n", word.c_str(),
            library.target_directory.c_str());
    destinations++;
}

// The makefile removes its copies of the sources from the target directory.
void Reader::protect_sources() const
{
    std::error_code ignored;
    for (const std::string &path : library.plain_directories)
        if (std::filesystem::equivalent(path, library.target_directory, ignored))
            fail("\nERROR: Destination directory %s holds source files\n", path.c_str());
}

bool Reader::read()
{
    first_line();
    for (auto word = next_word(); word && word != "end."; word = next_word()) {
        if (word == "/*") skip_comment();
        if (word == "version") version();
        if (word == "$src_path") standard_directory();
        if (word == "$zpp_path") preprocessor_directory();
        if (word == "machine") machine();
        if (word == "source") printf("  on source dir '%s'\n", source_directory().c_str());
    }
    protect_sources();
    return !library.version.empty() && preprocessors == 1 && destinations == 1;
}

} // namespace

bool read_definition(std::istream &file, Library &library)
{
    return Reader(file, library).read();
}

} // namespace zlgen

// What one run of zlgen learns about a library, and the steps of that run: the definition file is
// read (definition.cc), its directories are scanned (scan.cc), the makefile is written
// (makefile.cc).
#pragma once

#include <cstdio>
#include <istream>
#include <string>
#include <vector>

namespace zlgen
{

/// Ends the run with this exit status. The message has been printed.
struct Failure {
    int status;
};

/// Prints a message about the definition file or what it names, and ends the run.
[[noreturn]] __attribute__((format(printf, 1, 2))) void fail(const char *format, ...);

struct File {
    std::string directory; ///< shortened; ends with "/RCS" for a file found there
    std::string name;
    std::string extension; ///< ".c", or ".c,v" under revision control

    bool is_controlled() const { return extension.ends_with(",v"); }
    std::string path() const { return directory + "/" + name + extension; }
    /// The file's name in the target directory.
    std::string working_name() const { return name + extension.substr(0, extension.find(',')); }
};
using Files = std::vector<File>;

struct Directory {
    std::string key; ///< begins the names of the directory's makefile variables
    Files headers;   ///< from the last one found to the first
    Files sources;
};

/// What the command lines of the chosen machine say.
struct Commands {
    std::vector<std::string> lines;
    int blocks = 0;
    bool has_ldflags = false; ///< a shared library is wanted
    bool has_ld_tmp_dir = false;
};

struct Library {
    std::string program, definition_file, machine, makefile_name;
    FILE *makefile = nullptr;

    std::string name, version;
    std::string home, standard_directory, target_directory;
    std::vector<std::string> plain_directories; ///< those with files outside revision control
    std::vector<Directory> directories;
    Directory preprocessor;
    Files class_definitions;
    Commands commands;
};

// definition.cc

/// Reads the file to its end, and writes the variables that it defines into the makefile. Returns
/// whether the version, the preprocessor's directory and the destination were each given once.
bool read_definition(std::istream &file, Library &library);

// scan.cc

/// Finds the headers and sources of a directory, and writes its header variable.
Directory scan_directory(Library &library, const std::string &path);
/// Finds the files with this extension, such as ".c,v", plain or under revision control.
Files look(Library &library, const std::string &path, const std::string &extension);

// makefile.cc

void head_var(const Library &library, const Directory &directory);
/// Writes everything that follows the variables of the definition file.
void write_rules(const Library &library);

} // namespace zlgen

// Where tests and benchmarks find the files of the source tree. The place is read at run time, so
// that several checkouts share their compiled objects.
#pragma once

#include <filesystem>
#include <fstream>
#include <string>

inline std::string source_path(const std::string &relative)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    std::ifstream note(program.parent_path().parent_path() / "source_tree");
    std::string root;
    std::getline(note, root);
    return root + "/" + relative;
}

// Where tests write their files, and how they make that fail.
#pragma once

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <string>

namespace zl::test
{

// The working directory until the end of the block.
class ScratchDirectory
{
public:
    ScratchDirectory()
    {
        char name[] = "/tmp/zl_test_XXXXXX";
        std::filesystem::current_path(mkdtemp(name));
        path = std::filesystem::current_path().string() + "/";
    }
    ~ScratchDirectory()
    {
        std::filesystem::current_path(previous);
        std::filesystem::remove_all(path);
    }

    // Names that end with a slash become directories.
    void make(std::initializer_list<std::string> names) const
    {
        for (const std::string &name : names)
            if (name.ends_with('/'))
                std::filesystem::create_directories(path + name);
            else
                std::ofstream(path + name);
    }

    const std::filesystem::path previous = std::filesystem::current_path();
    std::string path;
};

// No file grows beyond a size, until the end of the block.
class FullDisk
{
public:
    explicit FullDisk(rlim_t bytes)
    {
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit limit = {bytes, before.rlim_max};
        signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }

private:
    rlimit before;
};

} // namespace zl::test

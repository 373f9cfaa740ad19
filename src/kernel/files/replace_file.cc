// Files are written under another name beside their place, and renamed when they are complete.
#include "kernel/files/replace_file.hh"

#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/system/text.hh"

namespace fs = std::filesystem;

namespace
{

// Makes an empty file and answers its name; an empty name when that fails.
std::string new_file_beside(const fs::path &path, mode_t mode)
{
    for (int attempt = 0;; attempt++) {
        std::string name = path.parent_path() / zl::format(".zolpa.%d.%d", getpid(), attempt);
        int file = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (file >= 0) close(file);
        if (file >= 0) return name;
        if (errno != EEXIST) return "";
    }
}

} // namespace

bool zl::replace_file(const char *path, const std::function<bool(const char *)> &write)
{
    struct stat old;
    const bool exists = stat(path, &old) == 0;
    if (exists && (!S_ISREG(old.st_mode) || access(path, W_OK) != 0)) return write(path);
    std::error_code failure;
    const fs::path target = exists ? fs::canonical(path, failure) : path; // links stay links
    if (failure) return write(path);
    const std::string draft = new_file_beside(target, exists ? 0600 : 0666);
    if (draft.empty()) return errno != ENOSPC && errno != EDQUOT && write(path);
    const bool written = write(draft.c_str());
    if (written && exists) chmod(draft.c_str(), old.st_mode & 0777);
    if (written && rename(draft.c_str(), target.c_str()) == 0) return true;
    unlink(draft.c_str());
    return false;
}

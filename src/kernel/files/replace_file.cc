// Files are written under another name beside their place, and renamed when they are complete.
#include "kernel/files/replace_file.hh"

#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

#include "kernel/system/text.hh"

namespace fs = std::filesystem;
using Draft = zl::ReplacedFile::Draft;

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

Draft begin_draft(const char *path)
{
    const Draft directly = {path, ""};
    struct stat old;
    const bool exists = stat(path, &old) == 0;
    if (!*path || (exists && (!S_ISREG(old.st_mode) || access(path, W_OK) != 0))) return directly;
    std::error_code failure;
    const fs::path target = exists && fs::is_symlink(path, failure) // links stay links
                                ? fs::canonical(path, failure)
                                : path;
    if (failure) return directly;
    const std::string name = new_file_beside(target, exists ? 0600 : 0666);
    if (name.empty()) return errno == ENOSPC || errno == EDQUOT ? Draft() : directly;
    return {name, target, exists ? int(old.st_mode & 0777) : -1};
}

// Otherwise the new name may reach the disk before the data, and a power cut leaves an empty file.
bool bring_to_disk(const std::string &name)
{
    const int file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
    const bool synchronised = file >= 0 && fsync(file) == 0;
    if (file >= 0) close(file);
    return synchronised;
}

bool end_draft(const Draft &draft, bool written)
{
    if (draft.target.empty()) return written;
    if (written && draft.old_mode >= 0) chmod(draft.name.c_str(), draft.old_mode);
    if (written && bring_to_disk(draft.name) &&
        rename(draft.name.c_str(), draft.target.c_str()) == 0)
        return true;
    unlink(draft.name.c_str());
    return false;
}

} // namespace

bool zl::replace_file(const char *path, const std::function<bool(const char *)> &write)
{
    const Draft draft = begin_draft(path);
    return !draft.name.empty() && end_draft(draft, write(draft.name.c_str()));
}

zl::ReplacedFile::ReplacedFile(const char *path)
    : draft(begin_draft(path)), stream(fopen(draft.name.c_str(), "we"))
{
}

zl::ReplacedFile::~ReplacedFile()
{
    if (stream) fclose(stream);
    end_draft(draft, false);
}

bool zl::ReplacedFile::finish(bool (*keep_old)(const std::string &))
{
    if (!stream) return false;
    bool written = !ferror(stream);
    if (fclose(std::exchange(stream, nullptr)) != 0) written = false;
    if (written && keep_old && draft.old_mode >= 0) written = keep_old(draft.target);
    return end_draft(std::exchange(draft, {}), written);
}

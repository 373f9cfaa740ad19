// Writing a file so that a failure, such as a full disk, leaves the old one as it was.
#pragma once

#include <cstdio>
#include <functional>
#include <string>

namespace zl
{

// `write` makes a file of the name that it is given, and answers whether all went well; that file
// then takes the place of `path`. Devices, pipes, and files in folders that take no new ones are
// written directly.
bool replace_file(const char *path, const std::function<bool(const char *name)> &write);

// The same for a stream that stays open for a while.
//
//     ReplacedFile file("picture.ps");
//     if (!file) return error("cannot open");
//     fprintf(file, ...);
//     if (!file.finish()) return error("cannot write"); // picture.ps is what it was
class ReplacedFile
{
public:
    explicit ReplacedFile(const char *path);
    ~ReplacedFile(); // what is not finished is thrown away
    ReplacedFile(const ReplacedFile &) = delete;
    ReplacedFile &operator=(const ReplacedFile &) = delete;

    operator FILE *() const { return stream; }

    // Closes the file and puts it into its place. `keep_old` gets the name of an old file just
    // before that would go; it may move it away, or object by answering false.
    bool finish(bool (*keep_old)(const std::string &name) = nullptr);

    struct Draft {
        std::string name;   // what is written; empty when nothing can be
        std::string target; // what it will be called; empty when it is written directly
        int old_mode = -1;  // of the file that it replaces
    };

private:
    Draft draft;
    FILE *stream;
};

} // namespace zl

// The pipe server, through which packed files are read and written as if they were plain.
//
// A filter program runs between the packed file and a pipe, whose other end the caller gets. It is
// started by the process itself when a file needs it, so that nothing runs, and nothing is left
// behind, when there are no packed files: a filter ends with its pipe.
#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <spawn.h>
#include <string>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include "kernel/objects/exported.hh"
#include "kernel/system/shell.hh"
#include "zolpa/kernel/packed_file.h"

using namespace zl;

int g_gzip;

namespace
{

bool serving = true;

// ---- the filters

enum { swap_unpack = 1, swap_pack = 2 };

struct Filter {
    std::string name, pack, unpack, test;
    int flags;
};

std::vector<Filter> &filters = *new std::vector<Filter>{
    {"gzip", "exec gzip -9 > %s < %s", "exec gzip -d < %s > %s 2> /dev/null", "internal_gzip", 0},
    {"bzip2", "exec bzip2 -9  > %s < %s", "exec bzip2 -d < %s > %s 2> /dev/null", "internal_bzip2",
     0},
};
int current_packer; // -1 when none is selected

int find_filter(const std::string &name)
{
    int index = filters.size() - 1;
    while (index >= 0 && filters[index].name != name) index--;
    return index;
}

bool is_gzip(const unsigned char *start)
{
    if (start[0] == 0x1F) return start[1] == 0x8B || start[1] == 0x9D || start[1] == 0x1E;
    return memcmp(start, "\x9D\x1F", 2) == 0 || memcmp(start, "PK\3\4", 4) == 0;
}
bool is_bzip2(const unsigned char *start)
{
    return start[0] == 'B' && start[1] == 'Z' && start[3] > '8';
}

// ---- commands

// What the shell has open for the command besides the standard streams: the pipe, and a second one
// for the exit status. Whatever else the client has open would stay open as long as the filter
// runs.
constexpr int data_descriptor = 8, status_descriptor = 9;
const std::string data_path = "/dev/fd/" + std::to_string(data_descriptor);

struct Process {
    pid_t id;
    int status; // where its exit status comes from
};

// Moves a descriptor out of the way of those above.
int move_up(int descriptor)
{
    int moved = fcntl(descriptor, F_DUPFD_CLOEXEC, 10);
    close(descriptor);
    return moved;
}

bool make_pipe(int ends[2])
{
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    for (int i = 0; i < 2; i++) ends[i] = move_up(ends[i]);
    return ends[0] >= 0 && ends[1] >= 0;
}

struct Shell {
    std::string command;
    posix_spawn_file_actions_t files;
    posix_spawnattr_t attributes;
};

int spawn(void *data)
{
    auto *shell = static_cast<Shell *>(data);
    const char *arguments[] = {"sh", "-c", shell->command.c_str(), nullptr};
    pid_t id;
    return posix_spawn(&id, "/bin/sh", &shell->files, &shell->attributes,
                       const_cast<char **>(arguments), environ);
}

// Starts the shell from a process in between that ends at once, without a signal: the client waits
// for its children and counts them, and the shell must not be one of them.
void spawn_detached(Shell &shell)
{
    alignas(16) char stack[65536];
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    pid_t between = clone(spawn, stack + sizeof stack, CLONE_VM | CLONE_VFORK, &shell);
    if (between >= 0) waitpid(between, nullptr, __WCLONE);
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

long read_some(int descriptor, char *bytes, size_t length)
{
    long count;
    do count = read(descriptor, bytes, length);
    while (count < 0 && errno == EINTR);
    return count;
}

// A line that the shell writes: its process id at first, the exit status in the end. -1 when it
// ended without one.
int read_number(int descriptor)
{
    int number = 0;
    for (char digit; read_some(descriptor, &digit, 1) == 1; number = 10 * number + digit - '0')
        if (digit == '\n') return number;
    return -1;
}

// Runs the command in a session of its own, which the terminal's signals do not reach. data may be
// -1.
bool start_command(const std::string &command, int data, Process &process)
{
    int status[2];
    if (!make_pipe(status)) return false;
    Shell shell = {};
    shell.command = "echo $$ >&9; (" + command + "\n) 9>&-; echo $? >&9";
    posix_spawn_file_actions_init(&shell.files);
    posix_spawn_file_actions_addopen(&shell.files, 0, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&shell.files, 1, "/dev/null", O_WRONLY, 0);
    for (int other = 3; other < data_descriptor; other++)
        posix_spawn_file_actions_addclose(&shell.files, other);
    if (data >= 0) posix_spawn_file_actions_adddup2(&shell.files, data, data_descriptor);
    posix_spawn_file_actions_adddup2(&shell.files, status[1], status_descriptor);
    posix_spawn_file_actions_addclosefrom_np(&shell.files, status_descriptor + 1);

    sigset_t all, none;
    sigfillset(&all);
    sigemptyset(&none);
    posix_spawnattr_init(&shell.attributes);
    posix_spawnattr_setsigdefault(&shell.attributes, &all);
    posix_spawnattr_setsigmask(&shell.attributes, &none);
    posix_spawnattr_setflags(&shell.attributes,
                             POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);

    spawn_detached(shell);
    posix_spawnattr_destroy(&shell.attributes);
    posix_spawn_file_actions_destroy(&shell.files);
    close(status[1]);
    process = {read_number(status[0]), status[0]};
    if (process.id > 0) return true;
    close(status[0]);
    errno = ENOEXEC;
    return false;
}

// Waits until there is something to read, or the other end is closed.
bool wait_for(int descriptor, int seconds)
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    const long end = (now.tv_sec + seconds) * 1000 + now.tv_nsec / 1000000;
    for (;;) {
        long left = end - (now.tv_sec * 1000 + now.tv_nsec / 1000000);
        pollfd wanted = {descriptor, POLLIN, 0};
        int ready = poll(&wanted, 1, std::max(left, 0L));
        if (ready >= 0 || errno != EINTR) return ready > 0;
        clock_gettime(CLOCK_MONOTONIC, &now);
    }
}

void stop(const Process &process)
{
    if (wait_for(process.status, 0)) return; // it has ended by itself
    kill(-process.id, SIGTERM);
    if (!wait_for(process.status, 5)) kill(-process.id, SIGKILL);
}

// Answers whether the command succeeded.
bool finish(const Process &process)
{
    bool succeeded = read_number(process.status) == 0;
    close(process.status);
    return succeeded;
}

// ---- which filter a file needs

// A command would take a name that begins with '-' for an option.
std::string name_in_command(const char *path)
{
    return *path == '-' ? std::string("./") + path : path;
}

bool recognises(const Filter &filter, const char *path, const unsigned char *start)
{
    if (filter.unpack.empty() || filter.test.empty()) return false;
    if (filter.test == "internal_gzip") return is_gzip(start);
    if (filter.test == "internal_bzip2") return is_bzip2(start);
    Process test;
    return start_command(fill_command(filter.test, {name_in_command(path)}), -1, test) &&
           finish(test);
}

// Looks at plain files only: what a pipe or a terminal gives can be read just once.
const Filter *find_unpacker(const char *path)
{
    struct stat kind;
    if (stat(path, &kind) != 0 || !S_ISREG(kind.st_mode)) return nullptr;
    int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return nullptr;
    unsigned char start[4] = {};
    read_some(file, reinterpret_cast<char *>(start), sizeof start);
    close(file);
    for (const Filter &filter : filters)
        if (recognises(filter, path, start)) return &filter;
    return nullptr;
}

// ---- the open files

struct PackedFile {
    int descriptor;
    bool writing;
    Process filter;
    pid_t owner; // the process that opened it, and not one forked from there
};
std::vector<PackedFile> &open_files = *new std::vector<PackedFile>;

// Writing to a filter that has failed is an error like any other, not the end of the client. The
// handler stands only while a packed file is written, and only where the client has none.
void ignore_signal(int) {}

void guard_writers()
{
    bool writing = false;
    for (const PackedFile &file : open_files) writing = writing || file.writing;
    struct sigaction present;
    sigaction(SIGPIPE, nullptr, &present);
    auto before = writing ? SIG_DFL : ignore_signal, after = writing ? ignore_signal : SIG_DFL;
    if (present.sa_flags & SA_SIGINFO || present.sa_handler != before) return;
    struct sigaction changed = {};
    changed.sa_handler = after;
    changed.sa_flags = SA_RESTART;
    sigaction(SIGPIPE, &changed, nullptr);
}

// Takes a file out of the list. Answers false when it is not packed.
bool take(int descriptor, PackedFile &taken)
{
    for (size_t i = 0; i < open_files.size(); i++) {
        if (open_files[i].descriptor != descriptor) continue;
        taken = open_files[i];
        open_files.erase(open_files.begin() + i);
        return true;
    }
    return false;
}

// Answers the caller's end of a pipe to the filter, or -1.
int open_filter(const Filter &filter, const char *path, bool writing)
{
    std::string file = name_in_command(path);
    std::vector<std::string> words = {file, data_path};
    if (filter.flags & (writing ? swap_pack : swap_unpack)) std::swap(words[0], words[1]);
    std::string command = fill_command(writing ? filter.pack : filter.unpack, words);

    int ends[2];
    if (!make_pipe(ends)) return -1;
    int own = ends[writing], other = ends[!writing];
    Process process;
    bool started = start_command(command, other, process);
    close(other);
    if (!started) {
        close(own);
        return -1;
    }
    PackedFile forgotten; // closed by the client in another way
    if (take(own, forgotten)) finish(forgotten.filter);
    open_files.push_back({own, writing, process, getpid()});
    guard_writers();
    return own;
}

constexpr int not_packed = -2;

int open_for_reading(const char *path)
{
    const Filter *filter = serving && path ? find_unpacker(path) : nullptr;
    return filter ? open_filter(*filter, path, false) : not_packed;
}

// The file is made first, so that the caller learns at once when it cannot be written.
int open_for_writing(const char *path, int flags, int mode)
{
    if (!serving || current_packer < 0 || !path) return not_packed;
    if (filters[current_packer].pack.empty()) return not_packed;
    struct stat kind;
    if (stat(path, &kind) != 0 || S_ISREG(kind.st_mode) || S_ISDIR(kind.st_mode)) {
        int file = open(path, flags | O_CLOEXEC, mode);
        if (file < 0) return -1;
        close(file);
    }
    return open_filter(filters[current_packer], path, true);
}

// A filter that the caller has read to its end has its say; one that is cut off does not count.
bool read_to_end(int descriptor)
{
    char more;
    return wait_for(descriptor, 10) && read_some(descriptor, &more, 1) == 0;
}

template <class Close> int close_packed(int descriptor, Close close_it)
{
    PackedFile file;
    if (descriptor < 0 || !take(descriptor, file)) return close_it();
    if (file.owner != getpid()) {
        close(file.filter.status);
        return close_it();
    }
    bool complete = file.writing || read_to_end(descriptor);
    int result = close_it();
    int reason = errno;
    guard_writers();
    if (!complete) stop(file.filter);
    if (finish(file.filter) || !complete) {
        errno = reason;
        return result;
    }
    errno = EIO;
    return EOF;
}

} // namespace

int g_launch_pipe_server(void)
{
    return serving;
}

int g_kill_pipe_server(void)
{
    serving = false;
    return 1;
}

FILE *g_fopen(const char *path, const char *mode)
try {
    std::string plain;
    for (const char *letter = mode; *letter; letter++)
        if (*letter != 'z') plain += *letter;
    bool one_way = plain.find('+') == std::string::npos, pack = g_gzip || strchr(mode, 'z');
    int descriptor = not_packed;
    if (one_way && plain[0] == 'r')
        descriptor = open_for_reading(path);
    else if (one_way && plain[0] == 'w' && pack)
        descriptor = open_for_writing(
            path, O_WRONLY | O_CREAT | (strchr(mode, 'x') ? O_EXCL : O_TRUNC), 0666);
    if (descriptor == not_packed) return fopen(path, plain.c_str());
    return descriptor < 0 ? nullptr : fdopen(descriptor, plain.c_str());
} catch (...) {
    return without_memory(__func__);
}

int g_fclose(FILE *file)
{
    return close_packed(fileno(file), [=] { return fclose(file); });
}

int g_open(const char *path, int flags, int mode)
try {
    int descriptor = not_packed, access = flags & O_ACCMODE;
    if (access == O_RDONLY)
        descriptor = open_for_reading(path);
    else if (access == O_WRONLY && !(flags & O_APPEND) && g_gzip)
        descriptor = open_for_writing(path, flags, mode);
    return descriptor == not_packed ? open(path, flags, mode) : descriptor;
} catch (...) {
    return without_memory(__func__);
}

int g_close(int descriptor)
{
    return close_packed(descriptor, [=] { return close(descriptor); });
}

void g_set_filter_commands(const char *name, const char *pack, const char *unpack, const char *test,
                           char flags)
try {
    g_select_pack_filter(name);
    if (current_packer < 0) return;
    filters[current_packer] = {name, pack ? pack : "", unpack ? unpack : "", test ? test : "",
                               flags};
} catch (...) {
    without_memory(__func__);
}

void g_select_pack_filter(const char *name)
try {
    current_packer = name && *name ? find_filter(name) : -1;
    if (current_packer >= 0 || !name || !*name) return;
    filters.push_back({name, "", "", "", 0});
    current_packer = filters.size() - 1;
} catch (...) {
    without_memory(__func__);
}

void g_query_pack_filter(char *name, int size)
{
    if (size <= 0) return;
    snprintf(name, size, "%s", current_packer < 0 ? "" : filters[current_packer].name.c_str());
}

void g_delete_pack_filter(const char *name)
try {
    int index = name ? find_filter(name) : -1;
    if (index < 0) return;
    filters.erase(filters.begin() + index);
    current_packer = -1;
} catch (...) {
    without_memory(__func__);
}

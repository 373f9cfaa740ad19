// Object files as a whole: opening and closing them, their header, and the records that they
// consist of.
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <sys/stat.h>

#include "kernel/files/object_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/packed_file.h"

using namespace zl;
using namespace zl::xdr;

namespace
{

constexpr char file_id[] = "GXDR";
constexpr int current_version = 1, current_revision = 0;
constexpr int newest_revision[] = {0, 0}; // by version

int file_version = -1, file_revision = -1;

constexpr int buffer_size = 65536;

// ---- the file below the stream

int read_xdr_file(void *file, void *bytes, int length)
{
    size_t count = fread(bytes, 1, length, static_cast<FILE *>(file));
    return length && !count ? -1 : static_cast<int>(count);
}

int write_xdr_file(void *file, void *bytes, int length)
{
    return !length || fwrite(bytes, length, 1, static_cast<FILE *>(file)) == 1 ? length : 0;
}

// ---- records

// What the record functions do with any other stream is undefined.
bool is_record_stream(const XDR *xdrs)
{
    static const auto *record_operations = [] {
        XDR probe = {};
        xdrrec_create(&probe, 0, 0, nullptr, read_xdr_file, write_xdr_file);
        auto *operations = probe.x_ops;
        if (operations) XDR_DESTROY(&probe);
        return operations;
    }();
    return xdrs->x_ops == record_operations ||
           report("objects and arrays need a record stream", "g_xdr_start");
}

// ---- the header

bool code_file_id(XDR *xdrs)
{
    char text[sizeof file_id] = "";
    if (writes(xdrs)) strcpy(text, file_id);
    char *id = text;
    if (!xdr_string(xdrs, &id, sizeof file_id - 1))
        return report(Report("error %sing file id", verb(xdrs)), "g_xdr_open_file");
    return strcmp(text, file_id) == 0 || report(Report("wrong file id %s", text), "g_xdr_start");
}

bool code_file_version(XDR *xdrs)
{
    int word = current_version << 16 | current_revision;
    if (!xdr_int(xdrs, &word))
        return report(Report("error %sing file version", verb(xdrs)), "g_xdr_start");
    int version = word >> 16, revision = word & 0xFFFF;
    if (version < 1 || version > current_version)
        return report(Report("version %d not allowed", version), "g_xdr_start");
    if (revision > newest_revision[version])
        return report(Report("revision %d not allowed for version %d", revision, version),
                      "g_xdr_start");
    file_version = version;
    file_revision = revision;
    return true;
}

void free_stream(XDR *xdrs)
{
    XDR_DESTROY(xdrs);
    g_mem_free(xdrs, sizeof *xdrs);
}

XDR *new_stream(FILE *file, xdr_op operation)
{
    auto *xdrs = static_cast<XDR *>(g_mem_alloc(sizeof(XDR)));
    if (!xdrs) return nullptr;
    *xdrs = {};
    xdrrec_create(xdrs, buffer_size, buffer_size, file, read_xdr_file, write_xdr_file);
    xdrs->x_op = operation;
    xdrs->x_public = reinterpret_cast<char *>(file);
    if (xdrs->x_ops) return xdrs;
    g_mem_free(xdrs, sizeof *xdrs);
    return nullptr;
}

} // namespace

// A failure deep in a graph is reported by every object that it lies in: the first reports tell
// most.
int zl::xdr::report(const char *message, const char *function)
{
    constexpr int most = 50;
    if (references.reports++ < most) fprintf(stderr, "%s: %s\n", function, message);
    return 0;
}

bool zl::xdr::end_record(XDR *xdrs)
{
    return is_record_stream(xdrs) && xdrrec_endofrecord(xdrs, FALSE);
}

bool zl::xdr::next_record(XDR *xdrs)
{
    return is_record_stream(xdrs) && xdrrec_skiprecord(xdrs);
}

XDR *g_xdr_open_file(const char *path, int mode)
try {
    int direction = mode & ~omPacked;
    if (direction != omRead && direction != omWrite) {
        error("g_xdr_open_file: only omRead or omWrite allowed for open mode");
        return nullptr;
    }
    bool reading = direction == omRead;
    const char *file_mode = mode & omPacked ? reading ? "rbz" : "wbz" : reading ? "rb" : "wb";
    FILE *file = path ? g_fopen(path, file_mode) : nullptr;
    if (!file) {
        perror("g_xdr_open_file error opening file");
        return nullptr;
    }
    setvbuf(file, nullptr, _IONBF, 0); // the stream has buffers of its own
    XDR *xdrs = new_stream(file, reading ? XDR_DECODE : XDR_ENCODE);
    if (!xdrs) {
        error("g_xdr_open_file: error allocating memory for xdr handle");
    } else if ((!reading || next_record(xdrs)) && g_xdr_start(xdrs)) {
        struct stat status;
        if (fstat(fileno(file), &status) == 0) references.file_bytes = status.st_size;
        return xdrs;
    } else {
        report(Report("error %sing file header", verb(xdrs)));
        free_stream(xdrs);
    }
    if (g_fclose(file) != 0) perror("g_xdr_open_file error closing file");
    return nullptr;
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_close_file(XDR *xdrs)
{
    g_xdr_end();
    if (!xdrs) {
        error("g_xdr_close_file: NULL xdr pointer");
        return 1;
    }
    auto *file = reinterpret_cast<FILE *>(xdrs->x_public);
    bool complete = !writes(xdrs) || (xdrrec_endofrecord(xdrs, TRUE) && !ferror(file));
    free_stream(xdrs);
    if (g_fclose(file) != 0) {
        perror("g_xdr_close_file error closing file");
        return 0;
    }
    return complete || report("the file could not be written");
}

int g_xdr_start(XDR *xdrs)
{
    if (xdrs->x_op == XDR_FREE) return 1;
    file_version = file_revision = -1;
    if (!code_file_id(xdrs) || !code_file_version(xdrs)) return 0;
    references.clear();
    return 1;
}

int g_xdr_end(void)
{
    file_version = file_revision = -1;
    references.clear();
    return 1;
}

int g_xdr_get_version(void)
{
    return file_version;
}
int g_xdr_get_revision(void)
{
    return file_revision;
}

int g_xdr_version(XDR *xdrs, int *version)
{
    if (xdrs->x_op == XDR_FREE) return 1;
    int allowed = *version;
    if (!xdr_int(xdrs, version)) return report(Report("error %sing version", verb(xdrs)));
    return *version <= allowed ||
           report(Report("found version %d, allowed only upto %d", *version, allowed));
}

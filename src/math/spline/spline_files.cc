// Curves in text files, which other programs and people may write, and in object files.
//
// Nothing in a file is believed. A read that fails leaves the curve as it was.
#include <algorithm>
#include <climits>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include <rpc/xdr.h>

#include "kernel/files/replace_file.hh"
#include "kernel/system/text.hh"
#include "math/spline/spline.hh"
#include "zolpa/kernel/xdr.h"

using namespace zl;
using namespace zl::spline;

namespace
{

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

// The binomials of higher degrees are too large for a double.
constexpr int highest_degree = 1000;

bool has_possible_counts(const SPLINE1D &c)
{
    return c.degree >= 0 && c.degree <= highest_degree && c.ctl_stride == c.degree && c.last >= 0 &&
           c.last <= c.last_alloc && c.last_alloc < INT_MAX / std::max(c.degree, 1);
}

// ---- text files

// Spare room is kept, unless there is more of it than anybody would ask for.
int room_for(const SPLINE1D &c)
{
    return c.last_alloc / 2 <= c.last + 1000 ? c.last_alloc + 1 : c.last + 1;
}

// Answers what is wrong with the file, or NULL.
const char *read_text(FILE *file, SPLINE1D &c)
{
    if (fscanf(file, "%d %d %d %d", &c.degree, &c.ctl_stride, &c.last, &c.last_alloc) != 4)
        return "spline1d_read: this is no spline file";
    if (!has_possible_counts(c) || !c.degree)
        return "spline1d_read: impossible degree or number of nodes";

    // Memory is taken as the nodes arrive: a damaged file may claim any number.
    struct Node {
        double x, y, slope;
    };
    std::vector<Node> nodes;
    for (int i = 0; i <= c.last; i++) {
        Node node;
        if (fscanf(file, "%lf %lf %lf", &node.x, &node.y, &node.slope) != 3)
            return "spline1d_read: nodes are missing";
        nodes.push_back(node);
    }
    auto is_left = [](const Node &a, const Node &b) { return a.x < b.x; };
    if (!std::is_sorted(nodes.begin(), nodes.end(), is_left) &&
        !std::is_sorted(nodes.rbegin(), nodes.rend(), is_left))
        return "spline1d_read: the nodes are out of order";

    if (!resize(&c, room_for(c))) return "spline1d_read: can't allocate memory";
    for (int i = 0; i <= c.last; i++) {
        c.x[i] = nodes[i].x;
        c.y[i] = nodes[i].y;
        c.tangent[i] = nodes[i].slope;
    }
    int mode;
    bool is_linear = fscanf(file, "%d", &mode) == 1 && mode == SPLINE_LINEAR;
    c.flags = SPLINE_FROM_FILE | (is_linear ? SPLINE_LINEAR : 0);
    derive_controls(&c);
    return nullptr;
}

bool write_and_close(FILE *file, const SPLINE1D &c)
{
    DecimalPoint point;
    fprintf(file, "%d %d\n %d %d\n", c.degree, c.ctl_stride, c.last, c.last_alloc);
    for (int i = 0; i <= c.last; i++)
        fprintf(file, "%.10f %.10f %.10f\n", c.x[i], c.y[i], c.tangent[i]);
    fprintf(file, "%d\n", c.flags & SPLINE_LINEAR);
    const bool failed = ferror(file);
    return fclose(file) == 0 && !failed;
}

} // namespace

/// Reads the curve from the file <name>.sp. NULL when that fails; the curve stays as it was.
extern "C" void *spline1d_read(const char *name)
{
    ZL_RECEIVER(SPLINE1D);
    if (!name) return self.fail("spline1d_read: no file name");
    const std::string path = std::string(name) + ".sp";
    File file(fopen(path.c_str(), "r"), fclose);
    if (!file) {
        printf("can't open inputfile: %s\n", path.c_str());
        return self.done(nullptr);
    }
    DecimalPoint point;
    Draft read;
    if (const char *problem = read_text(file.get(), read.curve)) return self.fail(problem);
    read.replace(self);
    return self.done();
}
ZL_METHOD(Spline1d, "read", spline1d_read, changes);

/// Writes the curve into the file <name>.sp.
extern "C" void *spline1d_write(const char *name)
{
    ZL_RECEIVER(SPLINE1D);
    if (!name) return self.fail("spline1d_write: no file name");
    if (is_empty(self)) return self.fail("spline1d_write: the spline has no nodes");
    const std::string path = std::string(name) + ".sp";
    bool opened = false;
    const bool written = replace_file(path.c_str(), [&](const char *new_name) {
        FILE *file = fopen(new_name, "w");
        opened = file;
        return file && write_and_close(file, *self);
    });
    if (!opened) {
        printf("spline1d_write: can't open output file: %s\n", path.c_str());
        return self.done(nullptr);
    }
    if (!written) return self.fail("spline1d_write: can't write the file");
    return self.done();
}
ZL_METHOD(Spline1d, "write", spline1d_write, METHOD_UPDATES);

// ---- object files

namespace
{

// An array that came to another object before, is its own.
template <class Value>
bool code_array(XDR *xdrs, Value *&array, const SPLINE1D &c, int stride, const char *type)
{
    if (!g_xdr_array(xdrs, &array, (c.last + 1) * stride, (c.last_alloc + 1) * stride, type))
        return false;
    if (xdrs->x_op == XDR_ENCODE || !g_xdr_is_shared_array(array)) return true;
    array = nullptr;
    return error("spline1d_xdr: an array belongs to another object");
}

bool code(XDR *xdrs, SPLINE1D &c)
{
    int version = 2;
    if (!g_xdr_version(xdrs, &version)) return false;
    if (version != 2) return error("spline1d_xdr: unknown version");
    if (!xdr_int(xdrs, &c.degree) || !xdr_int(xdrs, &c.ctl_stride) || !xdr_int(xdrs, &c.last) ||
        !xdr_int(xdrs, &c.last_alloc))
        return false;
    if (!has_possible_counts(c)) return error("spline1d_xdr: impossible number of nodes");
    return code_array(xdrs, c.x, c, 1, "double") && code_array(xdrs, c.y, c, 1, "double") &&
           code_array(xdrs, c.ctl, c, c.ctl_stride, "double") &&
           code_array(xdrs, c.tangent, c, 1, "double") && code_array(xdrs, c.mark, c, 1, "int") &&
           xdr_int(xdrs, &c.flags);
}

} // namespace

extern "C" void *spline1d_xdr(XDR *xdrs)
{
    ZL_RECEIVER(SPLINE1D);
    if (xdrs->x_op == XDR_FREE) return self.done();
    if (xdrs->x_op == XDR_ENCODE) return self.done_if(code(xdrs, *self));
    Draft read;
    SPLINE1D &c = read.curve;
    if (!code(xdrs, c)) return self.done(nullptr);
    const int arrays = !!c.x + !!c.y + !!c.ctl + !!c.tangent + !!c.mark;
    if (arrays == 0) c.last = c.last_alloc = 0;
    if (arrays != 0 && arrays != 5) return self.fail("spline1d_xdr: an array is missing");
    read.replace(self);
    return self.done();
}
ZL_METHOD(Spline1d, "xdr", spline1d_xdr, changes);

// Polygons and meshes in object files, and polygons in binary records.
//
// Nothing in a file is believed: counts, missing arrays and the indices of elements are checked,
// and what does not fit is refused. An object into which a read failed is empty afterwards.
#include <vector>

#include <rpc/xdr.h>

#include "triang/storage/storage.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// ---- object files

template <class Triang> constexpr bool is_mesh = !std::is_same_v<Triang, TRIANG1D>;

bool code_arrays(XDR *xdrs, TRIANG1D *t)
{
    for (double **array : {&t->x, &t->y, &t->z})
        if (!code_array(xdrs, *array, t->number_of_points, t->max_number_of_points, "double"))
            return false;
    return true;
}

template <class Mesh> bool code_arrays(XDR *xdrs, Mesh *mesh)
{
    const char *type = corner_count<Mesh> == 3 ? "INT3" : "INT4";
    const int number = mesh->number_of_elements, maximum = mesh->max_number_of_elements;
    return code_arrays(xdrs, points_of(mesh)) &&
           code_array(xdrs, mesh->vertex, number, maximum, type) &&
           code_array(xdrs, mesh->neighbour, number, maximum, type);
}

struct Counts {
    int points, max_points, elements = 0, max_elements = 0;

    explicit Counts(const TRIANG1D *t)
        : points(t->number_of_points), max_points(t->max_number_of_points)
    {
    }
    template <class Mesh>
    explicit Counts(const Mesh *mesh)
        : points(mesh->number_of_points), max_points(mesh->max_number_of_points),
          elements(mesh->number_of_elements), max_elements(mesh->max_number_of_elements)
    {
    }
    void copy_to(TRIANG1D *t) const
    {
        t->number_of_points = points;
        t->max_number_of_points = max_points;
    }
    template <class Mesh> void copy_to(Mesh *mesh) const
    {
        copy_to(points_of(mesh));
        mesh->number_of_elements = elements;
        mesh->max_number_of_elements = max_elements;
    }
    bool are_possible() const
    {
        return points >= 0 && points <= max_points && elements >= 0 && elements <= max_elements;
    }
    bool has_same_room(const Counts &other) const
    {
        return max_points == other.max_points && max_elements == other.max_elements;
    }
};

// Without arrays there is no room either.
bool has_sound_arrays(TRIANG1D *t)
{
    if (t->x && t->y) return true;
    if (t->number_of_points || t->x || t->y) return error("an object without coordinates");
    free_points(t);
    return true;
}

template <class Mesh> bool has_sound_arrays(Mesh *mesh)
{
    if (!has_sound_arrays(points_of(mesh))) return false;
    if (corner_count<Mesh> == 4 && is_planar(mesh)) return error("a planar mesh of tetrahedra");
    if (!mesh->vertex && !mesh->number_of_elements) free_elements(mesh);
    return has_sound_corners(mesh) && has_sound_neighbours(mesh);
}

template <class Triang> bool code_counts(XDR *xdrs, Triang *t)
{
    int version = 1;
    const Counts before(t);
    Counts counts = before;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &counts.points) ||
        !xdr_int(xdrs, &counts.max_points))
        return false;
    if (is_mesh<Triang> &&
        !(xdr_int(xdrs, &counts.elements) && xdr_int(xdrs, &counts.max_elements)))
        return false;
    if (xdrs->x_op != XDR_DECODE) return true;
    if (!counts.are_possible()) return error("impossible numbers of points or elements");
    if constexpr (is_mesh<Triang>) forget_borrowed(t);
    if (!counts.has_same_room(Counts(t))) send(t, "list-free");
    counts.copy_to(t);
    return true;
}

template <class Triang> void *code_receiver(XDR *xdrs)
{
    Self<Triang> self(on_instance);
    if (!self) return self.refuse();
    if (xdrs->x_op == XDR_FREE) return self.done();
    Triang *t = self;
    // What could not be read back is not written either.
    if (xdrs->x_op == XDR_ENCODE && !has_sound_arrays(t)) return self.done(nullptr);
    if (!code_counts(xdrs, t)) return self.done(nullptr);
    const bool coded = code_arrays(xdrs, t);
    if (xdrs->x_op == XDR_ENCODE) return self.done_if(coded);
    if (coded && has_sound_arrays(t)) return self.done();
    send(self, "list-free");
    return self.done(nullptr);
}

// ---- binary records

// Memory is taken as the numbers arrive: a damaged record may claim any count.
bool read_numbers(const TEXTDEVICE *device, std::vector<double> &numbers, int count)
{
    constexpr int part = 1 << 16;
    for (int left = count; left > 0; left -= part) {
        const int next = std::min(left, part);
        numbers.resize(numbers.size() + next);
        if (!device->read_bytes(next * long(sizeof(double)), &*numbers.end() - next)) return false;
    }
    return true;
}

// What a record says of a polygon.
struct Record {
    char name[TEXTDEVICE_STRING_SIZE];
    int number, maximum, has_z;
    std::vector<double> x, y, z;

    const char *read(const TEXTDEVICE *device)
    {
        const char *too_short = "read : can't read enough data for Triang1d";
        if (!device->read_string(name) || !device->read_int(&number) ||
            !device->read_int(&maximum) || !device->read_int(&has_z))
            return too_short;
        if (number < 0) return "read : impossible number of points for Triang1d";
        const bool read = read_numbers(device, x, number) && read_numbers(device, y, number) &&
                          (!has_z || read_numbers(device, z, number));
        return read ? nullptr : too_short;
    }

    // Spare room is kept, unless there is more of it than anybody would ask for: a short file may
    // hold many such records.
    int room() const
    {
        constexpr int most_spare = 1 << 16;
        return maximum >= number && maximum - number - most_spare <= number ? maximum : number;
    }

    bool copy_to(TRIANG1D *line)
    {
        TRIANG1D points = {};
        points.number_of_points = number;
        points.x = x.data();
        points.y = y.data();
        points.z = has_z ? z.data() : nullptr;
        send(line, "list-free");
        send(line, "list-alloc", room());
        return line->max_number_of_points == room() && copy_points(&points, line);
    }
};

} // namespace

extern "C" void *triang1d_xdr(XDR *xdrs)
{
    return code_receiver<TRIANG1D>(xdrs);
}
ZL_METHOD(Triang1d, "xdr", triang1d_xdr, changes);

extern "C" void *triang2d_xdr(XDR *xdrs)
{
    return code_receiver<TRIANG2D>(xdrs);
}
ZL_METHOD(Triang2d, "xdr", triang2d_xdr, changes);

extern "C" void *triang3d_xdr(XDR *xdrs)
{
    return code_receiver<TRIANG3D>(xdrs);
}
ZL_METHOD(Triang3d, "xdr", triang3d_xdr, changes);

extern "C" void *triang1d_write()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.refuse();
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device) return self.done(nullptr);
    const int number = self->number_of_points;
    if (!number) return self.fail("write : triang1d has no points");
    int position;
    g_make_header(self, "Triang1d", device, &position);
    bool written = device->write_int(number) && device->write_int(self->max_number_of_points) &&
                   device->write_int(self->z != nullptr);
    for (const double *array : {self->x, self->y, self->z})
        if (array) written = written && device->write_bytes(number * long(sizeof(double)), array);
    g_make_bottom(device, position);
    return written ? self.done() : self.fail("write : can't write Triang1d");
}
ZL_METHOD(Triang1d, "write", triang1d_write, changes);

// The class makes a new polygon with the stored name.
extern "C" void *triang1d_read()
{
    Self<TRIANG1D> self(on_both);
    if (!self) return self.refuse();
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    const int version = device ? g_position("Triang1d", device) : 0;
    if (version <= 0) return self.fail("read : can't find Triang1d instance");
    if (version != 3) return self.fail("read : unknown version of Triang1d data");
    Record record;
    if (const char *problem = record.read(device)) return self.fail(problem);
    TRIANG1D *line = self.is_class() ? send(self, "new-instance", record.name) : Reply(self);
    if (line && record.copy_to(line)) return self.done(line);
    if (line && self.is_class()) send(line, "delete");
    return self.fail("read : can't allocate memory for Triang1d");
}
ZL_METHOD(Triang1d, "read", triang1d_read, changes);

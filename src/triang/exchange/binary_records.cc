// Polygons and meshes as binary records. A record is read and checked as a whole before an object
// gets anything of it.
#include "kernel/files/binary_record.hh"
#include "kernel/system/text.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

template <class Triang> constexpr bool is_mesh = !std::is_same_v<Triang, TRIANG1D>;

// Spare room is kept, unless there is more of it than anybody would ask for: a short file may hold
// many such records.
int room_for(int number, int maximum)
{
    constexpr int most_spare = 1 << 16;
    return maximum >= number && maximum - number - most_spare <= number ? maximum : number;
}

template <class Triang> struct Record {
    char name[TEXTDEVICE_STRING_SIZE];
    Triang view = {}; // of the vectors
    int has_z = 0;
    std::vector<double> x, y, z;
    std::vector<int> vertex, neighbour;

    bool read_counts(const TEXTDEVICE *file)
    {
        if (!file->read_string(name) || !file->read_int(&view.number_of_points) ||
            !file->read_int(&view.max_number_of_points))
            return false;
        if constexpr (is_mesh<Triang>) {
            int spare;
            return file->read_int(&view.number_of_elements) &&
                   file->read_int(&view.max_number_of_elements) && file->read_int(&has_z) &&
                   file->read_int(&spare) && view.number_of_elements >= 0;
        }
        return file->read_int(&has_z);
    }

    bool read_arrays(const TEXTDEVICE *file, int version)
    {
        const int points = view.number_of_points;
        if (!read_reals(file, version, x, points) || !read_reals(file, version, y, points) ||
            (has_z && !read_reals(file, version, z, points)))
            return false;
        if constexpr (is_mesh<Triang>) {
            const long count = long(view.number_of_elements) * corner_count<Triang>;
            if (!read_values(file, vertex, count) || !read_values(file, neighbour, count))
                return false;
            view.vertex = reinterpret_cast<decltype(view.vertex)>(vertex.data());
            view.neighbour = reinterpret_cast<decltype(view.neighbour)>(neighbour.data());
            if (corner_count<Triang> == 4) z.resize(points); // tetrahedra are never planar
        }
        view.x = x.data();
        view.y = y.data();
        view.z = z.empty() ? nullptr : z.data();
        return true;
    }

    bool copy_to(Triang *t) const
    {
        const int points = room_for(view.number_of_points, view.max_number_of_points);
        send(t, "list-free");
        if constexpr (is_mesh<Triang>) {
            const int elements = room_for(view.number_of_elements, view.max_number_of_elements);
            send(t, "list-alloc", points, elements);
            if (t->max_number_of_elements < elements || !copy_elements(&view, t)) return false;
        } else {
            send(t, "list-alloc", points);
        }
        return t->max_number_of_points >= points && copy_points(points_of(&view), points_of(t));
    }
};

template <class Triang> void *read_record(Self<Triang> &self, const char *kind)
{
    auto fail = [&](const char *message) { return self.fail(Report(message, kind)); };
    if (!self) return fail("read : can't read class %s");
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    const int version = file ? g_position(kind, file) : 0;
    if (version <= 0) return fail("read : can't find %s instance");
    if (!is_mesh<Triang> && version != 3) return fail("read : unknown version of %s data");
    const char *too_short = std::is_same_v<Triang, TRIANG3D>
                                ? "read: short file\a"
                                : "read : can't read enough data for %s";
    Record<Triang> record;
    if (!record.read_counts(file)) return fail(too_short);
    if (record.view.number_of_points < 0) return fail("read : impossible number of points for %s");
    if (!record.read_arrays(file, version)) return fail(too_short);
    if constexpr (is_mesh<Triang>)
        if (!has_sound_corners(&record.view) || !has_sound_neighbours(&record.view))
            return self.done(nullptr);
    Triang *t = self.is_class() ? send(self, "new-instance", record.name) : Reply(self);
    if (t && record.copy_to(t)) return self.done(t);
    if (t && self.is_class()) send(t, "delete");
    return fail("read : can't allocate memory for %s");
}

// Neighbours that are not known are written as none.
template <class Mesh> bool write_elements(const TEXTDEVICE *file, const Mesh *mesh)
{
    const long size = mesh->number_of_elements * long(sizeof *mesh->vertex);
    const std::vector<int> none(mesh->neighbour ? 0 : size / sizeof(int), -1);
    return file->write_bytes(size, mesh->vertex) &&
           file->write_bytes(size, mesh->neighbour ? *mesh->neighbour : none.data());
}

template <class Triang> void *write_record(Self<Triang> &self, const char *kind)
{
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file) return self.done(nullptr);
    std::vector<int> counts = {self->number_of_points, self->max_number_of_points, !!self->z};
    if constexpr (is_mesh<Triang>) {
        counts.insert(counts.end() - 1, {self->number_of_elements, self->max_number_of_elements});
        counts.push_back(0);
    }
    int position;
    g_make_header(self, kind, file, &position);
    bool written = file->write_bytes(long(counts.size() * sizeof(int)), counts.data());
    for (const double *array : {self->x, self->y, self->z})
        if (array) written = written && file->write_bytes(counts[0] * long(sizeof(double)), array);
    if constexpr (is_mesh<Triang>) written = written && write_elements<Triang>(file, self);
    g_make_bottom(file, position);
    return written ? self.done() : self.fail(Report("write : can't write %s", kind));
}

} // namespace

/// Writes the polygon to the standard text device.
extern "C" void *triang1d_write()
{
    ZL_RECEIVER(TRIANG1D);
    if (!self->number_of_points) return self.fail("write : triang1d has no points");
    return write_record(self, "Triang1d");
}
ZL_METHOD(Triang1d, "write", triang1d_write, changes);

/// Writes the mesh to the standard text device.
extern "C" void *triang2d_write()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("write : can't write class Triang2d");
    if (!self->number_of_elements) return self.fail(" write : triang2d has no triangles");
    if (!self->number_of_points) return self.fail(" write : triang2d has no points");
    return write_record(self, "Triang2d");
}
ZL_METHOD(Triang2d, "write", triang2d_write, METHOD_UPDATES);

/// Writes the mesh to the standard text device.
extern "C" void *triang3d_write()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("write : can't write class Triang3d");
    if (!self->number_of_elements) return self.fail(" write : triang3d has no tetraeders");
    if (!self->number_of_points) return self.fail(" write : triang3d has no points");
    return write_record(self, "Triang3d");
}
ZL_METHOD(Triang3d, "write", triang3d_write, METHOD_UPDATES);

/// Reads the next polygon of the standard text device into the receiver, or for the class into a
/// new one with the stored name, which the caller owns.
extern "C" void *triang1d_read()
{
    Self<TRIANG1D> self(on_both);
    return read_record(self, "Triang1d");
}
ZL_METHOD(Triang1d, "read", triang1d_read, changes);

/// Reads a mesh, as "read" of Triang1d reads a polygon.
extern "C" void *triang2d_read()
{
    Self<TRIANG2D> self(on_both);
    return read_record(self, "Triang2d");
}
ZL_METHOD(Triang2d, "read", triang2d_read, changes);

/// Reads a mesh, as "read" of Triang1d reads a polygon.
extern "C" void *triang3d_read()
{
    Self<TRIANG3D> self(on_both);
    return read_record(self, "Triang3d");
}
ZL_METHOD(Triang3d, "read", triang3d_read, changes);

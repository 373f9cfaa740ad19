// Finite-element functions as binary records: the data block, or without one the values at the
// points. The record of the mesh follows.
#include <cstdio>

#include "fe/functions/copied_values.hh"
#include "kernel/files/binary_record.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

void tunix(FE3D *, int, const double *, double *)
{
    printf("Assign a pertinent function to fe3d->f!\n");
}

namespace
{

struct Counts {
    int size_of_data, dimension, order, points, max_points;

    bool is_sampled() const { return size_of_data == 0 && dimension >= 1; }
    long bytes_for(int number) const { return long(number) * dimension * long(sizeof(double)); }
};

template <class Fe> void *write_record(Self<Fe> &self, const char *kind)
{
    if (!self) return self.fail(Report("write : can't write class %s", kind));
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file || !has_sound_corners<Fe>(self)) return self.done(nullptr);
    Counts counts = {self->data ? self->size_of_data : 0, self->dimension_of_value,
                     self->polynomial_order, self->number_of_points, self->max_number_of_points};
    std::vector<double> values;
    if (counts.is_sampled()) {
        values = values_at_points<Fe>(self);
        counts.order = 1;
    }
    const long size = counts.is_sampled() ? counts.bytes_for(counts.points) : counts.size_of_data;
    int position;
    g_make_header(self, kind, file, &position);
    const bool written =
        file->write_bytes(sizeof counts, &counts) &&
        (size <= 0 || file->write_bytes(size, counts.is_sampled() ? values.data() : self->data));
    g_make_bottom(file, position);
    if (!written) return self.fail(Report("write : can't write %s", kind));
    return self.done_if(send(self, "^write"));
}

// The mesh is there already.
template <class Fe> bool install(Fe *function, const Counts &counts, const std::vector<char> &data)
{
    const long size =
        counts.is_sampled() ? counts.bytes_for(function->max_number_of_points) : long(data.size());
    if (counts.is_sampled() && (counts.points != function->number_of_points || size > INT_MAX))
        return error("read : the function values do not fit the mesh");
    free_data(function);
    if (size) {
        function->data = g_mem_alloc(size);
        if (!function->data) return error("read : can't allocate memory for function data");
        memset(function->data, 0, size);
        memcpy(function->data, data.data(), data.size());
    }
    function->size_of_data = int(size);
    function->dimension_of_value = counts.dimension;
    function->polynomial_order = counts.order;
    if (counts.is_sampled()) read_own_data(function);
    if constexpr (corner_count<Fe> == 4)
        if (!function->f && counts.dimension > 0) function->f = tunix;
    return true;
}

template <class Fe> void *read_record(Self<Fe> &self, const char *kind)
{
    if (!self) return self.fail(Report("read : can't read class %s", kind));
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file || !g_position(kind, file))
        return self.fail(Report("read : can't find %s instance", kind));
    char name[TEXTDEVICE_STRING_SIZE];
    Counts counts;
    std::vector<char> data;
    if (!file->read_string(name) || !file->read_bytes(sizeof counts, &counts) ||
        counts.size_of_data < 0 || counts.points < 0 || counts.dimension > INT_MAX / 8 ||
        !read_values(file, data,
                     counts.is_sampled() ? counts.bytes_for(counts.points) : counts.size_of_data))
        return self.fail("read : can't read values for function data");
    Fe *function = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    const char *read_mesh = corner_count<Fe> == 3 ? "@Triang2d:read" : "@Triang3d:read";
    if (function && send(function, read_mesh) && install(function, counts, data))
        return self.done(function);
    if (function && self.is_class()) send(function, "delete");
    return self.done(nullptr);
}

} // namespace

/// Writes the function and its mesh to the standard text device: the data block as it is, or
/// without one the values at the points.
extern "C" void *fe2d_write()
{
    Self<FE2D> self(on_instance);
    return write_record(self, "Fe2d");
}
ZL_METHOD(Fe2d, "write", fe2d_write, METHOD_UPDATES);

/// Writes the function as "write" of Fe2d does.
extern "C" void *fe3d_write()
{
    Self<FE3D> self(on_instance);
    return write_record(self, "Fe3d");
}
ZL_METHOD(Fe3d, "write", fe3d_write, METHOD_UPDATES);

/// Reads a function and its mesh into the receiver, or for the class into a new one that the caller
/// owns. Values at the points come with fe2d_function; for a data block the client sets `f`.
extern "C" void *fe2d_read()
{
    Self<FE2D> self(on_both);
    return read_record(self, "Fe2d");
}
ZL_METHOD(Fe2d, "read", fe2d_read, changes);

/// Reads a function as "read" of Fe2d does.
extern "C" void *fe3d_read()
{
    Self<FE3D> self(on_both);
    return read_record(self, "Fe3d");
}
ZL_METHOD(Fe3d, "read", fe3d_read, changes);

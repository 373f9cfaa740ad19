// Adapt3d in files: the refine records, so that another process can coarsen the mesh.
#include <vector>

#include "fe/adapt/records.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;
using namespace zl::adapt;

namespace
{

// What a binary record says. The boundary table holds addresses: it is never written, and passed
// over where a file has one.
struct Record {
    char name[TEXTDEVICE_STRING_SIZE];
    int number, maximum, has_records;
    std::vector<REFINE3D> records;

    bool read(const TEXTDEVICE *device)
    {
        if (!device->read_string(name) || !device->read_int(&number) ||
            !device->read_int(&maximum) || !device->read_int(&has_records) || number < 0)
            return false;
        // Memory is taken as the records arrive: a damaged file may claim any count.
        while (has_records && int(records.size()) < number)
            if (!device->read_bytes(sizeof(REFINE3D), &records.emplace_back())) return false;
        int has_interpol, entries, max_entries, has_table;
        if (!device->read_int(&has_interpol) || !device->read_int(&entries) ||
            !device->read_int(&max_entries) || !device->read_int(&has_table))
            return false;
        constexpr long entry_size = 16;
        return !has_table || (entries >= 0 && device->seek(entries * entry_size, SEEK_CUR));
    }

    // The mesh has been read.
    bool copy_to(ADAPT3D *mesh) const
    {
        free_records(mesh);
        if (!has_records) return true;
        if (number != mesh->number_of_elements ||
            !resize_records(mesh, mesh->max_number_of_elements))
            return false;
        std::ranges::copy(records, mesh->refine);
        return true;
    }
};

} // namespace

/// Writes or reads the function with its refine records.
extern "C" void *adapt3d_xdr(XDR *xdrs)
{
    return code_receiver<ADAPT3D>(xdrs, "REFINE3D");
}
ZL_METHOD(Adapt3d, "xdr", adapt3d_xdr, changes);

/// Writes the refine records and then the function to the standard text device.
extern "C" void *adapt3d_write()
{
    Self<ADAPT3D> self(on_instance);
    const char *complaint = "can't write instance of class Adapt3d";
    if (!self) return self.fail(complaint);
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device) return self.fail("can't get-stddev in adapt3d-write");
    const int number = self->number_of_elements;
    const bool with_records = has_records<ADAPT3D>(self);
    int position;
    g_make_header(self, "Adapt3d", device, &position);
    const bool written =
        device->write_int(number) && device->write_int(self->max_number_of_elements) &&
        device->write_int(with_records) &&
        (!with_records || device->write_bytes(number * long(sizeof(REFINE3D)), self->refine)) &&
        device->write_int(self->interpol != nullptr) && device->write_int(self->nr_of_bnd_func) &&
        device->write_int(self->max_nr_of_bnd_func) && device->write_int(0);
    g_make_bottom(device, position);
    return written ? self.done_if(send(self, "^write")) : self.fail(complaint);
}
ZL_METHOD(Adapt3d, "write", adapt3d_write, changes);

/// Reads what "write" has written. The class makes a new mesh with the stored name.
extern "C" void *adapt3d_read()
{
    Self<ADAPT3D> self(on_both);
    const char *complaint = "read : can't read class Adapt3d";
    if (!self) return self.fail(complaint);
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device || g_position("Adapt3d", device) <= 0)
        return self.fail("read : No Adapt3d instance found");
    Record record;
    if (!record.read(device)) return self.fail(complaint);
    ADAPT3D *mesh = self.is_class() ? send(self, "new-instance", record.name) : Reply(self);
    if (mesh && send(mesh, "@Fe3d:read") && record.copy_to(mesh)) return self.done(mesh);
    if (mesh && self.is_class()) send(mesh, "delete");
    return self.fail(complaint);
}
ZL_METHOD(Adapt3d, "read", adapt3d_read, changes);

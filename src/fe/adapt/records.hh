// The refine records of adaptive meshes. Clients size them apart from the mesh, and a mesh may
// borrow elements, so that the size of the array is asked from the heap.
#pragma once

#include <rpc/xdr.h>
#include <vector>

#include "triang/storage/storage.hh"
#include "zolpa/fe/adapt.h"

namespace zl::adapt
{

static_assert(sizeof(REFINE2D) == 7 && sizeof(REFINE3D) == 9, "files hold the records as they are");

// That of an element of the mesh as it was built.
template <class Record> constexpr Record fresh_record = {};
template <>
inline constexpr REFINE2D fresh_record<REFINE2D> = {0, G_REFINE_NONE, G_REFINE_NONE, 0, {}};

template <class Mesh> int record_count(const Mesh *mesh)
{
    long size = 0;
    if (mesh->refine) g_get_mem_block_info(mesh->refine, nullptr, &size);
    return int(size / sizeof *mesh->refine);
}

template <class Mesh> void refresh_records(Mesh *mesh, int from, int to)
{
    using Record = std::remove_pointer_t<decltype(mesh->refine)>;
    if (from < to) std::fill(mesh->refine + from, mesh->refine + to, fresh_record<Record>);
}

// New records are fresh. Without memory the array stays as it was.
template <class Mesh> bool resize_records(Mesh *mesh, int count)
{
    const int old_count = record_count(mesh);
    if (count == old_count) return true;
    if (count < 0 || !triang::resize_array(mesh->refine, old_count, old_count, count)) return false;
    refresh_records(mesh, old_count, count);
    return true;
}

template <class Mesh> void free_records(Mesh *mesh)
{
    triang::free_array(mesh->refine, record_count(mesh));
}

// Records of `from` go to the elements from `first` on; those behind them get fresh ones.
template <class Mesh> bool copy_records(const Mesh *from, Mesh *to, int first = 0)
{
    if (from->refine && !resize_records(to, to->max_number_of_elements)) return false;
    const int room = std::max(record_count(to) - first, 0);
    const int number = std::min(record_count(from), to->number_of_elements - first);
    if (number) std::copy_n(from->refine, number, to->refine + first);
    refresh_records(to, first + number, first + room);
    return true;
}

// What methods ask before they use the records: whether there is one for each element.
template <class Mesh> bool has_records(Mesh *mesh)
{
    return mesh->refine && (record_count(mesh) >= mesh->max_number_of_elements ||
                            resize_records(mesh, mesh->max_number_of_elements));
}

template <class Mesh> void flag_all(Mesh *mesh, int flag)
{
    if (!has_records(mesh)) return;
    for (int e = 0; e < mesh->number_of_elements; e++) mesh->refine[e].flag = flag;
}

// Sends a message that refines or coarsens all elements; of their own flags, only the bits in
// `kept` are left. When it fails, the client's marks are there again.
template <class Mesh> Reply send_with_all_flagged(Mesh *mesh, int flag, Name message, int kept = 0)
{
    std::vector<unsigned char> marks;
    if (has_records(mesh)) marks.resize(mesh->number_of_elements);
    for (size_t e = 0; e < marks.size(); e++) {
        marks[e] = mesh->refine[e].flag;
        mesh->refine[e].flag = (marks[e] & kept) | flag;
    }
    const Reply answer = send(mesh, message);
    for (size_t e = 0; !answer && e < marks.size(); e++) mesh->refine[e].flag = marks[e];
    return answer;
}

// The body of "xdr".
template <class Mesh> void *code_receiver(XDR *xdrs, const char *record_type)
{
    ZL_RECEIVER(Mesh);
    const bool reads = xdrs->x_op == XDR_DECODE;
    int version = 1;
    if (!g_xdr_version(xdrs, &version) || !g_xdr_superclass(xdrs, self)) return self.done(nullptr);
    if (reads) free_records<Mesh>(self);
    if (self->refine && !has_records<Mesh>(self)) return self.done(nullptr);
    const int number = self->number_of_elements, maximum = self->max_number_of_elements;
    if (!triang::code_array(xdrs, self->refine, number, maximum, record_type))
        return self.done(nullptr);
    if (reads && self->refine) refresh_records<Mesh>(self, number, maximum);
    return self.done();
}

} // namespace zl::adapt

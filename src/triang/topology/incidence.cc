// Which triangles meet at a point, and to which points its edges lead: lists with one entry for
// each point. The caller deletes them.
#include <vector>

#include "triang/storage/storage.hh"
#include "zolpa/kernel/value_lists.h"

using namespace zl;
using namespace zl::triang;

namespace
{

LIST_OF_INST *new_lists(const char *name, int count)
{
    LIST_OF_INST *lists = send(List_Of_Inst, "new-instance", name);
    if (!lists || send(lists, "list-alloc", count, List_Of_Int, "")) return lists;
    send(lists, "delete");
    return nullptr;
}

LIST_OF_INT *entry(const LIST_OF_INST *lists, int point)
{
    return reinterpret_cast<LIST_OF_INT *>(lists->entries[point]);
}

bool list_triangles(const TRIANG2D *mesh, const LIST_OF_INST *lists)
{
    std::vector<int> counts(mesh->number_of_points);
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int point : mesh->vertex[e]) counts[point]++;
    for (int i = 0; i < mesh->number_of_points; i++)
        if (counts[i] && !send(entry(lists, i), "list-alloc", counts[i])) return false;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int point : mesh->vertex[e]) {
            LIST_OF_INT *triangles = entry(lists, point);
            triangles->data[triangles->number++] = e;
        }
    return true;
}

// In the order in which the triangles and their corners name them.
bool list_edges(const TRIANG2D *mesh, const LIST_OF_INST *triangles, const LIST_OF_INST *lists)
{
    std::vector<int> found;
    std::vector<int> found_from(mesh->number_of_points, -1);
    for (int i = 0; i < mesh->number_of_points; i++) {
        found.clear();
        found_from[i] = i;
        const LIST_OF_INT *around = entry(triangles, i);
        for (const int *e = around->data; e != around->data + around->number; e++)
            for (int end : mesh->vertex[*e])
                if (found_from[end] != i) {
                    found_from[end] = i;
                    found.push_back(end);
                }
        if (found.empty()) continue;
        LIST_OF_INT *ends = entry(lists, i);
        if (!send(ends, "list-alloc", found.size())) return false;
        std::copy(found.begin(), found.end(), ends->data);
        ends->number = found.size();
    }
    return true;
}

} // namespace

/// Returns a new `List_Of_Inst` that holds, for each point, the list of the triangles that meet
/// there, or NULL. The caller deletes it.
extern "C" void *triang2d_make_triangle_conn()
{
    ZL_RECEIVER(TRIANG2D);
    if (!has_sound_corners<TRIANG2D>(self)) return self.done(nullptr);
    LIST_OF_INST *lists = new_lists("triangle", self->number_of_points);
    if (lists && list_triangles(self, lists)) return self.done(lists);
    if (lists) send(lists, "delete");
    return self.fail("triang2d_make_triangle_conn: can't allocate triangle list");
}
ZL_METHOD(Triang2d, "make-triangle-conn", triang2d_make_triangle_conn, changes);

/// Returns a new `List_Of_Inst` that holds, for each point, the list of the points joined to it by
/// an edge, or NULL. The caller deletes it.
extern "C" void *triang2d_make_edge_conn()
{
    ZL_RECEIVER(TRIANG2D);
    LIST_OF_INST *triangles = send(self, "make-triangle-conn");
    if (!triangles) return self.fail("triang2d_make_edge_conn: can't create triangle conn");
    LIST_OF_INST *lists = new_lists("edge", self->number_of_points);
    const bool done = lists && list_edges(self, triangles, lists);
    send(triangles, "delete");
    if (done) return self.done(lists);
    if (lists) send(lists, "delete");
    return self.fail("triang2d_make_edge_conn: can't allocate memory for edge conn");
}
ZL_METHOD(Triang2d, "make-edge-conn", triang2d_make_edge_conn, changes);

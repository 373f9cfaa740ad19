// Adapt3d, tetrahedral meshes that are refined and coarsened locally: their storage, the first
// marks of their faces, and their listings.
#include <cstdio>

#include "fe/adapt/records.hh"
#include "fe/adapt/tetrahedron.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::adapt;
using namespace zl::triang;

/// A tetrahedral mesh with a function that is refined and coarsened where it is marked.
ZL_CLASS(Adapt3d, Fe3d, ADAPT3D);

const TETRA_INFO g_tetra_info = {{{1, 2}, {0, 2}, {0, 1}, {0, 3}, {1, 3}, {2, 3}},
                                 {{5, 4, 0}, {3, 1, 5}, {2, 4, 3}, {0, 1, 2}},
                                 {{0, 3}, {1, 3}, {2, 3}, {1, 2}, {2, 0}, {0, 1}},
                                 {{2, 1, 3}, {0, 4, 2}, {5, 1, 0}, {3, 4, 5}}};

// ---- room

/// Makes room for so many points, and so many tetrahedra with their refine records.
extern "C" void *adapt3d_list_alloc(int points, int elements)
{
    ZL_RECEIVER(ADAPT3D);
    if (self->borrowed) free_records<ADAPT3D>(self); // the tetrahedra go back to their lender
    if (!send(self, "^list-alloc", points, elements))
        return self.fail("adapt3d-list-alloc: triang3d_list-alloc failed");
    if (!self->refine) return self.done_if(send(self, "refine-init"));
    if (!resize_records<ADAPT3D>(self, self->max_number_of_elements))
        return self.fail("adapt3d_alloc:NoSpace for RefineField");
    return self.done();
}
ZL_METHOD(Adapt3d, "list-alloc", adapt3d_list_alloc, changes);

/// Frees points, tetrahedra and refine records.
extern "C" void *adapt3d_list_free()
{
    ZL_RECEIVER(ADAPT3D);
    if (!send(self, "^list-free")) return self.fail("a3-list-free: t3 failed");
    free_records<ADAPT3D>(self);
    return self.done();
}
ZL_METHOD(Adapt3d, "list-free", adapt3d_list_free, changes);

/// As for Fe3d. The copy can be coarsened as far.
extern "C" void *adapt3d_softcopy(FE3D *target)
{
    ZL_RECEIVER(ADAPT3D);
    FE3D *copy = send(self, "^softcopy", target);
    if (g_has_superclass(copy, Adapt3d))
        copy_records<ADAPT3D>(self, reinterpret_cast<ADAPT3D *>(copy));
    return self.done(copy);
}
ZL_METHOD(Adapt3d, "softcopy", adapt3d_softcopy, METHOD_UPDATES);

// ---- the first marks

// Of equally long edges it is the one opposite the point with the lowest number, so that both
// tetrahedra of a face agree.
void zl::adapt::mark_longest_edges(ADAPT3D *mesh)
{
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const int *corner = mesh->vertex[e];
        double lengths[6];
        for (int edge = 0; edge < 6; edge++) {
            const auto [a, b] = g_tetra_info.kant2ecke[edge];
            lengths[edge] = length(point_at(mesh, corner[a]) - point_at(mesh, corner[b]));
        }
        REFINE3D &record = mesh->refine[e];
        record = {record.flag, {}, {}};
        for (int face = 0; face < 4; face++) {
            auto rank = [&](int slot) {
                return std::pair(lengths[g_tetra_info.flach2kant[face][slot]],
                                 -corner[(face + 1 + slot) % 4]);
            };
            for (int slot : {1, 2})
                if (rank(slot) > rank(record.face_edge[face])) record.face_edge[face] = slot;
        }
    }
}

/// Takes flags and history from all tetrahedra, and marks the longest edge of each face.
extern "C" void *adapt3d_refine_init()
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("can't find tr");
    if (self->max_number_of_elements < self->number_of_elements) {
        error("number_elements > max_number_elements, corrected!");
        self->max_number_of_elements = self->number_of_elements;
    }
    if (!is_readable<ADAPT3D>(self)) return self.done(nullptr);
    if (!resize_records<ADAPT3D>(self, self->max_number_of_elements))
        return self.fail("refine-init couldn't allocate memory for refine-field");
    refresh_records<ADAPT3D>(self, 0, self->max_number_of_elements);
    mark_longest_edges(self);
    for (int e = 0; e < self->number_of_elements; e++) {
        if (refinement_edge(self->refine[e]) != no_edge) continue;
        error("Couldn't find global refinement edge");
        ad3d_print(self, e, nullptr);
        break;
    }
    return self.done();
}
ZL_METHOD(Adapt3d, "refine-init", adapt3d_refine_init, changes);

/// As for `Triang3d`. The history of the refinement ends.
extern "C" void *adapt3d_collect(double eps)
{
    ZL_RECEIVER(ADAPT3D);
    const int before = self->number_of_elements;
    if (!send(self, "^collect", eps)) return self.done(nullptr);
    if (self->refine && self->number_of_elements < before) send(self, "refine-init");
    return self.done();
}
ZL_METHOD(Adapt3d, "collect", adapt3d_collect, changes);

// For clients who add it as a method, under a name of their own.
extern "C" void *adapt3d_refine_init_send()
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("can't find tr");
    send(self, "refine-init");
    return self.done(nullptr);
}

// ---- listings

namespace
{

void print_position(const ADAPT3D *mesh, int point)
{
    const bool exists = point >= 0 && point < mesh->number_of_points;
    const Vec3 p = exists ? point_at(mesh, point) : Vec3(NAN, NAN, NAN);
    printf(", %9.2e %9.2e %9.2e", p[0], p[1], p[2]);
}

void *print_receiver(const char *neighbour_label)
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    if (!has_coordinates<ADAPT3D>(self)) return self.done(nullptr);
    const REFINE3D *records = has_records<ADAPT3D>(self) ? self->refine : nullptr;
    printf("ADAPT3D: %s, Adress: %lx\nNumber of Tetraeders %d (max: %d), ", self->name,
           reinterpret_cast<uintptr_t>(static_cast<ADAPT3D *>(self)), self->number_of_elements,
           self->max_number_of_elements);
    printf("Number of Points: %d (max: %d)\n", self->number_of_points, self->max_number_of_points);
    printf("Neighbour: %s, Refine: %s.\n", self->neighbour ? "Yes" : "No", records ? "Yes" : "No");
    for (int e = 0; e < self->number_of_elements; e++) {
        printf("Tetraeder Number %5d", e);
        if (records) printf(", Refinement Flag %d, ", records[e].flag);
        printf("\nPoints:");
        for (int k = 0; k < 4; k++) {
            printf("\tNo %4d", self->vertex[e][k]);
            print_position(self, self->vertex[e][k]);
            if (self->neighbour) printf(", %s %5d", neighbour_label, self->neighbour[e][k]);
            if (records)
                printf(",Level %3d Edge %u (%d)", records[e].face_level[k], records[e].face_edge[k],
                       marked_edge(records[e], k));
            printf("\n");
        }
    }
    return self.done();
}

} // namespace

/// Lists all tetrahedra with their points, neighbours and refine records on the standard output.
extern "C" void *adapt3d_print()
{
    return print_receiver("nb");
}
ZL_METHOD(Adapt3d, "print", adapt3d_print, METHOD_UPDATES);

/// The same as "print", for buttons.
extern "C" void *adapt3d_print_send()
{
    return print_receiver("Nb");
}
ZL_METHOD(Adapt3d, "print-send", adapt3d_print_send, METHOD_UPDATES);

int ad3d_print(const ADAPT3D *mesh, int e, const int (*signals)[5])
{
    if (!mesh) return error("ad3d_print: No tetrahedra pointer to print from");
    if (e < 0) printf("Tetraeder Number %4d, Boundary\n", e);
    if (e >= mesh->number_of_elements) printf("Warning: Tetra-Number too large\n");
    if (e >= mesh->max_number_of_elements) printf("Error: Tetra-Number even beyond max.\n");
    if (e < 0 || e >= mesh->max_number_of_elements) return 0;
    const REFINE3D record = e < record_count(mesh) ? mesh->refine[e] : REFINE3D{};
    printf("Tetraeder Number %5d, Refinement Flag %d ", e, record.flag);
    if (signals) printf("Ctr: %1u", signals[e][4]);
    printf("\nPoints:");
    for (int k = 0; k < 4; k++) {
        printf("\tNo %4d, Lev. %3d", mesh->vertex[e][k], record.face_level[k]);
        print_position(mesh, mesh->vertex[e][k]);
        printf(", Nb %5d, Edge %u (%d)%s\n", mesh->neighbour ? mesh->neighbour[e][k] : -1,
               record.face_edge[k], marked_edge(record, k), signals && signals[e][k] ? " Sig" : "");
    }
    return 0;
}

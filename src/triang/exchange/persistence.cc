// Polygons and meshes in object files.
//
// Nothing in a file is believed: counts, missing arrays and the indices of elements are checked,
// and what does not fit is refused. An object into which a read failed is empty afterwards.
#include <rpc/xdr.h>

#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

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
    ZL_RECEIVER(Triang);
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

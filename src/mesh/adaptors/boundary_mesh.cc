// BndMesh2d: the boundary faces of a 3d mesh, the client, as the elements of a 2d mesh in space.
// The children of a face are the faces of the element's children that lie in it.
#include <utility>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/sending.hh"
#include "manager/navigation.hh"
#include "mesh/core/elements.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/mesh/adaptors.h"

using namespace zl;

/// The boundary of a 3d mesh as a 2d mesh in space.
ZL_CLASS(BndMesh2d, GenMesh2d, BNDMESH2D);

namespace
{

constexpr int most_vertices = MESH3D_MAX_VERTEX, most_polygons = 20;

struct FaceType {
    ELEMENT2D_DESCRIPTION description;
    double *coord[most_vertices];
};
// By their dindex. The records of one walk share them.
using FaceTypes = std::map<int, FaceType>;

struct Face : HELEMENT2D {
    HELEMENT3D *element3d; // owned
    int face;
    std::shared_ptr<FaceTypes> types;
    double *vertex_store[most_vertices];
    int vindex_store[most_vertices];
    VINH vinh_store[most_vertices];
    std::vector<int> pindex_store;

    std::span<const int> polygon() const
    {
        return {element3d->descr->polygon_vertex[face],
                size_t(element3d->descr->polygon_length[face])};
    }
    // Of a vertex of the 3d element in this face, or -1.
    int position_of(int vertex) const
    {
        const auto found = std::ranges::find(polygon(), vertex);
        return found == polygon().end() ? -1 : int(found - polygon().begin());
    }
};

Face *as_face(HELEMENT2D *element)
{
    return static_cast<Face *>(element);
}

HELEMENT3D *solid(HELEMENT2D *element)
{
    return as_face(element)->element3d;
}

GENMESH3D *client_of(GENMESH2D *mesh)
{
    return reinterpret_cast<BNDMESH2D *>(mesh)->hmesh3d;
}

// ---- filling a record

// A call-back of the face's type that is the one of its 3d element's type, if that has it.
template <auto callback, class Result, class... Arguments>
void pass_on(Result (*&to)(HELEMENT2D *, Arguments...), const ELEMENT3D_DESCRIPTION *from)
{
    if (from->*callback)
        to = [](HELEMENT2D *face, Arguments... arguments) {
            return (solid(face)->descr->*callback)(solid(face), arguments...);
        };
}

ELEMENT2D_DESCRIPTION *type_of(Face *face)
{
    using Solid = ELEMENT3D_DESCRIPTION;
    const Solid *from = face->element3d->descr;
    const int dindex = most_polygons * from->dindex + face->face;
    auto [place, is_new] = face->types->try_emplace(dindex);
    ELEMENT2D_DESCRIPTION &to = place->second.description;
    if (!is_new) return &to;
    to.dindex = dindex;
    to.coord = place->second.coord;
    for (int vertex : face->polygon()) to.coord[to.number_of_vertices++] = from->coord[vertex];
    to.dimension_of_coord = from->dimension_of_coord;
    to.parametric_degree = from->parametric_degree;
    pass_on<&Solid::world_to_coord>(to.world_to_coord, from);
    pass_on<&Solid::coord_to_world>(to.coord_to_world, from);
    pass_on<&Solid::check_inside>(to.check_inside, from);
    pass_on<&Solid::coord_of_parent>(to.coord_of_parent, from);
    to.boundary = [](HELEMENT2D *, int) { return 0; };
    return &to;
}

// The parents of the face's vertices, by their positions in the parent face.
VINH *inheritance(Face *face)
{
    const VINH *given = face->element3d->vinh;
    if (!face->parent || !given) return nullptr;
    face->pindex_store.clear();
    for (int vertex : face->polygon())
        for (int parent : std::span(given[vertex].pindex, given[vertex].np))
            face->pindex_store.push_back(as_face(face->parent)->position_of(parent));
    if (std::ranges::count(face->pindex_store, -1)) return nullptr;
    VINH *to = face->vinh_store;
    int *pindex = face->pindex_store.data();
    for (int vertex : face->polygon()) {
        *to++ = {given[vertex].np, pindex, given[vertex].pweight};
        pindex += given[vertex].np;
    }
    return face->vinh_store;
}

// What the 3d element has is taken, even unasked: lenses count on vindex.
HELEMENT2D *complete(Face *face, int fill_flags)
{
    const HELEMENT3D *from = face->element3d;
    auto take = [&](auto *given, auto *store) -> decltype(store) {
        if (!given) return nullptr;
        std::ranges::transform(face->polygon(), store, [&](int vertex) { return given[vertex]; });
        return store;
    };
    face->fill_flags |= fill_flags;
    const int filled = face->fill_flags | from->fill_flags;
    face->vertex = filled & FILL_COORD ? take(from->vertex, face->vertex_store) : nullptr;
    face->vindex = filled & FILL_VINDEX ? take(from->vindex, face->vindex_store) : nullptr;
    face->vinh = face->fill_flags & FILL_VINH ? inheritance(face) : nullptr;
    return face;
}

HELEMENT2D *assign(Face *face, int fill_flags)
{
    const HELEMENT3D *from = face->element3d;
    face->descr = type_of(face);
    face->fill_flags = 0;
    face->eindex = -1;
    face->refinement_rule = from->refinement_rule;
    face->level = from->level;
    face->has_children = from->has_children;
    return complete(face, fill_flags);
}

// ---- the walk

bool lies_in_parent(Face *face)
{
    HELEMENT3D *child = face->element3d;
    if (!(child->fill_flags & FILL_VINH) && child->mesh->complete_element)
        child->mesh->complete_element(child, FILL_VINH);
    if (!child->vinh) {
        fprintf(stderr, "is_parent_face: no vinh\n");
        return child->descr->boundary && child->descr->boundary(child, face->face);
    }
    return inheritance(face);
}

bool belongs_to_mesh(Face *face)
{
    const ELEMENT3D_DESCRIPTION *type = face->element3d->descr;
    if (face->face >= most_polygons || type->polygon_length[face->face] > most_vertices)
        return false;
    if (face->parent) return lies_in_parent(face);
    return type->boundary && type->boundary(face->element3d, face->face);
}

// Children are told apart by the parents of their vertices.
int fill_for(const Face *face, int fill_flags)
{
    return face->parent ? fill_flags | FILL_VINH : fill_flags;
}

// Goes on to the next face among the 3d element and its siblings, or releases the record.
HELEMENT2D *next_face(HELEMENT2D *element, int fill_flags)
{
    OwnedElement owned(element);
    Face *face = as_face(element);
    for (; face->element3d; face->face = -1) {
        while (++face->face < face->element3d->descr->number_of_polygons)
            if (belongs_to_mesh(face) && assign(face, fill_flags)) return owned.take();
        const GENMESH3D *client = face->element3d->mesh;
        const auto next = face->parent ? client->next_child : client->next_macro;
        face->element3d = next(face->element3d, fill_for(face, fill_flags));
    }
    return nullptr;
}

Face *new_face(GENMESH2D *mesh, HELEMENT2D *parent, std::shared_ptr<FaceTypes> types)
{
    auto *face = new Face();
    face->mesh = mesh;
    face->parent = parent;
    face->types = std::move(types);
    face->face = -1;
    return face;
}

HELEMENT2D *first_macro(GENMESH2D *mesh, int fill_flags)
{
    GENMESH3D *client = client_of(mesh);
    if (!client || !client->first_macro) return nullptr;
    Face *face = new_face(mesh, nullptr, std::make_shared<FaceTypes>());
    face->element3d = client->first_macro(client, fill_flags);
    return next_face(face, fill_flags);
}

HELEMENT2D *first_child(HELEMENT2D *parent, int fill_flags)
{
    const GENMESH3D *client = solid(parent)->mesh;
    if (!client->first_child) return nullptr;
    Face *face = new_face(parent->mesh, parent, as_face(parent)->types);
    face->element3d = client->first_child(solid(parent), fill_for(face, fill_flags));
    return next_face(face, fill_flags);
}

HELEMENT2D *copy_element(HELEMENT2D *element, int fill_flags)
{
    const auto copy = solid(element)->mesh->copy_element;
    if (!copy) return nullptr;
    Face *face = new_face(element->mesh, element->parent, as_face(element)->types);
    OwnedElement<HELEMENT2D> owned(face);
    face->element3d = copy(solid(element), fill_flags);
    face->face = as_face(element)->face;
    return face->element3d && assign(face, fill_flags) ? owned.take() : nullptr;
}

void free_element(HELEMENT2D *element)
{
    if (!element) return;
    if (solid(element)) solid(element)->mesh->free_element(solid(element));
    delete as_face(element);
}

HELEMENT2D *complete_element(HELEMENT2D *element, int fill_flags)
{
    const auto fill = solid(element)->mesh->complete_element;
    if (!fill || fill(solid(element), fill_flags) == solid(element))
        return complete(as_face(element), fill_flags);
    error("bndmesh2d_complete_element: incompatible 3d interface");
    return nullptr;
}

// Clients may use the call-backs themselves: lack of memory is reported.
template <auto callback, class Receiver> HELEMENT2D *or_null(Receiver *receiver, int fill_flags)
{
    return guarded("boundary mesh", [=] { return callback(receiver, fill_flags); });
}

// ---- estimates and functions

template <class Estimate>
void estimate_vertices(HELEMENT2D *face, double *values, Estimate estimate)
{
    double all[most_vertices];
    estimate(solid(face), all);
    for (int vertex : as_face(face)->polygon()) *values++ = all[vertex];
}

} // namespace

// The function_data of a function on the faces: which function of the client it shows.
struct BND_FUNCTION {
    const GENMESH_FDATA *record = nullptr;
    std::string name = {};
    int dimension = 0;
};

namespace
{

// The client's own record, since its data may change at any time. A time series replaces the
// functions of its mesh at each step by new ones of the same names. NULL once there is none.
const F_HDATA3D *source(HELEMENT2D *face, void *data)
{
    auto &wanted = *static_cast<BND_FUNCTION *>(data);
    const GENMESH_FDATA *head = solid(face)->mesh->f_data;
    const auto find = [&](auto &&is_wanted) {
        const GENMESH_FDATA *each = head;
        while (each && !is_wanted(each)) each = each->next == head ? nullptr : each->next;
        return each;
    };
    const auto fits = [&](const GENMESH_FDATA *each) {
        return wanted.name == each->name && wanted.dimension == each->dimension_of_value;
    };
    const GENMESH_FDATA *known = wanted.record;
    if (!find([=](auto *each) { return each == known; }) || !fits(known))
        wanted.record = find(fits);
    return reinterpret_cast<const F_HDATA3D *>(wanted.record);
}

// Calls one of the client's call-backs, if it is there.
template <auto callback, class... Arguments>
void ask(HELEMENT2D *face, void *data, Arguments... arguments)
{
    const F_HDATA3D *from = source(face, data);
    if (from && from->*callback) (from->*callback)(solid(face), arguments..., from->function_data);
}

void value_on_face(HELEMENT2D *face, int vertex, double *coord, double *values, void *data)
{
    std::fill_n(values, static_cast<const BND_FUNCTION *>(data)->dimension, 0.0);
    ask<&F_HDATA3D::f>(face, data, vertex < 0 ? -1 : as_face(face)->polygon()[vertex], coord,
                       values);
}

void info_on_face(HELEMENT2D *face, F_EL_INFO *info, void *data)
{
    info->polynomial_degree = 1;
    ask<&F_HDATA3D::f_el_info>(face, data, info);
}

void bounds_on_face(HELEMENT2D *face, double *min, double *max, void *data)
{
    *min = -GENMESH_UNBOUNDED;
    *max = GENMESH_UNBOUNDED;
    ask<&F_HDATA3D::get_bounds>(face, data, min, max);
}

void vertex_estimate_on_face(HELEMENT2D *face, double *values, void *data)
{
    estimate_vertices(face, values, [&](HELEMENT3D *, double *all) {
        std::fill_n(all, most_vertices, GENMESH_UNBOUNDED);
        ask<&F_HDATA3D::get_vertex_estimate>(face, data, all);
    });
}

double element_estimate_on_face(HELEMENT2D *face, void *data)
{
    const F_HDATA3D *from = source(face, data);
    return from && from->get_element_estimate
               ? from->get_element_estimate(solid(face), from->function_data)
               : GENMESH_UNBOUNDED;
}

F_HDATA2D function_on_faces(const F_HDATA3D &from, BND_FUNCTION *data)
{
    F_HDATA2D to = {};
    to.name = from.name;
    to.dimension_of_value = from.dimension_of_value;
    to.continuous_data = from.continuous_data;
    to.function_data = data;
    to.threshold = from.threshold;
    to.hp_threshold = from.hp_threshold;
    to.hp_max_level = from.hp_max_level;
    if (from.f) to.f = value_on_face;
    to.f_el_info = info_on_face;
    to.get_bounds = bounds_on_face;
    to.get_vertex_estimate = vertex_estimate_on_face;
    to.get_element_estimate = element_estimate_on_face;
    return to;
}

void replace_functions(BNDMESH2D *mesh)
{
    while (mesh->f_data) send(mesh, "remove-function", mesh->f_data->name);
    std::vector<const GENMESH_FDATA *> records;
    const GENMESH_FDATA *head = mesh->hmesh3d->f_data;
    for (auto *each = head; each; each = each->next == head ? nullptr : each->next)
        records.push_back(each);
    delete[] std::exchange(mesh->client_functions, new BND_FUNCTION[records.size()]);
    for (size_t i = records.size(); i-- > 0;) {
        const GENMESH_FDATA *from = records[i];
        mesh->client_functions[i] = {from, from->name, from->dimension_of_value};
        const F_HDATA2D function = function_on_faces(*reinterpret_cast<const F_HDATA3D *>(from),
                                                     &mesh->client_functions[i]);
        send(mesh, "add-function", &function);
    }
}

void take_functions(BNDMESH2D *mesh)
{
    renew_functions(as_genmesh(mesh), [=] { replace_functions(mesh); });
}

void take_mesh_variables(BNDMESH2D *mesh)
{
    const GENMESH3D *client = mesh->hmesh3d;
    mesh->dimension_of_coord = client->dimension_of_coord;
    mesh->max_vindex = client->max_vindex;
    mesh->max_dindex = most_polygons * (client->max_dindex + 1) - 1;
    mesh->max_number_of_vertices = client->max_number_of_vertices;
    mesh->max_level = client->max_level;
    mesh->level_of_interest = client->level_of_interest;
    mesh->access_mode = client->access_mode;
    mesh->access_capability = client->access_capability;
    mesh->threshold = client->threshold;
    take_functions(mesh);
}

int set_time(GENMESH2D *mesh, double time)
{
    GENMESH3D *client = client_of(mesh);
    const int result = client && client->set_time ? client->set_time(client, time) : 0;
    if (result) take_mesh_variables(reinterpret_cast<BNDMESH2D *>(mesh));
    return result;
}

int get_time(GENMESH2D *mesh, double *time, double *previous, double *next)
{
    GENMESH3D *client = client_of(mesh);
    return client && client->get_time ? client->get_time(client, time, previous, next) : 0;
}

void get_geometry_vertex_estimate(HELEMENT2D *face, double *values)
{
    if (const auto estimate = solid(face)->mesh->get_geometry_vertex_estimate)
        estimate_vertices(face, values, estimate);
    else
        std::fill_n(values, face->descr->number_of_vertices, GENMESH_UNBOUNDED);
}

double get_geometry_element_estimate(HELEMENT2D *face)
{
    const auto estimate = solid(face)->mesh->get_geometry_element_estimate;
    return estimate ? estimate(solid(face)) : GENMESH_UNBOUNDED;
}

} // namespace

/// Makes an empty surface. "assign-client" fills it.
extern "C" void *bndmesh2d_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    BNDMESH2D *mesh = send(self, "^new-instance", name);
    if (!mesh) return self.fail("");
    mesh->dimension_of_world = 3;
    mesh->first_macro = or_null<first_macro>;
    mesh->first_child = or_null<first_child>;
    mesh->next_macro = mesh->next_child = or_null<next_face>;
    mesh->copy_element = or_null<copy_element>;
    mesh->free_element = free_element;
    mesh->complete_element = or_null<complete_element>;
    mesh->set_time = set_time;
    mesh->get_time = get_time;
    mesh->get_geometry_vertex_estimate = get_geometry_vertex_estimate;
    mesh->get_geometry_element_estimate = get_geometry_element_estimate;
    return self.done(mesh);
}
ZL_METHOD(BndMesh2d, "new-instance", bndmesh2d_new_instance, 0);

extern "C" void *bndmesh2d_free()
{
    ZL_RECEIVER(BNDMESH2D);
    refer(self->hmesh3d, nullptr);
    delete[] self->client_functions;
    return self.done(send(self, "^free"));
}
ZL_METHOD(BndMesh2d, "free", bndmesh2d_free, 0);

/// Becomes the boundary of the GenMesh3d with which the client answers "convert-to-hmesh", and
/// takes a reference to that. Without one, or for NULL, it is empty.
extern "C" void *bndmesh2d_assign_client(INSTANCE *client)
{
    ZL_RECEIVER(BNDMESH2D);
    GENMESH3D *mesh = nullptr;
    if (client) mesh = send_stored(client, "convert-to-hmesh");
    refer(self->hmesh3d, g_has_superclass(mesh, GenMesh3d) ? mesh : nullptr);
    if (!self->hmesh3d) return self.done();
    take_mesh_variables(self);
    send(self, "set-access-mode", mesh->access_mode);
    return self.done();
}
ZL_METHOD(BndMesh2d, "assign-client", bndmesh2d_assign_client, changes);

// Time scenes and the calculator work on copies, which would be empty without the client.
extern "C" void *bndmesh2d_softcopy(BNDMESH2D *target)
{
    ZL_RECEIVER(BNDMESH2D);
    BNDMESH2D *copy = nullptr;
    if (!target || g_has_superclass(target, BndMesh2d)) copy = send(self, "^softcopy", target);
    if (!copy || copy == self) return self.done(copy);
    refer(copy->hmesh3d, self->hmesh3d);
    if (copy->hmesh3d) take_functions(copy);
    return self.done(copy);
}
ZL_METHOD(BndMesh2d, "softcopy", bndmesh2d_softcopy, METHOD_UPDATES);

/// Passes the mode on to the 3d mesh, which is asked for its boundary elements only if it can do
/// that.
extern "C" void *bndmesh2d_set_access_mode(int mode)
{
    ZL_RECEIVER(BNDMESH2D);
    send(self, "^set-access-mode", mode);
    if (GENMESH3D *client = self->hmesh3d)
        send(client, "set-access-mode", mode | (client->access_capability & MESH_ACCESS_BOUNDARY));
    return self.done();
}
ZL_METHOD(BndMesh2d, "set-access-mode", bndmesh2d_set_access_mode, changes);

/// Passes on to the 3d mesh the matrix for MESH_ACCESS_SORTED. Returns NULL without one.
extern "C" void *bndmesh2d_set_sort_matrix(MATRIX44 matrix)
{
    ZL_RECEIVER(BNDMESH2D);
    return self->hmesh3d ? self.done(send_stored(self->hmesh3d, "set-sort-matrix", matrix))
                         : self.done(nullptr);
}
ZL_METHOD(BndMesh2d, "set-sort-matrix", bndmesh2d_set_sort_matrix, changes);

extern "C" void *bndmesh2d_follow(INSTANCE **links, char *marks)
{
    ZL_RECEIVER(BNDMESH2D);
    send(self, "^follow", links, marks);
    lead_to_data(links, marks, self->hmesh3d);
    return self.done();
}
ZL_METHOD(BndMesh2d, "follow", bndmesh2d_follow, METHOD_UPDATES);

extern "C" void *bndmesh2d_xdr(XDR *xdrs)
{
    ZL_RECEIVER(BNDMESH2D);
    int version = 1;
    if (!g_xdr_version(xdrs, &version) || !g_xdr_superclass(xdrs, self) ||
        !g_xdr_instance_of(xdrs, &self->hmesh3d, GenMesh3d))
        return self.done(nullptr);
    if (!xdr::writes(xdrs) && self->hmesh3d) take_functions(self);
    return self.done();
}
ZL_METHOD(BndMesh2d, "xdr", bndmesh2d_xdr, changes);

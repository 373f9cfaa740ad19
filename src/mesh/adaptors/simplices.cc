// Triangulations and finite-element functions as flat call-back meshes. The mesh has the
// triangulation as its user_data, and reads its arrays at every step.
#include <utility>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "mesh/adaptors/keep_with.hh"
#include "zolpa/mesh/adaptors.h"
#include "zolpa/scene/scene.h"

using namespace zl;

namespace
{

constexpr const char *unnamed_function = "data without name";

double unit_rows[4][4] = {{1}, {0, 1}, {0, 0, 1}, {0, 0, 0, 1}};
double *vertex_coords[4] = {unit_rows[0], unit_rows[1], unit_rows[2], unit_rows[3]};

int tetra_polygon_length[4] = {3, 3, 3, 3};
int face_vertices[4][3] = {{1, 2, 3}, {2, 0, 3}, {0, 1, 3}, {2, 1, 0}};
int next_faces[4][3] = {{3, 1, 2}, {3, 2, 0}, {3, 0, 1}, {0, 2, 1}};
int *tetra_vertex[4] = {face_vertices[0], face_vertices[1], face_vertices[2], face_vertices[3]};
int *tetra_next_polygon[4] = {next_faces[0], next_faces[1], next_faces[2], next_faces[3]};

// Triangles for d = 2, tetrahedra for d = 3.
template <int d> struct Simplices {
    template <class In2d, class In3d> using Either = std::conditional_t<d == 2, In2d, In3d>;
    using Fe = Either<FE2D, FE3D>; // of a plain triangulation only the first fields are read
    using Mesh = Either<GENMESH2D, GENMESH3D>;
    using Element = Either<HELEMENT2D, HELEMENT3D>;
    using Description = Either<ELEMENT2D_DESCRIPTION, ELEMENT3D_DESCRIPTION>;
    static constexpr int corners = d + 1;

    struct Record : Element {
        double *pointers[corners];
        VEC3 points[corners];
    };

    // The texts begin with the kind of element.
    static std::nullptr_t fail(const char *text)
    {
        error(Report("%s_%s", d == 2 ? "tria" : "tetra", text));
        return nullptr;
    }

    static Fe *triangulation(const Element *element)
    {
        return static_cast<Fe *>(element->mesh->user_data);
    }

    // ---- records

    static Element *linked(Record *record)
    {
        for (int k = 0; k < corners; k++) record->pointers[k] = record->points[k];
        record->vertex = record->pointers;
        record->user_data = record->pointers;
        return record;
    }

    static void free_element(Element *element) { delete static_cast<Record *>(element); }

    // Releases the record when there is no such element.
    static Element *move_to(Element *element, int index)
    {
        const Fe *from = triangulation(element);
        if (!from || index < 0 || index >= from->number_of_elements) {
            free_element(element);
            return from
                       ? nullptr
                       : fail(d == 2 ? "next_element: no tr2d data" : "next_element: no tr3d data");
        }
        element->eindex = index;
        element->vindex = from->vertex[index];
        for (int k = 0; k < corners; k++) {
            const int i = element->vindex[k];
            Vec3(from->x[i], from->y[i], from->z ? from->z[i] : 0)
                .copy_to(static_cast<Record *>(element)->points[k]);
        }
        return element;
    }

    // The triangulation may have been refined since the last walk.
    static void take_sizes(Mesh *mesh, const Fe *from)
    {
        mesh->max_eindex = from->number_of_elements;
        mesh->max_vindex = from->number_of_points;
        if constexpr (d == 2) mesh->dimension_of_world = from->z ? 3 : 2;
    }

    static Element *first_element(Mesh *mesh, int)
    {
        if (!mesh) return fail("first_element: no mesh");
        if (!mesh->user_data)
            return fail(d == 2 ? "first_element: no tf2d data" : "first_element: no tf3d data");
        take_sizes(mesh, static_cast<Fe *>(mesh->user_data));
        Element *element = linked(new Record());
        element->mesh = mesh;
        element->descr = description();
        element->fill_flags = FILL_ALL;
        return move_to(element, 0);
    }

    static Element *next_element(Element *element, int)
    {
        return element ? move_to(element, element->eindex + 1) : fail("next_element: no element");
    }

    static Element *copy_element(Element *element, int)
    {
        return element ? linked(new Record(*static_cast<Record *>(element)))
                       : fail("copy_element: no element");
    }

    // ---- the description

    // Side k of a triangle runs from corner k to the next; that of a tetrahedron lies opposite.
    static int beyond(const Element *element, int side)
    {
        const Fe *from = triangulation(element);
        if (!from || !from->neighbour || side < 0 || side >= corners) return -1;
        return from->neighbour[element->eindex][d == 2 ? (side + 2) % 3 : side];
    }

    static Element *neighbour(Element *element, int side, int, double *, double *, int)
    {
        return element ? move_to(element, beyond(element, side)) : fail("f: no element");
    }

    static int boundary(Element *element, int side)
    {
        if (!element) return fail("boundary: no element"), 0;
        const int other = beyond(element, side);
        return other < 0 || other >= triangulation(element)->number_of_elements ? other : 0;
    }

    static int check_inside(Element *, double *coord)
    {
        const double *lowest = std::min_element(coord, coord + corners);
        return *lowest < -1e-5 ? int(lowest - coord) : ELEMENT_INSIDE;
    }

    // A triangle in space is seen from above. What is degenerate doesn't depend on the scale.
    static int world_to_coord(Element *element, double *world, double *coord)
    {
        if (!element) return fail("coord_to_world: no element"), ELEMENT_DEGENERATE;
        const double *origin = element->vertex[d];
        auto from_origin = [&](const double *p) {
            return Vec3(p[0] - origin[0], p[1] - origin[1], d == 3 ? p[2] - origin[2] : 0);
        };
        const Vec3 edge[3] = {from_origin(element->vertex[0]), from_origin(element->vertex[1]),
                              d == 3 ? from_origin(element->vertex[2]) : Vec3(0, 0, 1)};
        const double volume = dot(edge[0], cross(edge[1], edge[2]));
        const double largest =
            dot(edge[0], edge[0]) * dot(edge[1], edge[1]) * dot(edge[2], edge[2]);
        if (!(volume * volume > 1e-26 * largest)) {
            printf("%s_coord_to_world: ERROR\n", d == 2 ? "tria" : "tetra");
            return ELEMENT_DEGENERATE;
        }
        coord[d] = 1;
        for (int k = 0; k < d; k++) {
            coord[k] =
                dot(from_origin(world), cross(edge[(k + 1) % 3], edge[(k + 2) % 3])) / volume;
            coord[d] -= coord[k];
        }
        return check_inside(element, coord);
    }

    static void coord_to_world(Element *element, double *coord, double *world)
    {
        if (!element) return void(fail("coord_to_world: no element"));
        Vec3 sum;
        for (int k = 0; k < corners; k++) sum += Vec3(element->vertex[k]) * coord[k];
        int components = 3;
        if constexpr (d == 2) components = element->mesh->dimension_of_world;
        std::copy_n(sum.v, components, world);
    }

    static Description *description()
    {
        static Description shared = [] {
            Description it = {};
            it.number_of_vertices = it.dimension_of_coord = corners;
            it.coord = vertex_coords;
            it.parametric_degree = 1;
            it.world_to_coord = world_to_coord;
            it.coord_to_world = coord_to_world;
            it.check_inside = check_inside;
            it.neighbour = neighbour;
            it.boundary = boundary;
            if constexpr (d == 3) {
                it.number_of_polygons = 4;
                it.polygon_length = tetra_polygon_length;
                it.polygon_vertex = tetra_vertex;
                it.next_polygon = tetra_next_polygon;
            }
            return it;
        }();
        return &shared;
    }

    // ---- the function; its data is the dimension of value that the mesh has been told

    static void evaluate(Element *element, int vertex, double *coord, double *values, void *data)
    {
        if (!element) return void(error(Report("fe%dd_f: no element", d)));
        Fe *fe = triangulation(element);
        if (!fe || !fe->f) return;
        const int dimension = int(reinterpret_cast<intptr_t>(data));
        if (!coord) coord = vertex_coords[vertex];
        if (fe->dimension_of_value <= dimension) return fe->f(fe, element->eindex, coord, values);
        std::vector<double> all(fe->dimension_of_value);
        fe->f(fe, element->eindex, coord, all.data());
        std::copy_n(all.data(), dimension, values);
    }

    static void tell_degree(Element *element, F_EL_INFO *info, void *)
    {
        if (!element || !info)
            return void(
                error(Report("fe%dd_f_el_info: no %s", d, element ? "f_el_info" : "element")));
        info->polynomial_degree = triangulation(element)->polynomial_order;
    }

    static void add_function(void *mesh, const Fe *fe)
    {
        Either<F_HDATA2D, F_HDATA3D> function = {};
        function.name = const_cast<char *>(unnamed_function);
        function.dimension_of_value = fe->dimension_of_value;
        function.continuous_data = fe->polynomial_order > 0;
        function.function_data = reinterpret_cast<void *>(intptr_t(fe->dimension_of_value));
        function.f = evaluate;
        function.f_el_info = tell_degree;
        send(mesh, "add-function", &function);
        if (d == 3) return;
        for (const char *slot : {"default", fe->dimension_of_value > 1 ? "vector" : "scalar"})
            send(mesh, "select-function", slot, unnamed_function);
    }

    // ---- the body of a conversion

    static void *convert(const char *name, bool with_function)
    {
        Self<Fe> self(on_instance);
        if (!self) return self.fail("convert-to-mesh : can't manage classes");
        Either<MESH2D, MESH3D> *mesh = send(d == 2 ? Mesh2d : Mesh3d, "new-instance", name);
        if (!mesh) return self.fail("convert-to-mesh : can't get new mesh instance");
        mesh->first_element = first_element;
        mesh->next_element = next_element;
        mesh->copy_element = copy_element;
        mesh->free_element = free_element;
        mesh->max_number_of_vertices = mesh->dimension_of_coord = corners;
        mesh->max_dindex = 1;
        take_sizes(reinterpret_cast<Mesh *>(mesh), self);
        if constexpr (d == 2) take_dummy_time(mesh);

        mesh->user_data = self;
        self->refcount++;
        when_freed(
            mesh, [](INSTANCE *, void *held) { send(held, "delete"); }, mesh->user_data);
        if (with_function) add_function(mesh, self);
        return self.done(mesh);
    }

    // A triangulation is the same at all times.
    static void take_dummy_time(MESH2D *mesh)
    {
        static double now;
        mesh->set_time = [](GENMESH2D *, double time) { return now = time, 1; };
        mesh->get_time = [](GENMESH2D *, double *time, double *previous, double *next) {
            *time = now;
            *previous = now - 1;
            *next = now + 1;
            return 1;
        };
    }
};

void *convert_scene_object(const char *conversion)
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("convert-to-mesh-send : can't manage classes");
    if (!self->object) return self.done(nullptr);
    INSTANCE *mesh = nullptr;
    if (send(self->object, "find-method", conversion)) mesh = send(self->object, conversion);
    if (!mesh) return self.fail("convert-to-mesh : can't convert instance to mesh");
    refer(self->object, mesh);
    send(mesh, "delete");
    return self.done(mesh);
}

} // namespace

/// Returns a new Mesh2d of the triangles. It holds a reference to the triangulation, and follows
/// its changes.
extern "C" void *triang2d_convert_to_mesh2d()
{
    return Simplices<2>::convert("tr2d_to_mesh", false);
}
ZL_METHOD(Triang2d, "convert-to-mesh2d", triang2d_convert_to_mesh2d, METHOD_UPDATES);

/// Returns a new Mesh2d of the triangles with the function, which is called "data without name" and
/// is selected. It holds a reference to the receiver, and follows its changes.
extern "C" void *fe2d_convert_to_mesh2d()
{
    return Simplices<2>::convert("fe2d_to_mesh", true);
}
ZL_METHOD(Fe2d, "convert-to-mesh2d", fe2d_convert_to_mesh2d, METHOD_UPDATES);

/// Returns a new Mesh3d of the tetrahedra. It holds a reference to the triangulation, and follows
/// its changes.
extern "C" void *triang3d_convert_to_mesh()
{
    return Simplices<3>::convert("tr3d_to_mesh", false);
}
ZL_METHOD(Triang3d, "convert-to-mesh", triang3d_convert_to_mesh, METHOD_UPDATES);

/// Returns a new Mesh3d of the tetrahedra with the function, which is called "data without name"
/// and has yet to be selected. It holds a reference to the receiver, and follows its changes.
extern "C" void *fe3d_convert_to_mesh()
{
    return Simplices<3>::convert("fe3d_to_mesh", true);
}
ZL_METHOD(Fe3d, "convert-to-mesh", fe3d_convert_to_mesh, METHOD_UPDATES);

/// Replaces the scene's 2d triangulation by its Mesh2d, and returns that.
extern "C" void *scene_convert_to_mesh2d_send()
{
    return convert_scene_object("convert-to-mesh2d");
}
ZL_METHOD(Scene, "convert-to-mesh2d-send", scene_convert_to_mesh2d_send, changes);

/// Replaces the scene's 3d triangulation by its Mesh3d, and returns that.
extern "C" void *scene_convert_to_mesh_send()
{
    return convert_scene_object("convert-to-mesh");
}
ZL_METHOD(Scene, "convert-to-mesh-send", scene_convert_to_mesh_send, changes);

// ---- further functions on a 2d triangulation

namespace
{

// A hierarchical mesh has the flat one as its user_data.
FE2D *converted_object(const HELEMENT2D *element)
{
    void *object = element->mesh->user_data;
    if (g_has_superclass(object, Mesh2d)) object = static_cast<MESH2D *>(object)->user_data;
    return g_has_superclass(object, Triang2d) ? static_cast<FE2D *>(object) : nullptr;
}

void *add_functinfo(const FUNCTINFO *entry, const char *no_receiver)
{
    Self<GENMESH2D> self(on_instance);
    if (!self) return self.fail(no_receiver);
    if (!entry || !entry->name)
        return self.fail("functinfo_to_genmesh_fdata: function has no name");
    F_HPDATA2D function = {};
    function.name = const_cast<char *>(entry->name);
    function.dimension_of_value = entry->dimension_of_value;
    function.continuous_data =
        entry->continuous_data ? entry->continuous_data : entry->polynomial_order > 0;
    function.function_data = keep_with(self, *entry);
    function.f = entry->f ? std_fe2d_f : nullptr;
    function.f_el_info = std_f_el_info;
    return self.done_if(send(self, "add-function", &function));
}

void *convert_with_functions(const FUNCTINFO *entries, bool hierarchical)
{
    Self<TRIANG2D> self(on_instance);
    const char *method =
        hierarchical ? "convert-to-hmesh2d-with-fdata" : "convert-to-mesh2d-with-fdata";
    if (!self) return self.fail(Report("%s: can't manage classes", method));
    auto fail = [&](const char *target) {
        const char *source = g_has_superclass(self, Fe2d) ? "fe2d" : "triang2d";
        return self.fail(Report("%s: can't convert %s to %s", method, source, target));
    };
    GENMESH2D *mesh = send(self, "convert-to-mesh2d");
    if (!mesh) return fail("mesh2d");
    if (hierarchical) {
        GENMESH2D *flat = std::exchange(mesh, send_stored(mesh, "convert-to-hmesh2d"));
        if (!mesh) return send(flat, "delete"), fail("hmesh2d");
    }
    send(mesh, "add-functinfo-array", entries);
    return self.done(mesh);
}

} // namespace

void std_fe2d_f(HELEMENT2D *element, int vertex, double *coord, double *values, void *data)
{
    if (!element) return void(error("std_fe2d_f: no elment passed"));
    if (!element->mesh->user_data) return void(error("std_fe2d_f: element has no user_data"));
    if (FE2D *object = converted_object(element))
        static_cast<FUNCTINFO *>(data)->f(object, element->eindex,
                                          coord ? coord : vertex_coords[vertex], values);
}

// A plain triangulation has no order of its own.
void std_f_el_info(HELEMENT2D *element, F_EL_INFO *info, void *data)
{
    if (!element) return void(error("fe2d_f_el_info: no element"));
    if (!info) return void(error("fe2d_f_el_info: no f_el_info"));
    const FE2D *object = converted_object(element);
    info->polynomial_degree = g_has_superclass(object, Fe2d)
                                  ? object->polynomial_order
                                  : static_cast<FUNCTINFO *>(data)->polynomial_order;
}

void *hmesh2d_add_functinfo(const FUNCTINFO *entry)
try {
    return add_functinfo(entry, "hmesh2d_add_functinfo: can't manage classes");
} catch (...) {
    return without_memory(__func__);
}

/// Adds a function to a mesh that was made of a 2d triangulation. The entry is copied.
extern "C" void *genmesh2d_add_functinfo(const FUNCTINFO *entry)
{
    return add_functinfo(entry, "mesh2d_add_functinfo: can't manage classes");
}
ZL_METHOD(GenMesh2d, "add-functinfo", genmesh2d_add_functinfo, changes);

/// Adds the functions of an array, in the place of "data without name".
extern "C" void *genmesh_add_functinfo_array(const FUNCTINFO *entries)
{
    ZL_RECEIVER(GENMESH);
    send(self, "remove-function", unnamed_function);
    for (; entries && entries->name; entries++) send(self, "add-functinfo", entries);
    return self.done();
}
ZL_METHOD(GenMesh, "add-functinfo-array", genmesh_add_functinfo_array, changes);

/// "convert-to-mesh2d", then "add-functinfo-array".
extern "C" void *triang2d_convert_to_mesh2d_with_fdata(const FUNCTINFO *entries)
{
    return convert_with_functions(entries, false);
}
ZL_METHOD(Triang2d, "convert-to-mesh2d-with-fdata", triang2d_convert_to_mesh2d_with_fdata,
          METHOD_UPDATES);

/// Like "convert-to-mesh2d-with-fdata", for a hierarchical mesh. The client must have given Mesh2d
/// a method "convert-to-hmesh2d", whose result has that Mesh2d as its user_data.
extern "C" void *triang2d_convert_to_hmesh2d_with_fdata(const FUNCTINFO *entries)
{
    return convert_with_functions(entries, true);
}
ZL_METHOD(Triang2d, "convert-to-hmesh2d-with-fdata", triang2d_convert_to_hmesh2d_with_fdata,
          METHOD_UPDATES);

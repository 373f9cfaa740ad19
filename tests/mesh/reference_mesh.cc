// The call-backs of the reference meshes. Vertices are points of one lattice, that of the last
// level; a record finds them from its cell or from its parent.
#include "mesh/reference_mesh.hh"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <list>
#include <string>
#include <utility>

#include "kernel/memory/heap.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "mesh/core/elements.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/reference_types.hh"

namespace zl::test
{
namespace
{

void require(bool condition, const char *what)
{
    if (condition) return;
    fprintf(stderr, "reference mesh: %s\n", what);
    abort();
}

// A client that always has memory, also when a test lets an allocation fail.
class WithMemory
{
public:
    ~WithMemory() { heap::failing_allocation = failing; }

private:
    const int failing = std::exchange(heap::failing_allocation, 0);
};

// What follows the element in every record.
struct Site {
    ReferenceMesh::Data *data;
    const ElementType *type;
    Lattice cell;
    int number;   // within the cell, or among the children
    long ordinal; // within the level
    int live_children;
    bool live;
    Lattice lattice[most_vertices];
    VEC3 points[most_vertices];
    double *point_of[most_vertices];
    int indices[most_vertices];
};

template <class Element> struct Record : Element, Site {
};

struct Function {
    std::string name;
    int components;
    ReferenceMesh::Field field;
    FunctionOptions options;
};

// The user_data of the mesh and of each of its copies.
struct State {
    ReferenceMesh::Data *data;
    double time;
};

} // namespace

struct ReferenceMesh::Data {
    ReferenceMesh &owner;
    const std::vector<Piece> *pieces[2] = {};
    const ElementType *types = &element_type(triangle);
    int most_pieces = 0;
    int cell_width = 0; // in steps of the lattice
    int side = 0;       // of the whole mesh, likewise
    double step = 0;
    std::vector<long> first_eindex = {}; // of each level
    std::list<Function> functions = {};
    std::list<Record<HELEMENT2D>> records_2d = {};
    std::list<Record<HELEMENT3D>> records_3d = {};
    std::vector<void *> unused = {};

    const std::vector<Piece> &pieces_at(const Lattice &cell) const
    {
        return *pieces[(cell[0] + cell[1]) & 1];
    }
};

namespace
{

using Data = ReferenceMesh::Data;

template <class Element> struct Callbacks {
    using Mesh = MeshOf<Element>;
    using Description = std::remove_pointer_t<decltype(Element::descr)>;
    static constexpr int dimension = dimension_of<Element>;
    static constexpr int child_count = 1 << dimension;

    static inline Description descriptions[2][type_count]; // without and with neighbours

    static State *state_of(const Mesh *mesh) { return static_cast<State *>(mesh->user_data); }

    static Record<Element> *record_of(Element *element)
    {
        auto *record = static_cast<Record<Element> *>(element);
        require(record->live, "a record is used after its release");
        return record;
    }

    // ---- records

    static Record<Element> *new_record(Mesh *mesh, Element *parent)
    {
        const WithMemory with_memory;
        Data *data = state_of(mesh)->data;
        Record<Element> *record;
        if (!data->unused.empty()) {
            record = static_cast<Record<Element> *>(data->unused.back());
            data->unused.pop_back();
        } else if constexpr (dimension == 2) {
            record = &data->records_2d.emplace_back();
        } else {
            record = &data->records_3d.emplace_back();
        }
        for (int i = 0; i < most_vertices; i++) record->point_of[i] = record->points[i];
        record->data = data;
        record->live = true;
        record->mesh = mesh;
        record->vindex = record->indices;
        record->parent = parent;
        record->level = parent ? parent->level + 1 : 0;
        if (parent) record_of(parent)->live_children++;
        data->owner.handed_out++;
        return record;
    }

    static void free_element(Element *element)
    {
        const WithMemory with_memory;
        Record<Element> *record = record_of(element);
        require(record->live_children == 0, "a record is released before its children");
        if (element->parent) record_of(element->parent)->live_children--;
        record->live = false;
        record->data->unused.push_back(record);
    }

    static Element *released(Element *element)
    {
        free_element(element);
        return nullptr;
    }

    static Vec3 position(const Data *data, const Lattice &at)
    {
        const MeshOptions &options = data->owner.options;
        const double x = options.low + data->step * at[0], y = options.low + data->step * at[1];
        Vec3 point = {x, y, options.height ? options.height(x, y) : 0};
        if (dimension == 3) point[2] = options.low + data->step * at[2];
        if (options.bend) options.bend(point.v);
        return point;
    }

    static Vec3 centre(const Record<Element> *record)
    {
        Vec3 sum = {};
        const int count = vertex_count<Element>(record);
        for (int i = 0; i < count; i++) {
            const Vec3 point = position(record->data, record->lattice[i]);
            for (int axis = 0; axis < 3; axis++) sum[axis] += point[axis] / count;
        }
        return sum;
    }

    static Element *complete_element(Element *element, int fill_flags)
    {
        Record<Element> *record = record_of(element);
        if (fill_flags & FILL_COORD) {
            for (int i = 0, count = vertex_count(element); i < count; i++) {
                const Vec3 point = position(record->data, record->lattice[i]);
                point.copy_to(record->points[i]);
            }
            record->vertex = record->point_of;
        }
        if (fill_flags & FILL_VINH && element->parent)
            record->vinh = const_cast<VINH *>(record->type->children[record->number].data());
        record->fill_flags |= fill_flags;
        return record;
    }

    // Fills the record from its type and its lattice points.
    static Element *described(Record<Element> *record, int fill_flags)
    {
        Data *data = record->data;
        const MeshOptions &options = data->owner.options;
        require(record->live_children == 0, "a record is moved while it has children");
        record->descr = &descriptions[options.neighbours][record->type - data->types];
        record->eindex = data->first_eindex[record->level] + record->ordinal;
        const int row = data->side + 1;
        for (int i = 0, count = vertex_count<Element>(record); i < count; i++) {
            const Lattice &at = record->lattice[i];
            record->indices[i] = at[0] + row * (at[1] + row * at[2]);
        }
        record->has_children = record->level < options.levels &&
                               (!options.refined || options.refined(centre(record), record->level));
        record->vertex = nullptr;
        record->vinh = nullptr;
        record->fill_flags = FILL_VINDEX;
        data->owner.visited++;
        return complete_element(record, fill_flags);
    }

    // ---- macro elements

    static Element *as_macro(Record<Element> *record, int fill_flags)
    {
        const Data *data = record->data;
        const Lattice &cell = record->cell;
        const Piece &piece = data->pieces_at(cell)[record->number];
        const long cells = data->owner.options.cells;
        const int width = data->cell_width;
        record->type = data->types + piece.type;
        record->ordinal =
            (cell[0] + cells * (cell[1] + cells * cell[2])) * data->most_pieces + record->number;
        for (size_t i = 0; i < piece.vertices.size(); i++)
            for (int axis = 0; axis < 3; axis++)
                record->lattice[i][axis] = cell[axis] * width + piece.vertices[i][axis] * width / 2;
        return described(record, fill_flags);
    }

    static Element *first_macro(Mesh *mesh, int fill_flags)
    {
        if (state_of(mesh)->data->side == 0) return nullptr;
        Record<Element> *record = new_record(mesh, nullptr);
        record->cell = {};
        record->number = 0;
        return as_macro(record, fill_flags);
    }

    static Element *next_macro(Element *element, int fill_flags)
    {
        Record<Element> *record = record_of(element);
        require(!element->parent, "next_macro gets a child");
        if (++record->number < int(record->data->pieces_at(record->cell).size()))
            return as_macro(record, fill_flags);
        record->number = 0;
        for (int axis = 0; axis < dimension; axis++) {
            if (++record->cell[axis] < record->data->owner.options.cells)
                return as_macro(record, fill_flags);
            record->cell[axis] = 0;
        }
        return released(element);
    }

    // ---- children

    static Element *as_child(Record<Element> *record, int fill_flags)
    {
        const Record<Element> *parent = record_of(record->parent);
        record->type = parent->type;
        record->ordinal = parent->ordinal * child_count + record->number;
        Lattice *vertex = record->lattice;
        for (const VINH &from : record->type->children[record->number]) {
            Lattice sum = {};
            for (int k = 0; k < from.np; k++)
                for (int axis = 0; axis < 3; axis++)
                    sum[axis] += parent->lattice[from.pindex[k]][axis];
            const int shift = __builtin_ctz(from.np); // the weights are equal
            *vertex++ = {sum[0] >> shift, sum[1] >> shift, sum[2] >> shift};
        }
        return described(record, fill_flags);
    }

    static Element *first_child(Element *element, int fill_flags)
    {
        if (!record_of(element)->has_children) return nullptr;
        Record<Element> *record = new_record(element->mesh, element);
        record->number = 0;
        return as_child(record, fill_flags);
    }

    static Element *next_child(Element *element, int fill_flags)
    {
        Record<Element> *record = record_of(element);
        require(element->parent, "next_child gets a macro element");
        return ++record->number < child_count ? as_child(record, fill_flags) : released(element);
    }

    // The copy of a child has the same parent.
    static Element *copy_element(Element *element, int fill_flags)
    {
        Record<Element> *copy = new_record(element->mesh, element->parent);
        copy->cell = record_of(element)->cell;
        copy->number = record_of(element)->number;
        return element->parent ? as_child(copy, fill_flags) : as_macro(copy, fill_flags);
    }

    // ---- geometry

    static int check_inside(Element *element, double *coord)
    {
        const ElementType &type = *record_of(element)->type;
        const Vec3 point = from_local(type, coord);
        int side = ELEMENT_INSIDE;
        double lowest = -1e-10;
        for (size_t i = 0; i < type.limits.size(); i++) {
            const double value = type.limits[i].offset + dot(type.limits[i].normal, point);
            if (value >= lowest) continue;
            lowest = value;
            side = i;
        }
        return side;
    }

    // A point is brought onto a surface along z.
    static int world_to_coord(Element *element, double *world, double *coord)
    {
        const Record<Element> *record = record_of(element);
        const auto vertex = [&](int i) {
            Vec3 point = position(record->data, record->lattice[i]);
            if (dimension == 2) point[2] = 0;
            return point;
        };
        const Vec3 origin = vertex(0), to = world - origin;
        const auto &axes = record->type->axes;
        const Vec3 a = vertex(axes[0]) - origin, b = vertex(axes[1]) - origin;
        const Vec3 c = dimension == 3 ? vertex(axes[2]) - origin : Vec3{0, 0, 1};
        const double volume = dot(cross(a, b), c);
        to_local(*record->type,
                 {dot(cross(b, c), to) / volume, dot(cross(c, a), to) / volume,
                  dimension == 3 ? dot(cross(a, b), to) / volume : 0},
                 coord);
        return check_inside(element, coord);
    }

    static void coord_to_world(Element *element, double *coord, double *world)
    {
        const Record<Element> *record = record_of(element);
        const Vec3 local = from_local(*record->type, coord);
        const Vec3 origin = position(record->data, record->lattice[0]);
        origin.copy_to(world);
        for (int k = 0; k < dimension; k++) {
            const Vec3 end = position(record->data, record->lattice[record->type->axes[k]]);
            for (int axis = 0; axis < 3; axis++)
                world[axis] += local[k] * (end[axis] - origin[axis]);
        }
    }

    // The axis along which all vertices of a side lie at `wall`, or -1.
    static int axis_at(const Record<Element> *record, int side, const Lattice &wall)
    {
        for (int axis = 0; axis < dimension; axis++)
            if (std::ranges::all_of(record->type->sides[side],
                                    [&](int i) { return record->lattice[i][axis] == wall[axis]; }))
                return axis;
        return -1;
    }

    static int opposite_numbering(const Element *element, int edge)
    {
        return dimension == 2 && vertex_count(element) == 3 ? (edge + 2) % 3 : edge;
    }

    static int boundary(Element *element, int side)
    {
        const Record<Element> *record = record_of(element);
        const int end = record->data->side;
        side = opposite_numbering(element, side);
        return axis_at(record, side, {0, 0, 0}) >= 0 || axis_at(record, side, {end, end, end}) >= 0;
    }

    // The other piece, of this cell or the next, that has all vertices of the side.
    static Element *neighbour(Element *element, int side, int, double *, double *, int fill_flags)
    {
        Record<Element> *record = record_of(element);
        require(!element->parent, "neighbour gets a child");
        const Data *data = record->data;
        if (data->owner.options.edge_numbering) side = opposite_numbering(element, side);
        const int width = data->cell_width;
        Lattice cell = record->cell;
        const Lattice low = {cell[0] * width, cell[1] * width, cell[2] * width};
        const Lattice high = {low[0] + width, low[1] + width, low[2] + width};
        if (const int axis = axis_at(record, side, low); axis >= 0) {
            if (--cell[axis] < 0) return released(element);
        } else if (const int axis = axis_at(record, side, high); axis >= 0) {
            if (++cell[axis] == data->owner.options.cells) return released(element);
        }
        const std::vector<Piece> &pieces = data->pieces_at(cell);
        for (int number = 0; number < int(pieces.size()); number++) {
            if (cell == record->cell && number == record->number) continue;
            const auto is_shared = [&](int i) {
                Lattice in_cell;
                for (int axis = 0; axis < 3; axis++)
                    in_cell[axis] = 2 * record->lattice[i][axis] / width - 2 * cell[axis];
                return std::ranges::count(pieces[number].vertices, in_cell) > 0;
            };
            if (!std::ranges::all_of(record->type->sides[side], is_shared)) continue;
            record->cell = cell;
            record->number = number;
            return as_macro(record, fill_flags);
        }
        abort();
    }

    static double lens_estimate(Element *element, double *estimates)
    {
        double largest = 0;
        for (int i = 0; i < vertex_count(element); i++)
            largest = std::max(largest, estimates[element->vindex[i]]);
        return largest;
    }

    // ---- functions

    static double cell_size(Element *element)
    {
        const Data *data = record_of(element)->data;
        return std::ldexp(data->step * data->cell_width, -element->level);
    }

    static void f(Element *element, int vertex, double *coord, double *values, void *function)
    {
        const WithMemory with_memory;
        const Record<Element> *record = record_of(element);
        Vec3 point = {};
        if (coord)
            coord_to_world(element, coord, point);
        else
            point = position(record->data, record->lattice[vertex]);
        record->data->owner.evaluations++;
        static_cast<Function *>(function)->field(point, state_of(element->mesh)->time, values);
    }

    static void get_bounds(Element *element, double *min, double *max, void *data)
    {
        const auto *function = static_cast<Function *>(data);
        const Vec3 middle = centre(record_of(element));
        std::vector<double> values(function->components);
        function->field(middle, state_of(element->mesh)->time, values.data());
        const double value =
            values.size() == 1 ? values[0] : euclidean_norm(values.data(), values.size());
        double radius = 0;
        for (int i = 0; i < vertex_count(element); i++) {
            const Vec3 to =
                position(record_of(element)->data, record_of(element)->lattice[i]) - middle;
            radius = std::max(radius, length(to));
        }
        *min = value - function->options.slope * radius;
        *max = value + function->options.slope * radius;
    }

    static double element_estimate(Element *element, void *function)
    {
        return static_cast<Function *>(function)->options.curvature *
               std::pow(cell_size(element), 2);
    }

    static void add_function(GENMESH *mesh, Function &function)
    {
        std::conditional_t<dimension == 2, F_HPDATA2D, F_HDATA3D> description = {};
        description.name = function.name.data();
        description.dimension_of_value = function.components;
        description.continuous_data = function.options.continuous;
        description.function_data = &function;
        description.f = f;
        description.f_el_info = [](Element *, F_EL_INFO *info, void *data) {
            info->polynomial_degree = static_cast<Function *>(data)->options.degree;
        };
        if (function.options.slope >= 0) description.get_bounds = get_bounds;
        if (function.options.curvature >= 0) {
            description.get_element_estimate = element_estimate;
            description.get_vertex_estimate = [](Element *element, double *values, void *data) {
                std::fill_n(values, vertex_count(element), 4 * element_estimate(element, data));
            };
        }
        send(mesh, "add-function", &description);
    }

    // ---- the mesh

    static void describe_types()
    {
        for (int number = 0; number < type_count; number++) {
            auto &type = const_cast<ElementType &>(element_type(TypeNumber(number)));
            Description description = {};
            description.dindex = dimension == 2 ? number : number - tetrahedron;
            description.number_of_vertices = type.corners.size();
            description.dimension_of_coord = dimension + type.barycentric;
            description.coord = type.coord.data();
            description.parametric_degree = 1;
            description.world_to_coord = world_to_coord;
            description.coord_to_world = coord_to_world;
            description.check_inside = check_inside;
            description.boundary = boundary;
            if constexpr (dimension == 2) {
                description.coord_of_parent = g_genmesh2d_def_coord_of_parent;
            } else {
                description.coord_of_parent = g_genmesh3d_def_coord_of_parent;
                description.number_of_polygons = type.sides.size();
                description.polygon_length = type.side_lengths.data();
                description.polygon_vertex = type.side_vertices.data();
                description.next_polygon = type.next_sides.data();
            }
            descriptions[0][number] = description;
            description.neighbour = neighbour;
            descriptions[1][number] = description;
        }
    }

    static void set_up(Mesh *mesh, const MeshOptions &options)
    {
        describe_types();
        if (options.levels == 0 && !options.hp) {
            auto *flat = reinterpret_cast<typename TypesOf<Mesh>::FlatMesh *>(mesh);
            flat->first_element = first_macro;
            flat->next_element = next_macro;
        } else {
            mesh->first_macro = first_macro;
            mesh->next_macro = next_macro;
            mesh->first_child = first_child;
            mesh->next_child = next_child;
            mesh->get_lens_element_estimate = lens_estimate;
        }
        if constexpr (dimension == 2) {
            mesh->dimension_of_world = options.height ? 3 : 2;
            mesh->select_child = g_genmesh2d_def_select_child;
        } else {
            mesh->select_child = g_genmesh3d_def_select_child;
        }
        mesh->copy_element = copy_element;
        mesh->free_element = free_element;
        mesh->complete_element = complete_element;
        mesh->set_time = [](Mesh *self, double time) {
            state_of(self)->time = time;
            return 1;
        };
        mesh->get_time = [](Mesh *self, double *time, double *previous, double *next) {
            *time = state_of(self)->time;
            *previous = std::floor(*time);
            *next = *previous + 1;
            return 1;
        };
    }
};

void install(GENMESH *mesh, const Data *data, Function &function)
{
    if (data->owner.dimension() == 2)
        Callbacks<HELEMENT2D>::add_function(mesh, function);
    else
        Callbacks<HELEMENT3D>::add_function(mesh, function);
}

void *copy_data(GENMESH *copy)
{
    Self<GENMESH> self(on_instance);
    const State state = *static_cast<State *>(self->user_data);
    delete static_cast<State *>(std::exchange(copy->user_data, new State(state)));
    if (!copy->f_data)
        for (Function &function : state.data->functions) install(copy, state.data, function);
    return self.done();
}

void *free_data()
{
    Self<GENMESH> self(on_instance);
    delete static_cast<State *>(self->user_data);
    return self.done();
}

// RefMesh2d and its kin.
CLASS *reference_class(const MeshOptions &options, int dimension)
{
    CLASS *base = options.hp       ? HPMesh2d
                  : dimension == 2 ? (options.levels ? HMesh2d : Mesh2d)
                                   : (options.levels ? HMesh3d : Mesh3d);
    const std::string name = std::string("Ref") + base->name;
    for (CLASS *isa = base->first_subclass; isa; isa = isa->next_sibling)
        if (isa->name == name) return isa;
    CLASS *isa = send(base, "new-class", name.c_str(), base->instance_size);
    add_method(isa, "copy-data", copy_data);
    add_method(isa, "free-data", free_data);
    return isa;
}

} // namespace

void make_round(double *point)
{
    const Vec3 at(point);
    const double largest = std::max({std::abs(at[0]), std::abs(at[1]), std::abs(at[2])});
    if (largest > 0) (at * (largest / length(at))).copy_to(point);
}

ReferenceMesh::ReferenceMesh(const MeshOptions &given) : options(given), data(new Data{*this})
{
    require(options.shape != pyramids || options.levels == 0, "pyramids cannot be refined");
    mesh = send(reference_class(options, dimension()), "new-instance",
                dimension() == 2 ? "square" : "cube");
    when_freed(mesh, clear_pointer, &mesh);
    mesh->user_data = new State{data.get(), 0};
    for (int odd : {0, 1}) {
        const std::vector<Piece> &pieces = *(data->pieces[odd] = &pieces_of(options.shape, odd));
        const ElementType &type = element_type(pieces[0].type);
        const int dindex = pieces[0].type - (dimension() == 2 ? triangle : tetrahedron);
        data->most_pieces = std::max<int>(data->most_pieces, pieces.size());
        mesh->max_dindex = std::max(mesh->max_dindex, dindex);
        mesh->dimension_of_coord =
            std::max(mesh->dimension_of_coord, dimension() + type.barycentric);
        mesh->max_number_of_vertices =
            std::max<int>(mesh->max_number_of_vertices, type.corners.size());
    }
    data->cell_width = options.shape == pyramids ? 2 : 1 << options.levels;
    data->side = options.cells * data->cell_width;
    data->step = (options.high - options.low) / std::max(data->side, 1);

    long indices = 0,
         in_level = data->most_pieces * std::lround(std::pow(options.cells, dimension()));
    for (int level = 0; level <= options.levels; level++, in_level <<= dimension()) {
        data->first_eindex.push_back(indices);
        indices += in_level;
    }
    mesh->max_eindex = indices - 1;
    mesh->max_vindex = std::lround(std::pow(data->side + 1, dimension())) - 1;
    mesh->max_level = mesh->level_of_interest = options.levels;
    if (dimension() == 2)
        Callbacks<HELEMENT2D>::set_up(mesh2d(), options);
    else
        Callbacks<HELEMENT3D>::set_up(mesh3d(), options);
}

ReferenceMesh::~ReferenceMesh()
{
    if (mesh) send(mesh, "delete");
    forget(mesh, clear_pointer, &mesh);
    require(outstanding() == 0, "not all records were given back");
}

GENMESH_FDATA *ReferenceMesh::add_function(const char *name, int components, Field field,
                                           const FunctionOptions &given)
{
    data->functions.push_back({name, components, std::move(field), given});
    install(mesh, data.get(), data->functions.back());
    send(mesh, "select-function", "default", name);
    return mesh->f_data;
}

GENMESH_FDATA *ReferenceMesh::add_scalar(const char *name,
                                         std::function<double(const double *)> value,
                                         const FunctionOptions &given)
{
    const auto field = [value](const double *point, double, double *values) {
        *values = value(point);
    };
    return add_function(name, 1, field, given);
}

long ReferenceMesh::elements(int level) const
{
    const long squares = long(options.cells) * options.cells;
    const long layer =
        (squares + 1) / 2 * data->pieces[0]->size() + squares / 2 * data->pieces[1]->size();
    return layer * (dimension() == 3 ? options.cells : 1) << dimension() * level;
}

long ReferenceMesh::outstanding() const
{
    return data->records_2d.size() + data->records_3d.size() - data->unused.size();
}

} // namespace zl::test

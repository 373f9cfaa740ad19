// The typical objects, a row for each class.
#include "all_classes/typical_objects.hh"

#include <map>

#include "geom2d/surface/films.hh"
#include "kernel/objects/class_tree.hh"
#include "mesh/reference_mesh.hh"
#include "projects/project.hh"
#include "scene/tracks/cloud.hh"
#include "scene/tracks/polyline.hh"
#include "surfaces/minimal.hh"
#include "system/sessions.hh"
#include "triang/geometry.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

// Other names by which files know some of the colour mappings.
extern "C" {
ZL_DECLARE_CLASS(CbmMipol)
ZL_DECLARE_CLASS(CbmMipolN)
ZL_DECLARE_CLASS(CbmUni)
ZL_DECLARE_CLASS(CbmIbi)
ZL_DECLARE_CLASS(CbmSI)
ZL_DECLARE_CLASS(CbmSINO)
}

namespace
{

Typical own(void *object)
{
    return {static_cast<INSTANCE *>(object), [](INSTANCE *old) { old &&send(old, "delete"); }};
}

// An object that belongs to a larger thing.
Typical part_of(std::shared_ptr<void> whole, void *part)
{
    return {std::move(whole), static_cast<INSTANCE *>(part)};
}

template <class Record> Record *make(CLASS *isa)
{
    return send(isa, "new-instance", "typical");
}

// Gives a new object of the class what it can take over from another one, which ends.
template <class Record> Record *make_from(void *source, CLASS *isa)
{
    Record *object = send(source, "softcopy", make<Record>(isa));
    send(source, "delete");
    return object;
}

Vec3 saddle(const Vec3 &p)
{
    return {2 * p[0] - 1, 2 * p[1] - 1, (2 * p[0] - 1) * (2 * p[1] - 1)};
}

// ---- triangulations

template <class Record> Record *saddle_sheet(CLASS *isa)
{
    TRIANG2D *plain = make_sheet(4);
    for (int i = 0; i < plain->number_of_points; i++)
        put_point(plain, i, saddle(point_at(plain, i)));
    return make_from<Record>(plain, isa);
}

// A linear function: the coordinates, or the first of them.
template <class Fe> Fe *with_values(Fe *fe, decltype(fe->f) function, int components)
{
    fe->f = function;
    fe->dimension_of_value = components;
    fe->polynomial_order = 1;
    fe->size_of_data = fe->number_of_points * components * sizeof(double);
    fe->data = g_mem_alloc(fe->size_of_data);
    for (int i = 0; i < fe->number_of_points; i++)
        std::copy_n(point_at(fe, i).v, components,
                    static_cast<double *>(fe->data) + i * components);
    return fe;
}

// The cube from -1 to 1.
template <class Record> Record *solid(CLASS *isa)
{
    TRIANG3D *plain = make_cube(2);
    for (double *axis : {plain->x, plain->y, plain->z})
        for (int i = 0; i < plain->number_of_points; i++) axis[i] = 2 * axis[i] - 1;
    return make_from<Record>(linked(plain), isa);
}

template <int components> FE2D *sheet_with_values()
{
    return with_values(saddle_sheet<FE2D>(Fe2d), fe2d_function, components);
}

template <int components> FE3D *solid_with_values()
{
    return with_values(solid<FE3D>(Fe3d), fe3d_function, components);
}

template <class Mesh> Mesh *refined(Mesh *mesh)
{
    send(mesh, "identify-nbs-send");
    mesh->refine[0].flag = G_REFINE;
    return send(mesh, "refine-local");
}

template <int components> ADAPT2D *refined_sheet()
{
    return refined(with_values(saddle_sheet<ADAPT2D>(Adapt2d), fe2d_function, components));
}

ADAPT3D *refined_solid()
{
    return refined(with_values(solid<ADAPT3D>(Adapt3d), fe3d_function, 1));
}

TRIANG0D *point()
{
    auto *point = make<TRIANG0D>(Triang0d);
    point->x = 0.5;
    return point;
}

UFO *ufo()
{
    auto *ufo = make<UFO>(Ufo);
    ufo->position[1] = 2;
    return ufo;
}

TRIANG1D *polygon(CLASS *isa = Triang1d)
{
    return make_from<TRIANG1D>(make_line({{-1, 0, 0}, {0, 0.5, 0}, {0.5, 0.5, 1}}), isa);
}

TRACE *trace()
{
    auto *trace = make<TRACE>(Trace);
    send(trace, "list-alloc", 3);
    for (int i = 0; i < 3; i++) {
        tracks::set_point(trace, i, Vec3(0.3 * i, 0.1 * i * i, 0));
        trace->t[i] = 0.5 * i;
    }
    trace->number_of_points = 3;
    return trace;
}

STREAKLINE *streak()
{
    auto *streak = make<STREAKLINE>(StreakLine);
    send(streak, "list-alloc", 2, 2);
    streak->number_of_points = 2;
    streak->steps = 1;
    for (int i = 0; i < 4; i++) tracks::set_point(streak, i, Vec3(0.3 * i, 0.1 * i * i, 0));
    streak->t[0] = 0;
    streak->t[1] = 1;
    return streak;
}

CLOUD *cloud(CLASS *isa)
{
    TRIANG1D *points = polygon();
    CLOUD *cloud = tracks::new_cloud(isa, points);
    send(points, "delete");
    return cloud;
}

// ---- meshes of clients

// Its file is the object itself.
class ClientMesh : public ReferenceMesh
{
public:
    explicit ClientMesh(const MeshOptions &options) : ReferenceMesh(options)
    {
        if (options.cells) {
            add_function("w", 3, [](const double *p, double, double *w) { std::copy_n(p, 3, w); });
            add_scalar("u", [](const double *p) { return p[0] * p[1]; });
            send(mesh, "select-function", "vector", "w");
        }
        if (!send(mesh, "find-method", "read-data")) {
            send(mesh->isa, "add-method", "read-data", read);
            send(mesh->isa, "add-method", "write-data", write);
            send(mesh->isa, "add-method", "xdr", code);
        }
        static int made;
        const std::string name = format("client's data %d", ++made);
        send(mesh, "set-filename", name.c_str());
        files[name] = this;
    }
    ~ClientMesh()
    {
        std::erase_if(files, [this](auto &file) { return file.second == this; });
    }

private:
    static void *read(const char *name)
    {
        Self<GENMESH> self(on_instance);
        const auto file = files.find(name);
        return self.done_if(file != files.end() && send(file->second->mesh, "softcopy", self));
    }
    static void *write(const char *name)
    {
        Self<GENMESH> self(on_instance);
        return self.done_if(files.contains(name));
    }

    static void *code(XDR *xdrs)
    {
        Self<GENMESH> self(on_instance);
        return self.done_if(g_xdr_superclass(xdrs, self));
    }

    static inline std::map<std::string, ClientMesh *> files;
};

std::shared_ptr<ClientMesh> client(Shape shape, int levels = 0, int cells = 2, bool hp = false)
{
    return std::make_shared<ClientMesh>(MeshOptions{
        .shape = shape, .cells = cells, .levels = levels, .low = -1, .high = 1, .hp = hp});
}

Typical client_mesh(Shape shape, int levels = 0, int cells = 2, bool hp = false)
{
    auto made = client(shape, levels, cells, hp);
    return part_of(made, made->mesh);
}

void *itself()
{
    Self<INSTANCE> self(on_instance);
    return self.done();
}

Typical boundary()
{
    auto cube = client(tetrahedra, 1);
    if (!send(cube->mesh, "find-method", "convert-to-hmesh"))
        send(cube->mesh->isa, "add-method", "convert-to-hmesh", itself);
    void *surface = make<GENMESH2D>(BndMesh2d);
    send(surface, "assign-client", cube->mesh);
    send(surface, "select-function", "default", "u");
    send(surface, "select-function", "vector", "w");
    return {static_cast<INSTANCE *>(surface), [cube](INSTANCE *old) { send(old, "delete"); }};
}

Typical calculator()
{
    auto square = client(triangles, 1);
    DAT *dat = dat_generate(square->mesh);
    strcpy(dat->function_string, "ADD(SQR(u),u)");
    dat_evaluate(dat);
    return {reinterpret_cast<INSTANCE *>(dat), [square](INSTANCE *old) { send(old, "delete"); }};
}

void *collected_surface()
{
    VEC3 triangles[][3] = {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}};
    g_InitSurfaceMesh();
    for (auto &triangle : triangles) g_SurfMeshInsertPatch(triangle, 3, Vec3(0, 0, 1));
    INSTANCE *collected = SurfMesh->first_instance; // goes on collecting
    INSTANCE *copy = send(collected, "hardcopy");
    send(collected, "delete");
    return copy;
}

GENDATA *data(CLASS *isa)
{
    auto *data = make<GENDATA>(isa);
    send(data, "set-dim-of-value", 2);
    send(data, "list-alloc", 3);
    data->set_number_of_values(data, 3);
    for (int n = 0; n < 6; n++) data->set_nth_val(data, n, n);
    return data;
}

// ---- surfaces

Typical grid()
{
    auto grid = std::make_shared<Geom>(patch(4, 4, saddle));
    add_line(*grid, {5, 9});
    std::swap((*grid)->hor, (*grid)->ver);
    add_line(*grid, {5, 6});
    with_values(static_cast<GEOM2D *>(*grid), fe2d_function, 1);
    return part_of(grid, static_cast<GEOM2D *>(*grid));
}

Typical part_of_grid(const std::function<void *(GEOM2D *)> &part)
{
    const Typical whole = grid();
    return part_of(whole, part(reinterpret_cast<GEOM2D *>(whole.get())));
}

constexpr TaskKind by_formulas = {"explicit", &Explicit, ".ex"},
                   by_corners = {"diri", &Surface_Build, ".bd"},
                   along_curves = {"curve", &Time_Curve, ".cv"};

// As if its dual surface had been computed.
void fill_families(SURFACE *surface)
{
    for (CHAIN *family : {surface->domain, surface->gauss, surface->conjugate})
        for (int frame = 0; frame < surface->num_of_frames; frame++) {
            GEOM2D *grid = Film::grid(family, frame);
            if (!grid->number_of_points)
                send(Film::grid(surface->geometry, frame), "softcopy", grid);
        }
}

// From a task file of the examples.
template <class Record, const TaskKind &kind> Typical computed(const char *task)
{
    auto object = std::make_shared<Computed<Record, kind>>(task);
    if (g_has_superclass(*object, Surface)) fill_families((SURFACE *)object->operator->());
    return part_of(object, static_cast<Record *>(*object));
}

Typical minimal(const char *task)
{
    auto surface = std::make_shared<Minimal>(task);
    EXPECT_TRUE(surface->compute()) << surface->output;
    return part_of(surface, static_cast<DEDEVEZ *>(*surface));
}

Typical film()
{
    auto film = std::make_shared<Film>(std::initializer_list<Geom>{sheet(0), sheet(1)});
    fill_families(*film);
    return part_of(film, static_cast<SURFACE *>(*film));
}

TIME_OBJECT *knot()
{
    TIME_OBJECT *object = send(Time_Object, "new-instance", "torus_knot");
    char text[] = "2; 2; 1; 0; 2; 0.5;";
    FILE *file = fmemopen(text, sizeof text, "r");
    g_time_parm_get_data(file, object->time_parm, "k", "", object->time);
    fclose(file);
    object->num_of_frames = 2;
    return send(object, "compute-video-send");
}

Typical part_of_knot()
{
    const Typical whole = own(knot());
    return part_of(whole, reinterpret_cast<TIME_OBJECT *>(whole.get())->time_parm);
}

// ---- scenes

// The caller's references are handed over.
template <class Holder> Holder *holding(Holder *holder, const char *message, void *part)
{
    send(holder, message, part);
    send(part, "delete");
    return holder;
}

template <class Mesh> TIMESTEP *series_of(Mesh *first, Mesh *second)
{
    for (int i = 0; i < second->number_of_points; i++) second->z[i] += 1;
    TIMESTEP *series = send(TimeStep, "put", first, nullptr, 0.0);
    send(series, "put", second, nullptr, 1.0);
    send(first, "delete");
    send(second, "delete");
    return series;
}

template <class Record> Record *scene(CLASS *isa)
{
    auto *scene = holding(make<Record>(isa), "set-object", saddle_sheet<TRIANG2D>(Triang2d));
    scene->suprop = make<SUPROP>(Suprop);
    scene->matrix[0][3] = 0.5;
    scene->matrix_flag = G_MATRIX_MODEL;
    return holding(scene, "set-next", holding(make<SCENE>(isa), "set-object", polygon()));
}

TIMESCENE *moving()
{
    auto *scene =
        holding(make<TIMESCENE>(TimeScene), "set-dynamic",
                series_of(saddle_sheet<TRIANG2D>(Triang2d), saddle_sheet<TRIANG2D>(Triang2d)));
    send(scene, "set-time", 0.5);
    return scene;
}

LIST_OF_INST *list()
{
    auto *list = make<LIST_OF_INST>(List_Of_Inst);
    send(list, "list-alloc", 2, nullptr, nullptr);
    for (void *entry : {(void *)saddle_sheet<TRIANG2D>(Triang2d), (void *)polygon()}) {
        list->flags[list->number] = LIST_ENTRY_ACTIVE;
        list->entries[list->number++] = static_cast<INSTANCE *>(entry);
    }
    return list;
}

CLOCK *clock_at_noon()
{
    auto *clock = make<CLOCK>(Clock);
    clock->t_end = 12;
    clock->time = 5;
    clock->turns = 3;
    clock->color[1] = 1;
    return clock;
}

COORDSYS *axes()
{
    auto *axes = make<COORDSYS>(CoordSys);
    axes->max[0] = 3;
    strcpy(axes->labels[1], "height");
    return axes;
}

Typical plane()
{
    static VEC4 value = {0, 0, 1, 0.2};
    void *editor = new_item(Plane_Editor, I_Name, "plane", I_Var, value, value + 3, I_End);
    auto *plane = make<PLANE_OBJECT>(Plane_Object);
    for (int i = 0; i < 6; i++) plane->box[i] = i < 3 ? -1 : 1;
    send(plane, "set-parent", editor);
    send(plane, "cut");
    return {reinterpret_cast<INSTANCE *>(plane), [editor](INSTANCE *old) {
                send(old, "delete");
                send(editor, "delete");
            }};
}

// ---- what objects of the user have in them

void *colour_map()
{
    void *partition = make<INSTANCE>(CbmPart), *table = make<INSTANCE>(CbmXcin);
    send(table, "add-icolor", "i", 0.5, Vec3(1, 0, 0).v);
    send(partition, "add-area", "low", 0.0, table);
    for (CLASS *isa : {Cbm1c, Cbm2ci, CbmHsv, CbmHsvOld, CbmPartn})
        send(partition, "add-area", "high", 1.0, make<INSTANCE>(isa));
    return partition;
}

COLORBAR *colour_bar()
{
    auto *bar = make<COLORBAR>(Colorbar);
    g_colorbar_value_alloc(bar, 1);
    return send(bar, "set-module-inst", colour_map());
}

T_FUN *formula()
{
    return send(make<T_FUN>(T_Fun), "compile", "sin(x)*y + 2.5^x", "x y");
}

SPLINE1D *curve()
{
    auto *curve = make<SPLINE1D>(Spline1d);
    return send(curve, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 4);
}

ARRAY *array()
{
    static double numbers[] = {1, 2, 3};
    ARRAY *array = send(Array, "new-instance", "double");
    array->number = array->maximum = 3;
    array->data = numbers;
    return array;
}

G_LIST *linked_list()
{
    auto *list = make<G_LIST>(G_List);
    send(list, "set-type", "INSTANCE *"); // entries would belong to whoever has added them
    return list;
}

// Which needs no more to be typical.
std::function<Typical()> plain(CLASS *isa)
{
    return [isa] { return own(make<INSTANCE>(isa)); };
}

std::function<Typical()> value(CLASS *isa, const char *text)
{
    return [=] {
        const Typical value = plain(isa)();
        EXPECT_TRUE(send(value.get(), "eval", text)) << isa->name;
        return value;
    };
}

// ---- the table

template <class Function> std::function<Typical()> owned(Function make)
{
    return [make] { return own(make()); };
}

const std::vector<TypicalRow> &table()
{
    static const std::vector<TypicalRow> rows = {
        {&TreeObject, {}},
        {&SimplexGrid, {}},
        {&GenMesh, {}},
        {&GenMesh2d, {}},
        {&GenMesh3d, {}},
        {&GenData, {}},

        {&Triang0d, {owned(point)}},
        {&Triang1d, {owned([] { return polygon(); })}},
        {&Triang2d, {owned([] { return saddle_sheet<TRIANG2D>(Triang2d); })}},
        {&Triang3d, {owned([] { return solid<TRIANG3D>(Triang3d); })}},
        {&Fe2d, {owned(sheet_with_values<1>), owned(sheet_with_values<3>)}},
        {&Fe3d, {owned(solid_with_values<1>), owned(solid_with_values<3>)}},
        {&Adapt2d, {owned(refined_sheet<1>), owned(refined_sheet<3>)}},
        {&Adapt3d, {owned(refined_solid)}},
        {&Trace, {owned(trace)}},
        {&StreakLine, {owned(streak)}},
        {&Orbit, {owned([] { return polygon(Orbit); })}},
        {&Fieldline, {owned([] { return polygon(Fieldline); })}},
        {&Cloud, {owned([] { return cloud(Cloud); })}},
        {&Parcloud, {owned([] { return cloud(Parcloud); })}},
        {&Ufo, {owned(ufo)}},

        {&Mesh2d, {[] { return client_mesh(mixed_2d); }}},
        {&Mesh3d, {[] { return client_mesh(mixed_3d); }}},
        {&HMesh2d, {[] { return client_mesh(triangles, 2); }}},
        {&HMesh3d, {[] { return client_mesh(tetrahedra, 1); }}},
        {&HPMesh2d, {[] { return client_mesh(triangles, 1, 2, true); }}},
        {&BndMesh2d, {boundary}},
        {&Dat, {calculator}},
        {&SurfMesh, {owned(collected_surface)}},
        {&FloatData, {owned([] { return data(FloatData); })}},
        {&CharData, {owned([] { return data(CharData); })}},

        {&Geom2d, {grid}},
        {&Bnd_Curve, {[] { return part_of_grid([](GEOM2D *g) { return curve_at(g, 0); }); }}},
        {&Cons, {[] { return part_of_grid([](GEOM2D *g) { return lines_of(g).at(0); }); }}},
        {&Time_Object, {owned(knot)}},
        {&Surface, {film}},
        {&Explicit, {[] { return computed<EXPLICIT, by_formulas>("wave"); }}},
        {&Dedevez, {[] { return minimal("enneper"); }, [] { return minimal("schwarz"); }}},
        {&Surface_Build, {[] { return computed<SURFACE_BUILD, by_corners>("sail"); }}},
        {&Time_Curve, {[] { return computed<TIME_CURVE, along_curves>("lissajous"); }}},

        {&Scene, {owned([] { return scene<SCENE>(Scene); })}},
        {&Chain, {owned([] { return scene<CHAIN>(Chain); })}},
        {&TimeScene, {owned(moving)}},
        {&TimeStep, {owned([] { return series_of(polygon(), polygon()); })}},
        {&List_Of_Inst, {owned(list)}},
        {&Clock, {owned(clock_at_noon)}},
        {&CoordSys, {owned(axes)}},
        {&Plane_Object, {plane}},

        {&T_Fun, {owned(formula)}},
        {&Spline1d, {owned(curve)}},
        {&Suprop, {plain(Suprop)}},
        {&Array, {owned(array)}},
        {&G_List, {owned(linked_list)}},
        {&Colorbar, {owned(colour_bar)}},
        {&ColorbarModule, {}},
        {&CbmPart, {owned(colour_map)}},
        {&CbmPartn, {plain(CbmPartn)}},
        {&CbmXci, {plain(CbmXci)}},
        {&CbmXcin, {plain(CbmXcin)}},
        {&Cbm1c, {plain(Cbm1c)}},
        {&Cbm2ci, {plain(Cbm2ci)}},
        {&CbmHsv, {plain(CbmHsv)}},
        {&CbmHsvOld, {plain(CbmHsvOld)}},
        {&CbmMipol, {plain(CbmMipol)}},
        {&CbmMipolN, {plain(CbmMipolN)}},
        {&CbmUni, {plain(CbmUni)}},
        {&CbmIbi, {plain(CbmIbi)}},
        {&CbmSI, {plain(CbmSI)}},
        {&CbmSINO, {plain(CbmSINO)}},
        {&Time_Parm, {[] { return part_of_knot(); }}},
        {&MultiDisp_Param, {plain(MultiDisp_Param)}},
        {&Reflection_Control, {plain(Reflection_Control)}},
        {&G_Scalar, {}},
        {&G_Number, {}},
        {&G_Float, {value(G_Float, "2.5")}},
        {&G_Double, {value(G_Double, "2.5")}},
        {&G_Int, {value(G_Int, "-2")}},
        {&G_UInt, {value(G_UInt, "2")}},
        {&G_Long, {value(G_Long, "-2")}},
        {&G_ULong, {value(G_ULong, "2")}},
        {&G_Vec3, {value(G_Vec3, "1 2 3")}},
        {&G_String, {value(G_String, "text")}},
        {&G_MethodString, {value(G_MethodString, "display")}},
    };
    return rows;
}

} // namespace

const TypicalRow *zl::test::typical_row(const CLASS *isa)
{
    for (const TypicalRow &row : table())
        if (*row.isa == isa) return &row;
    return nullptr;
}

bool zl::test::is_displayed(CLASS *isa)
{
    return g_is_subclass_of(isa, TreeObject) &&
           (send(isa, "find-method", "display") || send(isa, "find-method", "universal"));
}

std::vector<Typical> zl::test::empty_objects(CLASS *isa)
{
    std::vector<Typical> objects = {own(make<INSTANCE>(isa))};
    if (isa == HMesh2d || isa == HPMesh2d)
        objects.push_back(client_mesh(triangles, 1, 0, isa == HPMesh2d));
    else if (isa == HMesh3d)
        objects.push_back(client_mesh(tetrahedra, 1, 0));
    else if (isa == Mesh2d || isa == Mesh3d)
        objects.push_back(client_mesh(isa == Mesh2d ? triangles : tetrahedra, 0, 0));
    return objects;
}

std::vector<CLASS *> zl::test::classes_below(CLASS *isa)
{
    for (const PROJECT *project : all_projects()) use_without_panels(project->name);
    return class_and_subclasses(isa);
}

// Multi-scalar functions: vectors that a mesh assembles from its scalar functions, as the resources
// say:
//
//     GenMesh = { multi_scalar = { name = "velocity"; component = "u"; component = "v"; } }
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "mesh/core/elements.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"

using namespace zl;

namespace
{

struct MSCALAR_SPEC {
    char *name;    // NULL until it is read
    G_LIST *names; // of the components
};

G_LIST *genmesh_resources; // of MSCALAR_SPEC

// ---- the call-backs

// action(component, its number) for those that the mesh has.
template <class Action> void for_each_component(void *data, Action action)
{
    const auto *synth = static_cast<SYNTH_FUNCTION *>(data);
    for (int i = 0; i < synth->count; i++)
        if (synth->components[i]) action(synth->components[i], i);
}

void mscalar_f(void *element, int vertex, double *coord, double *values, void *data)
{
    std::fill_n(values, static_cast<SYNTH_FUNCTION *>(data)->count, 0.0);
    for_each_component(data, [&](GENMESH_FDATA *component, int i) {
        component->f(element, vertex, coord, values + i, component->function_data);
    });
}

void mscalar_f_el_info(void *element, F_EL_INFO *info, void *data)
{
    int degree = 0;
    for_each_component(data, [&](GENMESH_FDATA *component, int) {
        degree = std::max(degree, Evaluator(component).degree(element));
    });
    info->polynomial_degree = degree;
}

// Of the Euclidean norm.
void mscalar_get_bounds(void *element, double *min, double *max, void *data)
{
    double lower = 0, upper = 0;
    for_each_component(data, [&](GENMESH_FDATA *component, int) {
        const auto [low, high] = Evaluator(component).bounds(element);
        const double nearest = low >= 0 ? low : high <= 0 ? high : 0;
        lower += nearest * nearest;
        upper += std::max(low * low, high * high);
    });
    *min = std::sqrt(lower);
    *max = std::sqrt(upper);
}

template <class Element> void mscalar_get_vertex_estimate(void *element, double *values, void *data)
{
    const int count =
        std::min<int>(vertex_count(static_cast<Element *>(element)), MESH3D_MAX_VERTEX);
    std::fill_n(values, count, 0.0);
    for_each_component(data, [&](GENMESH_FDATA *component, int) {
        double own[MESH3D_MAX_VERTEX];
        if (component->get_vertex_estimate)
            component->get_vertex_estimate(element, own, component->function_data);
        else
            std::fill_n(own, count, GENMESH_UNBOUNDED);
        for (int i = 0; i < count; i++) values[i] = std::max(values[i], own[i]);
    });
}

double mscalar_get_element_estimate(void *element, void *data)
{
    double largest = 0;
    for_each_component(data, [&](GENMESH_FDATA *component, int) {
        const auto estimate = component->get_element_estimate;
        largest = std::max(largest, estimate ? estimate(element, component->function_data)
                                             : GENMESH_UNBOUNDED);
    });
    return largest;
}

template <class Element, class Function> void *init_mscalar_function(Function *record)
{
    ZL_RECEIVER(GENMESH);
    auto *function = reinterpret_cast<GENMESH_FDATA *>(record);
    function->f = mscalar_f;
    function->f_el_info = mscalar_f_el_info;
    function->get_bounds = mscalar_get_bounds;
    function->get_vertex_estimate = mscalar_get_vertex_estimate<Element>;
    function->get_element_estimate = mscalar_get_element_estimate;
    record->threshold = record->hp_threshold = 1;
    record->hp_max_level = 0;
    return self.done();
}

// ---- making them

// A synthetic function is no component: it could be its own.
GENMESH_FDATA *scalar_named(const GENMESH *mesh, const char *name)
{
    for (FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(mesh->functions))
        if (!entry->synth && entry->fdata->dimension_of_value == 1 &&
            strcmp(entry->fdata->name, name) == 0)
            return entry->fdata;
    return nullptr;
}

void mscalar_init(GENMESH *mesh, SYNTH_FUNCTION *synth)
{
    synth->fdata->dimension_of_value = synth->count;
    synth->fdata->continuous_data = 1;
    int i = 0;
    for (const char *name : entries<const char>(synth->names)) {
        const GENMESH_FDATA *component = synth->components[i++] = scalar_named(mesh, name);
        if (component && !component->continuous_data) synth->fdata->continuous_data = 0;
    }
}

void mscalar_free(SYNTH_FUNCTION *synth)
{
    send(synth->names, "delete");
    g_mem_free(synth->components, synth->count * sizeof(GENMESH_FDATA *));
    free_record(synth);
}

bool is_wanted(const GENMESH *mesh, const MSCALAR_SPEC *spec)
{
    if (!spec->name) return false;
    for (FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(mesh->functions))
        if (strcmp(entry->fdata->name, spec->name) == 0) return false;
    for (SYNTH_FUNCTION *synth : entries<SYNTH_FUNCTION>(mesh->synthfunctions))
        if (strcmp(synth->fdata->name, spec->name) == 0) return false;
    for (const char *name : entries<const char>(spec->names))
        if (scalar_named(mesh, name)) return true;
    return false;
}

void make_function(GENMESH *mesh, const MSCALAR_SPEC *spec)
{
    auto *synth = new_record<SYNTH_FUNCTION>();
    synth->init = mscalar_init;
    synth->release = mscalar_free;
    synth->count = g_list_count_entries(spec->names);
    synth->components =
        static_cast<GENMESH_FDATA **>(g_mem_alloc(synth->count * sizeof(GENMESH_FDATA *)));
    if (!synth->components) return free_record(synth);
    synth->names = spec->names;
    synth->names->refcount++;
    GENMESH_FDATA *function = send(mesh, "make-synthetic-function", spec->name, synth);
    if (!function) return mscalar_free(synth);
    send(mesh, "init-mscalar-function", function);
    mscalar_init(mesh, synth);
}

} // namespace

void zl::make_multi_scalar_functions(GENMESH *mesh)
{
    for (const MSCALAR_SPEC *spec : entries<MSCALAR_SPEC>(genmesh_resources))
        if (is_wanted(mesh, spec)) make_function(mesh, spec);
}

extern "C" void *genmesh2d_init_mscalar_function(F_HDATA2D *function)
{
    return init_mscalar_function<HELEMENT2D>(function);
}
ZL_METHOD(GenMesh2d, "init-mscalar-function", genmesh2d_init_mscalar_function, 0);

extern "C" void *genmesh3d_init_mscalar_function(F_HDATA3D *function)
{
    return init_mscalar_function<HELEMENT3D>(function);
}
ZL_METHOD(GenMesh3d, "init-mscalar-function", genmesh3d_init_mscalar_function, 0);

// ---- the resources

void zl::read_multi_scalar_settings()
{
    if (genmesh_resources) return;
    genmesh_resources = send(G_List, "new-instance", "mscalars");
    g_resourcedev_parse(GenMesh, "/GenMesh");
}

extern "C" void *genmesh_get_rclist()
{
    ZL_RECEIVER(CLASS, on_both);
    return self.done(inherited_settings());
}
ZL_METHOD(GenMesh, "get-rclist", genmesh_get_rclist, 0);

extern "C" void *genmesh_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(CLASS, on_both);
    if (item->type == RC_GROUP && strcmp(item->identifier, "multi_scalar") == 0) {
        read_multi_scalar_settings();
        auto *spec = new_record<MSCALAR_SPEC>();
        spec->names = send(G_List, "new-instance", "mscalar-components");
        g_list_add_tail(genmesh_resources, spec);
        send(item->device, "parse", "=", self.as_class(), "resource-mscalar", spec);
        return self.done();
    }
    const bool taken = take_setting("/GenMesh", item, list);
    if (strcmp(item->identifier, "help") == 0)
        printf("Additionally available:\n\tmulti_scalar of type Group\n\thelp\n");
    return self.done_if(taken);
}
ZL_METHOD(GenMesh, "resource", genmesh_resource, 0);

// The name of a function comes before its components.
extern "C" void *genmesh_resource_mscalar(RC_ITEM *item, void *data)
{
    ZL_RECEIVER(CLASS, on_both);
    auto *spec = static_cast<MSCALAR_SPEC *>(data);
    const std::string_view key = item->identifier;
    const char *text = item->type == RC_STRING ? static_cast<const char *>(item->value) : nullptr;
    if (key == "help") {
        printf("Help for section \"/GenMesh/multi_scalar\":\n\tpossible tags:\n\tname string\n"
               "\tcomponent string\n\thelp\n");
    } else if (text && key == "name" && !spec->name) {
        spec->name = new_text(text);
    } else if (text && key == "component" && spec->name) {
        g_list_add_tail(spec->names, new_text(text));
    } else {
        g_resourcedev_not_found(self, item);
        return self.done(nullptr);
    }
    return self.done();
}
ZL_METHOD(GenMesh, "resource-mscalar", genmesh_resource_mscalar, 0);

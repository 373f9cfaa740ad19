// The records of functions, whose layout depends on the class of the mesh: making and freeing them,
// copying a client's template with defaults for what it leaves out, and the copy that stands for a
// modified function.
#include <algorithm>
#include <cstring>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "mesh/core/elements.hh"
#include "mesh/functions/selector.hh"

using namespace zl;

namespace
{

template <class Function> void *alloc_function(const char *name)
{
    ZL_RECEIVER(GENMESH);
    auto *function = new_record<Function>();
    function->name = new_text(name ? name : "");
    return self.done(function);
}

template <class Function> void *free_function(Function *function)
{
    ZL_RECEIVER(GENMESH);
    if (!function) return self.done(nullptr);
    g_strfree(function->name);
    free_record(function);
    return self.done();
}

// ---- the defaults

template <class Element> void def_f_el_info(Element *, F_EL_INFO *info, void *)
{
    info->polynomial_degree = 1;
}

template <class Element> void def_get_bounds(Element *, double *min, double *max, void *)
{
    *min = -GENMESH_UNBOUNDED;
    *max = GENMESH_UNBOUNDED;
}

template <class Element, class Function> void *copy_function(Function *copy, const Function *source)
{
    ZL_RECEIVER(GENMESH);
    if (!send(self, "^copy-function", copy, source)) return self.done(nullptr);
    const auto take = [&](auto callback, auto *otherwise) {
        copy->*callback = source->*callback ? source->*callback : otherwise;
    };
    copy->f = source->f;
    take(&Function::f_el_info, def_f_el_info<Element>);
    take(&Function::get_bounds, def_get_bounds<Element>);
    take(&Function::get_vertex_estimate, no_vertex_estimate<Element>);
    take(&Function::get_element_estimate, no_element_estimate<Element>);
    copy->threshold = source->threshold;
    if constexpr (dimension_of<Element> == 3) copy->spare = source->spare;
    copy->hp_threshold = source->hp_threshold;
    copy->hp_max_level = source->hp_max_level;
    return self.done();
}

// ---- modified copies

// The function_data of the copy is the modifier.
void parent_fn_info(void *element, F_EL_INFO *info, void *modifier)
{
    const GENMESH_FDATA *base = static_cast<FSEL_MODIFIER *>(modifier)->base_fdata;
    base->f_el_info(element, info, base->function_data);
}

template <class Function>
void *copy_mod_fdata(GENMESH_FDATA **place, const GENMESH_FDATA *source, FSEL_F *saved_f,
                     FSEL_F new_f, FSEL_BOUNDS *saved_bounds, FSEL_BOUNDS new_bounds, int *size)
{
    ZL_RECEIVER(GENMESH);
    *saved_f = source->f;
    if (!place) return self.done();
    if (*size < int(sizeof(Function))) {
        if (*size) g_mem_free(*place, *size);
        *place = reinterpret_cast<GENMESH_FDATA *>(new_record<Function>());
        *size = sizeof(Function);
    }
    GENMESH_FDATA *copy = *place;
    memcpy(copy, source, sizeof(Function));
    copy->last = copy->next = nullptr;
    copy->f = new_f;
    *saved_bounds = source->get_bounds;
    copy->get_bounds = new_bounds ? new_bounds : def_get_bounds<void>;
    if (copy->f_el_info) copy->f_el_info = parent_fn_info;
    // The estimates of the source say nothing of what is made of it.
    using Element = std::conditional_t<std::is_same_v<Function, F_HDATA3D>, HELEMENT3D, HELEMENT2D>;
    auto *own = reinterpret_cast<Function *>(copy);
    own->get_vertex_estimate = no_vertex_estimate<Element>;
    own->get_element_estimate = no_element_estimate<Element>;
    if constexpr (std::is_same_v<Function, F_HPDATA2D>) {
        own->hp_data = nullptr;
        own->get_edge_estimate = nullptr;
    }
    return self.done();
}

} // namespace

/// Fills a function's record from a template, apart from its name and its place in f_data.
extern "C" void *genmesh_copy_function(GENMESH_FDATA *copy, const GENMESH_FDATA *source)
{
    ZL_RECEIVER(GENMESH);
    if (!copy || !source) return self.fail("genmesh_copy_function: no function");
    copy->dimension_of_value = source->dimension_of_value;
    copy->continuous_data = source->continuous_data;
    copy->function_data = source->function_data;
    return self.done();
}
ZL_METHOD(GenMesh, "copy-function", genmesh_copy_function, 0);

// ---- GenMesh2d

/// Returns a cleared F_HDATA2D with a copy of the name. "free-function" releases it.
extern "C" void *genmesh2d_alloc_function(const char *name)
{
    return alloc_function<F_HDATA2D>(name);
}
ZL_METHOD(GenMesh2d, "alloc-function", genmesh2d_alloc_function, 0);

/// Releases a function's record and its name.
extern "C" void *genmesh2d_free_function(F_HDATA2D *function)
{
    return free_function(function);
}
ZL_METHOD(GenMesh2d, "free-function", genmesh2d_free_function, 0);

extern "C" void *genmesh2d_copy_function(F_HDATA2D *copy, const F_HDATA2D *source)
{
    return copy_function<HELEMENT2D>(copy, source);
}
ZL_METHOD(GenMesh2d, "copy-function", genmesh2d_copy_function, 0);

// Makes *copy, of *size bytes, stand for a function with another f and other bounds.
extern "C" void *genmesh2d_copy_mod_fdata(GENMESH_FDATA **copy, const GENMESH_FDATA *source,
                                          FSEL_F *saved_f, FSEL_F new_f, FSEL_BOUNDS *saved_bounds,
                                          FSEL_BOUNDS new_bounds, int *size)
{
    return copy_mod_fdata<F_HDATA2D>(copy, source, saved_f, new_f, saved_bounds, new_bounds, size);
}
ZL_METHOD(GenMesh2d, "copy-mod-fdata", genmesh2d_copy_mod_fdata, 0);

// ---- GenMesh3d

/// Returns a cleared F_HDATA3D with a copy of the name. "free-function" releases it.
extern "C" void *genmesh3d_alloc_function(const char *name)
{
    return alloc_function<F_HDATA3D>(name);
}
ZL_METHOD(GenMesh3d, "alloc-function", genmesh3d_alloc_function, 0);

/// Releases a function's record and its name.
extern "C" void *genmesh3d_free_function(F_HDATA3D *function)
{
    return free_function(function);
}
ZL_METHOD(GenMesh3d, "free-function", genmesh3d_free_function, 0);

extern "C" void *genmesh3d_copy_function(F_HDATA3D *copy, const F_HDATA3D *source)
{
    return copy_function<HELEMENT3D>(copy, source);
}
ZL_METHOD(GenMesh3d, "copy-function", genmesh3d_copy_function, 0);

extern "C" void *genmesh3d_copy_mod_fdata(GENMESH_FDATA **copy, const GENMESH_FDATA *source,
                                          FSEL_F *saved_f, FSEL_F new_f, FSEL_BOUNDS *saved_bounds,
                                          FSEL_BOUNDS new_bounds, int *size)
{
    return copy_mod_fdata<F_HDATA3D>(copy, source, saved_f, new_f, saved_bounds, new_bounds, size);
}
ZL_METHOD(GenMesh3d, "copy-mod-fdata", genmesh3d_copy_mod_fdata, 0);

// ---- HPMesh2d

/// Returns a cleared F_HPDATA2D with a copy of the name. "free-function" releases it.
extern "C" void *hpmesh2d_alloc_function(const char *name)
{
    return alloc_function<F_HPDATA2D>(name);
}
ZL_METHOD(HPMesh2d, "alloc-function", hpmesh2d_alloc_function, 0);

/// Releases a function's record and its name.
extern "C" void *hpmesh2d_free_function(F_HPDATA2D *function)
{
    return free_function(function);
}
ZL_METHOD(HPMesh2d, "free-function", hpmesh2d_free_function, 0);

extern "C" void *hpmesh2d_copy_function(F_HPDATA2D *copy, const F_HPDATA2D *source)
{
    ZL_RECEIVER(GENMESH);
    if (!send(self, "^copy-function", copy, source)) return self.done(nullptr);
    copy->hp_data = source->hp_data;
    copy->get_edge_estimate = source->get_edge_estimate;
    return self.done();
}
ZL_METHOD(HPMesh2d, "copy-function", hpmesh2d_copy_function, 0);

extern "C" void *hpmesh2d_copy_mod_fdata(GENMESH_FDATA **copy, const GENMESH_FDATA *source,
                                         FSEL_F *saved_f, FSEL_F new_f, FSEL_BOUNDS *saved_bounds,
                                         FSEL_BOUNDS new_bounds, int *size)
{
    return copy_mod_fdata<F_HPDATA2D>(copy, source, saved_f, new_f, saved_bounds, new_bounds, size);
}
ZL_METHOD(HPMesh2d, "copy-mod-fdata", hpmesh2d_copy_mod_fdata, 0);

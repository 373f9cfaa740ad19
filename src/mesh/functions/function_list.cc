// The functions of a mesh: the chain f_data of those that the client added, and the list of all
// that the selector offers, which is made from it when it is needed.
#include <cstring>
#include <map>
#include <string>
#include <utility>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

GENMESH_FDATA *zl::function_named(GENMESH *mesh, const char *name)
{
    for (FUNCTION_ENTRY *entry : function_list(mesh)) {
        if (strcmp(entry->fdata->name, name) != 0) continue;
        if (entry->synth) entry->synth->init(mesh, entry->synth);
        return entry->fdata;
    }
    return nullptr;
}

static GENMESH *renewed; // a mesh whose functions come and go now

void zl::functions_changed(GENMESH *mesh)
{
    mesh->function_list_flags &= ~FUNCTION_LIST_VALID;
    if (mesh == renewed)
        bind_threshold_rulers(mesh); // they let go of a record that is removed
    else
        g_genmesh_reread_functions(mesh);
}

bool zl::cut_circular_functions(GENMESH *mesh)
{
    for (GENMESH_FDATA *function = mesh->f_data; function; function = function->next) {
        if (function->next != mesh->f_data) continue;
        function->next = mesh->f_data->last = nullptr;
        return true;
    }
    return false;
}

namespace
{

void put_first(GENMESH *mesh, GENMESH_FDATA *function)
{
    function->next = mesh->f_data;
    if (mesh->f_data) mesh->f_data->last = function;
    mesh->f_data = function;
}

// Answers the newest function of the name, which leaves the chain; or NULL. `skipped` that are
// newer stay.
GENMESH_FDATA *take_out(GENMESH *mesh, const char *name, int skipped = 0)
{
    cut_circular_functions(mesh);
    GENMESH_FDATA **link = &mesh->f_data, *previous = nullptr;
    for (; *link && (strcmp((*link)->name, name) != 0 || skipped-- > 0); link = &previous->next)
        previous = *link;
    GENMESH_FDATA *function = *link;
    if (!function) return nullptr;
    *link = function->next;
    if (function->next) function->next->last = previous;
    function->next = function->last = nullptr;
    return function;
}

bool remove(GENMESH *mesh, const char *name, int skipped = 0)
{
    GENMESH_FDATA *function = take_out(mesh, name, skipped);
    if (!function) return false;
    functions_changed(mesh); // the rulers let go of the record
    send(mesh, "free-function", function);
    return true;
}

std::map<std::string, int> count_functions(GENMESH *mesh)
{
    cut_circular_functions(mesh);
    std::map<std::string, int> counts;
    for (const GENMESH_FDATA *each = mesh->f_data; each; each = each->next) counts[each->name]++;
    return counts;
}

struct Renewal {
    explicit Renewal(GENMESH *mesh) : before(std::exchange(renewed, mesh)) {}
    ~Renewal() { renewed = before; }
    GENMESH *const before;
};

} // namespace

void zl::renew_functions(GENMESH *mesh, const std::function<void()> &change)
{
    {
        const Renewal renewal(mesh);
        const std::map<std::string, int> older = count_functions(mesh);
        change();
        for (const auto &[name, count] : count_functions(mesh)) {
            const int replaced = older.contains(name) ? older.at(name) : 0,
                      added = count - replaced;
            for (int i = 0; added > 0 && i < replaced; i++) remove(mesh, name.c_str(), added);
        }
    }
    functions_changed(mesh);
}

void zl::make_function_first(GENMESH *mesh, const char *name)
{
    GENMESH_FDATA *function = take_out(mesh, name);
    if (!function) return;
    put_first(mesh, function);
    functions_changed(mesh);
}

/// Adds a copy of a function's description (zolpa/mesh/function.h) at the head of f_data. The
/// template stays the caller's; what its function_data points to must live as long as the function.
extern "C" void *genmesh_add_function(const GENMESH_FDATA *description)
{
    ZL_RECEIVER(GENMESH);
    if (!description || !description->name)
        return self.fail("genmesh_add_function: function without a name");
    GENMESH_FDATA *function = send(self, "alloc-function", description->name);
    if (!function) return self.done(nullptr);
    send(self, "copy-function", function, description);
    put_first(self, function);
    functions_changed(self);
    return self.done();
}
ZL_METHOD(GenMesh, "add-function", genmesh_add_function, changes);

/// Removes the newest function of a name. Returns NULL when there is none.
extern "C" void *genmesh_remove_function(const char *name)
{
    ZL_RECEIVER(GENMESH);
    return self.done_if(name && remove(self, name));
}
ZL_METHOD(GenMesh, "remove-function", genmesh_remove_function, changes);

/// Returns the mesh's own list of FUNCTION_ENTRY records: all functions that can be selected. When
/// there was no memory for one of them, the next call makes the list anew.
extern "C" void *genmesh_make_function_list()
{
    ZL_RECEIVER(GENMESH);
    if (!self->functions || self->function_list_flags & FUNCTION_LIST_VALID)
        return self.done(self->functions);
    bool is_whole(send(self, "get-function-list"));
    self->function_list_flags |= FUNCTION_LIST_VALID;
    make_multi_scalar_functions(self);
    for (SYNTH_FUNCTION *synth : entries<SYNTH_FUNCTION>(self->synthfunctions))
        is_whole &= bool(send(self, "add-to-function-list", synth->fdata, synth));
    if (!is_whole) self->function_list_flags &= ~FUNCTION_LIST_VALID;
    return self.done(self->functions);
}
ZL_METHOD(GenMesh, "make-function-list", genmesh_make_function_list, 0);

// Fills the list with the client's functions. Subclasses append their own.
extern "C" void *genmesh_get_function_list()
{
    ZL_RECEIVER(GENMESH);
    if (cut_circular_functions(self))
        g_infobox(nullptr, format("%s %s:\ncircular f_data list found and corrected",
                                  self->isa->name, self->name)
                               .c_str());
    send(self, "remove-function-list");
    for (GENMESH_FDATA *function = self->f_data; function; function = function->next)
        if (send(self, "is-valid-function", function) &&
            !send(self, "add-to-function-list", function, nullptr))
            return self.done(nullptr);
    return self.done();
}
ZL_METHOD(GenMesh, "get-function-list", genmesh_get_function_list, 0);

// Only a function that can be evaluated is offered.
extern "C" void *genmesh_is_valid_function(const GENMESH_FDATA *function)
{
    ZL_RECEIVER(GENMESH);
    return self.done_if(function && function->f && function->name);
}
ZL_METHOD(GenMesh, "is-valid-function", genmesh_is_valid_function, 0);

extern "C" void *genmesh_add_to_function_list(GENMESH_FDATA *function, SYNTH_FUNCTION *synth)
{
    ZL_RECEIVER(GENMESH);
    auto *entry = new_record<FUNCTION_ENTRY>();
    *entry = {synth, function};
    return self.done_if(g_list_add_tail(self->functions, entry));
}
ZL_METHOD(GenMesh, "add-to-function-list", genmesh_add_to_function_list, 0);

extern "C" void *genmesh_remove_function_list()
{
    ZL_RECEIVER(GENMESH);
    while (self->functions->head)
        free_record(static_cast<FUNCTION_ENTRY *>(g_list_rem_head(self->functions)));
    self->function_list_flags &= ~FUNCTION_LIST_VALID;
    return self.done();
}
ZL_METHOD(GenMesh, "remove-function-list", genmesh_remove_function_list, 0);

// Returns the new record of a synthetic function, without call-backs. The mesh takes over synth.
extern "C" void *genmesh_make_synthetic_function(const char *name, SYNTH_FUNCTION *synth)
{
    ZL_RECEIVER(GENMESH);
    synth->fdata = send(self, "alloc-function", name);
    if (!synth->fdata) return self.done(nullptr);
    synth->fdata->function_data = synth;
    g_list_add_tail(self->synthfunctions, synth);
    return self.done(synth->fdata);
}
ZL_METHOD(GenMesh, "make-synthetic-function", genmesh_make_synthetic_function, 0);

extern "C" void *genmesh_remove_synth_functions()
{
    ZL_RECEIVER(GENMESH);
    while (self->synthfunctions->head) {
        auto *synth = static_cast<SYNTH_FUNCTION *>(g_list_rem_head(self->synthfunctions));
        GENMESH_FDATA *function = synth->fdata;
        synth->release(synth);
        send(self, "free-function", function);
    }
    self->function_list_flags &= ~FUNCTION_LIST_VALID;
    bind_threshold_rulers(self);
    return self.done();
}
ZL_METHOD(GenMesh, "remove-synth-functions", genmesh_remove_synth_functions, 0);

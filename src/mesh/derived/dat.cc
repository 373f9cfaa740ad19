// Dat, the calculator as an object: it copies the client's mesh, and gives the copy the two terms
// as functions. The copy has records of its own for the client's functions, and borrows its
// user_data.
#include "mesh/derived/dat.hh"

#include <utility>

#include "kernel/containers/list.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/sending.hh"
#include "manager/navigation.hh"
#include "manager/standard.hh"
#include "zolpa/mesh/selector.h"

using namespace zl;
using namespace zl::dat;

ZL_CLASS(Dat, TreeObject, DAT);

namespace
{

// A function of the basis. The mesh's own list changes whenever its functions do.
struct Operand : FUNCTION_ENTRY {
    explicit Operand(const GENMESH_FDATA &function)
        : FUNCTION_ENTRY{nullptr, &record}, record(function), name(function.name)
    {
        record.name = name.data();
        record.last = record.next = nullptr;
    }
    GENMESH_FDATA record;
    std::string name;
};

// A term as a function, with room for the fields of every kind of mesh.
struct TermFunction {
    union {
        GENMESH_FDATA common;
        F_HPDATA2D in_2d;
        F_HDATA3D in_3d;
    };
    bool is_added;
};

struct Term {
    const char *slot;
    char (&string)[DAT_TEXT_SIZE];
    DAT_COMM_FCT_TREE *&tree;
    GENMESH_FDATA *&function;
};

std::array<Term, 2> terms_of(DAT *dat)
{
    return {{{"default", dat->function_string, dat->function_tree, dat->function_fdata},
             {"DAT set", dat->set_string, dat->set_tree, dat->set_fdata}}};
}

void withdraw_functions(DAT *dat)
{
    for (const Term &term : terms_of(dat)) {
        auto *function = reinterpret_cast<TermFunction *>(std::exchange(term.function, nullptr));
        if (function && function->is_added && dat->object)
            send(dat->object, "remove-function", function->common.name);
        delete function;
    }
}

void release_terms(DAT *dat)
{
    withdraw_functions(dat);
    for (const Term &term : terms_of(dat))
        if (term.tree) dat_free_comm_fct_tree(std::exchange(term.tree, nullptr));
}

void release_operands(DAT *dat)
{
    release_terms(dat);
    for (Operand *operand : entries<Operand>(dat->data_functions)) delete operand;
    refer(dat->data_functions, nullptr);
}

// ---- the copy

// The copy's "free-data" must not free what belongs to the basis.
void give_back_user_data(DAT *dat)
{
    GENMESH *copy = dat->object;
    if (copy && dat->basis_object && copy != dat->basis_object &&
        copy->user_data == dat->basis_object->user_data)
        copy->user_data = nullptr;
}

void take_functions(DAT *dat)
{
    dat->data_functions = send(G_List, "new-instance", "operands");
    G_LIST *functions = send(dat->basis_object, "make-function-list");
    for (FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(functions)) {
        if (entry->synth) entry->synth->init(dat->basis_object, entry->synth);
        g_list_add_tail(dat->data_functions, new Operand(*entry->fdata));
        int dim;
        G_LIST *known = send(dat->object, "make-function-list");
        if (!dat_get_data_func(entry->fdata->name, known, dat->type, &dim))
            send(dat->object, "add-function", entry->fdata);
    }
}

void make_copy(DAT *dat, int dimension)
{
    auto complain = [dimension](Error code, const char *pattern) {
        dat_show_error(code, Report(pattern, dimension));
    };
    if (!dat) return complain(no_argument, "generate/update GenMesh%dd object");
    GENMESH *basis = dat->basis_object;
    if (!basis) return complain(null_pointer, "no basis_object for GenMesh%dd object");
    if (!dat->object) {
        const GENMESH_FDATA *shown =
            send(basis, "get-function", dimension == 2 ? "scalar" : nullptr, "scalar", "vector",
                 "default", nullptr);
        if (!shown) return complain(null_pointer, "no data function in GenMesh%dd object");
        copy_text(dat->initial_function, shown->name);
    }
    release_operands(dat);
    give_back_user_data(dat);
    while (dat->object && dat->object->f_data)
        send(dat->object, "remove-function", dat->object->f_data->name);
    GENMESH *copy = send(basis, "softcopy", dat->object);
    if (!copy) return complain(no_memory, "copy of GenMesh%dd");
    dat->object = copy;
    send(copy, "set-name", "DAT->object");
    if (!copy->user_data) copy->user_data = basis->user_data;
    take_functions(dat);
}

// ---- the terms

DAT_COMM_FCT_TREE *parse(char (&string)[DAT_TEXT_SIZE], DAT *dat)
{
    DAT_COMM_STR_TREE *split = string[0] ? dat_gen_comm_str_tree(string) : nullptr;
    if (!split) return nullptr;
    if (dat_treat_usr_func(split, dat)) copy_text(string, split->string);
    dat_free_comm_str_tree(split);
    if (!string[0]) return nullptr;

    dat_sub_usr_func_in_command(string, dat);
    if (!(split = dat_gen_comm_str_tree(string))) return nullptr;
    DAT_COMM_FCT_TREE *tree = dat_gen_comm_fct_tree(split, dat);
    dat_free_comm_str_tree(split);
    return tree;
}

// Without get_bounds a function is unbounded.
TermFunction *new_function(const DAT *dat, DAT_COMM_FCT_TREE *tree)
{
    auto *function = new TermFunction;
    memset(function, 0, sizeof *function);
    auto fill = [&](auto &record, auto f, auto f_el_info, auto get_bounds) {
        record.name = tree->string;
        record.dimension_of_value = tree->dim;
        record.function_data = tree;
        record.f = f;
        record.f_el_info = f_el_info;
        record.get_bounds = dat->calc_bounds ? get_bounds : nullptr;
    };
    if (dimension_of(dat) == 2)
        fill(function->in_2d, f_hdata2d_function, f_hdata2d_f_el_info, f_hdata2d_get_bounds);
    else
        fill(function->in_3d, f_hdata3d_function, f_hdata3d_f_el_info, f_hdata3d_get_bounds);
    function->is_added = tree->fct || tree->arg_type[0] == DAT_ARG_CONSTANT;
    return function;
}

void give_terms_to_copy(DAT *dat, int dimension)
{
    if (!dat || !dat->object)
        return dat_show_error(dat ? null_pointer : no_argument,
                              format("generate F_HData%dd functions", dimension).c_str());
    withdraw_functions(dat);
    send(dat->object, "clear-function-selector");
    send(dat->object, "select-function", "default", dat->initial_function);
    for (const Term &term : terms_of(dat)) {
        if (!term.tree) continue;
        TermFunction *function = new_function(dat, term.tree);
        term.function = &function->common;
        if (function->is_added) send(dat->object, "add-function", term.function);
        send(dat->object, "select-function", term.slot, term.function->name);
    }
}

} // namespace

void genmesh2d_generate(DAT *dat)
try {
    make_copy(dat, 2);
} catch (...) {
    without_memory(__func__);
}

void genmesh3d_generate(DAT *dat)
try {
    make_copy(dat, 3);
} catch (...) {
    without_memory(__func__);
}

void f_hdata2d_generate(DAT *dat)
try {
    give_terms_to_copy(dat, 2);
} catch (...) {
    without_memory(__func__);
}

void f_hdata3d_generate(DAT *dat)
try {
    give_terms_to_copy(dat, 3);
} catch (...) {
    without_memory(__func__);
}

int dat_object_type(const void *mesh)
{
    if (g_has_superclass(mesh, GenMesh2d)) return DAT_TYPE_GENMESH2D;
    if (g_has_superclass(mesh, GenMesh3d)) return DAT_TYPE_GENMESH3D;
    dat_show_error(unknown_class, "object type");
    return 0;
}

DAT *dat_generate(void *object)
try {
    if (!object) return fail(no_argument, "generate DAT without object");
    const int type = dat_object_type(object);
    if (!type) return nullptr;
    auto *mesh = static_cast<GENMESH *>(object);
    DAT *dat = send(Dat, "new-instance", format("%.12s", mesh->name).c_str());
    if (!dat) return fail(no_memory, "can't create DAT");
    refer(dat->basis_object, mesh);
    dat->type = dat->basis_type = type;
    dat->el_comm = dat_setup_elementary_comm();
    dat->calc_bounds = 1;
    make_copy(dat, dimension_of(dat));
    copy_text(dat->function_string, dat->initial_function);
    if (dat->object) return dat;
    send(dat, "delete");
    return nullptr;
} catch (...) {
    return without_memory(__func__);
}

void dat_evaluate(DAT *dat)
try {
    if (!dat) return dat_show_error(no_argument, "evaluate DAT");
    if (dat->type != DAT_TYPE_GENMESH2D && dat->type != DAT_TYPE_GENMESH3D)
        return dat_show_error(unknown_class, "evaluate DAT");
    // The picture is drawn while an error box is open, so the old terms stay until the new are
    // there.
    Held held(dat);
    DAT_COMM_FCT_TREE *function = parse(dat->function_string, dat),
                      *set = parse(dat->set_string, dat);
    release_terms(dat);
    dat->function_tree = function;
    dat->set_tree = set;
    give_terms_to_copy(dat, dimension_of(dat));
} catch (...) {
    without_memory(__func__);
}

void dat_list_free(DAT *dat)
{
    release_operands(dat);
    dat_free_elementary_comm(std::exchange(dat->el_comm, nullptr));
}

namespace
{

// What another Dat takes over besides the mesh and the named terms.
struct Settings {
    using Text = char[DAT_TEXT_SIZE];
    Text initial_function;
    Text evaluated[2]; // the terms that are shown: a wrong one has been reported once already
    Text typed[2];

    explicit Settings(DAT *dat)
    {
        copy_text(initial_function, dat->initial_function);
        for (int i = 0; i < 2; i++) {
            const Term term = terms_of(dat)[i];
            copy_text(evaluated[i], term.tree ? term.tree->string : "");
            copy_text(typed[i], term.string);
        }
    }

    // Makes its copy of the mesh, and shows the same there.
    void give_to(DAT *dat) const
    {
        make_copy(dat, dimension_of(dat));
        copy_text(dat->initial_function, initial_function);
        set_terms(dat, evaluated);
        if (dat->object) dat_evaluate(dat);
        set_terms(dat, typed);
    }

private:
    static void set_terms(DAT *dat, const Text (&texts)[2])
    {
        for (int i = 0; i < 2; i++) copy_text(terms_of(dat)[i].string, texts[i]);
    }
};

void drop_copy(DAT *dat)
{
    dat_list_free(dat);
    give_back_user_data(dat);
    refer(dat->object, nullptr);
}

void set_names(DAT *dat, std::span<const DAT_USR_FUNC> names)
{
    auto *table = new DAT_USR_FUNC[names.size() + 1]();
    std::ranges::copy(names, table);
    delete[] std::exchange(dat->usr_func, table);
}

} // namespace

DAT *dat_softcopy(DAT *dat, DAT *target)
{
    if (!dat) return fail(no_argument, "can't softcopy DAT");
    if (dat == target) return target;
    const std::string name = format("C:%.10s", dat->name);
    target =
        target ? send(target, "set-name", name.c_str()) : send(Dat, "new-instance", name.c_str());
    if (!target) return fail(no_memory, "can't softcopy DAT");
    drop_copy(target);
    refer(target->basis_object, dat->basis_object);
    target->type = dat->type;
    target->basis_type = dat->basis_type;
    target->calc_bounds = dat->calc_bounds;
    target->calc_error = dat->calc_error;
    target->el_comm = dat_setup_elementary_comm();
    set_names(target, rows(dat->usr_func));
    Settings(dat).give_to(target);
    return target;
}

// ---- methods

extern "C" void *dat_free()
{
    ZL_RECEIVER(DAT);
    remove_layers(self);
    drop_copy(self);
    delete[] self->usr_func;
    refer(self->basis_object, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Dat, "free", dat_free, 0);

// The function for clients has the name that the method must have, too.
namespace zl::dat_method
{

/// Makes another calculator, or for NULL a new one that the caller owns, show the same terms of the
/// same mesh. Returns it.
void *dat_softcopy(DAT *target)
{
    Self<DAT> self(on_instance);
    return self ? self.done(::dat_softcopy(self, target)) : self.refuse();
}
ZL_METHOD(Dat, "softcopy", dat_softcopy, METHOD_UPDATES);

} // namespace zl::dat_method

extern "C" void *dat_universal(const char *method)
{
    ZL_RECEIVER(DAT);
    if (self->object) send_stored(self->object, method);
    return self.done();
}
ZL_METHOD(Dat, "universal", dat_universal, METHOD_UPDATES);

namespace
{

template <size_t size> bool code_text(XDR *xdrs, char (&text)[size])
{
    char *place = text;
    return xdr_string(xdrs, &place, size - 1);
}

bool code_settings(XDR *xdrs, Settings &settings)
{
    bool coded = code_text(xdrs, settings.initial_function);
    for (auto *texts : {&settings.evaluated, &settings.typed})
        for (auto &text : *texts) coded = coded && code_text(xdrs, text);
    return coded;
}

} // namespace

// The source of a time scene has a mesh, but no copy of it.
extern "C" void *dat_xdr(XDR *xdrs)
{
    ZL_RECEIVER(DAT);
    const auto known = rows(self->usr_func);
    std::vector<DAT_USR_FUNC> names(known.begin(), known.end());
    Settings settings(self);
    int version = 1, is_shown = self->object != nullptr;
    if (!xdr::writes(xdrs)) drop_copy(self);
    const bool coded =
        g_xdr_version(xdrs, &version) && g_xdr_instance_of(xdrs, &self->basis_object, GenMesh) &&
        xdr_int(xdrs, &is_shown) && xdr_int(xdrs, &self->calc_bounds) &&
        code_settings(xdrs, settings) && xdr::code_entries(xdrs, names, [=](DAT_USR_FUNC &row) {
            return code_text(xdrs, row.name) && code_text(xdrs, row.command);
        });
    if (!coded || xdr::writes(xdrs)) return self.done_if(coded);

    self->type = self->basis_type = self->basis_object ? dat_object_type(self->basis_object) : 0;
    if (!self->type) return self.fail("dat_xdr: the calculator has no mesh");
    if (!is_shown) return self.done();
    self->el_comm = dat_setup_elementary_comm();
    set_names(self, names);
    settings.give_to(self);
    return self.done_if(self->object);
}
ZL_METHOD(Dat, "xdr", dat_xdr, changes);

// "universal" would lose the arguments.
extern "C" void *dat_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                 double *z_min, double *z_max)
{
    ZL_RECEIVER(DAT);
    return self.done_if(
        self->object && send(self->object, "find-method", "get-bnd-box") &&
        send(self->object, "get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max));
}
ZL_METHOD(Dat, "get-bnd-box", dat_get_bnd_box, METHOD_UPDATES);

extern "C" void *dat_get_info(INSTANCE *list)
{
    ZL_RECEIVER(DAT);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("object type: GenMesh%dd", dimension_of(self)));
    add(format("object name: %s", self->basis_object ? self->basis_object->name : "NULL"));
    add(format("function   : %s", self->function_string));
    add(format("char. set  : %s", self->set_string));
    return self.done();
}
ZL_METHOD(Dat, "get-info", dat_get_info, METHOD_UPDATES);

extern "C" void *dat_follow(INSTANCE **links, char *marks)
{
    ZL_RECEIVER(DAT);
    send(self, "^follow", links, marks);
    lead_to_data(links, marks, self->basis_object);
    return self.done();
}
ZL_METHOD(Dat, "follow", dat_follow, METHOD_UPDATES);

/// Reads function_string and set_string anew, and shows the result. Wrong terms are reported in a
/// box; the mesh is then shown with its first function, or whole.
extern "C" void *dat_evaluate_send()
{
    ZL_RECEIVER(DAT);
    Held held(self);
    dat_evaluate(self);
    refresh_help_lists(self);
    for (LAYER *layer : {self->main_layer, self->help_layer})
        if (layer) send(layer, "update");
    if (const MANAGER *manager = standard_manager;
        manager && !manager->graphic_enabled && manager->current)
        send(manager->current, "draw-once-send");
    return self.done();
}
ZL_METHOD(Dat, "evaluate-send", dat_evaluate_send, changes);

/// Goes back to the function that the mesh showed at first, and to the whole mesh.
extern "C" void *dat_clear_send()
{
    ZL_RECEIVER(DAT);
    copy_text(self->function_string, self->initial_function);
    self->set_string[0] = 0;
    return self.done(send(self, "evaluate-send"));
}
ZL_METHOD(Dat, "clear-send", dat_clear_send, changes);

/// Shows a time-dependent mesh, the one that the receiver wraps, at a time: the target's mesh takes
/// that state, and the target's terms are evaluated there. Returns the target.
extern "C" void *dat_get_object(DAT *target, double time)
{
    ZL_RECEIVER(DAT);
    if (!g_has_superclass(target, Dat) || !self->basis_object)
        return self.done(fail(unknown_class, "get object"));
    // Only terms that were evaluated, and not what the user is typing.
    const std::string typed[] = {target->function_string, target->set_string};
    for (const Term &term : terms_of(target))
        copy_text(term.string, term.tree ? term.tree->string : "");
    give_back_user_data(target);
    GENMESH *mesh = send(self->basis_object, "get-object", target->basis_object, time);
    if (mesh) target->basis_object = mesh;
    make_copy(target, dimension_of(target));
    dat_evaluate(target);
    copy_text(target->function_string, typed[0]);
    copy_text(target->set_string, typed[1]);
    return self.done(mesh ? target : nullptr);
}
ZL_METHOD(Dat, "get-object", dat_get_object, METHOD_UPDATES);

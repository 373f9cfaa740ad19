// What a slot can do to its function before the displays see it: scale it logarithmically, or put
// it into a formula that the user types.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <rpc/xdr.h>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/math/formula.h"
#include "zolpa/widgets/function_bars.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

namespace
{

template <size_t size> void store(char (&field)[size], const std::string &text)
{
    snprintf(field, size, "%s", text.c_str());
}

// ---- log scaling: sign and direction stay

double log_scaled(double value)
{
    return value >= 0 ? std::log1p(value) : -std::log1p(-value);
}

void log_fn(void *element, int vertex, double *coord, double *values, void *data)
{
    const auto *modifier = static_cast<FSEL_MODIFIER *>(data);
    const GENMESH_FDATA *base = modifier->base_fdata;
    modifier->base_f(element, vertex, coord, values, base->function_data);
    const int dimension = base->dimension_of_value;
    if (dimension == 1) {
        values[0] = log_scaled(values[0]);
    } else if (const double norm = euclidean_norm(values, dimension); norm != 0) {
        const double factor = std::log1p(norm) / norm;
        for (int i = 0; i < dimension; i++) values[i] *= factor;
    }
}

void fm_log_bounds(void *element, double *min, double *max, void *data)
{
    const auto bounds = Evaluator(static_cast<FSEL_MODIFIER *>(data)->base_fdata).bounds(element);
    *min = log_scaled(bounds.min);
    *max = log_scaled(bounds.max);
}

GENMESH_FDATA *fm_log_init(FSEL_MODIFIER *modifier)
{
    store(modifier->modified_name, format("log scaled %s", modifier->base_fdata->name));
    return modifier->modified_fdata;
}

void install_log(FSEL_MODIFIER *modifier)
{
    modifier->mod_f = log_fn;
    modifier->mod_get_bounds = fm_log_bounds;
    modifier->mod_init = fm_log_init;
    modifier->mod_info = [](FSEL_MODIFIER *) { return "log scaling"; };
    modifier->mod_delete = [](FSEL_MODIFIER *self) { self->modifier_data = nullptr; };
}

// ---- the variables of a formula

FM_T_FUN_DATA *formula_of(const FSEL_MODIFIER *modifier)
{
    return static_cast<FM_T_FUN_DATA *>(modifier->modifier_data);
}

std::span<FSEL_SYMBOL> symbols_of(const FSEL_MODIFIER *modifier)
{
    return {modifier->symbols, size_t(modifier->number_of_symbols)};
}

bool is_letter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// The first six letters of a function's name, and another letter where those are taken.
std::string new_symbol(const char *name, std::set<std::string> &taken)
{
    std::string stem;
    for (; *name && stem.size() < 6; name++)
        if (is_letter(*name)) stem += *name;
    constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    std::string symbol = stem;
    for (size_t attempt = 0; !taken.insert(symbol).second; attempt++) {
        std::string ending(1, letters[attempt % letters.size()]);
        for (size_t rest = attempt / letters.size(); rest; rest /= letters.size())
            ending.insert(0, 1, letters[(rest - 1) % letters.size()]);
        symbol = stem.substr(0, sizeof FSEL_SYMBOL::symbol - 1 - ending.size()) + ending;
    }
    return symbol;
}

void free_symbols(FSEL_MODIFIER *modifier)
{
    if (modifier->symbols) g_mem_free(modifier->symbols, symbols_of(modifier).size_bytes());
    modifier->symbols = nullptr;
    modifier->number_of_symbols = 0;
}

std::string help_text(const FSEL_MODIFIER *modifier)
{
    std::string text = "Function compiler expression for GenMesh function modifier. Valid "
                       "variables are:\nf(this function), F0..Fn(components), t(g_maintime)";
    for (const FSEL_SYMBOL &symbol : symbols_of(modifier))
        text += format(", %s(%s)", symbol.symbol, symbol.name);
    if (modifier->number_of_symbols)
        text += "\nVariables for vector functions represent their absolute value.";
    return text;
}

void make_symbols(GENMESH *mesh, FSEL_MODIFIER *modifier)
{
    free_symbols(modifier);
    G_LIST *functions = send(mesh, "make-function-list");
    if (const int count = g_list_count_entries(functions)) {
        modifier->symbols = static_cast<FSEL_SYMBOL *>(g_mem_alloc(count * sizeof(FSEL_SYMBOL)));
        modifier->number_of_symbols = count;
    }
    std::set<std::string> taken = {"",     "f",    "t",    "arccos", "arcsin", "arctan",
                                   "cos",  "cosh", "exp",  "log",    "sin",    "sinh",
                                   "sqrt", "tan",  "tanh", "pos",    "abs"};
    FSEL_SYMBOL *symbol = modifier->symbols;
    for (const FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(functions)) {
        *symbol = {};
        store(symbol->name, entry->fdata->name);
        store(symbol->symbol, new_symbol(symbol->name, taken));
        symbol++;
    }
    if (modifier->extra_item)
        send(modifier->extra_item, "set-help-text", help_text(modifier).c_str());
}

bool has_word(std::string_view text, std::string_view word)
{
    for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        const size_t end = at + word.size();
        if ((at == 0 || !is_letter(text[at - 1])) && (end == text.size() || !is_letter(text[end])))
            return true;
    }
    return false;
}

// ---- the formula: it gives the value of a scalar, the length of a vector

void t_fun_fn(void *element, int vertex, double *coord, double *result, void *data)
{
    const auto *modifier = static_cast<FSEL_MODIFIER *>(data);
    const GENMESH_FDATA *base = modifier->base_fdata;
    const FM_T_FUN_DATA *formula = formula_of(modifier);
    const int dimension = base->dimension_of_value;
    double *components = formula->values + 2, *value = components + dimension;
    modifier->base_f(element, vertex, coord, components, base->function_data);
    const double f = dimension == 1 ? components[0] : euclidean_norm(components, dimension);
    formula->values[0] = g_maintime;
    formula->values[1] = f;
    for (const FSEL_SYMBOL &symbol : symbols_of(modifier)) {
        if (!symbol.used || !symbol.fdata) {
            *value++ = 0;
        } else if (symbol.fdata == base) {
            *value++ = f;
        } else {
            Evaluator other(symbol.fdata);
            *value++ =
                coord ? other.scalar_at(element, coord) : other.scalar_at_vertex(element, vertex);
        }
    }
    const double modified = formula->tfun->eval(formula->tfun, formula->values);
    if (dimension == 1)
        result[0] = modified;
    else
        for (int i = 0; i < dimension; i++) result[i] = f == 0 ? 0 : components[i] * modified / f;
}

// action(function) for all that a formula is made of.
template <class Action> void for_each_source(const FSEL_MODIFIER *modifier, Action action)
{
    action(modifier->base_fdata);
    for (const FSEL_SYMBOL &symbol : symbols_of(modifier))
        if (symbol.used && symbol.fdata) action(symbol.fdata);
}

void t_fun_info(void *element, F_EL_INFO *info, void *data)
{
    info->polynomial_degree = 0;
    for_each_source(static_cast<FSEL_MODIFIER *>(data), [&](const GENMESH_FDATA *source) {
        info->polynomial_degree =
            std::max(info->polynomial_degree, Evaluator(source).degree(element));
    });
}

// Displays ask for their function in every frame: a wrong formula is reported only once.
GENMESH_FDATA *fm_t_fun_init(FSEL_MODIFIER *modifier)
{
    FM_T_FUN_DATA *formula = formula_of(modifier);
    const GENMESH_FDATA *base = modifier->base_fdata;
    if (base->dimension_of_value < 1) return nullptr;
    store(modifier->modified_name, format("F(%s)", base->name));
    std::string variables = "t f ";
    for (int i = 0; i < base->dimension_of_value; i++) variables += format("F%d ", i);
    for (FSEL_SYMBOL &symbol : symbols_of(modifier)) {
        variables += format("%s ", symbol.symbol);
        symbol.used = has_word(formula->formula, symbol.symbol);
    }

    const std::string wanted = variables + '\n' + formula->formula;
    if (!formula->compiled || wanted != formula->compiled) {
        formula->compiled = g_strchange(formula->compiled, wanted.c_str());
        formula->compiles = 0;
        if (send(formula->tfun, "compile", &formula->formula[0], variables.c_str()))
            formula->compiles = 1;
    }
    if (!formula->compiles) return nullptr;

    const int count = 2 + base->dimension_of_value + modifier->number_of_symbols;
    if (count != formula->number_of_values) {
        formula->values = double_realloc(formula->values, formula->number_of_values, count);
        formula->number_of_values = count;
    }
    GENMESH_FDATA *function = modifier->modified_fdata;
    function->f_el_info = t_fun_info;
    for_each_source(modifier, [&](const GENMESH_FDATA *source) {
        if (!source->continuous_data) function->continuous_data = 0;
    });
    return function;
}

int fm_t_fun_xdr(XDR *xdrs, FSEL_MODIFIER *modifier)
{
    FM_T_FUN_DATA *formula = formula_of(modifier);
    char text[FSEL_TEXT_SIZE + 1], *place = text; // files may hold one character more than fits
    store(text, formula->formula);
    if (!xdr_string(xdrs, &place, FSEL_TEXT_SIZE)) return 0;
    store(formula->formula, text);
    return 1;
}

void fm_t_fun_delete(FSEL_MODIFIER *modifier)
{
    FM_T_FUN_DATA *formula = formula_of(modifier);
    if (ITEM *input = formula->input) {
        withdraw_modifier_item(input);
        send(input, "set-variable", nullptr);
        watch(formula->input, nullptr);
        watch(modifier->extra_item, nullptr);
        send(input, "delete");
    }
    send(formula->tfun, "delete");
    if (formula->values) double_free(formula->values, formula->number_of_values);
    g_strfree(formula->compiled);
    free_record(formula);
    modifier->modifier_data = nullptr;
}

void install_formula(GENMESH *mesh, FSEL_MODIFIER *modifier)
{
    modifier->mod_f = t_fun_fn;
    modifier->mod_init = fm_t_fun_init;
    modifier->mod_info = [](FSEL_MODIFIER *self) -> const char * {
        return formula_of(self)->formula;
    };
    modifier->mod_xdr = fm_t_fun_xdr;
    modifier->mod_delete = fm_t_fun_delete;

    auto *formula = new_record<FM_T_FUN_DATA>();
    modifier->modifier_data = formula;
    store(formula->formula, "log(1.+abs(f))");
    formula->tfun = send(T_Fun, "new-instance", "modifier");
    if (!g_batch_mode) { // a manager takes it with it when it is freed
        watch(formula->input,
              new_item(Input, I_Name, "mesh function modifier", I_RSizeX, 1.0, I_SizeY, 1.0, I_Var,
                       &formula->formula[0], dfString, FSEL_TEXT_SIZE, I_End));
        watch(modifier->extra_item, formula->input);
    }
    make_symbols(mesh, modifier);
}

void uninstall(FSEL_MODIFIER *modifier)
{
    if (modifier->mod_delete) modifier->mod_delete(modifier);
    free_symbols(modifier);
    // The copy of the function stays for as long as the slot.
    FSEL_MODIFIER empty = {};
    empty.modified_fdata = modifier->modified_fdata;
    empty.modified_fdata_size = modifier->modified_fdata_size;
    *modifier = empty;
}

} // namespace

void set_slot_type(GENMESH *mesh, FSEL_MODIFIER *modifier, int type)
try {
    uninstall(modifier);
    if (type == FSEL_LOG)
        install_log(modifier);
    else if (type == FSEL_FUNCTION)
        install_formula(mesh, modifier);
    else if (type != FSEL_NONE)
        return g_infobox(nullptr, "set_slot_type: unknown type");
    modifier->modifier_type = type;
} catch (...) {
    without_memory(__func__);
}

void zl::free_modifier(FSEL_MODIFIER *modifier)
{
    uninstall(modifier);
    if (modifier->modified_fdata_size)
        g_mem_free(modifier->modified_fdata, modifier->modified_fdata_size);
    *modifier = {};
}

void zl::rename_formula_variables(GENMESH *mesh)
{
    for (FSEL_SLOT *slot : entries<FSEL_SLOT>(mesh->slots))
        if (slot->modifier.modifier_type == FSEL_FUNCTION) make_symbols(mesh, &slot->modifier);
}

// The language of the calculator: a text is split into commands and operands, the user's names are
// replaced by their terms, and the other names are bound to commands and to functions of the mesh.
#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "mesh/derived/dat.hh"
#include "zolpa/mesh/selector.h"

using namespace zl;
using namespace zl::dat;

// ---- splitting

namespace
{

using Split = std::unique_ptr<DAT_COMM_STR_TREE, decltype(&dat_free_comm_str_tree)>;

int open_brackets(std::string_view text)
{
    return int(std::ranges::count(text, '(') - std::ranges::count(text, ')'));
}

// Cuts at the commas outside brackets. Empty pieces vanish.
std::vector<std::string> arguments_in(std::string_view text)
{
    std::vector<std::string> arguments;
    std::string argument;
    for (size_t start = 0, end; start < text.size(); start = end + 1) {
        end = std::min(text.find(',', start), text.size());
        if (end == start) continue;
        if (!argument.empty()) argument += ',';
        argument += text.substr(start, end - start);
        if (open_brackets(argument) == 0)
            arguments.push_back(std::move(argument)), argument.clear();
    }
    return arguments;
}

DAT_COMM_STR_TREE *split_command(Split tree)
{
    const char *whole = tree->string;
    std::string_view rest = whole + strspn(whole, "(");
    const std::string_view name = rest.substr(0, rest.find('('));
    if (name.empty()) return fail(no_command, whole);
    if (name.size() > DAT_NAME_LENGTH) return fail(name_too_long, whole);
    copy_text(tree->command, name);

    rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    rest = rest.substr(0, rest.find('\n'));
    if (rest.empty()) return fail(empty_argument, whole);
    if (rest.back() != ')') return fail(bracket_mismatch, whole);
    rest.remove_suffix(1);
    if (rest.find_first_not_of(',') == rest.npos) return fail(empty_argument, whole);

    const std::vector<std::string> arguments = arguments_in(rest);
    if (arguments.size() > DAT_MAX_ARGS) return fail(too_many_arguments, whole);
    for (const std::string &argument : arguments) {
        const int i = tree->nargs++;
        copy_text(tree->args[i], argument);
        if (argument.find('(') == argument.npos) continue;
        if (!(tree->sub[i] = dat_gen_comm_str_tree(argument.c_str()))) return nullptr;
    }
    return tree.release();
}

} // namespace

DAT_COMM_STR_TREE *dat_gen_comm_str_tree(const char *string)
try {
    if (!string) return fail(no_argument, "generate string tree");
    if (strlen(string) >= DAT_TEXT_SIZE) return fail(no_memory, "string tree");
    if (open_brackets(string) != 0) return fail(missing_bracket, string);
    Split tree(new DAT_COMM_STR_TREE(), dat_free_comm_str_tree);
    copy_text(tree->string, string);
    if (strchr(string, '(')) return split_command(std::move(tree));
    tree->nargs = 1;
    copy_text(tree->args[0], string);
    return tree.release();
} catch (...) {
    return without_memory(__func__);
}

void dat_free_comm_str_tree(DAT_COMM_STR_TREE *tree)
{
    if (!tree) return dat_show_comm_str_tree(nullptr);
    for (DAT_COMM_STR_TREE *sub : tree->sub)
        if (sub) dat_free_comm_str_tree(sub);
    delete tree;
}

// ---- binding

namespace
{

bool is_mesh_type(int type, const char *context)
{
    if (type == DAT_TYPE_GENMESH2D || type == DAT_TYPE_GENMESH3D) return true;
    dat_show_error(unknown_class, context);
    return false;
}

// Answers the argument's dimension of value, or 0 after a report.
int bind_argument(DAT_COMM_FCT_TREE &bound, int i, const DAT_COMM_STR_TREE &split, DAT *dat)
{
    const char *text = split.args[i];
    if (split.sub[i]) {
        bound.arg_type[i] = DAT_ARG_COMMAND;
        bound.sub[i] = dat_gen_comm_fct_tree(split.sub[i], dat);
        return bound.sub[i] ? bound.sub[i]->dim : 0;
    }
    if (!text[strspn(text, "0123456789.-+")]) {
        bound.arg_type[i] = DAT_ARG_CONSTANT;
        bound.value[i] = parse_number(text);
        return 1;
    }
    int dim = 0;
    bound.arg_type[i] = DAT_ARG_DATA_FUNCTION;
    bound.data_func[i] = dat_get_data_func(text, dat->data_functions, dat->type, &dim);
    if (dim <= 0) dat_show_error(bound.data_func[i] ? wrong_dimension : unknown_function, text);
    return std::max(dim, 0);
}

} // namespace

GENMESH_FDATA *dat_get_data_func(const char *name, const G_LIST *list, int type, int *dim)
try {
    *dim = 0;
    if (!is_mesh_type(type, "get data function")) return nullptr;
    for (const FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(list))
        if (strcmp(entry->fdata->name, name) == 0) {
            *dim = entry->fdata->dimension_of_value;
            return entry->fdata;
        }
    return nullptr;
} catch (...) {
    return without_memory(__func__);
}

void dat_get_data_func_info(const GENMESH_FDATA *record, int type, char *name, int *dim)
{
    if (!is_mesh_type(type, "get data function info")) return;
    snprintf(name, DAT_TEXT_SIZE, "%s", record->name);
    *dim = record->dimension_of_value;
}

DAT_COMM_FCT_TREE *dat_gen_comm_fct_tree(const DAT_COMM_STR_TREE *split, DAT *dat)
try {
    if (!split || !dat) return fail(no_argument, "generate function tree");
    if (!dat->el_comm) return fail(no_commands, "DAT");
    std::unique_ptr<DAT_COMM_FCT_TREE, decltype(&dat_free_comm_fct_tree)> bound(
        new DAT_COMM_FCT_TREE(), dat_free_comm_fct_tree);
    copy_text(bound->string, split->string);
    bound->nargs = split->nargs;
    if (split->command[0]) {
        const auto commands = rows(dat->el_comm);
        const auto command =
            std::ranges::find(commands, std::string_view(split->command), &DAT_EL_COMM::name);
        if (command == commands.end()) return fail(unknown_command, split->command);
        if (command->nargs != split->nargs) return fail(wrong_argument_count, split->string);
        bound->fct = command->fct;
        bound->bnd = command->bnd;
    }
    for (int i = 0; i < split->nargs; i++) {
        const int dim = bind_argument(*bound, i, *split, dat);
        if (dim == 0) return nullptr;
        if (i > 0 && dim != bound->dim) return fail(wrong_dimension, split->args[i]);
        bound->dim = dim;
    }
    return bound.release();
} catch (...) {
    return without_memory(__func__);
}

void dat_free_comm_fct_tree(DAT_COMM_FCT_TREE *tree)
{
    if (!tree) return dat_show_comm_fct_tree(nullptr, nullptr);
    for (DAT_COMM_FCT_TREE *sub : tree->sub)
        if (sub) dat_free_comm_fct_tree(sub);
    delete tree;
}

// ---- the user's names

DAT_USR_FUNC *dat_get_usr_func(const char *name, DAT_USR_FUNC *array)
{
    for (DAT_USR_FUNC &each : rows(array))
        if (name && strcmp(each.name, name) == 0) return &each;
    return nullptr;
}

void dat_add_usr_func(const char *name, const char *command, DAT *dat)
try {
    if (g_strempty(name) || !command || !dat)
        return dat_show_error(no_argument, "define user function");
    if (strlen(name) > DAT_NAME_LENGTH) return dat_show_error(user_name_too_long, name);
    DAT_USR_FUNC *function = dat_get_usr_func(name, dat->usr_func);
    const char *note = function ? "%s redefined: %s" : "%s defined: %s";
    if (!function) {
        const auto known = rows(dat->usr_func);
        auto *grown = new DAT_USR_FUNC[known.size() + 2]();
        function = std::ranges::copy(known, grown).out;
        delete[] dat->usr_func;
        dat->usr_func = grown;
    }
    copy_text(function->name, name);
    copy_text(function->command, command);
    dat_show_info(Report(note, name, command));
} catch (...) {
    without_memory(__func__);
}

void dat_del_usr_func(const char *name, DAT *dat)
{
    if (!name || !dat) return dat_show_error(no_argument, "undefine user function");
    const auto known = rows(dat->usr_func);
    if (known.empty()) return dat_show_error(no_user_functions, Report("undefine %s", name));
    DAT_USR_FUNC *function = dat_get_usr_func(name, dat->usr_func);
    if (!function) return dat_show_error(unknown_user_function, name);
    dat_show_info(Report("%s undefined", name));
    *function = known.back();
    known.back() = {};
}

int dat_treat_usr_func(DAT_COMM_STR_TREE *tree, DAT *dat)
{
    if (!tree || !dat) return dat_show_error(no_argument, "treat user functions"), 0;
    const bool defines = strcmp(tree->command, "DEF") == 0;
    if (!defines && strcmp(tree->command, "UDEF") != 0) return 0;
    const char *name = tree->args[0];
    if (tree->nargs != (defines ? 2 : 1)) {
        dat_show_error(wrong_argument_count, tree->command);
    } else if (strlen(name) > DAT_NAME_LENGTH) {
        dat_show_error(user_name_too_long, name);
    } else {
        defines ? dat_add_usr_func(name, tree->args[1], dat) : dat_del_usr_func(name, dat);
        copy_text(tree->string, defines ? name : "");
    }
    return 1;
}

namespace
{

// Where the name first occurs, unless it is a part of a longer one there.
size_t find_alone(const std::string &text, std::string_view name)
{
    const size_t at = text.find(name);
    if (at == text.npos) return at;
    auto is_lower = [](char c) { return c >= 'a' && c <= 'z'; };
    const char before = at > 0 ? text[at - 1] : '(', after = text[at + name.size()];
    return is_lower(before) || is_lower(after) || (after >= '0' && after <= '9') ? text.npos : at;
}

} // namespace

int dat_sub_usr_func_in_command(char *command, DAT *dat)
try {
    if (!command || !dat) return 0;
    std::string text = command;
    int replacements = 0;
    for (const DAT_USR_FUNC &function : rows(dat->usr_func))
        for (size_t at; (at = find_alone(text, function.name)) != text.npos;) {
            text.replace(at, strlen(function.name), function.command);
            // A term that contains its own name would never end.
            if (text.size() >= DAT_TEXT_SIZE || ++replacements > DAT_TEXT_SIZE)
                return dat_show_error(no_memory, Report("substitute %s", function.name)), 0;
        }
    strcpy(command, text.c_str());
    return replacements > 0;
} catch (...) {
    return without_memory(__func__);
}

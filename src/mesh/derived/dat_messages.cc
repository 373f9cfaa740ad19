// What the calculator tells the user: its error boxes and notes, and the listing of "show all".
#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "mesh/derived/dat.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/mesh/selector.h"

using namespace zl;
using namespace zl::dat;

namespace
{

const char *message_of(int code)
{
    static constexpr std::pair<int, const char *> messages[] = {
        {0, "no error"},
        {null_pointer, "necessary pointer is NULL"},
        {no_memory, "not enough memory"},
        {no_argument, "call without argument"},
        {missing_bracket, "missing '(' or ')'"},
        {bracket_mismatch, "mismatch of '(' and ')'"},
        {no_command, "string contains no command"},
        {name_too_long, "name string to long (max. 12 characters)"},
        {unknown_command, "unknown command string"},
        {empty_argument, "command contains empty argument"},
        {too_many_arguments, "command contains to many arguments (max. 8)"},
        {wrong_argument_count, "command with wrong number of arguments"},
        {wrong_dimension, "command argument with wrong\ndimension of value"},
        {out_of_range, "command argument out of definiton range"},
        {no_commands, "no elementary commands defined"},
        {unknown_elementary, "elementary command unknown"},
        {unknown_function, "data function unknown"},
        {unknown_class, "object class unknown"},
        {no_user_functions, "no user defined functions"},
        {user_name_too_long, "user function name to long (max. 12 characters)"},
        {unknown_user_function, "user defined function unknown"}};
    for (const auto &[known, text] : messages)
        if (known == code) return text;
    return "unknown error";
}

const char *with(const void *pointer)
{
    return pointer ? "with " : "without ";
}

void show_term(const char *title, const char *string, const GENMESH_FDATA *function,
               const DAT_COMM_FCT_TREE *tree, const DAT *dat)
{
    printf(" %-15s: %s\n  (evaluation %spossible)\n", title, string, function ? "" : "not ");
    dat_show_comm_fct_tree(tree, dat);
}

void show_data_functions(G_LIST *list)
{
    printf(" DAT data functions (%d functions):\n", list ? g_list_count_entries(list) : 0);
    for (const FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(list))
        printf("  %12s: dim = %d\n", entry->fdata->name, entry->fdata->dimension_of_value);
}

} // namespace

void dat_show_error(int code, const char *context)
try {
    g_errorbox(Report("\nDAT ERROR\n%s\n%s", context ? context : "", message_of(code)), __FILE__,
               __LINE__, nullptr);
} catch (...) {
    without_memory(__func__);
}

void dat_show_info(const char *text)
try {
    g_infobox("DAT INFO", text);
} catch (...) {
    without_memory(__func__);
}

void dat_show_comm_str_tree(const DAT_COMM_STR_TREE *tree)
{
    if (!tree) return void(printf(" DAT no command string tree\n"));
    printf(" DAT command string tree: %s\n  command: %s, %d arguments\n", tree->string,
           tree->command, tree->nargs);
    for (int i = 0; i < tree->nargs; i++) {
        printf("  argument %d: %s\n   (%ssubcommand)\n", i + 1, tree->args[i], with(tree->sub[i]));
        if (!tree->sub[i]) continue;
        printf(" sub");
        dat_show_comm_str_tree(tree->sub[i]);
    }
}

void dat_show_comm_fct_tree(const DAT_COMM_FCT_TREE *tree, const DAT *dat)
{
    if (!tree) return void(printf(" DAT no command function tree\n"));
    if (!dat || !dat->el_comm) return dat_show_error(no_commands, "show command function tree");
    printf(" DAT command function tree: %s\n", tree->string);
    for (const DAT_EL_COMM &row : rows(dat->el_comm))
        if (row.fct == tree->fct && row.nargs == tree->nargs)
            printf("  command: %s, %d arguments (dim = %d)\n", row.name, tree->nargs, tree->dim);
    for (int i = 0; i < tree->nargs; i++) {
        printf("  argument %d of type ", i + 1);
        if (tree->arg_type[i] == DAT_ARG_CONSTANT) {
            printf("constant (value = %g)\n", tree->value[i]);
        } else if (tree->arg_type[i] == DAT_ARG_DATA_FUNCTION) {
            printf("data function (%spointer)\n", with(tree->data_func[i]));
        } else if (tree->arg_type[i] == DAT_ARG_COMMAND) {
            printf("command (%spointer)\n sub", with(tree->sub[i]));
            dat_show_comm_fct_tree(tree->sub[i], dat);
        } else {
            printf("unknown. ERROR.\n");
        }
    }
}

void dat_show_elementary_comm(const DAT_EL_COMM *table)
{
    if (!table) return void(printf(" DAT no elementary commands\n"));
    constexpr const char *kinds[] = {"only functions", "only set", "function and set"};
    printf(" DAT elementary commands (%zu):\n", rows(table).size());
    for (const DAT_EL_COMM &row : rows(table)) {
        printf("  %12s with %d arguments ", row.name, row.nargs);
        const size_t kind = row.kind - DAT_COMM_FUNCTION;
        if (kind >= std::size(kinds)) return void(printf("(unknown command type): ERROR\n"));
        printf("(%s)\n", kinds[kind]);
    }
}

void dat_show_usr_func(const DAT_USR_FUNC *array)
{
    if (!array) return void(printf(" DAT no user defined functions\n"));
    printf(" DAT user defined functions (%zu):\n", rows(array).size());
    for (const DAT_USR_FUNC &row : rows(array)) printf("  %12s: %s \n", row.name, row.command);
}

void dat_show_debug(const DAT *dat)
{
    if (!dat) return dat_show_error(no_argument, "show DAT");
    if (!dat->object)
        printf("\nDAT without object\n");
    else if (dat->type == DAT_TYPE_GENMESH2D || dat->type == DAT_TYPE_GENMESH3D)
        printf("\nDAT for %s (type GENMESH%dD):\n", dat->object->name, dimension_of(dat));
    else
        return void(
            printf("\nDAT for %s (type %d unknown): ERROR\n", dat->object->name, dat->type));
    show_term("function string", dat->function_string, dat->function_fdata, dat->function_tree,
              dat);
    show_term("set string", dat->set_string, dat->set_fdata, dat->set_tree, dat);
    dat_show_elementary_comm(dat->el_comm);
    show_data_functions(dat->data_functions);
    dat_show_usr_func(dat->usr_func);
    if (!dat->object) return;
    printf(" object %s:\n", dat->object->name);
    show_data_functions(send(dat->object, "make-function-list"));
}

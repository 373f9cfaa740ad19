// The commands of the calculator, and the value and the bounds of a term on an element.
#include <cmath>
#include <utility>

#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "mesh/derived/dat.hh"
#include "mesh/functions/evaluator.hh"

using namespace zl;
using namespace zl::dat;

namespace
{

// ---- the commands, each for one component of its arguments x[0], x[1] ...

struct Range {
    double min = -GENMESH_UNBOUNDED, max = GENMESH_UNBOUNDED;
};
// clang-format off
using Values = const double *;
using Ranges = const Range *;

double dat_add(Values x) { return x[0] + x[1]; }
double dat_sub(Values x) { return x[0] - x[1]; }
double dat_mult(Values x) { return x[0] * x[1]; }
double dat_div(Values x) { return x[1] == 0 ? 0 : x[0] / x[1]; }
double dat_sqr(Values x) { return x[0] * x[0]; }
double dat_sqrt(Values x) { return x[0] < 0 ? 0 : sqrt(x[0]); }
double dat_abs(Values x) { return std::abs(x[0]); }
double dat_inv(Values x) { return x[0] == 0 ? 0 : 1 / x[0]; }
double dat_max(Values x) { return x[1] < x[0] ? x[0] : x[1]; }
double dat_min(Values x) { return x[0] < x[1] ? x[0] : x[1]; }
double dat_log(Values x) { return x[0] <= 0 ? 0 : log10(x[0]); }
double dat_ln(Values x) { return x[0] <= 0 ? 0 : log(x[0]); }
double dat_exp(Values x) { return exp(x[0]); }
double dat_lincomb(Values x) { return x[0] * x[1] + x[2] * x[3]; }
double dat_leq(Values x) { return x[1] - x[0]; }
double dat_eq(Values x) { return x[0] == x[1] ? 1 : -1; }
double dat_and(Values x) { return std::min(x[0], x[1]); }
double dat_or(Values x) { return std::max(x[0], x[1]); }

Range hull(std::initializer_list<double> values) { return {std::min(values), std::max(values)}; }

Range bnd_add(Ranges x) { return {x[0].min + x[1].min, x[0].max + x[1].max}; }
Range bnd_sub(Ranges x) { return {x[0].min - x[1].max, x[0].max - x[1].min}; }
Range bnd_leq(Ranges x) { return {x[1].min - x[0].max, x[1].max - x[0].min}; }
Range bnd_eq(Ranges) { return {-1, 1}; }
Range bnd_exp(Ranges x) { return {exp(x->min), exp(x->max)}; }
Range bnd_max(Ranges x) { return {std::max(x[0].min, x[1].min), std::max(x[0].max, x[1].max)}; }
Range bnd_min(Ranges x) { return {std::min(x[0].min, x[1].min), std::min(x[0].max, x[1].max)}; }
Range bnd_inv(Ranges x) { return x->min * x->max > 0 ? Range{1 / x->max, 1 / x->min} : Range(); }

// clang-format on

Range bnd_mult(Ranges x)
{
    const auto &[a, b] = x[0];
    const auto &[c, d] = x[1];
    return hull({a * c, a * d, b * c, b * d});
}

Range bnd_div(Ranges x)
{
    const auto &[a, b] = x[0];
    const auto &[c, d] = x[1];
    return c * d > 0 ? hull({a / c, a / d, b / c, b / d}) : Range();
}

Range bnd_abs(Ranges x)
{
    if (x->max < 0) return {-x->max, -x->min};
    return x->min > 0 ? *x : Range{0, std::max(-x->min, x->max)};
}

Range bnd_sqr(Ranges x)
{
    const Range size = bnd_abs(x);
    return {size.min * size.min, size.max * size.max};
}

Range bnd_sqrt(Ranges x)
{
    return {x->min >= 0 ? sqrt(x->min) : Range().min, x->max >= 0 ? sqrt(x->max) : Range().max};
}

// Where its argument is not positive, a logarithm counts as 0.
template <double (*logarithm)(Values)> Range bnd_logarithm(Ranges x)
{
    if (x->min > 0) return {logarithm(&x->min), logarithm(&x->max)};
    return {Range().min, x->max > 0 ? std::max(logarithm(&x->max), 0.0) : Range().max};
}

Range bnd_lincomb(Ranges x)
{
    const Range products[] = {bnd_mult(x), bnd_mult(x + 2)};
    return bnd_add(products);
}

// ---- the routines of the table, made of these

template <size_t size> struct Text {
    constexpr Text(const char (&given)[size]) { std::copy_n(given, size, text); }
    char text[size];
};

template <Text name, int arity, int kind, double (*value)(Values)>
void value_routine(double *args[], int nargs, int dim, double *out)
{
    if (nargs != arity) return dat_show_error(wrong_argument_count, name.text);
    if (kind == DAT_COMM_SET && dim != 1) return dat_show_error(wrong_dimension, name.text);
    for (int k = 0; k < dim; k++) {
        double x[arity];
        for (int i = 0; i < arity; i++) x[i] = args[i][k];
        out[k] = value(x);
    }
}

template <Text name, int arity, Range (*range)(Ranges)>
void bound_routine(double bounds[][2], int nargs, double *min, double *max)
{
    if (nargs != arity)
        return dat_show_error(wrong_argument_count, Report("%s (bounds)", name.text));
    Range x[arity];
    for (int i = 0; i < arity; i++) x[i] = {bounds[i][0], bounds[i][1]};
    Range result = range(x);
    if (!(result.min <= result.max)) result = Range(); // infinity times 0
    *min = result.min;
    *max = result.max;
}

template <Text name, int arity, int kind, double (*value)(Values), Range (*range)(Ranges)>
constexpr DAT_EL_COMM command(std::string_view help)
{
    DAT_EL_COMM row = {"",    value_routine<name, arity, kind, value>,
                       arity, bound_routine<name, arity, range>,
                       kind,  ""};
    std::ranges::copy(name.text, row.name);
    std::ranges::copy(help, row.help);
    return row;
}

// Inside a term DEF and UDEF do nothing.
void dat_def(double *[], int, int dim, double *out)
{
    dat_show_info("(U)DEF (un)defines user functions");
    std::fill_n(out, dim, 0.0);
}

constexpr int both = DAT_COMM_BOTH, only_set = DAT_COMM_SET;

} // namespace

constexpr DAT_EL_COMM std_el_comm[] = {
    command<"ADD", 2, both, dat_add, bnd_add>("ADD(x,y) for x+y"),
    command<"SUB", 2, both, dat_sub, bnd_sub>("SUB(x,y) for x-y"),
    command<"MULT", 2, both, dat_mult, bnd_mult>("MULT(x,y) for x*y"),
    command<"DIV", 2, both, dat_div, bnd_div>("DIV(x,y) for x/y\n(y == 0 -> return 0)"),
    command<"SQR", 1, both, dat_sqr, bnd_sqr>("SQR(x) for square of x"),
    command<"SQRT", 1, both, dat_sqrt, bnd_sqrt>(
        "SQRT(x) for square root of x\n(x < 0 -> return 0)"),
    command<"ABS", 1, both, dat_abs, bnd_abs>("ABS(x) for |x|"),
    command<"INV", 1, both, dat_inv, bnd_inv>("INV(x) for 1/x\n(x == 0 -> return 0)"),
    command<"MAX", 2, both, dat_max, bnd_max>("MAX(x,y) for maximum of x and y"),
    command<"MIN", 2, both, dat_min, bnd_min>("MIN(x,y) for minimum of x and y"),
    command<"LOG", 1, both, dat_log, bnd_logarithm<dat_log>>(
        "LOG(x) for base 10 log of x\n(x <= 0 -> return 0)"),
    command<"LN", 1, both, dat_ln, bnd_logarithm<dat_ln>>(
        "LN(x) for base e log of x\n(x <= 0 -> return 0)"),
    command<"EXP", 1, both, dat_exp, bnd_exp>("EXP(x) for e^x"),
    command<"LINCOMB", 4, both, dat_lincomb, bnd_lincomb>("LINCOMB(a,x,b,y) for a*x + b*y"),
    command<"GEQ", 2, only_set, dat_sub, bnd_sub>("GEQ(x,y) for x>=y (only set)"),
    command<"LEQ", 2, only_set, dat_leq, bnd_leq>("LEQ(x,y) for x<=y (only set)"),
    command<"EQ", 2, only_set, dat_eq, bnd_eq>(
        "EQ(x,y) for x==y (only set)\n(only sensible for constant data)"),
    command<"AND", 2, only_set, dat_and, bnd_min>("AND(x,y) for x&&y (only set)"),
    command<"OR", 2, only_set, dat_or, bnd_max>("OR(x,y) for x||y (only set)"),
    {"DEF", dat_def, 2, nullptr, both, "DEF(name,command) defines name"},
    {"UDEF", dat_def, 1, nullptr, both, "UDEF(name) undefines name"},
    {}};

DAT_EL_COMM *dat_setup_elementary_comm()
try {
    auto *table = new DAT_EL_COMM[std::size(std_el_comm)];
    std::ranges::copy(std_el_comm, table);
    return table;
} catch (...) {
    return without_memory(__func__);
}

void dat_free_elementary_comm(DAT_EL_COMM *table)
{
    delete[] table;
}

// ---- whole terms

namespace
{

// Such a command says so when it is called, which must not happen at every point of a mesh.
bool has_no_value(const DAT_COMM_FCT_TREE &tree)
{
    auto is_set_command = [&](auto &row) { return row.fct == tree.fct && row.kind == only_set; };
    return tree.fct == dat_def ||
           (tree.dim != 1 && std::ranges::any_of(std_el_comm, is_set_command));
}

void warn_of_argument(const DAT_COMM_FCT_TREE &tree, int i, const char *warning)
{
    if (tree.arg_type[i] == DAT_ARG_DATA_FUNCTION)
        fprintf(stderr, "DAT warning: data function unknown!\n");
    else if (tree.arg_type[i] == DAT_ARG_COMMAND)
        fprintf(stderr, "DAT warning: command unknown!\n");
    else
        fprintf(stderr, "DAT %s: argument type unknown!\n", warning);
}

void evaluate(void *element, int vertex, double *coord, double *out, DAT_COMM_FCT_TREE &tree)
{
    if (has_no_value(tree)) {
        std::fill_n(out, tree.dim, 0.0);
        if (std::exchange(tree.complained, 1)) return;
    }
    double in_place[4 * DAT_MAX_ARGS];
    std::vector<double> allocated;
    if (size_t size = size_t(tree.dim) * tree.nargs; size > std::size(in_place))
        allocated.resize(size);
    double *args[DAT_MAX_ARGS];
    for (int i = 0; i < tree.nargs; i++) {
        const GENMESH_FDATA *function = tree.data_func[i];
        args[i] =
            !tree.fct ? out : (allocated.empty() ? in_place : allocated.data()) + i * tree.dim;
        if (tree.arg_type[i] == DAT_ARG_DATA_FUNCTION && function) {
            function->f(element, vertex, coord, args[i], function->function_data);
        } else if (tree.arg_type[i] == DAT_ARG_COMMAND && tree.sub[i]) {
            evaluate(element, vertex, coord, args[i], *tree.sub[i]);
        } else {
            if (tree.arg_type[i] != DAT_ARG_CONSTANT) warn_of_argument(tree, i, "warning");
            std::fill_n(args[i], tree.dim, tree.value[i]);
        }
    }
    if (tree.fct) tree.fct(args, tree.nargs, tree.dim, out);
}

// What is known of a vector is the range of its length, from which nothing follows here.
void bound(void *element, double *min, double *max, const DAT_COMM_FCT_TREE &tree)
{
    *min = Range().min;
    *max = Range().max;
    if (!tree.bnd || tree.dim != 1) return;
    double bounds[DAT_MAX_ARGS][2];
    for (int i = 0; i < tree.nargs; i++) {
        auto &[low, high] = bounds[i];
        if (tree.arg_type[i] == DAT_ARG_DATA_FUNCTION && tree.data_func[i]) {
            const auto known = Evaluator(tree.data_func[i]).bounds(element);
            low = known.min;
            high = known.max;
        } else if (tree.arg_type[i] == DAT_ARG_COMMAND && tree.sub[i]) {
            bound(element, &low, &high, *tree.sub[i]);
        } else {
            if (tree.arg_type[i] != DAT_ARG_CONSTANT) warn_of_argument(tree, i, "bounds warning");
            low = high = tree.value[i];
        }
    }
    tree.bnd(bounds, tree.nargs, min, max);
}

// NULL after a report.
DAT_COMM_FCT_TREE *term(void *tree, const char *caller)
{
    if (!tree) error(Report("%s: no function data", caller));
    return static_cast<DAT_COMM_FCT_TREE *>(tree);
}

void tell_degree(const void *element, F_EL_INFO *info, int dimension)
{
    if (!element)
        error(Report("f_hdata%dd_f_el_info: no element", dimension));
    else if (!info)
        error(Report("f_hdata%dd_f_el_info: no f_el_info%dd", dimension, dimension));
    else
        info->polynomial_degree = 0;
}

} // namespace

void f_hdata2d_function(HELEMENT2D *element, int vertex, double *coord, double *out, void *data)
{
    if (auto *tree = term(data, __func__)) evaluate(element, vertex, coord, out, *tree);
}

void f_hdata3d_function(HELEMENT3D *element, int vertex, double *coord, double *out, void *data)
{
    if (auto *tree = term(data, __func__)) evaluate(element, vertex, coord, out, *tree);
}

void f_hdata2d_get_bounds(HELEMENT2D *element, double *min, double *max, void *data)
{
    if (auto *tree = term(data, __func__)) bound(element, min, max, *tree);
}

void f_hdata3d_get_bounds(HELEMENT3D *element, double *min, double *max, void *data)
{
    if (auto *tree = term(data, __func__)) bound(element, min, max, *tree);
}

void f_hdata2d_f_el_info(HELEMENT2D *element, F_EL_INFO *info, void *)
{
    tell_degree(element, info, 2);
}

void f_hdata3d_f_el_info(HELEMENT3D *element, F_EL_INFO *info, void *)
{
    tell_degree(element, info, 3);
}

int g_dat_check_draw_element2d(const GENMESH_FDATA *set, HELEMENT2D *element)
{
    if (!set) return DRAW_ALL;
    Evaluator function(set);
    static bool warned; // once is enough for a mesh of any size
    if (function.degree(element) > 0 && !std::exchange(warned, true))
        fprintf(stderr,
                "DAT check draw elements: warning:polynomial degree of set > 1 no yet supported\n");
    return function.at_vertex(element, 0)[0] <= 0 ? DRAW_NONE : DRAW_ALL;
}

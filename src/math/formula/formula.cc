// T_Fun, the class of formulas: compiling, evaluating, copying.
#include "zolpa/math/formula.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <rpc/xdr.h>
#include <string>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "math/formula/formula_code.hh"
#include "math/formula/formula_compiler.hh"
#include "zolpa/kernel/object.h"
#include "zolpa/kernel/xdr.h"

using namespace zl;

/// A real function of named variables, given as text. Its value for the numbers in `values`, one
/// for each variable, is formula->eval(formula, values).
ZL_CLASS(T_Fun, Root, T_FUN);

namespace
{

void forget_formula(T_FUN *self)
{
    self->formula = nullptr;
    self->variables = nullptr;
    self->constants = nullptr;
    self->code = nullptr;
    self->stack = nullptr;
    self->variable_count = self->constant_count = self->code_length = self->stack_size = 0;
}

long code_bytes(const T_FUN *self)
{
    return self->code_length * static_cast<long>(sizeof *self->code);
}

void free_formula(T_FUN *self)
{
    if (self->formula) g_strfree(self->formula);
    for (int i = 0; i < self->variable_count; i++)
        if (self->variables[i]) g_strfree(self->variables[i]);
    if (self->variables) char_p_free(self->variables, self->variable_count);
    if (self->constants) double_free(self->constants, self->constant_count);
    if (self->stack) double_free(self->stack, self->stack_size);
    if (self->code) g_mem_free(self->code, code_bytes(self));
    forget_formula(self);
}

void show_name_error(const char *names, const FormulaError &problem)
{
    zl::error("t_fun_compile: error parsing variable names");
    fprintf(stderr, "%s\n%*s^\nerror: %s\n", names, static_cast<int>(problem.position), "",
            problem.reason);
}

// The note would break longer rows by itself, and tear the mark below off.
size_t end_of_row(const std::string &text, size_t begin)
{
    constexpr size_t longest = 40;
    if (text.size() - begin <= longest) return text.size();
    const size_t blank = text.rfind(' ', begin + longest - 1);
    return blank == text.npos || blank < begin ? begin + longest : blank + 1;
}

// The user sees what is wrong and, with a mark below, where. Of a very long formula only the part
// around the mark is shown.
void show_formula_error(const char *formula, const FormulaError &problem)
{
    constexpr size_t longest = 900, around = 60;
    std::string shown = formula;
    size_t mark = problem.position;
    if (shown.size() > longest) {
        size_t first = mark > around ? mark - around : 0;
        shown = shown.substr(first, 2 * around);
        mark -= first;
    }
    for (char &c : shown)
        if (c >= '\t' && c <= '\r') c = ' ';

    std::string text = format("error: %s", problem.reason);
    size_t begin = 0, end;
    do {
        end = end_of_row(shown, begin);
        text += "\n" + shown.substr(begin, end - begin);
        if (mark >= begin && (mark < end || end == shown.size()))
            text += "\n" + std::string(mark - begin, ' ') + "^";
        begin = end;
    } while (begin < shown.size());
    send(Root, "show-info-box", "t_fun_compile", text.c_str());
}

bool compile(T_FUN *self, const char *formula, const char *names)
{
    self->formula = g_strdup(formula);
    if (!self->formula) return zl::error("t_fun_compiler: can't copy function string");
    FormulaError problem;
    if (!read_variables(self, names, problem)) {
        show_name_error(names, problem);
        return false;
    }
    if (compile_formula(self, formula, problem)) return true;
    if (problem.reason)
        show_formula_error(formula, problem);
    else
        zl::error("t_fun_compile: can't allocate memory for function");
    return false;
}

template <class Element> Element *copied(Element *copy, const Element *original, long count)
{
    if (copy) std::copy_n(original, count, copy);
    return copy;
}

// Answers the message of the step that failed, or NULL.
const char *copy_formula(T_FUN *copy, const T_FUN *self)
{
    copy->formula = g_strdup(self->formula);
    if (self->variable_count) copy->variables = char_p_alloc(self->variable_count);
    if (!copy->formula || (self->variable_count && !copy->variables))
        return "t_fun_softcopy: can't allocate string/variable memory";
    copy->variable_count = self->variable_count;
    for (int i = 0; i < self->variable_count; i++) {
        copy->variables[i] = g_strdup(self->variables[i]);
        if (!copy->variables[i]) return "t_fun_softcopy: can't copy variable name";
    }
    copy->constant_count = self->constant_count;
    copy->code_length = self->code_length;
    copy->stack_size = self->stack_size;
    if (self->constant_count)
        copy->constants =
            copied(double_alloc(self->constant_count), self->constants, self->constant_count);
    copy->code = copied(static_cast<T_FUN_INSTRUCTION *>(g_mem_alloc(code_bytes(self))), self->code,
                        self->code_length);
    copy->stack = double_alloc(self->stack_size);
    if (!copy->code || !copy->stack || (self->constant_count && !copy->constants))
        return "t_fun_softcopy: can't allocate const/code/stack memory";
    return nullptr;
}

bool is_instance_of(const CLASS *isa, const void *object)
{
    const INSTANCE *instance = isa->first_instance;
    while (instance && instance != object) instance = instance->next;
    return instance;
}

} // namespace

double fn_eval(T_FUN *self, const double *values)
{
    if (!self || !self->code) return zl::error("t_fun_evaluate: function code missing");
    // The top of the stack is kept apart; the values below it begin at `rest`.
    double top = 0, *rest = self->stack + self->stack_size;
    auto push = [&](double value) {
        *--rest = top;
        top = value;
    };
    for (const T_FUN_INSTRUCTION *next = self->code;; next++) {
        int operand = next->operand;
        // The numbers of the operations leave gaps: by their upper byte they form a dense table.
        switch (next->operation >> 8) {
        case 0:
            if (next->operation == T_FUN_END) return top;
            top = next->operation == T_FUN_NEGATE       ? -top
                  : next->operation == T_FUN_RECIPROCAL ? 1 / top
                                                        : std::pow(*rest++, top);
            break;
        case T_FUN_SUM >> 8:
            do top += *rest++;
            while (--operand > 0);
            break;
        case T_FUN_PRODUCT >> 8:
            do top *= *rest++;
            while (--operand > 0);
            break;
        case T_FUN_INTEGER >> 8:
            push(operand);
            break;
        case T_FUN_CONSTANT >> 8:
            push(self->constants[operand]);
            break;
        case T_FUN_VARIABLE >> 8:
            push(values[operand]);
            break;
        case T_FUN_INTEGER_POWER >> 8:
            top = integer_power(top, operand);
            break;
        case T_FUN_FUNCTION >> 8:
            top = formula_functions[operand].function(top);
            break;
        case T_FUN_BUILT_IN >> 8:
            push(formula_constants[operand].value);
            break;
        }
    }
}

extern "C" void *t_fun_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    T_FUN *formula = send(self, "^new-instance", name);
    if (!formula) return self.fail("t_fun_new_instance: can't create instance");
    formula->eval = fn_eval;
    return self.done(formula);
}
ZL_METHOD(T_Fun, "new-instance", t_fun_new_instance, changes);

/// Takes a formula such as "sin(x)*exp(-t/2)" and the names of its variables with blanks between
/// them, "x t". Knows + - * / ^ ** ( ), pi, E, and the functions sin, cos, tan, arcsin, arccos,
/// arctan, sinh, cosh, tanh, exp, log, sqrt, abs and pos, which turns negative numbers into 0. A
/// mistake is shown to the user; then the result is NULL, and the object has no formula.
extern "C" void *t_fun_compile(const char *formula, const char *names)
{
    ZL_RECEIVER(T_FUN);
    if (!formula || !names) return self.fail("t_fun_compile: function/parameter missing");
    // The texts may be the old formula's own.
    T_FUN old = *self;
    forget_formula(self);
    bool compiled = compile(self, formula, names);
    free_formula(&old);
    if (compiled) return self.done();
    free_formula(self);
    return self.done(nullptr);
}
ZL_METHOD(T_Fun, "compile", t_fun_compile, changes);

/// Returns a copy of the text of the formula, which the caller frees with g_strfree; NULL without
/// one.
extern "C" void *t_fun_get_string()
{
    ZL_RECEIVER(T_FUN);
    return self.done(self->formula ? g_strdup(self->formula) : nullptr);
}
ZL_METHOD(T_Fun, "get-string", t_fun_get_string, changes);

/// Returns the names of the variables with blanks between them. The caller frees the text with
/// g_strfree. NULL when there are none.
extern "C" void *t_fun_get_varnames()
{
    ZL_RECEIVER(T_FUN);
    if (!self->variable_count) return self.done(nullptr);
    std::string names = self->variables[0];
    for (int i = 1; i < self->variable_count; i++) names.append(" ").append(self->variables[i]);
    char *joined = g_strdup(names.c_str());
    return joined ? self.done(joined) : self.fail("t_fun_get_varnames: can't alloc string");
}
ZL_METHOD(T_Fun, "get-varnames", t_fun_get_varnames, changes);

/// Returns a copy with this name. A formula in the place of the name becomes the copy itself, as
/// "hardcopy" needs it.
extern "C" void *t_fun_softcopy(const char *name_or_target)
{
    ZL_RECEIVER(T_FUN);
    bool fills = name_or_target && is_instance_of(self->isa, name_or_target);
    T_FUN *copy = send(self, "^softcopy", fills ? name_or_target : nullptr);
    if (!copy) return self.fail("t_fun_softcopy: can't create copy");
    if (name_or_target && !fills) send(copy, "set-name", name_or_target);
    if (copy == self) return self.done(copy);

    free_formula(copy);
    const char *failure = self->code ? copy_formula(copy, self) : nullptr;
    if (!failure) return self.done(copy);
    free_formula(copy);
    if (!fills) send(copy, "delete");
    return self.fail(failure);
}
ZL_METHOD(T_Fun, "softcopy", t_fun_softcopy, changes);

namespace
{

// An object file keeps strings of up to this length.
constexpr size_t longest_stored = 1024;

bool write_formula(T_FUN *self, XDR *xdrs)
{
    char *names = send(self, "get-varnames"), nothing[] = "", *stored = names ? names : nothing;
    if (self->variable_count && !names) return zl::error("t_fun_xdr: can't get variable names");
    bool fits = (!self->formula || strlen(self->formula) <= longest_stored) &&
                strlen(stored) <= longest_stored;
    if (!fits) zl::error("t_fun_xdr: formula too long for an object file");
    bool written = fits && g_xdr_string(xdrs, &self->formula) && g_xdr_string(xdrs, &stored);
    if (names) g_strfree(names);
    return written;
}

bool read_formula(T_FUN *self, XDR *xdrs)
{
    char *formula = nullptr, *names = nullptr;
    bool done = g_xdr_string(xdrs, &formula) && g_xdr_string(xdrs, &names);
    if (done && formula) {
        done = static_cast<bool>(send(self, "compile", formula, names ? names : ""));
        if (!done) zl::error("t_fun_xdr: can't compile function");
    } else if (done) {
        free_formula(self); // an object that had no formula when it was written
    }
    if (formula) g_strfree(formula);
    if (names) g_strfree(names);
    return done;
}

} // namespace

extern "C" void *t_fun_xdr(XDR *xdrs)
{
    ZL_RECEIVER(T_FUN);
    if (xdrs->x_op == XDR_FREE) return self.done();
    int version = 1;
    bool done = g_xdr_version(xdrs, &version) &&
                (xdrs->x_op == XDR_ENCODE ? write_formula(self, xdrs) : read_formula(self, xdrs));
    return self.done_if(done);
}
ZL_METHOD(T_Fun, "xdr", t_fun_xdr, changes);

extern "C" void *t_fun_free()
{
    ZL_RECEIVER(T_FUN);
    free_formula(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(T_Fun, "free", t_fun_free, changes);

static double extreme(T_FUN *f, double a, double b, double choose(double, double))
{
    double chosen = f->eval(f, &a);
    for (int k = 1; k <= 50; k++) {
        double x = a + (b - a) * k / 50;
        chosen = choose(chosen, f->eval(f, &x));
    }
    return chosen;
}

double tfun_min(T_FUN *f, double a, double b)
{
    return extreme(f, a, b, std::fmin);
}

double tfun_max(T_FUN *f, double a, double b)
{
    return extreme(f, a, b, std::fmax);
}

T_FUN **t_fun_p_alloc(long count)
{
    return reinterpret_cast<T_FUN **>(instance_p_alloc(count));
}

T_FUN **t_fun_p_free(T_FUN **array, long count)
{
    if (array) instance_p_free(reinterpret_cast<INSTANCE **>(array), count);
    return nullptr;
}

// Translates the text of a formula into the code of a small stack machine, by recursive descent:
//
//     sum      product { (+ | -) product }
//     product  power { (* | /) power }
//     power    term [ (^ | **) power ]
//     term     { - } ( number | name | function ( sum ) | ( sum ) )
//
// The minus sign of a term binds tighter than its power: -x^2 is the square of -x.
#include "math/formula/formula_compiler.hh"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <iterator>

#include "math/formula/formula_code.hh"

namespace
{

enum class Token { end, name, call, integer, real, power, sign };

// Texts come from users and files of every origin: what a letter is does not depend on the language
// that the process runs in.
bool is_space(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
bool is_digit(char c)
{
    return c >= '0' && c <= '9';
}
bool is_letter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

class Scanner
{
public:
    explicit Scanner(const char *text) : text(text), next(text) { advance(); }
    void advance();
    bool is(char sign) const { return token == Token::sign && *start == sign; }
    size_t position() const { return start - text; }

    Token token;
    char name[33]; // longer names are cut
    int integer;
    double real;

private:
    void skip_space()
    {
        while (is_space(*next)) next++;
    }
    void read_name();
    void read_number();

    const char *text;
    const char *next;
    const char *start; // of the token
};

void Scanner::advance()
{
    skip_space();
    start = next;
    if (!*start) {
        token = Token::end;
    } else if (is_letter(*start)) {
        read_name();
    } else if (is_digit(*start) || *start == '.') {
        read_number();
    } else {
        next++;
        token = *start == '^' ? Token::power : Token::sign;
        if (*start == '*' && *next == '*') {
            next++;
            token = Token::power;
        }
    }
}

void Scanner::read_name()
{
    while (is_letter(*next) || is_digit(*next)) next++;
    size_t length = std::min<size_t>(next - start, sizeof name - 1);
    memcpy(name, start, length);
    name[length] = '\0';
    skip_space();
    token = *next == '(' ? Token::call : Token::name;
    if (token == Token::call) next++;
}

// There is no exponent: 1e3 is the number 1 and the name e3.
void Scanner::read_number()
{
    while (is_digit(*next)) next++;
    token = *next == '.' ? Token::real : Token::integer;
    if (token == Token::integer && std::from_chars(start, next, integer).ec == std::errc()) return;

    // What is too large for an int is a real number.
    token = Token::real;
    if (*next == '.') next++;
    while (is_digit(*next)) next++;
    real = 0;
    if (std::from_chars(start, next, real).ec == std::errc::result_out_of_range) {
        const char *leading = start;
        while (*leading == '0') leading++;
        real = *leading == '.' ? 0 : HUGE_VAL;
    }
}

// Parses the text of a formula. The first of two passes counts what the second one writes.
class Compiler
{
public:
    Compiler(const T_FUN *self, const char *formula) : self(self), scanner(formula) {}
    void write_to(T_FUN_INSTRUCTION *new_code, double *new_constants)
    {
        code = new_code;
        constants = new_constants;
    }
    bool run();

    zl::FormulaError error;
    int code_length = 0, constant_count = 0, deepest = 0;

private:
    bool sum();
    bool product();
    bool power();
    bool term();
    bool primary();
    bool name();
    bool call();

    bool fail(const char *reason)
    {
        error = {reason, scanner.position()};
        return false;
    }
    void emit(int operation, int operand = 0)
    {
        last = {operation, operand};
        if (code) code[code_length] = last;
        code_length++;
    }
    void push(int operation, int operand)
    {
        emit(operation, operand);
        deepest = std::max(deepest, ++depth);
    }
    void combine(int operation, int operand, int count)
    {
        emit(operation, operand);
        depth -= count - 1;
    }
    // Only the last instruction can be taken back, and none before the next one is emitted.
    void take_back()
    {
        code_length--;
        last.operation = T_FUN_END;
    }
    void take_back_push()
    {
        take_back();
        depth--;
    }

    const T_FUN *self;
    Scanner scanner;
    T_FUN_INSTRUCTION *code = nullptr;
    double *constants = nullptr;
    T_FUN_INSTRUCTION last = {T_FUN_END, 0};
    int depth = 0, nesting = 0;
};

bool Compiler::run()
{
    if (!sum()) return false;
    if (scanner.token != Token::end) return fail("end of expression expected");
    emit(T_FUN_END);
    return true;
}

bool Compiler::sum()
{
    int count = 0;
    for (bool negative = false;; scanner.advance()) {
        if (!product()) return false;
        if (negative) emit(T_FUN_NEGATE);
        count++;
        negative = scanner.is('-');
        if (!negative && !scanner.is('+')) break;
    }
    if (count > 1) combine(T_FUN_SUM, count - 1, count);
    return true;
}

bool Compiler::product()
{
    int count = 0;
    for (bool inverse = false;; scanner.advance()) {
        if (!power()) return false;
        if (inverse) emit(T_FUN_RECIPROCAL);
        count++;
        inverse = scanner.is('/');
        if (!inverse && !scanner.is('*')) break;
        if (last.operation == T_FUN_INTEGER && last.operand == 1) {
            take_back_push();
            count--;
        }
    }
    if (count > 1) combine(T_FUN_PRODUCT, count - 1, count);
    return true;
}

bool Compiler::power()
{
    // Every recursion comes through here: the process's own stack sets the limit.
    constexpr int max_nesting = 2000;
    if (nesting == max_nesting) return fail("too many nested expressions");
    if (!term()) return false;
    if (scanner.token != Token::power) return true;
    scanner.advance();
    nesting++;
    if (!power()) return false;
    nesting--;
    if (last.operation == T_FUN_INTEGER) {
        int exponent = last.operand;
        take_back_push();
        emit(T_FUN_INTEGER_POWER, exponent);
    } else {
        combine(T_FUN_POWER, 1, 2);
    }
    return true;
}

bool Compiler::term()
{
    int signs = 0;
    for (; scanner.is('-'); scanner.advance()) signs++;
    if (!primary()) return false;
    for (; signs > 0; signs--) {
        if (last.operation == T_FUN_NEGATE)
            take_back();
        else
            emit(T_FUN_NEGATE);
    }
    return true;
}

bool Compiler::primary()
{
    switch (scanner.token) {
    case Token::integer:
        push(T_FUN_INTEGER, scanner.integer);
        break;
    case Token::real:
        if (constants) constants[constant_count] = scanner.real;
        push(T_FUN_CONSTANT, constant_count++);
        break;
    case Token::name:
        if (!name()) return false;
        break;
    case Token::call:
        return call();
    case Token::end:
    case Token::power:
        return fail("missing expression");
    case Token::sign:
        if (scanner.is(')') || scanner.is('*') || scanner.is('+') || scanner.is('/'))
            return fail("missing expression");
        if (!scanner.is('(')) return fail("illegal char in expression");
        scanner.advance();
        nesting++;
        if (!sum()) return false;
        nesting--;
        if (!scanner.is(')')) return fail("missing ')'");
    }
    scanner.advance();
    return true;
}

template <class Table> int find(const Table &table, const char *name)
{
    auto same_name = [=](const auto &entry) { return !strcmp(entry.name, name); };
    auto found = std::find_if(std::begin(table), std::end(table), same_name);
    return found == std::end(table) ? -1 : static_cast<int>(found - std::begin(table));
}

bool Compiler::name()
{
    for (int i = 0; i < self->variable_count; i++) {
        if (strcmp(self->variables[i], scanner.name) != 0) continue;
        push(T_FUN_VARIABLE, i);
        return true;
    }
    int constant = find(zl::formula_constants, scanner.name);
    if (constant < 0) return fail("unknown identifier");
    push(T_FUN_BUILT_IN, constant);
    return true;
}

bool Compiler::call()
{
    int function = find(zl::formula_functions, scanner.name);
    if (function < 0) return fail("unknown function");
    scanner.advance();
    nesting++;
    if (!sum()) return false;
    nesting--;
    if (!scanner.is(')')) return fail("function not closed");
    scanner.advance();
    emit(T_FUN_FUNCTION, function);
    return true;
}

} // namespace

bool zl::read_variables(T_FUN *self, const char *names, FormulaError &error)
{
    Scanner scanner(names);
    int count = 0;
    for (; scanner.token == Token::name; scanner.advance()) count++;
    error.position = scanner.position();
    error.reason = "illegal variable name list";
    if (scanner.token != Token::end) return false;
    if (count == 0) return true;

    error.reason = "can't allocate variable name array";
    self->variables = char_p_alloc(count);
    if (!self->variables) return false;
    self->variable_count = count;

    error.reason = "can't copy variable name";
    scanner = Scanner(names);
    for (int i = 0; i < count; i++, scanner.advance()) {
        self->variables[i] = g_strdup(scanner.name);
        if (!self->variables[i]) return false;
    }
    return true;
}

bool zl::compile_formula(T_FUN *self, const char *formula, FormulaError &error)
{
    Compiler counting(self, formula);
    if (!counting.run()) {
        error = counting.error;
        return false;
    }
    self->code_length = counting.code_length;
    self->constant_count = counting.constant_count;
    self->stack_size = counting.deepest;
    self->code = static_cast<T_FUN_INSTRUCTION *>(
        g_mem_alloc(self->code_length * static_cast<long>(sizeof(T_FUN_INSTRUCTION))));
    self->stack = double_alloc(self->stack_size);
    if (self->constant_count) self->constants = double_alloc(self->constant_count);
    if (!self->code || !self->stack || (self->constant_count && !self->constants)) {
        error = {};
        return false;
    }
    Compiler writing(self, formula);
    writing.write_to(self->code, self->constants);
    return writing.run();
}

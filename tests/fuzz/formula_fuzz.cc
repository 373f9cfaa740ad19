// Compiles and evaluates formulas that nobody would write. The input is the list of variables and,
// on the next line, the formula.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "fuzz/start.hh"
#include "zolpa/math/formula.h"

using namespace zl;

static void require(bool holds)
{
    if (!holds) abort();
}

static bool is_same(double a, double b)
{
    return a == b || (std::isnan(a) && std::isnan(b));
}

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    std::string text(reinterpret_cast<const char *>(data), size);
    size_t line_end = std::min(text.find('\n'), text.size());
    std::string names = text.substr(0, line_end);
    std::string expression = text.substr(std::min(line_end + 1, text.size()));

    static T_FUN *formula = send(T_Fun, "new-instance", "fuzz");
    if (!send(formula, "compile", expression.c_str(), names.c_str())) {
        require(!formula->code && !formula->formula);
        return 0;
    }
    // Arrays of exactly the size needed: the sanitizer sees every step beyond them.
    std::vector<double> values(formula->variable_count, 1.5);
    double value = formula->eval(formula, values.data());

    T_FUN *copy = send(formula, "softcopy", "copy");
    char *kept_names = send(copy, "get-varnames");
    require(is_same(value, copy->eval(copy, values.data())));
    require(send(copy, "compile", copy->formula, kept_names ? kept_names : "") == copy);
    require(copy->code_length == formula->code_length);
    require(is_same(value, copy->eval(copy, values.data())));
    if (kept_names) g_strfree(kept_names);
    send(copy, "delete");
    return 0;
}

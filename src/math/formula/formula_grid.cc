// The machine of formulas with tables on its stack in the place of numbers.
#include "math/formula/formula_grid.hh"

#include <algorithm>
#include <functional>
#include <vector>

#include "math/formula/formula_code.hh"

using namespace zl;

namespace
{

using Numbers = std::span<const double>;

// With a single row, or a single column, it is the same in all.
struct Table {
    size_t rows, columns;
    std::vector<double> values;

    Table(double value) : rows(1), columns(1), values{value} {}
    Table(size_t rows, size_t columns) : rows(rows), columns(columns), values(rows * columns) {}
    Table(size_t rows, size_t columns, Numbers all)
        : rows(rows), columns(columns), values(all.begin(), all.end())
    {
    }

    double *row(size_t i) { return &values[rows > 1 ? i * columns : 0]; }

    void apply(auto function) { std::ranges::transform(values, values.begin(), function); }
};

Table combined(Table a, Table b, auto operation)
{
    const size_t rows = std::max(a.rows, b.rows), columns = std::max(a.columns, b.columns);
    auto fits = [=](const Table &table) { return table.rows == rows && table.columns == columns; };
    Table fresh(fits(a) || fits(b) ? 0 : rows, columns);
    Table &result = fits(a) ? a : fits(b) ? b : fresh;
    const size_t a_step = a.columns > 1, b_step = b.columns > 1;
    for (size_t i = 0; i < rows; i++) {
        const double *x = a.row(i), *y = b.row(i);
        double *out = result.row(i);
        for (size_t j = 0; j < columns; j++) out[j] = operation(x[j * a_step], y[j * b_step]);
    }
    return std::move(result);
}

Table run(const T_FUN *formula, const double *values, Numbers rows, Numbers columns)
{
    std::vector<Table> stack;
    auto fold = [&](int times, auto operation) {
        do {
            Table top = std::move(stack.back());
            stack.pop_back();
            stack.back() = combined(std::move(top), std::move(stack.back()), operation);
        } while (--times > 0);
    };
    for (const T_FUN_INSTRUCTION *next = formula->code;; next++) {
        const int operand = next->operand;
        switch (next->operation) {
        case T_FUN_END:
            return std::move(stack.back());
        case T_FUN_NEGATE:
            stack.back().apply(std::negate());
            break;
        case T_FUN_RECIPROCAL:
            stack.back().apply([](double x) { return 1 / x; });
            break;
        case T_FUN_POWER:
            fold(1, [](double exponent, double base) { return std::pow(base, exponent); });
            break;
        case T_FUN_SUM:
            fold(operand, std::plus());
            break;
        case T_FUN_PRODUCT:
            fold(operand, std::multiplies());
            break;
        case T_FUN_INTEGER:
            stack.emplace_back(operand);
            break;
        case T_FUN_CONSTANT:
            stack.emplace_back(formula->constants[operand]);
            break;
        case T_FUN_VARIABLE:
            stack.push_back(operand == 0   ? Table(rows.size(), 1, rows)
                            : operand == 1 ? Table(1, columns.size(), columns)
                                           : Table(values[operand]));
            break;
        case T_FUN_INTEGER_POWER:
            stack.back().apply([=](double x) { return integer_power(x, operand); });
            break;
        case T_FUN_FUNCTION:
            stack.back().apply(formula_functions[operand].function);
            break;
        case T_FUN_BUILT_IN:
            stack.emplace_back(formula_constants[operand].value);
            break;
        }
    }
}

} // namespace

void zl::evaluate_on_grid(T_FUN *formula, double *values, Numbers rows, Numbers columns,
                          double *out)
{
    if (formula->eval != fn_eval || !formula->code || columns.empty()) { // a client's evaluation
        for (double u : rows)
            for (double v : columns) {
                values[0] = u, values[1] = v;
                *out++ = formula->eval(formula, values);
            }
        return;
    }
    constexpr size_t band = 32; // rows at a time, so that the tables stay in the cache
    for (size_t first = 0; first < rows.size(); first += band) {
        const Numbers some = rows.subspan(first, std::min(band, rows.size() - first));
        Table table = run(formula, values, some, columns);
        for (size_t i = 0; i < some.size(); i++)
            out = table.columns > 1 ? std::copy_n(table.row(i), columns.size(), out)
                                    : std::fill_n(out, columns.size(), *table.row(i));
    }
}

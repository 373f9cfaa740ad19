// Texts made with a print format, as long as they need to be, and print formats from outside.
#pragma once

#include <clocale>
#include <string>

namespace zl
{
[[gnu::format(printf, 1, 2)]] std::string format(const char *pattern, ...);

// The text of a report: `return error(Report("%s: no mesh", function));`. It throws nothing. When
// there is no memory for it, the report shows the bare pattern.
class Report
{
public:
    [[gnu::format(printf, 2, 3)]] explicit Report(const char *pattern, ...) noexcept;
    operator const char *() const { return text.empty() ? pattern : text.c_str(); }

private:
    const char *pattern;
    std::string text;
};

// Whether a print format that comes from a user or a file prints exactly one value of a kind: 'd'
// an int, 'f' a double, 's' a text. Only then may it be used.
bool prints_one(const char *pattern, char kind);

// While one of these lives, numbers are printed with a decimal point, whatever the client's
// language is.
class DecimalPoint
{
public:
    DecimalPoint();
    ~DecimalPoint();
    DecimalPoint(const DecimalPoint &) = delete;
    DecimalPoint &operator=(const DecimalPoint &) = delete;

private:
    locale_t previous;
};

// strtod for numbers with a decimal point.
double parse_number(const char *text, char **end = nullptr);
} // namespace zl

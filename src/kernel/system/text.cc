// Texts made with a print format, as long as they need to be, and print formats from outside.
#include "kernel/system/text.hh"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

static std::string formatted(const char *pattern, va_list arguments)
{
    va_list again;
    va_copy(again, arguments);
    std::string text(std::vsnprintf(nullptr, 0, pattern, again), '\0');
    va_end(again);
    std::vsnprintf(text.data(), text.size() + 1, pattern, arguments);
    return text;
}

std::string zl::format(const char *pattern, ...)
{
    va_list arguments;
    va_start(arguments, pattern);
    std::string text = formatted(pattern, arguments);
    va_end(arguments);
    return text;
}

zl::Report::Report(const char *pattern, ...) noexcept : pattern(pattern)
{
    va_list arguments;
    va_start(arguments, pattern);
    try {
        text = formatted(pattern, arguments);
    } catch (...) {
    }
    va_end(arguments);
}

// Widths and precisions of more than three digits are no number formats but a way to fill memory.
bool zl::prints_one(const char *pattern, char kind)
{
    const char *const letters = kind == 'd' ? "dixXou" : kind == 'f' ? "fFeEgGaA" : "s";
    const char *const digits = "0123456789";
    int conversions = 0;
    while (pattern && (pattern = strchr(pattern, '%'))) {
        if (*++pattern == '%') {
            pattern++;
            continue;
        }
        pattern += strspn(pattern, "-+ #0");
        size_t width = strspn(pattern, digits);
        pattern += width;
        size_t precision = *pattern == '.' ? strspn(++pattern, digits) : 0;
        pattern += precision;
        if (width > 3 || precision > 3) return false;
        if (kind == 'f' && *pattern == 'l') pattern++;
        if (!*pattern || !strchr(letters, *pattern)) return false;
        conversions++;
    }
    return conversions == 1;
}

static locale_t plain_locale()
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
}

zl::DecimalPoint::DecimalPoint() : previous(uselocale(plain_locale())) {}

zl::DecimalPoint::~DecimalPoint()
{
    uselocale(previous);
}

double zl::parse_number(const char *text, char **end)
{
    return strtod_l(text, end, plain_locale());
}

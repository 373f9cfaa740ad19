// Value handlers: widgets read and write the variables of the client program only through them.
#include "zolpa/widgets/vhdl.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "kernel/system/error.hh"
#include "kernel/system/text.hh"

namespace
{

int to_int(double value)
{
    if (std::isnan(value)) return 0;
    return static_cast<int>(std::clamp(value, double(INT_MIN), double(INT_MAX)));
}

// The number that a text begins with; 0 for "none" and "nan".
double number_in(const char *text)
{
    while (isspace(static_cast<unsigned char>(*text))) text++;
    const char *digits = text + (*text == '+' || *text == '-');
    bool is_number = isdigit(static_cast<unsigned char>(*digits)) || *digits == '.';
    return is_number ? zl::parse_number(text) : 0;
}

void write_text(VHDL *handler, double value)
{
    // The longest text that a variable of unknown size gets. Only numbers far out of the range of
    // their format come near it, such as 1e300 in "%f".
    constexpr size_t longest = 40;
    char text[1500] = ""; // no conversion is longer
    const size_t given = handler->text_size > 0 ? size_t(handler->text_size - 1) : longest;
    const size_t room = std::min(given, sizeof text - 1);
    const char *format = handler->conversion_format;
    zl::DecimalPoint point;
    size_t length = g_strempty(format) ? 0 : snprintf(text, sizeof text, format, value);
    for (int digits = 6; length > room && digits > 0; digits--)
        length = snprintf(text, sizeof text, "%.*g", digits, value);
    if (length <= room) strcpy(static_cast<char *>(handler->value), text);
}

void write(VHDL *handler, double value)
{
    switch (handler->declaration_format) {
    case dfInt:
        *static_cast<int *>(handler->value) = to_int(value);
        break;
    case dfFloat:
        *static_cast<float *>(handler->value) = static_cast<float>(value);
        break;
    case dfDouble:
        *static_cast<double *>(handler->value) = value;
        break;
    case dfString:
        write_text(handler, value);
        break;
    }
}

} // namespace

VHDL *g_vhdl_new(void *variable, int declaration_format)
{
    if (declaration_format < dfInt || declaration_format > dfString) {
        zl::error("value handler: currently only dfInt, dfFloat, dfDouble and dfString are "
                  "supported.");
        return nullptr;
    }
    auto *handler = static_cast<VHDL *>(g_mem_alloc(sizeof(VHDL)));
    if (handler) *handler = {variable, declaration_format, g_strdup("%g"), 0};
    return handler;
}

void g_vhdl_free(VHDL *handler)
{
    if (!handler) return;
    g_strfree(handler->conversion_format);
    g_mem_free(handler, sizeof *handler);
}

void *g_vhdl_get_value_pointer(const VHDL *handler)
{
    return handler->value;
}

int g_vhdl_get_declaration_format(const VHDL *handler)
{
    return handler->declaration_format;
}

char *g_vhdl_set_conversion_format(VHDL *handler, const char *format)
{
    bool plain = !format || !strchr(format, '%');
    if (!plain && !zl::prints_one(format, 'f')) {
        zl::error("g_vhdl_set_conversion_format: the format must print one number");
        return nullptr;
    }
    return handler->conversion_format = g_strchange(handler->conversion_format, format);
}

void g_vhdl_set_text_size(VHDL *handler, int size)
{
    handler->text_size = size;
}

// ---- reading

double g_vhdl_get_double(const VHDL *handler)
{
    if (!handler->value) return 0;
    switch (handler->declaration_format) {
    case dfInt:
        return *static_cast<const int *>(handler->value);
    case dfFloat:
        return *static_cast<const float *>(handler->value);
    case dfDouble:
        return *static_cast<const double *>(handler->value);
    case dfString:
        return number_in(static_cast<const char *>(handler->value));
    }
    return 0;
}

float g_vhdl_get_float(const VHDL *handler)
{
    return static_cast<float>(g_vhdl_get_double(handler));
}

int g_vhdl_get_int(const VHDL *handler)
{
    return to_int(g_vhdl_get_double(handler));
}

// ---- writing

double g_vhdl_set_double(VHDL *handler, double value)
{
    if (handler->value) write(handler, value);
    return g_vhdl_get_double(handler);
}

float g_vhdl_set_float(VHDL *handler, float value)
{
    return static_cast<float>(g_vhdl_set_double(handler, value));
}

int g_vhdl_set_int(VHDL *handler, int value)
{
    return to_int(g_vhdl_set_double(handler, value));
}

// A value that all but reached a multiple of the step counts as being there.
double g_vhdl_add_double(VHDL *handler, double step)
{
    double value = g_vhdl_get_double(handler);
    if (!handler->value || step == 0) return value;
    return g_vhdl_set_double(handler, step * std::floor((value + 1.00001 * step) / step));
}

int g_vhdl_set_value(VHDL *handler, const void *value)
{
    static_assert(sizeof(int) == 4 && sizeof(float) == 4);
    if (!handler->value || !value || handler->declaration_format == dfString) return 0;
    memcpy(handler->value, value, handler->declaration_format == dfDouble ? sizeof(double) : 4);
    return 1;
}

// How a text field shows its variable as text, and stores the text in its variable.
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "widgets/text/input.hh"

using namespace zl;

namespace
{

// ---- value to text

// The room that a number leaves for its sign, its point and its exponent.
constexpr int besides_digits = 5;

// With fewer digits where the field is small.
std::string number_text(const INPUT *field, int most_digits)
{
    const double value = g_vhdl_get_double(field->vhdl);
    int digits = std::max(std::min(field->max_size - besides_digits, most_digits), 1);
    std::string text = format("%.*g", digits, value);
    while (int(text.size()) >= field->max_size && --digits > 0)
        text = format("%.*g", digits, value);
    return text;
}

} // namespace

std::string zl::plain_value(const INPUT *field)
{
    const VHDL *vhdl = field->vhdl;
    if (!vhdl->value) return "";
    if (vhdl->declaration_format == dfString) {
        auto *text = static_cast<const char *>(vhdl->value);
        return {text, strnlen(text, field->max_size)};
    }
    DecimalPoint point;
    std::string text = vhdl->declaration_format == dfInt     ? format("%d", g_vhdl_get_int(vhdl))
                       : vhdl->declaration_format == dfFloat ? number_text(field, 6)
                                                             : number_text(field, 15);
    // The beginning of a number would be another number.
    if (int(text.size()) >= field->max_size) text.assign(field->max_size - 1, '#');
    return text;
}

namespace
{

// Prints one conversion of a print format. What can't print the value shows it plainly.
std::string converted(const INPUT *field, const char *conversion, bool is_label)
{
    if (is_label) {
        const char *label = field->label ? field->label : "";
        return prints_one(conversion, 's') ? format(conversion, label) : label;
    }
    if (prints_one(conversion, 'f')) return format(conversion, g_vhdl_get_double(field->vhdl));
    if (prints_one(conversion, 'd')) return format(conversion, g_vhdl_get_int(field->vhdl));
    std::string text = plain_value(field);
    return prints_one(conversion, 's') ? format(conversion, text.c_str()) : text;
}

// A conversion without a marker prints the value when it comes first, and the label behind another.
std::string formatted_value(const INPUT *field)
{
    DecimalPoint point;
    std::string result;
    bool is_label = false;
    for (const char *at = field->print_format; *at;) {
        if (*at != '%' || at[1] == '%') {
            result += *at;
            at += *at == '%' ? 2 : 1;
            continue;
        }
        at++;
        if ((*at == '1' || *at == '2') && at[1] == '$') {
            is_label = *at == '2';
            at += 2;
        }
        size_t length = strspn(at, "-+ #0123456789.hlLqjzt*") + 1;
        length = strnlen(at, length);
        result += converted(field, std::string("%").append(at, length).c_str(), is_label);
        at += length;
        is_label = true;
    }
    return result;
}

// ---- text to value

// Blanks around a number come with pasted text.
bool ends_at(const char *end, const char *text)
{
    return end != text && !end[strspn(end, " \t")];
}

bool read_int(const char *text, int &value)
{
    char *end;
    errno = 0;
    long number = strtol(text, &end, 0);
    if (!ends_at(end, text) || errno || number < INT_MIN || number > INT_MAX) return false;
    value = int(number);
    return true;
}

// A decimal point is understood everywhere, and also the sign of the client's language.
bool read_double(const char *text, double &value)
{
    char *end;
    errno = 0;
    value = parse_number(text, &end);
    if (!ends_at(end, text)) value = strtod(text, &end);
    bool overflow = errno == ERANGE && std::isinf(value);
    return ends_at(end, text) && !overflow;
}

void store(INPUT *field)
{
    VHDL *vhdl = field->vhdl;
    int whole;
    double real;
    switch (vhdl->declaration_format) {
    case dfInt:
        if (read_int(field->text, whole)) g_vhdl_set_int(vhdl, whole);
        break;
    case dfFloat:
        if (read_double(field->text, real) && std::isinf(float(real)) == std::isinf(real))
            g_vhdl_set_double(vhdl, real);
        break;
    case dfDouble:
        if (read_double(field->text, real)) g_vhdl_set_double(vhdl, real);
        break;
    case dfString:
        strcpy(static_cast<char *>(vhdl->value), field->text);
    }
}

} // namespace

void zl::set_text(INPUT *field, std::string_view text)
{
    text = text.substr(0, field->max_size - 1);
    memcpy(field->text, text.data(), text.size());
    field->text[text.size()] = 0;
    const int length = int(strlen(field->text));
    field->cursor = std::min(field->cursor, length);
    field->first_shown = std::min(field->first_shown, length);
}

// What doesn't convert leaves the variable as it was, and so does a text that nobody changed: it
// may have fewer digits than the variable.
extern "C" void *input_default_eval()
{
    ZL_RECEIVER(INPUT);
    if (self->vhdl->value && !self->unchanged) store(self);
    send(self, "update");
    return self.done();
}
ZL_METHOD(Input, "default-eval", input_default_eval, 0);

extern "C" void *input_inv_default_eval()
{
    ZL_RECEIVER(INPUT);
    std::string text = plain_value(self);
    if (!self->editing && self->print_format && self->vhdl->value) {
        std::string formatted = formatted_value(self);
        bool fits = int(formatted.size()) < self->max_size;
        if (fits || self->vhdl->declaration_format == dfString) text = formatted;
    }
    set_text(self, text);
    return self.done();
}
ZL_METHOD(Input, "inv-default-eval", input_inv_default_eval, 0);

/// Shows what the variable holds now. What the user is typing stays until the variable changes.
extern "C" void *input_update()
{
    ZL_RECEIVER(INPUT);
    static std::string edited_value;
    std::string value = plain_value(self);
    if (!self->editing || self->unchanged || value != edited_value) {
        send_stored(self, self->inv_eval);
        self->unchanged = self->editing;
        if (self->editing) edited_value = value;
    }
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Input, "update", input_update, 0);

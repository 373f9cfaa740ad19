// The classes of typed values. Each type says how it is parsed, printed, copied and stored; the
// methods are the same for all.
#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <string>
#include <utility>

#include <rpc/xdr.h>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/widgets/values.h"

using namespace zl;

namespace
{

// A format may come from a file. Answers it if it has so many conversions of a kind, each with the
// given modifier for its length, and otherwise an empty text.
std::string checked_format(std::string pattern, char kind, int count, const char *length = "")
{
    for (size_t at = 0; (at = pattern.find('%', at)) != pattern.npos; at++) {
        if (pattern[at + 1] == '%') {
            at++;
            continue;
        }
        const size_t end = pattern.find_first_not_of("-+ #0123456789.", at + 1);
        if (end == pattern.npos) return "";
        if (kind != 's' && pattern[end] == 'l') pattern.erase(end, 1);
        if (!prints_one(pattern.substr(at, end + 1 - at).c_str(), kind)) return "";
        pattern.insert(end, length);
        count--;
    }
    return count == 0 ? pattern : "";
}

bool parse_real(const char *&text, double &value)
{
    char *end;
    value = parse_number(text, &end);
    return std::exchange(text, end) != end;
}

std::string first_word(const char *text)
{
    const char *const blanks = " \t\n\v\f\r";
    text += strspn(text, blanks);
    return {text, strcspn(text, blanks)};
}

// ---- the types

template <class Number> struct Plain {
    static void assign(Number &value, const Number &from) { value = from; }
    static void read(Number &value, const void *place) { memcpy(&value, place, sizeof value); }
    static void write(const Number &value, void *place) { memcpy(place, &value, sizeof value); }
};

template <class Number> struct Real : Plain<Number> {
    static bool parse(const char *text, Number &value)
    {
        double number;
        if (!parse_real(text, number)) return false;
        value = Number(number);
        return true;
    }
    static std::string print_format(const char *own)
    {
        return checked_format(own ? own : "%g", 'f', 1);
    }
    static std::string print(const char *pattern, double value) { return format(pattern, value); }
    static bool code(XDR *xdrs, float &value) { return xdr_float(xdrs, &value); }
    static bool code(XDR *xdrs, double &value) { return xdr_double(xdrs, &value); }
};

template <class Number> struct Whole : Plain<Number> {
    static constexpr bool has_sign = std::is_signed_v<Number>;

    // A number that the type can't hold is none.
    static bool parse(const char *text, Number &value)
    {
        char *end;
        errno = 0;
        const auto number = [&] {
            if constexpr (has_sign)
                return strtol(text, &end, 10);
            else
                return strtoul(text, &end, 10);
        }();
        const bool wrapped = !has_sign && number && memchr(text, '-', end - text);
        if (end == text || errno || wrapped || !std::in_range<Number>(number)) return false;
        value = Number(number);
        return true;
    }
    static std::string print_format(const char *own)
    {
        return checked_format(own        ? own
                              : has_sign ? "%d"
                                         : "%u",
                              'd', 1, sizeof(Number) > sizeof(int) ? "l" : "");
    }
    static std::string print(const char *pattern, Number value) { return format(pattern, value); }
    static bool code(XDR *xdrs, Number &value)
    {
        using Stored = std::conditional_t<has_sign, int32_t, uint32_t>;
        if (xdrs->x_op == XDR_ENCODE && !std::in_range<Stored>(value))
            return error("the number is too large for a file");
        auto bits = uint32_t(value);
        if (!xdr_u_int(xdrs, &bits)) return false;
        value = Stored(bits);
        return true;
    }
};

struct Vector {
    static void assign(VEC3 &value, const VEC3 &from) { read(value, from); }
    static void read(VEC3 &value, const void *place) { memmove(value, place, sizeof value); }
    static void write(const VEC3 &value, void *place) { memmove(place, value, sizeof value); }
    static bool parse(const char *text, VEC3 &value)
    {
        VEC3 numbers;
        for (double &number : numbers)
            if (!parse_real(text, number)) return false;
        assign(value, numbers);
        return true;
    }
    static std::string print_format(const char *own)
    {
        return checked_format(own ? own : "%g %g %g", 'f', 3);
    }
    static std::string print(const char *pattern, const VEC3 &value)
    {
        return format(pattern, value[0], value[1], value[2]);
    }
    static bool code(XDR *xdrs, VEC3 &value) { return g_xdr_vec3(xdrs, value); }
};

struct Text {
    static char *copy(const char *text) { return new_optional_text(text); }
    static void assign(char *&value, const char *from)
    {
        g_strfree(std::exchange(value, copy(from)));
    }
    static void read(char *&value, const void *text)
    {
        assign(value, static_cast<const char *>(text));
    }
    static void write(const char *value, void *place)
    {
        *static_cast<char **>(place) = copy(value);
    }
    static bool parse(const char *text, char *&value)
    {
        const std::string word = first_word(text);
        if (!word.empty()) assign(value, word.c_str());
        return !word.empty();
    }
    static std::string print_format(const char *own)
    {
        return checked_format(own ? own : "%s", 's', 1);
    }
    static std::string print(const char *pattern, const char *value)
    {
        return format(pattern, value ? value : "");
    }
    static bool code(XDR *xdrs, char *&value) { return g_xdr_string(xdrs, &value); }
};

struct MethodName : Text {
    static bool parse(const char *text, char *&value)
    {
        constexpr size_t longest = 255;
        const std::string word = first_word(text);
        if (word.empty() || word.size() > longest) return false;
        g_strfree(std::exchange(value, g_convert_method(word.c_str())));
        return true;
    }
    static std::string print(const char *pattern, const char *value)
    {
        return Text::print(pattern, g_strip_method(value));
    }
    static bool code(XDR *xdrs, char *&value) { return g_xdr_method(xdrs, &value); }
};

// ---- the methods. `method` is the name of their C function, for the reports.

template <class Record, class Type> struct Methods {
    static void *refuse_null(Self<Record> &self, const char *method, const char *what)
    {
        return self.fail(Report("%s: NULL %s", method, what));
    }

    // `store` answers whether there is a value now.
    template <class Store>
    static void *take(const char *method, const void *source, const char *what, Store store)
    {
        ZL_RECEIVER(Record);
        if (!source) return refuse_null(self, method, what);
        const bool is_set = store(self->value);
        self->flags = is_set ? self->flags | SCALAR_IS_SET : self->flags & ~SCALAR_IS_SET;
        return self.done_if(is_set);
    }

    template <class Fetch>
    static void *give(const char *method, const void *target, const char *what, Fetch fetch)
    {
        ZL_RECEIVER(Record);
        if (!target) return refuse_null(self, method, what);
        if (!(self->flags & SCALAR_IS_SET)) return self.fail("no value set");
        return self.done_if(fetch(*self));
    }

    static void *eval(const char *method, const char *text)
    {
        return take(method, text, "source string",
                    [text](auto &value) { return Type::parse(text, value); });
    }

    static void *inv_eval(const char *method, char *buffer)
    {
        return give(method, buffer, "target string", [&](const Record &record) -> bool {
            const char *own = g_strempty(record.print_format) ? nullptr : record.print_format;
            const std::string pattern = Type::print_format(own);
            if (pattern.empty()) return error(Report("%s: the print format does not fit", method));
            DecimalPoint point;
            return strcpy(buffer, Type::print(pattern.c_str(), record.value).c_str());
        });
    }

    static void *read_mem(const char *method, const void *place)
    {
        return take(method, place, "ptr", [place](auto &value) {
            Type::read(value, place);
            return true;
        });
    }

    static void *write_mem(const char *method, void *place)
    {
        return give(method, place, "ptr", [place](const Record &record) {
            Type::write(record.value, place);
            return true;
        });
    }

    template <class Passed> static void *set_number(const char *method, Passed number)
    {
        return take(method, &number, "", [number](auto &value) {
            value = std::remove_reference_t<decltype(value)>(number);
            return true;
        });
    }

    template <class Passed> static void *get_number(const char *method, Passed *place)
    {
        return give(method, place, "ptr", [place](const Record &record) {
            *place = record.value;
            return true;
        });
    }

    static void *softcopy(Record *target)
    {
        ZL_RECEIVER(Record);
        Record *copy = send(self, "^softcopy", target);
        if (copy) Type::assign(copy->value, self->value);
        return self.done(copy);
    }

    // The name of a method takes the place of the text that its superclass would store.
    static void *xdr(XDR *xdrs)
    {
        ZL_RECEIVER(Record);
        int version = 1;
        if (!g_xdr_version(xdrs, &version) || version != 1) return self.done(nullptr);
        const void *part = self;
        if (std::is_same_v<Type, MethodName>) {
            g_class_cast_descriptor = {G_Scalar, as_instance(self)};
            part = &g_class_cast_descriptor;
        }
        return self.done_if(g_xdr_superclass(xdrs, part) && Type::code(xdrs, self->value));
    }
};

} // namespace

// clang-format off
#define CONVERSIONS(Class, prefix, Record, Type)                                                   \
    /* Takes the value from a text, and returns NULL when that has none of its type. */            \
    extern "C" void *prefix##_eval(const char *text)                                               \
    { return Methods<Record, Type>::eval(__func__, text); }                                        \
    ZL_METHOD(Class, "eval", prefix##_eval, changes);                                              \
    /* Prints the value into a buffer: see "set-print-format". NULL when there is no value. */     \
    extern "C" void *prefix##_inv_eval(char *buffer)                                               \
    { return Methods<Record, Type>::inv_eval(__func__, buffer); }                                  \
    ZL_METHOD(Class, "inv-eval", prefix##_inv_eval, METHOD_UPDATES);                               \
    extern "C" void *prefix##_xdr(XDR *xdrs)                                                       \
    { return Methods<Record, Type>::xdr(xdrs); }                                                   \
    ZL_METHOD(Class, "xdr", prefix##_xdr, changes)

#define VALUE_CLASS(Class, Superclass, prefix, Record, Type)                                       \
    ZL_CLASS(Class, Superclass, Record);                                                           \
    CONVERSIONS(Class, prefix, Record, Type);                                                      \
    /* Copies the value from a variable of its type. */                                            \
    extern "C" void *prefix##_read_mem(const void *place)                                          \
    { return Methods<Record, Type>::read_mem(__func__, place); }                                   \
    ZL_METHOD(Class, "read-mem", prefix##_read_mem, changes);                                      \
    /* Copies the value to a variable of its type, or returns NULL when there is none. */          \
    extern "C" void *prefix##_write_mem(void *place)                                               \
    { return Methods<Record, Type>::write_mem(__func__, place); }                                  \
    ZL_METHOD(Class, "write-mem", prefix##_write_mem, METHOD_UPDATES);                             \
    extern "C" void *prefix##_softcopy(Record *target)                                             \
    { return Methods<Record, Type>::softcopy(target); }                                            \
    ZL_METHOD(Class, "softcopy", prefix##_softcopy, METHOD_UPDATES)

#define NUMBER_CLASS(Class, prefix, Record, Passed, Type)                                          \
    VALUE_CLASS(Class, G_Number, prefix, Record, Type);                                            \
    /* Takes a number. */                                                                          \
    extern "C" void *prefix##_set_num_value(Passed number)                                         \
    { return Methods<Record, Type>::set_number(__func__, number); }                                \
    ZL_METHOD(Class, "set-num-value", prefix##_set_num_value, changes);                            \
    /* Stores the number at the place, or returns NULL when there is none. */                      \
    extern "C" void *prefix##_get_num_value(Passed *place)                                         \
    { return Methods<Record, Type>::get_number(__func__, place); }                                 \
    ZL_METHOD(Class, "get-num-value", prefix##_get_num_value, METHOD_UPDATES)
// clang-format on

/// A float, which methods take and give as a double.
NUMBER_CLASS(G_Float, g_float, G_FLOAT, double, Real<float>);
/// A double.
NUMBER_CLASS(G_Double, g_double, G_DOUBLE, double, Real<double>);
/// An int.
NUMBER_CLASS(G_Int, g_int, G_INT, int, Whole<int>);
/// An unsigned int.
NUMBER_CLASS(G_UInt, g_uint, G_UINT, unsigned int, Whole<unsigned int>);
/// A long.
NUMBER_CLASS(G_Long, g_long, G_LONG, long, Whole<long>);
/// An unsigned long.
NUMBER_CLASS(G_ULong, g_ulong, G_ULONG, unsigned long, Whole<unsigned long>);
/// A VEC3.
VALUE_CLASS(G_Vec3, G_Scalar, g_vec3, G_VEC3, Vector);
/// A text, which the object keeps a copy of.
VALUE_CLASS(G_String, G_Scalar, g_string, G_STRING, Text);

/// The name of a method, which is kept as g_convert_method makes it.
ZL_CLASS(G_MethodString, G_String, G_STRING);
CONVERSIONS(G_MethodString, g_methodstring, G_STRING, MethodName);

extern "C" void *g_string_free()
{
    ZL_RECEIVER(G_STRING);
    self->value = g_strfree(self->value);
    return self.done(send(self, "^free"));
}
ZL_METHOD(G_String, "free", g_string_free, 0);

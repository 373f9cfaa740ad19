// The element types of object files: vectors, matrices and numbers, and the list of all types by
// their names.
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <memory>

#include "kernel/files/object_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::xdr;

namespace
{

// ---- numbers

// How a number stands in a file: in 4 bytes, or in 8 for a double.
template <class Number> auto to_word(Number number)
{
    if constexpr (sizeof(Number) == 8 && std::is_floating_point_v<Number>)
        return std::bit_cast<uint64_t>(number);
    else if constexpr (std::is_floating_point_v<Number>)
        return std::bit_cast<uint32_t>(number);
    else
        return static_cast<uint32_t>(number);
}
template <class Number, class Word> Number from_word(Word word)
{
    if constexpr (std::is_floating_point_v<Number>)
        return std::bit_cast<Number>(word);
    else if constexpr (std::is_signed_v<Number>)
        return static_cast<Number>(static_cast<int32_t>(word));
    else
        return static_cast<Number>(word);
}

inline uint32_t big_endian(uint32_t word)
{
    return __builtin_bswap32(word);
}
inline uint64_t big_endian(uint64_t word)
{
    return __builtin_bswap64(word);
}

// A word that may lie on the border of two buffers goes through the stream in pieces of 4 bytes.
template <class Word> bool code_word(XDR *xdrs, Word &word)
{
    for (int shift = 8 * sizeof word - 32; shift >= 0; shift -= 32) {
        long piece = static_cast<int32_t>(word >> shift);
        if (writes(xdrs) ? !XDR_PUTLONG(xdrs, &piece) : !XDR_GETLONG(xdrs, &piece)) return false;
        if (!writes(xdrs)) {
            Word mask = static_cast<Word>(0xFFFFFFFFu) << shift;
            word = (word & ~mask) | static_cast<Word>(static_cast<uint32_t>(piece)) << shift;
        }
    }
    return true;
}

// Whether a long fits into the 4 bytes that it has in a file.
bool fits(const long *numbers, size_t count)
{
    for (size_t i = 0; i < count; i++)
        if (numbers[i] != static_cast<int32_t>(numbers[i])) return false;
    return true;
}
bool fits(const unsigned long *numbers, size_t count)
{
    for (size_t i = 0; i < count; i++)
        if (numbers[i] > std::numeric_limits<uint32_t>::max()) return false;
    return true;
}
template <class Number> bool fits(const Number *, size_t)
{
    return true;
}

// Numbers are converted right in the buffer of the stream, as many as it takes at a time.
template <class Number> int code_numbers(XDR *xdrs, void *data, size_t bytes)
{
    using Word = decltype(to_word(Number()));
    constexpr size_t most = 32768 / sizeof(Word);
    auto *numbers = static_cast<Number *>(data);
    size_t count = bytes / sizeof(Number), step = most;
    if (xdrs->x_op == XDR_FREE) return 1;
    if (writes(xdrs) && !fits(numbers, count)) return report("number too large for a file");
    while (count) {
        size_t part = std::min(count, step);
        auto *buffer = reinterpret_cast<char *>(XDR_INLINE(xdrs, part * sizeof(Word)));
        if (!buffer && part > 1) {
            step = part / 2;
            continue;
        }
        if (!buffer) {
            Word word = writes(xdrs) ? to_word(*numbers) : Word();
            if (!code_word(xdrs, word)) return 0;
            if (!writes(xdrs)) *numbers = from_word<Number>(word);
            step = most;
        } else if (writes(xdrs)) {
            for (size_t i = 0; i < part; i++) {
                Word word = big_endian(to_word(numbers[i]));
                memcpy(buffer + i * sizeof word, &word, sizeof word);
            }
        } else {
            for (size_t i = 0; i < part; i++) {
                Word word;
                memcpy(&word, buffer + i * sizeof word, sizeof word);
                numbers[i] = from_word<Number>(big_endian(word));
            }
        }
        numbers += part;
        count -= part;
    }
    return 1;
}

template <class Number, int count> int code_vector(XDR *xdrs, void *vector)
{
    return code_numbers<Number>(xdrs, vector, count * sizeof(Number));
}

// ---- bytes of refinements, four to a word

int code_bytes(XDR *xdrs, unsigned char *bytes, int count)
{
    if (xdrs->x_op == XDR_FREE) return 1;
    uint32_t word = 0;
    if (writes(xdrs))
        for (int i = 0; i < count; i++) word = word << 8 | bytes[i];
    if (!code_word(xdrs, word)) return 0;
    if (!writes(xdrs))
        for (int i = count - 1; i >= 0; i--, word >>= 8) bytes[i] = word;
    return 1;
}

// ---- the list of types

template <class Number, int count = 1> constexpr XDR_TYPE numbers(const char *name)
{
    return {nullptr, name, count * sizeof(Number), code_vector<Number, count>,
            code_numbers<Number>};
}

int code_string(XDR *xdrs, void *text)
{
    return g_xdr_string(xdrs, static_cast<char **>(text));
}

constexpr XDR_TYPE built_in[] = {
    numbers<char>("char"),
    numbers<unsigned char>("unsigned char"),
    numbers<short>("short"),
    numbers<unsigned short>("unsigned short"),
    numbers<int>("int"),
    numbers<unsigned>("unsigned int"),
    numbers<long>("long"),
    numbers<unsigned long>("unsigned long"),
    numbers<float>("float"),
    numbers<double>("double"),
    numbers<int, 2>("INT2"),
    numbers<int, 3>("INT3"),
    numbers<int, 4>("INT4"),
    numbers<double, 2>("VEC2"),
    numbers<double, 3>("VEC3"),
    numbers<double, 4>("VEC4"),
    numbers<float, 3>("FVEC3"),
    numbers<double, 16>("MATRIX44"),
    {nullptr, "REFINE2D", 7, g_xdr_refine2d, nullptr},
    {nullptr, "REFINE3D", 9, g_xdr_refine3d, nullptr},
    {nullptr, "char *", sizeof(char *), code_string, nullptr},
    {nullptr, "INSTANCE *", sizeof(INSTANCE *), g_xdr_instance, nullptr},
};
XDR_TYPE *added; // the newest first

} // namespace

const XDR_TYPE *zl::xdr::find_type(const char *name)
{
    if (!name) return nullptr;
    for (const XDR_TYPE &type : built_in)
        if (strcmp(type.name, name) == 0) return &type;
    const XDR_TYPE *type = added;
    while (type && strcmp(type->name, name) != 0) type = type->next;
    return type;
}

int zl::xdr::code_elements(XDR *xdrs, const XDR_TYPE *type, void *elements, size_t count)
{
    if (type->code_numbers) return type->code_numbers(xdrs, elements, count * type->size);
    auto *element = static_cast<char *>(elements);
    for (size_t i = 0; i < count; i++, element += type->size)
        if (!type->filter(xdrs, element)) return 0;
    return 1;
}

int g_xdr_add_type(const char *name, int size, XDR_FILTER filter)
try {
    if (!name || size <= 0 || !filter) return error("g_xdr_add_type: NULL argument");
    if (const XDR_TYPE *type = find_type(name)) {
        if (type->size != size || type->filter != filter)
            return error("g_xdr_add_type: size/function differ");
        fprintf(stderr, "g_xdr_add_type: type already added\n");
        return 1;
    }
    auto type = std::make_unique<XDR_TYPE>(XDR_TYPE{added, nullptr, size, filter, nullptr});
    type->name = strdup(name);
    if (!type->name) return error("g_xdr_add_type: no memory for type name");
    added = type.release();
    return 1;
} catch (...) {
    return without_memory(__func__);
}

#define VECTOR_FILTER(function, Number, count)                                                     \
    int function(XDR *xdrs, Number *vector)                                                        \
    {                                                                                              \
        return code_vector<Number, count>(xdrs, vector);                                           \
    }
VECTOR_FILTER(g_xdr_int2, int, 2)
VECTOR_FILTER(g_xdr_int3, int, 3)
VECTOR_FILTER(g_xdr_int4, int, 4)
VECTOR_FILTER(g_xdr_vec2, double, 2)
VECTOR_FILTER(g_xdr_vec3, double, 3)
VECTOR_FILTER(g_xdr_vec4, double, 4)
VECTOR_FILTER(g_xdr_fvec2, float, 2)
VECTOR_FILTER(g_xdr_fvec3, float, 3)
VECTOR_FILTER(g_xdr_fvec4, float, 4)

int g_xdr_matrix22(XDR *xdrs, MATRIX22 matrix)
{
    return code_vector<double, 4>(xdrs, matrix);
}
int g_xdr_matrix33(XDR *xdrs, MATRIX33 matrix)
{
    return code_vector<double, 9>(xdrs, matrix);
}
int g_xdr_matrix44(XDR *xdrs, MATRIX44 matrix)
{
    return code_vector<double, 16>(xdrs, matrix);
}

int g_xdr_refine2d(XDR *xdrs, void *refinement)
{
    auto *bytes = static_cast<unsigned char *>(refinement);
    return code_bytes(xdrs, bytes, 4) && code_bytes(xdrs, bytes + 4, 3);
}
int g_xdr_refine3d(XDR *xdrs, void *refinement)
{
    auto *bytes = static_cast<unsigned char *>(refinement);
    return code_bytes(xdrs, bytes, 1) && code_bytes(xdrs, bytes + 1, 4) &&
           code_bytes(xdrs, bytes + 5, 4);
}

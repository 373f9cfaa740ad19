// Texels in another colour format and data type.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "kernel/system/error.hh"
#include "zolpa/devices/texture.h"

namespace
{

// Every texel passes through these four numbers; 1 is the full value of an integer type.
struct Texel {
    float r = 0, g = 0, b = 0, a = 1;
    double luminance() const { return 0.11f * double(b) + 0.59f * double(g) + 0.3f * double(r); }
};

// ---- the common types: rounded and clamped, one loop for each combination

template <class Number> constexpr double full = 1;
template <> constexpr double full<uint8_t> = 255;
template <> constexpr double full<uint16_t> = 65535;

template <class Number> double normal_value(Number value)
{
    if constexpr (std::is_same_v<Number, float>)
        return value;
    else
        return value * double(1.0f / float(full<Number>));
}

template <class Number> Number stored_value(double value)
{
    if constexpr (std::is_same_v<Number, float>) return float(value);
    double scaled = value * full<Number> + 0.5;
    return scaled > full<Number> ? Number(full<Number>) : scaled > 0 ? Number(scaled) : Number(0);
}

template <class From, int from_format, class To, int to_format>
void convert_block(const void *from, void *to, unsigned count)
{
    constexpr bool from_gray = from_format == G_LUMINANCE || from_format == G_LUMINANCE_ALPHA;
    constexpr bool from_alpha = from_format == G_RGBA || from_format == G_LUMINANCE_ALPHA;
    constexpr bool to_gray = to_format == G_LUMINANCE || to_format == G_LUMINANCE_ALPHA;
    constexpr bool to_alpha = to_format == G_RGBA || to_format == G_LUMINANCE_ALPHA;
    auto *source = static_cast<const From *>(from);
    auto *target = static_cast<To *>(to);
    for (; count; count--) {
        double r = normal_value(source[0]);
        double g = from_gray ? r : normal_value(source[1]);
        double b = from_gray ? r : normal_value(source[2]);
        if constexpr (to_gray) {
            *target++ = stored_value<To>(0.11f * b + 0.59f * g + 0.3f * r);
        } else {
            *target++ = stored_value<To>(r);
            *target++ = stored_value<To>(g);
            *target++ = stored_value<To>(b);
        }
        if constexpr (to_alpha)
            *target++ = from_alpha ? stored_value<To>(normal_value(source[from_gray ? 1 : 3]))
                                   : To(full<To>);
        source += from_gray ? 1 + from_alpha : 3 + from_alpha;
    }
}

using BlockConverter = void (*)(const void *, void *, unsigned);

template <class From, int from_format, class To> BlockConverter converter_to(int to_format)
{
    switch (to_format) {
    case G_RGB:
        return convert_block<From, from_format, To, G_RGB>;
    case G_RGBA:
        return convert_block<From, from_format, To, G_RGBA>;
    case G_LUMINANCE:
        return convert_block<From, from_format, To, G_LUMINANCE>;
    case G_LUMINANCE_ALPHA:
        return convert_block<From, from_format, To, G_LUMINANCE_ALPHA>;
    }
    return nullptr;
}

template <class From, int from_format> BlockConverter converter_to(int to_type, int to_format)
{
    switch (to_type) {
    case G_TEXTURE_UNSIGNED_CHAR:
        return converter_to<From, from_format, uint8_t>(to_format);
    case G_TEXTURE_UNSIGNED_SHORT:
        return converter_to<From, from_format, uint16_t>(to_format);
    case G_TEXTURE_FLOAT:
        return converter_to<From, from_format, float>(to_format);
    }
    return nullptr;
}

template <class From> BlockConverter converter(int from_format, int to_type, int to_format)
{
    switch (from_format) {
    case G_RGB:
        return converter_to<From, G_RGB>(to_type, to_format);
    case G_RGBA:
        return converter_to<From, G_RGBA>(to_type, to_format);
    case G_LUMINANCE:
        return converter_to<From, G_LUMINANCE>(to_type, to_format);
    case G_LUMINANCE_ALPHA:
        return converter_to<From, G_LUMINANCE_ALPHA>(to_type, to_format);
    }
    return nullptr;
}

bool direct_convert_texture(int src_type, int src_format, const void *src, int dst_type,
                            int dst_format, void *dst, unsigned count)
{
    BlockConverter convert =
        src_type == G_TEXTURE_UNSIGNED_CHAR ? converter<uint8_t>(src_format, dst_type, dst_format)
        : src_type == G_TEXTURE_FLOAT       ? converter<float>(src_format, dst_type, dst_format)
                                            : nullptr;
    if (convert) convert(src, dst, count);
    return convert;
}

// ---- all other types: truncated, texel by texel

template <class Number> Number read_as(const char *&source)
{
    Number value;
    memcpy(&value, source, sizeof value);
    source += sizeof value;
    return value;
}

float read_component(int type, const char *&source)
{
    switch (type) {
    case G_TEXTURE_UNSIGNED_CHAR:
        return float(read_as<uint8_t>(source) * double(1.0f / 255));
    case G_TEXTURE_SIGNED_CHAR:
        return float(read_as<int8_t>(source) * double(1.0f / 127));
    case G_TEXTURE_UNSIGNED_SHORT:
        return float(read_as<uint16_t>(source) * double(1.0f / 65535));
    case G_TEXTURE_SIGNED_SHORT:
        return float(read_as<int16_t>(source) * double(1.0f / 32767));
    case G_TEXTURE_UNSIGNED_INT:
        return float(read_as<uint32_t>(source) * 0x1p-32);
    case G_TEXTURE_SIGNED_INT:
        return float(read_as<int32_t>(source) * 0x1p-31);
    case G_TEXTURE_FLOAT:
        return read_as<float>(source);
    default:
        return float(read_as<double>(source));
    }
}

template <class Number> void write_as(char *&target, Number value)
{
    memcpy(target, &value, sizeof value);
    target += sizeof value;
}

// Values outside the range of the small types keep their low bits; the int types saturate.
void write_component(int type, double value, char *&target)
{
    auto small = [&](double scale) {
        double scaled = value * scale;
        return std::abs(scaled) < 0x1p62 ? int64_t(scaled) : int64_t(0);
    };
    auto saturated = [&](double scale, double low) {
        return int64_t(std::isnan(value) ? 0 : std::clamp(value * scale, low, scale));
    };
    switch (type) {
    case G_TEXTURE_UNSIGNED_CHAR:
        return write_as(target, uint8_t(small(255)));
    case G_TEXTURE_SIGNED_CHAR:
        return write_as(target, int8_t(small(127)));
    case G_TEXTURE_UNSIGNED_SHORT:
        return write_as(target, uint16_t(small(65535)));
    case G_TEXTURE_SIGNED_SHORT:
        return write_as(target, int16_t(small(32767)));
    case G_TEXTURE_UNSIGNED_INT:
        return write_as(target, uint32_t(saturated(4294967295.0, 0)));
    case G_TEXTURE_SIGNED_INT:
        return write_as(target, int32_t(saturated(2147483647.0, -2147483648.0)));
    case G_TEXTURE_FLOAT:
        return write_as(target, float(value));
    default:
        return write_as(target, value);
    }
}

Texel read_texel(int format, int type, const char *&source)
{
    Texel texel;
    auto next = [&] { return read_component(type, source); };
    switch (format) {
    case G_RED:
        texel.r = next();
        break;
    case G_GREEN:
        texel.g = next();
        break;
    case G_BLUE:
        texel.b = next();
        break;
    case G_ALPHA:
        texel.a = next();
        break;
    case G_RGB:
    case G_RGBA:
        texel.r = next();
        texel.g = next();
        texel.b = next();
        if (format == G_RGBA) texel.a = next();
        break;
    default:
        texel.r = texel.g = texel.b = next();
        if (format == G_LUMINANCE_ALPHA) texel.a = next();
    }
    return texel;
}

void write_texel(int format, int type, const Texel &texel, char *&target)
{
    auto write = [&](double value) { write_component(type, value, target); };
    switch (format) {
    case G_RED:
        return write(texel.r);
    case G_GREEN:
        return write(texel.g);
    case G_BLUE:
        return write(texel.b);
    case G_ALPHA:
        return write(texel.a);
    case G_RGB:
    case G_RGBA:
        write(texel.r);
        write(texel.g);
        write(texel.b);
        if (format == G_RGBA) write(texel.a);
        return;
    default:
        write(texel.luminance());
        if (format == G_LUMINANCE_ALPHA) write(texel.a);
    }
}

bool valid(int format, int type)
{
    return format > G_COLOR_INDEX && format <= G_LUMINANCE_ALPHA && type >= 0 &&
           type <= G_TEXTURE_DOUBLE;
}

template <class Number> Number *quantise(int handle, const float *src)
{
    const TEXTURE_ENTRY &entry = g_global_textures[handle];
    auto *block = static_cast<Number *>(g_mem_alloc(entry.data_size));
    if (!block) return nullptr;
    long count =
        long(entry.padded_width) * entry.padded_height * entry.padded_depth * entry.components;
    for (long i = 0; i < count; i++) {
        float value = src[i] * float(full<Number>);
        block[i] = value > full<Number> ? Number(full<Number>) : value > 0 ? Number(value) : 0;
    }
    return block;
}

} // namespace

void *g_texture_convert(int width, int height, int depth, int, int dst_components, int src_format,
                        int dst_format, int src_type, int dst_type, const void *data)
{
    if (!valid(src_format, src_type) || !valid(dst_format, dst_type)) return nullptr;
    if (dst_components != color_format_size[dst_format] || !data) return nullptr;
    long count = long(width) * height * depth;
    long size = count * dst_components * data_format_size[dst_type];
    auto *block = static_cast<char *>(g_mem_alloc(size));
    if (!block) {
        zl::error("g_texture_convert: out of memory");
        return nullptr;
    }
    if (src_type == dst_type && src_format == dst_format) {
        memcpy(block, data, size);
    } else if (!direct_convert_texture(src_type, src_format, data, dst_type, dst_format, block,
                                       unsigned(count))) {
        auto *source = static_cast<const char *>(data);
        for (char *target = block; target < block + size;)
            write_texel(dst_format, dst_type, read_texel(src_format, src_type, source), target);
    }
    return block;
}

unsigned short *g_texture_cnv_float_to_unsigned_short(int handle, const float *src)
{
    return quantise<unsigned short>(handle, src);
}

unsigned char *g_texture_cnv_float_to_unsigned_char(int handle, const float *src)
{
    return quantise<unsigned char>(handle, src);
}

float *g_texture_color_transition(int width, int height, int components, const double *c00,
                                  const double *c10, const double *c01, const double *c11)
{
    long row_length = long(width) * components;
    auto *ramp = static_cast<float *>(g_mem_alloc(row_length * height * long(sizeof(float))));
    if (!ramp) return nullptr;
    long last = row_length - components; // where the last texel of a row begins
    for (int row = 0; row < height; row++) {
        float *texels = ramp + row * row_length;
        for (int c = 0; c < components; c++) {
            double left_step = height > 1 ? (c01[c] - c00[c]) / (height - 1) : 0;
            double right_step = height > 1 ? (c11[c] - c10[c]) / (height - 1) : 0;
            bool at_end = row > 0 && row == height - 1;
            texels[c] = float(at_end ? c01[c] : row * left_step + c00[c]);
            texels[last + c] = float(at_end ? c11[c] : row * right_step + c10[c]);
            float step = width > 1 ? (texels[last + c] - texels[c]) / float(width - 1) : 0;
            for (int column = 1; column < width - 1; column++)
                texels[column * components + c] = float(column) * step + texels[c];
        }
    }
    return ramp;
}

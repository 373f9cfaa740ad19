// SGI RGB files: a header of 512 bytes, the starts of all rows, their lengths, and the rows.
// Numbers have their high byte first.
//
// A row of one channel is a sequence of packets that ends with a 0. A packet is a count and one
// value that is repeated, or the count plus 128 and so many values.
#include <array>
#include <climits>
#include <cstring>
#include <memory>
#include <vector>

#include "kernel/objects/exported.hh"
#include "zolpa/devices/image_files.h"

using Bytes = std::vector<unsigned char>;

struct IRGB_ROWS {
    std::vector<unsigned> starts, lengths; // by row + channel * ysize
    long end;                              // of the file
    Bytes packed;

    // The rows written last: one that comes again is not stored again.
    struct Known {
        Bytes packed;
        unsigned start;
    };
    std::array<Known, 20> known;
    size_t next_known = 0;
};

namespace
{

constexpr unsigned magic = 474, run_length_coded = 1;
constexpr int header_size = 512, longest_packet = 127, literal = 128;

void put(Bytes &bytes, unsigned value, int size)
{
    while (size-- > 0) bytes.push_back(static_cast<unsigned char>(value >> 8 * size));
}

unsigned get(const unsigned char *bytes, int size)
{
    unsigned value = 0;
    while (size-- > 0) value = value << 8 | *bytes++;
    return value;
}

bool write_bytes(FILE *file, const Bytes &bytes)
{
    return fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
}

bool read_bytes(FILE *file, Bytes &bytes, size_t count)
{
    bytes.resize(count);
    return count > 0 && fread(bytes.data(), 1, count, file) == count;
}

size_t number_of_rows(const IRGB_FILE &image)
{
    return size_t(image.ysize) * image.zsize;
}

// The place of a row in the tables; -1 when there is no such row.
long index_of(const IRGB_FILE *image, int row, int channel)
{
    const bool exists =
        image && row >= 0 && row < image->ysize && channel >= 0 && channel < image->zsize;
    return exists ? row + long(channel) * image->ysize : -1;
}

bool is_sound(int bytes_per_channel, int dimension, int xsize, int ysize, int zsize)
{
    auto fits = [](int number) { return number >= 1 && number <= USHRT_MAX; };
    return (bytes_per_channel == 1 || bytes_per_channel == 2) && dimension >= 2 &&
           fits(dimension) && fits(xsize) && fits(ysize) && fits(zsize);
}

int close_image(IRGB_FILE *image)
{
    if (!image) return 0;
    const bool was_sound = !ferror(image->file);
    const bool is_closed = fclose(image->file) == 0;
    delete image->rows;
    delete image;
    return was_sound && is_closed;
}

using Image = std::unique_ptr<IRGB_FILE, decltype(&close_image)>;

Image open_image(const char *path, const char *mode)
{
    auto rows = std::make_unique<IRGB_ROWS>();
    auto image = std::make_unique<IRGB_FILE>();
    image->file = path ? fopen(path, mode) : nullptr;
    if (!image->file) return {nullptr, close_image};
    image->rows = rows.release();
    return {image.release(), close_image};
}

template <class Value> void pack(const Value *values, int count, Bytes &packed)
{
    auto begins_run = [&](int i) {
        return i + 2 < count && values[i] == values[i + 1] && values[i] == values[i + 2];
    };
    packed.clear();
    for (int i = 0, end; i < count; i = end) {
        const int limit = std::min(count, i + longest_packet);
        const bool is_run = begins_run(i);
        for (end = i + 1; end < limit && (is_run ? values[end] == values[i] : !begins_run(end));)
            end++;
        put(packed, end - i + (is_run ? 0 : literal), sizeof(Value));
        for (int k = i; k < (is_run ? i + 1 : end); k++) put(packed, values[k], sizeof(Value));
    }
    put(packed, 0, sizeof(Value));
}

template <class Value> bool unpack(const Bytes &packed, Value *values, int count)
{
    const size_t units = packed.size() / sizeof(Value);
    auto unit = [&](size_t i) { return Value(get(&packed[i * sizeof(Value)], sizeof(Value))); };
    for (size_t at = 0; at < units;) {
        const bool is_literal = unit(at) & literal;
        const int length = unit(at++) & longest_packet;
        if (length == 0) break;
        const size_t taken = is_literal ? length : 1;
        if (length > count || at + taken > units) return false;
        for (int i = 0; i < length; i++) *values++ = unit(is_literal ? at + i : at);
        at += taken;
        count -= length;
    }
    return count == 0;
}

Bytes header_of(const IRGB_FILE &image)
{
    Bytes header;
    put(header, magic, 2);
    put(header, run_length_coded, 1);
    put(header, image.bytes_per_channel, 1);
    for (unsigned size : {image.dimension, image.xsize, image.ysize, image.zsize})
        put(header, size, 2);
    for (unsigned value : {image.min, image.max, 0}) put(header, value, 4);
    header.insert(header.end(), image.name, image.name + sizeof image.name);
    header.resize(header_size);
    return header;
}

bool read_header(IRGB_FILE &image)
{
    Bytes header;
    if (!read_bytes(image.file, header, header_size) || get(&header[0], 2) != magic ||
        header[2] != run_length_coded)
        return false;
    image.bytes_per_channel = header[3];
    image.dimension = get(&header[4], 2);
    image.xsize = get(&header[6], 2);
    image.ysize = get(&header[8], 2);
    image.zsize = image.dimension == 2 ? 1 : get(&header[10], 2);
    image.min = int(get(&header[12], 4));
    image.max = int(get(&header[16], 4));
    memcpy(image.name, &header[24], sizeof image.name - 1);
    return is_sound(image.bytes_per_channel, image.dimension, image.xsize, image.ysize,
                    image.zsize);
}

bool read_tables(IRGB_FILE &image)
{
    IRGB_ROWS &rows = *image.rows;
    const size_t count = number_of_rows(image);
    if (fseek(image.file, 0, SEEK_END) != 0) return false;
    rows.end = ftell(image.file);
    Bytes tables;
    if (rows.end < long(header_size + 8 * count) || fseek(image.file, header_size, SEEK_SET) != 0 ||
        !read_bytes(image.file, tables, 8 * count))
        return false;
    for (size_t i = 0; i < count; i++) {
        rows.starts.push_back(get(&tables[4 * i], 4));
        rows.lengths.push_back(get(&tables[4 * (count + i)], 4));
    }
    return true;
}

bool write_tables(const IRGB_FILE &image)
{
    Bytes tables;
    for (unsigned start : image.rows->starts) put(tables, start, 4);
    for (unsigned length : image.rows->lengths) put(tables, length, 4);
    return fseek(image.file, header_size, SEEK_SET) == 0 && write_bytes(image.file, tables);
}

} // namespace

IRGB_FILE *irgb_open_write(const char *path, int bytes_per_channel, int dimension, int xsize,
                           int ysize, int zsize, const char *name)
try {
    if (dimension == 2) zsize = 1;
    if (!path || !is_sound(bytes_per_channel, dimension, xsize, ysize, zsize) ||
        8L * ysize * zsize > INT_MAX)
        return nullptr;
    Image image = open_image(path, "wbe");
    if (!image) return nullptr;
    image->bytes_per_channel = bytes_per_channel;
    image->dimension = dimension;
    image->xsize = xsize;
    image->ysize = ysize;
    image->zsize = zsize;
    image->max = (1 << 8 * bytes_per_channel) - 1;
    snprintf(image->name, sizeof image->name, "%s", name ? name : "");
    IRGB_ROWS &rows = *image->rows;
    rows.starts.resize(number_of_rows(*image));
    rows.lengths.resize(number_of_rows(*image));
    rows.end = header_size + 8 * number_of_rows(*image);
    const bool is_begun =
        write_bytes(image->file, header_of(*image)) && fseek(image->file, rows.end, SEEK_SET) == 0;
    return is_begun ? image.release() : nullptr;
} catch (...) {
    return zl::without_memory(__func__);
}

int irgb_write(IRGB_FILE *image, int row, int channel, const void *values)
try {
    const long index = index_of(image, row, channel);
    if (index < 0 || !values) return 0;
    IRGB_ROWS &rows = *image->rows;
    if (image->bytes_per_channel == 1)
        pack(static_cast<const unsigned char *>(values), image->xsize, rows.packed);
    else
        pack(static_cast<const unsigned short *>(values), image->xsize, rows.packed);
    rows.lengths[index] = unsigned(rows.packed.size());
    for (const IRGB_ROWS::Known &known : rows.known)
        if (known.packed == rows.packed) {
            rows.starts[index] = known.start;
            return 1;
        }
    IRGB_ROWS::Known row_to_know = {rows.packed, unsigned(rows.end)};
    if (rows.end > long(UINT_MAX) || !write_bytes(image->file, rows.packed)) return 0;
    rows.starts[index] = unsigned(rows.end);
    rows.known[rows.next_known++ % rows.known.size()] = std::move(row_to_know);
    rows.end += rows.packed.size();
    return 1;
} catch (...) {
    return zl::without_memory(__func__);
}

int irgb_close_write(IRGB_FILE *image)
{
    if (!image) return 0;
    const bool is_written = zl::guarded(__func__, [image] { return write_tables(*image); });
    return close_image(image) && is_written;
}

IRGB_FILE *irgb_open_read(const char *path)
try {
    Image image = open_image(path, "rbe");
    return image && read_header(*image) && read_tables(*image) ? image.release() : nullptr;
} catch (...) {
    return zl::without_memory(__func__);
}

int irgb_read(IRGB_FILE *image, int row, int channel, void *values)
try {
    const long index = index_of(image, row, channel);
    if (index < 0 || !values) return 0;
    IRGB_ROWS &rows = *image->rows;
    const long start = rows.starts[index], length = rows.lengths[index];
    if (start + length > rows.end || fseek(image->file, start, SEEK_SET) != 0 ||
        !read_bytes(image->file, rows.packed, length))
        return 0;
    return image->bytes_per_channel == 1
               ? unpack(rows.packed, static_cast<unsigned char *>(values), image->xsize)
               : unpack(rows.packed, static_cast<unsigned short *>(values), image->xsize);
} catch (...) {
    return zl::without_memory(__func__);
}

int irgb_close_read(IRGB_FILE *image)
{
    return close_image(image);
}

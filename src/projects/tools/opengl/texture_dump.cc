// The texels of a texture, written as an array in C.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

#include "kernel/files/replace_file.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "projects/tools/opengl/texture_editor.hh"

namespace zl::texedit
{
namespace
{

template <class Number> void print_number(FILE *file, const char *place)
{
    Number number;
    memcpy(&number, place, sizeof number);
    if constexpr (std::is_floating_point_v<Number>)
        fprintf(file, "%5.3f", number);
    else
        fprintf(file, "%ld", long(number));
}

// By the data types of textures. Devices hold doubles as floats.
const struct {
    const char *name;
    void (*print)(FILE *, const char *);
} types[] = {{"unsigned char", print_number<unsigned char>},
             {"signed char", print_number<signed char>},
             {"unsigned short", print_number<unsigned short>},
             {"signed short", print_number<short>},
             {"unsigned int", print_number<unsigned int>},
             {"signed int", print_number<int>},
             {"float", print_number<float>},
             {"float", print_number<float>}};

// The rows of `texels` are padded. A texture of one dimension gets a line for each texel.
void print_array(FILE *file, const TEXTURE_ENTRY &texture, const char *texels)
{
    const int rim = 2 * texture.border;
    const bool is_line = texture.dimension == 1;
    const int columns = (is_line ? std::max(texture.width, texture.height) : texture.width) + rim;
    const int rows = is_line ? 1 : texture.height + rim;
    const int numbers = texture.format == G_COLOR_INDEX ? 1 : texture.components;
    fprintf(file, "static const %s texture_data [%d*%d]", types[texture.type].name, columns, rows);
    if (numbers > 1) fprintf(file, "[%d]", numbers);
    fputs(" =\n", file);
    for (long row = 0; row < rows; row++)
        for (int column = 0; column < columns; column++) {
            const char *texel =
                texels + (row * (texture.padded_width + rim) + column) * texture.texel_size;
            if (column == 0 || is_line) fputc(row == 0 && column == 0 ? '{' : ' ', file);
            for (int i = 0; i < numbers; i++) {
                if (numbers > 1) fputc(i ? ',' : '{', file);
                types[texture.type].print(file, texel + i * (texture.texel_size / numbers));
            }
            if (numbers > 1) fputc('}', file);
            const bool ends_row = column == columns - 1;
            fputs(ends_row && row == rows - 1 ? "};" : ",", file);
            if (ends_row || is_line) fputc('\n', file);
        }
}

// The device can only be asked for the texture that it has in use, and only in texture mode.
bool fetch_texels(int handle, std::vector<char> &texels)
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device) return error("cannot get standard graphic device");
    texels.resize(texture_of(handle)->data_size);
    const int mode = device->grid_patch, highest_mode = device->global_grid_patch;
    send(device, "set-glbl-gr-ptch", G_TEXTURE);
    const bool is_loaded = device->grid_patch == G_TEXTURE && device->begin_texture(handle);
    if (is_loaded) device->texture_attribute(G_MODE_GET, G_TEXTURE_DATA, handle, texels.data());
    device->end_texture();
    send(device, "set-glbl-gr-ptch", highest_mode);
    send(device, "set-grid-patch", mode);
    if (!is_loaded) fprintf(stderr, "could not access texture %d\n", handle);
    return is_loaded;
}

} // namespace

bool dump_texture(int handle)
{
    handle = g_texture_get_phys_handle(handle);
    const TEXTURE_ENTRY *texture = texture_of(handle);
    if (!texture || size_t(texture->type) >= std::size(types)) return false;
    std::vector<char> fetched;
    if (!texture->data && !fetch_texels(handle, fetched)) return false;
    bool opened = false;
    const bool written = replace_file("texdump.asc", [&](const char *name) {
        FILE *file = fopen(name, "w");
        opened = file;
        if (!file) return false;
        DecimalPoint point;
        print_array(file, *texture,
                    texture->data ? static_cast<const char *>(texture->data) : fetched.data());
        const bool failed = ferror(file);
        return fclose(file) == 0 && !failed;
    });
    if (written)
        printf("wrote texdump.asc\n");
    else
        fputs(opened ? "error closing texture dump file\n"
                     : "could not open file texdump.asc for write\n",
              stderr);
    return written;
}

} // namespace zl::texedit

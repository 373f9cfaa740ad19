// The colour texture of a bar, and the further dimensions that displays add to it.
#include "zolpa/devices/texture.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "colorbar/core/bar.hh"
#include "colorbar/core/marks.hh"
#include "kernel/objects/exported.hh"

using namespace zl;

namespace
{

constexpr int most_coordinates = 3;

struct Extensions {
    const COLORBAR *bar;
    CB_TEXTURE_EXTENSION *begin() const { return bar->extensions; }
    CB_TEXTURE_EXTENSION *end() const { return bar->extensions + bar->extension_count; }
    CB_TEXTURE_EXTENSION *find(CB_TEXTURE_FILL fill) const
    {
        auto *found = std::find_if(begin(), end(), [=](auto &known) { return known.fill == fill; });
        return found == end() ? nullptr : found;
    }
};

// The number of texels along the first coordinate: no more than the device can hold.
int texel_count(const COLORBAR *bar, GRAPHICDEVICE *dev)
{
    int count = 1 << std::clamp(bar->texture_resolution, 0, 20), most = 0;
    dev->attribute(G_MODE_GET, G_MAX_TEXTURE_SIZE, &most);
    while (most > 0 && count > most) count /= 2;
    return count;
}

double value_of_texel(const COLORBAR *bar, int index, int width)
{
    return bar->min + index * (bar->max - bar->min) / width;
}

void put(float *texel, const double *rgb, double opacity)
{
    for (int i = 0; i < 3; i++) texel[i] = float(rgb[i]);
    texel[3] = float(opacity);
}

void fill_colors(const COLORBAR *bar, float *texels, int width)
{
    for (int i = 0; i < width; i++) {
        VEC3 rgb = {0, 0, 0};
        double opacity = 1;
        g_get_color_for_value(bar, value_of_texel(bar, i, width), rgb);
        g_get_opacity_for_value(bar, value_of_texel(bar, i, width), &opacity);
        put(texels + 4 * i, rgb, opacity);
    }
    if (bar->oor_mode != CB_OOR_NONE_MINMAX && bar->oor_mode != CB_OOR_MINMAX) return;
    put(texels, bar->min_color, bar->min_opacity);
    put(texels + 4 * (width - 1), bar->max_color, bar->max_opacity);
}

void fill_extensions(const COLORBAR *bar, float *texels, int width, int border)
{
    int stride = width;
    for (CB_TEXTURE_EXTENSION &extension : Extensions{bar}) {
        using Plain = void (*)(float *, int, CB_TEXTURE_EXTENSION *);
        const auto plain = reinterpret_cast<Plain>(reinterpret_cast<ZL_CODE>(extension.fill));
        for (int i = 0; i < width; i++) {
            if (extension.kind == CB_EXTENSION_PLAIN) plain(texels + 4 * i, stride, &extension);
            if (extension.kind == CB_EXTENSION_WITH_VALUE)
                extension.fill(texels + 4 * i, stride, &extension, value_of_texel(bar, i, width));
        }
        for (int k = 0; k < extension.dims; k++) stride *= extension.size[k] + 2 * border;
    }
}

void set_attributes(const COLORBAR *bar, GRAPHICDEVICE *dev, int filter)
{
    const int mode = bar->oor_mode;
    const bool repeats = mode == CB_OOR_NONE_REPEAT || mode == CB_OOR_REPEAT;
    if (mode >= CB_OOR_NONE_CLAMP && mode <= CB_OOR_MINMAX)
        g_texture_set_attribute(dev, G_TEXTURE_WRAP_X, bar->texture,
                                repeats ? G_TEXTURE_REPEAT : G_TEXTURE_BEST_CLAMP);
    for (int function : {G_TEXTURE_MIN_FILTER, G_TEXTURE_MAG_FILTER})
        dev->texture_attribute(G_MODE_SET, function, bar->texture, &filter);
    g_texture_set_label(bar->texture, "colorbar", "colorbar texture");
}

// Maps a coordinate from lo to lo + range onto 0 to 1.
void scale_coordinate(double matrix[16], int coordinate, double lo, double range)
{
    if (!std::isnormal(range)) range = 1;
    matrix[5 * coordinate] = 1 / range;
    matrix[12 + coordinate] = -lo / range;
}

// Answers the first coordinate that is free.
int number_coordinates(const COLORBAR *bar)
{
    int next = 1;
    for (CB_TEXTURE_EXTENSION &extension : Extensions{bar}) {
        extension.first_coord = next;
        next += extension.dims;
    }
    return next;
}

void bring_up_to_date(COLORBAR *bar, GRAPHICDEVICE *dev)
{
    if (bar->texture_flags & CB_TEXTURE_OUTDATED) g_colorbar_update_texture(bar, dev);
    if (bar->texture_flags & CB_TMATRIX_OUTDATED) g_colorbar_update_tmatrix(bar, dev);
}

} // namespace

void g_colorbar_update_texture(COLORBAR *bar, GRAPHICDEVICE *dev)
try {
    if (bar->texture) dev->remove_texture(bar->texture);
    const bool clamps = bar->oor_mode == CB_OOR_NONE_CLAMP || bar->oor_mode == CB_OOR_CLAMP;
    const bool nearest = clamps && bar->texture_flags & CB_TEXTURE_NEAREST;
    const int border = nearest || bar->texture_flags & CB_TEXTURE_NO_BORDER ? 0 : 1;

    int sizes[most_coordinates] = {texel_count(bar, dev), 1, 1}, dimension = 1;
    for (const CB_TEXTURE_EXTENSION &extension : Extensions{bar})
        for (int k = 0; k < extension.dims; k++) sizes[dimension++] = extension.size[k];
    size_t count = 1;
    for (int k = 0; k < dimension; k++) count *= sizes[k] + 2 * border;
    std::vector<float> texels(4 * count);
    fill_colors(bar, texels.data(), sizes[0] + 2 * border);
    fill_extensions(bar, texels.data(), sizes[0] + 2 * border, border);

    const int caches = TEXTURE_USES_LISTS | TEXTURE_USES_OBJECT;
    const int flags = TEXTURE_KEEPS_DATA | (colorbar_settings().disable_displaylists ? 0 : caches);
    const int handle = dev->add_texture(dimension, sizes[0], sizes[1], sizes[2], border, 4, G_RGBA,
                                        G_TEXTURE_FLOAT, bar, flags, texels.data());
    bar->texture = std::max(handle, 0);
    if (bar->texture)
        set_attributes(bar, dev, nearest ? G_TEXTURE_NEAREST_MODE : G_TEXTURE_LINEAR_MODE);
    bar->texture_flags = (bar->texture_flags & ~CB_TEXTURE_OUTDATED) | CB_TMATRIX_OUTDATED;
} catch (...) {
    without_memory(__func__);
}

void g_colorbar_get_texture_matrix(const COLORBAR *bar, GRAPHICDEVICE *, double matrix[16])
{
    for (int i = 0; i < 16; i++) matrix[i] = i % 5 == 0;
    scale_coordinate(matrix, 0, bar->min, bar->max - bar->min);
    for (const CB_TEXTURE_EXTENSION &extension : Extensions{bar})
        for (int k = 0; k < extension.dims; k++)
            scale_coordinate(matrix, extension.first_coord + k, extension.lo[k],
                             extension.range[k]);
}

void g_colorbar_update_tmatrix(COLORBAR *bar, GRAPHICDEVICE *dev)
{
    double matrix[16];
    g_colorbar_get_texture_matrix(bar, dev, matrix);
    if (bar->texture) g_texture_transform(G_MODE_SET, bar->texture, matrix);
    bar->texture_flags &= ~CB_TMATRIX_OUTDATED;
}

int g_colorbar_get_texture(COLORBAR *bar, GRAPHICDEVICE *dev)
{
    // The device that asked last may have had no textures.
    if (!bar->texture) bar->texture_flags |= CB_TEXTURE_OUTDATED;
    bring_up_to_date(bar, dev);
    return bar->texture;
}

int g_colorbar_get_texture_coord(COLORBAR *bar, GRAPHICDEVICE *dev, double value,
                                 double coordinate[3])
{
    bring_up_to_date(bar, dev);
    coordinate[0] = std::isnan(value) ? bar->min : value;
    coordinate[1] = coordinate[2] = 0;
    return value >= std::min(bar->min, bar->max) && value <= std::max(bar->min, bar->max);
}

/// Adds a copy of the extension to the bar's texture and stores its first coordinate. Answers NULL
/// when one with the same fill function is there, whose coordinate is stored then, or when there
/// would be more than three coordinates (-1).
extern "C" void *colorbar_add_texture_extension(const CB_TEXTURE_EXTENSION *extension,
                                                int *coordinate)
{
    ZL_RECEIVER(COLORBAR);
    if (!extension || !coordinate) return self.fail("colorbar_add_texture_extension: NULL pointer");
    *coordinate = -1;
    if (const CB_TEXTURE_EXTENSION *known = Extensions{self}.find(extension->fill)) {
        *coordinate = known->first_coord;
        return self.done(nullptr);
    }
    const int next = number_coordinates(self), dims = extension->dims;
    if (dims > most_coordinates - next) return self.done(nullptr);
    if (dims < 1 || extension->size[0] < 1 || extension->size[dims - 1] < 1 || !extension->fill)
        return self.fail("colorbar_add_texture_extension: the extension has no texels");
    resize_array(self->extensions, self->extension_count, self->extension_count + 1, *extension);
    *coordinate = self->extensions[self->extension_count++].first_coord = next;
    self->texture_flags |= CB_TEXTURE_OUTDATED;
    return self.done();
}
ZL_METHOD(Colorbar, "add-texture-extension", colorbar_add_texture_extension, 0);

/// Removes the extension with this fill function; NULL when there is none. The coordinates of
/// another one may change.
extern "C" void *colorbar_remove_texture_extension(CB_TEXTURE_FILL fill)
{
    ZL_RECEIVER(COLORBAR);
    CB_TEXTURE_EXTENSION *found = Extensions{self}.find(fill);
    if (!found) return self.done(nullptr);
    const int last = --self->extension_count;
    *found = self->extensions[last];
    resize_array(self->extensions, last + 1, last, {});
    number_coordinates(self);
    self->texture_flags |= CB_TEXTURE_OUTDATED;
    return self.done();
}
ZL_METHOD(Colorbar, "remove-texture-extension", colorbar_remove_texture_extension, 0);

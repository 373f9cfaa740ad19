// The formats of image files: Targa, PPM and SGI RGB.
#include <unistd.h>

#include <climits>
#include <utility>

#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "projects/tools/images/images.hh"
#include "zolpa/widgets/checkbox.h"

using namespace zl;
using images::channel_of;

CLASS *Imgfile_rgb, *Imgfile_tga, *Imgfile_ppm;

namespace
{

int rawppm = 1;
ITEM *rawppmbox;

struct {
    int interlaced, alpha;
    ITEM *options;
} rgb_state;

// What the "open" of each format does.
template <class Writer>
bool open_format(Writer *writer, const char *extension, const char *prefix, int pixel_type,
                 int width, int height)
{
    if (pixel_type != 1 && pixel_type != 2)
        return error(("imgfile-" + std::string(extension + 1) + "-open: unknown type").c_str());
    if (!send(writer, "^open", prefix, pixel_type, width, height)) return false;
    writer->extension = extension;
    return true;
}

bool fits_16_bits(int width, int height)
{
    return (width <= USHRT_MAX && height <= USHRT_MAX) ||
           error("imgfile: too large for this format");
}

// Three bytes for each pixel: the high ones of these channels.
template <class Writer>
bool write_bytes(Writer *writer, const void *pixels, int count, std::initializer_list<int> channels)
{
    if (!writer->file || !pixels) return false;
    const int shift = 8 * (writer->bytes_per_channel - 1);
    for (int i = 0; i < count; i++)
        for (int channel : channels)
            putc_unlocked(channel_of(writer, pixels, i, channel) >> shift, writer->file);
    return !ferror(writer->file);
}

} // namespace

// ---- Targa

extern "C" void *imgfile_tga_open(const char *prefix, int pixel_type, int width, int height)
{
    ZL_RECEIVER(IMGFILE);
    return self.done_if(fits_16_bits(width, height) &&
                        open_format<IMGFILE>(self, ".tga", prefix, pixel_type, width, height));
}
ZL_PROJECT_METHOD("images", Imgfile_tga, "open", imgfile_tga_open, 0);

extern "C" void *imgfile_tga_start_image()
{
    ZL_RECEIVER(IMGFILE);
    if (!send(self, "^start-image")) return self.done(nullptr);
    constexpr int true_color = 2, bits = 24;
    const int width = self->width, height = self->height;
    for (int byte : {0, 0, true_color, 0, 0, 0, 0, 0, 0, 0, 0, 0, width & 255, width >> 8,
                     height & 255, height >> 8, bits, 0})
        putc(byte, self->file);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile_tga, "start-image", imgfile_tga_start_image, 0);

extern "C" void *imgfile_tga_put_data(const void *pixels, int count)
{
    ZL_RECEIVER(IMGFILE);
    return self.done_if(write_bytes<IMGFILE>(self, pixels, count, {2, 1, 0}));
}
ZL_PROJECT_METHOD("images", Imgfile_tga, "put-data", imgfile_tga_put_data, 0);

// ---- PPM

extern "C" void *imgfile_ppm_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    IMGFILE_PPM *writer = send(self, "^new-instance", name);
    if (writer) writer->raw = rawppm;
    return self.done(writer);
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "new-instance", imgfile_ppm_new_instance, 0);

extern "C" void *imgfile_ppm_open(const char *prefix, int pixel_type, int width, int height)
{
    ZL_RECEIVER(IMGFILE_PPM);
    if (pixel_type == 2) self->raw = 0;
    return self.done_if(open_format<IMGFILE_PPM>(self, ".ppm", prefix, pixel_type, width, height));
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "open", imgfile_ppm_open, 0);

extern "C" void *imgfile_ppm_start_image()
{
    ZL_RECEIVER(IMGFILE_PPM);
    if (!send(self, "^start-image")) return self.done(nullptr);
    fprintf(self->file, "P%s\n# Created by ZOLPA\n%d %d\n%d\n", self->raw ? "6" : "3", self->width,
            self->height, (1 << 8 * self->bytes_per_channel) - 1);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "start-image", imgfile_ppm_start_image, 0);

extern "C" void *imgfile_ppm_put_data(const void *pixels, int count)
{
    ZL_RECEIVER(IMGFILE_PPM);
    const IMGFILE_PPM *writer = self;
    if (writer->raw) return self.done_if(write_bytes(writer, pixels, count, {0, 1, 2}));
    if (!writer->file || !pixels) return self.done(nullptr);
    for (int i = 0; i < count; i++)
        fprintf(writer->file, "%u %u %u\n", channel_of(writer, pixels, i, 0),
                channel_of(writer, pixels, i, 1), channel_of(writer, pixels, i, 2));
    return self.done_if(!ferror(writer->file));
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "put-data", imgfile_ppm_put_data, 0);

extern "C" void *imgfile_ppm_get_direction(int *direction)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (direction) *direction = IMGFILE_TOP_FIRST;
    return self.done_if(direction);
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "get-direction", imgfile_ppm_get_direction, 0);

extern "C" void *imgfile_ppm_start_configure(GROUP *panel)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!rawppmbox)
        watch(rawppmbox, new_item(Checkbox, I_Name, "raw ppm", I_Var, &rawppm, I_Expert, I_RSizeX,
                                  1.0, I_SizeY, 1.0, I_Redraw, 0, I_End));
    return self.done(send(self, "add-config-item", panel, rawppmbox));
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "start-configure", imgfile_ppm_start_configure, 0);

extern "C" void *imgfile_ppm_end_configure(GROUP *panel)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "rem-config-item", panel, rawppmbox));
}
ZL_PROJECT_METHOD("images", Imgfile_ppm, "end-configure", imgfile_ppm_end_configure, 0);

// ---- SGI RGB

namespace
{

// Half an image is of no use to anybody.
bool close_image(IMGFILE_RGB *writer)
{
    if (!writer->image) return true;
    const bool has_all_rows = writer->rows_written == writer->height;
    if (irgb_close_write(std::exchange(writer->image, nullptr)) && has_all_rows) return true;
    unlink(writer->file_name);
    return error("rgb-end-image: error closing file");
}

// An interlaced file has the even rows in its lower half.
template <class Value> bool write_row(IMGFILE_RGB *writer, const Value *pixels)
{
    const int number = writer->rows_written;
    if (number >= writer->height) return false;
    const int row =
        writer->interlaced ? number / 2 + number % 2 * ((writer->height + 1) / 2) : number;
    std::vector<Value> values(writer->width);
    for (int channel = 0; channel < writer->image->zsize; channel++) {
        for (int x = 0; x < writer->width; x++) values[x] = pixels[4 * x + channel];
        if (!irgb_write(writer->image, row, channel, values.data())) return false;
    }
    writer->rows_written++;
    return true;
}

ITEM *rgb_option(const char *name, const char *label, int *flag, const char *help)
{
    return new_item(Checkbox, I_Name, name, I_Label, label, I_Var, flag, I_HelpText, help, I_RSizeX,
                    0.5, I_SizeY, 1.0, I_Expert, I_Redraw, 0, I_End);
}

} // namespace

extern "C" void *imgfile_rgb_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    IMGFILE_RGB *writer = send(self, "^new-instance", name);
    if (!writer) return self.done(nullptr);
    writer->interlaced = rgb_state.interlaced;
    writer->alpha = rgb_state.alpha;
    return self.done(writer);
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "new-instance", imgfile_rgb_new_instance, 0);

extern "C" void *imgfile_rgb_free()
{
    ZL_RECEIVER(IMGFILE_RGB);
    close_image(self);
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "free", imgfile_rgb_free, 0);

extern "C" void *imgfile_rgb_open(const char *prefix, int pixel_type, int width, int height)
{
    ZL_RECEIVER(IMGFILE_RGB);
    close_image(self);
    return self.done_if(fits_16_bits(width, height) &&
                        open_format<IMGFILE_RGB>(self, ".rgb", prefix, pixel_type, width, height));
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "open", imgfile_rgb_open, 0);

extern "C" void *imgfile_rgb_start_image()
{
    ZL_RECEIVER(IMGFILE_RGB);
    if (self->image) return self.fail("imgfile_rgb_start_image: file still open");
    if (!send(self, "new-filename")) return self.done(nullptr);
    self->image = irgb_open_write(self->file_name, self->bytes_per_channel, 3, self->width,
                                  self->height, self->alpha ? 4 : 3, "zolpa output");
    self->rows_written = 0;
    if (self->image) return self.done();
    unlink(self->file_name); // the name was free
    return self.fail("rgb-start-image: can't open rgb file");
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "start-image", imgfile_rgb_start_image, 0);

extern "C" void *imgfile_rgb_put_data(const void *pixels, int count)
{
    ZL_RECEIVER(IMGFILE_RGB);
    bool is_written = self->image && pixels && count >= 0 && count % self->width == 0;
    for (size_t first = 0; is_written && first < size_t(count); first += self->width)
        is_written = self->pixel_type == 1
                         ? write_row(self, static_cast<const unsigned char *>(pixels) + 4 * first)
                         : write_row(self, static_cast<const unsigned short *>(pixels) + 4 * first);
    return self.done_if(is_written);
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "put-data", imgfile_rgb_put_data, 0);

extern "C" void *imgfile_rgb_end_image()
{
    ZL_RECEIVER(IMGFILE_RGB);
    if (!self->image) return self.fail("imgfile_rgb_start_image: file not open");
    return self.done_if(close_image(self));
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "end-image", imgfile_rgb_end_image, 0);

extern "C" void *imgfile_rgb_close()
{
    ZL_RECEIVER(IMGFILE_RGB);
    const bool is_closed = close_image(self);
    return self.done_if(send(self, "^close") && is_closed);
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "close", imgfile_rgb_close, 0);

extern "C" void *imgfile_rgb_start_configure(GROUP *panel)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!rgb_state.options) {
        ITEM *interlaced = rgb_option("cb-interlaced", "interlaced", &rgb_state.interlaced,
                                      "save as interlaced RGB file");
        ITEM *alpha =
            rgb_option("cb-alpha", "alpha", &rgb_state.alpha, "include alpha channel in RGB file");
        watch(rgb_state.options,
              new_item(Group, I_Name, "g-config-rgb", I_RSizeX, 1.0, I_SizeY, 1.0, I_FillMode,
                       mfNorthWest, I_Item, interlaced, I_Item, alpha, I_End));
    }
    return self.done(send(self, "add-config-item", panel, rgb_state.options));
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "start-configure", imgfile_rgb_start_configure, 0);

extern "C" void *imgfile_rgb_end_configure(GROUP *panel)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "rem-config-item", panel, rgb_state.options));
}
ZL_PROJECT_METHOD("images", Imgfile_rgb, "end-configure", imgfile_rgb_end_configure, 0);

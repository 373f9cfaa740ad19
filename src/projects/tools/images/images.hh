// What the files of the project "images" share.
#pragma once

#include <vector>

#include "zolpa/devices/image_files.h"

struct IMGFILE_PPM {
    IMGFILE_FIELDS
    int raw; // bytes instead of digits
};

struct IMGFILE_RGB {
    IMGFILE_FIELDS
    IRGB_FILE *image; // NULL between images
    int rows_written;
    int interlaced, alpha;
};

namespace zl::images
{

// In the order in which they were made.
std::vector<CLASS *> formats();

// Puts the beginning of the file names into the panel.
void show_prefix(const char *prefix);

// Of the pixel at an index, the channel 0 to 3.
template <class Writer>
unsigned channel_of(const Writer *writer, const void *pixels, size_t index, int channel)
{
    return writer->pixel_type == 1
               ? static_cast<const unsigned char *>(pixels)[4 * index + channel]
               : static_cast<const unsigned short *>(pixels)[4 * index + channel];
}

} // namespace zl::images

// Texels lie in images whose sides are powers of two, with the picture in the first corner.
#pragma once

#include "zolpa/devices/texture.h"

namespace zl
{

// Bytes of the picture with its border, without the padding.
long picture_size(const TEXTURE_ENTRY &entry);

// Copies the rows of a picture to their places in a padded image, or back.
void copy_rows(const TEXTURE_ENTRY &entry, void *target, const void *source, bool to_padded);

} // namespace zl

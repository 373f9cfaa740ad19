// What the files of the texture editor share.
#pragma once

#include "zolpa/devices/texture.h"
#include "zolpa/projects/opengl_tools.h"

namespace zl::texedit
{

// NULL for a handle that is not in use.
inline TEXTURE_ENTRY *texture_of(int handle)
{
    return g_texture_check_handle(handle) ? g_global_textures + handle : nullptr;
}

// ---- texture_properties.cc: the menu "props"

void add_properties(GROUP *menu, TEXTURE_EDITOR *editor, CONTROLDEVICE *device);
// Without a texture the texts are empty, and the choices stay.
void show_properties(GROUP *menu, const TEXTURE_ENTRY *texture);
// The attribute that a choice button of this name sets, or -1.
int attribute_of_button(const char *name);

// ---- texture_dump.cc

// Writes the first image of the texture to texdump.asc, as an array in C.
bool dump_texture(int handle);

} // namespace zl::texedit

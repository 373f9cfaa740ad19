// What the OpenGL implementation offers, and which renderers need care.
#include <cstdio>
#include <cstring>
#include <string_view>

#include "devices/opengl/ogl.hh"

using namespace zl::ogl;

namespace
{

struct KnownExtension {
    int bit;
    const char *name;
    bool used; // by this library
};

constexpr KnownExtension known_extensions[] = {
    {proxy_textures, "GL_EXT_texture", false},
    {textures_3d, "GL_EXT_texture3D", true},
    {0x04, "GL_EXT_copy_texture", false},
    {0x08, "GL_EXT_subtexture", false},
    {texture_objects, "GL_EXT_texture_object", true},
    {edge_clamp, "GL_SGIS_texture_edge_clamp", true},
    {border_clamp, "GL_SGIS_texture_border_clamp", false},
    {blend_logic_op, "GL_EXT_blend_logic_op", true},
};

constexpr const char *float_note = "float texture workaround enabled";

Workaround workaround_of_sgi(std::string_view renderer, std::string_view version)
{
    size_t blank = version.find(' ');
    bool old_system = blank != version.npos && version.substr(blank) == " Irix 6.3";
    if (renderer == "CRIME" && old_system) {
        fprintf(stderr, "note: %s\n", float_note);
        return float_textures_as_bytes;
    }
    if (renderer == "IMPACT/1/1/1") {
        fprintf(stderr, "note: (bi)linear interpolated textures may be incorrect when clamped\n");
        return no_texture_objects;
    }
    if (renderer == "IRL/S/1/64/4") {
        fprintf(stderr, "note: textures with border will be incorrect\n");
        return wrong_texture_borders;
    }
    return no_workaround;
}

bool is_software(std::string_view vendor, std::string_view renderer)
{
    return vendor == "Brian Paul" || renderer.starts_with("llvmpipe") ||
           renderer.starts_with("softpipe");
}

} // namespace

int g_oglext_query_extension(const char *extensions, const char *name)
{
    if (!extensions) {
        fprintf(stderr, "Extensions string not present!\n");
        return 0;
    }
    size_t length = strlen(name);
    for (const char *word = extensions; *(word += strspn(word, " "));) {
        size_t word_length = strcspn(word, " ");
        if (word_length == length && !memcmp(word, name, length)) return 1;
        word += word_length;
    }
    return 0;
}

// For modules that use OpenGL themselves. Answers 1, or 0 when the server lacks the extension, or
// -1 when this library does not use it.
int g_oglext_check_for_extension(int bit, const char *name, int verbose)
{
    const OGL_INFO *info = current_info_ogl;
    bool used = info && info->library_extensions & bit;
    if (used && info->server_extensions & bit) return 1;
    if (verbose)
        fprintf(stderr, "grdev_ogl: \"%s\" is not supported by %s\n", name,
                used ? "the server" : "this library");
    return used ? 0 : -1;
}

void zl::ogl::find_extensions(OGL_INFO &info)
{
    info.server_extensions = info.library_extensions = 0;
    int found = 0;
    for (const KnownExtension &extension : known_extensions) {
        if (extension.used) info.library_extensions |= extension.bit;
        if (!g_oglext_query_extension(info.extensions.c_str(), extension.name)) continue;
        info.server_extensions |= extension.bit;
        found++;
    }
    printf("%d usable OpenGL extensions found on server\n", found);
}

int zl::ogl::find_workaround(const OGL_INFO &info)
{
    std::string_view vendor = info.vendor, renderer = info.renderer;
    if (vendor == "SGI") return workaround_of_sgi(renderer, info.version);
    if (vendor == "NVIDIA Corporation") return nvidia;
    if (vendor == "Precision Insight, Inc." && renderer.starts_with("Mesa DRI Voodoo"))
        return no_1d_textures;
    if (vendor == "Brian Paul" && renderer.starts_with("Mesa NVIDIA RIVA")) {
        fprintf(stderr, "note: line smooth permanently disabled, %s\n", float_note);
        return no_smooth_lines;
    }
    if (!is_software(vendor, renderer)) return no_workaround;
    fprintf(stderr, "note: (probably) using slow software OpenGL renderer\n");
    return slow_software;
}

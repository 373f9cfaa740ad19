// Textures of the OpenGL device. The table of textures knows what each one is; this file sends it
// to OpenGL when it is begun, as far as it changed since.
//
// A texture made with TEXTURE_USES_OBJECT or TEXTURE_USES_LISTS stays in OpenGL. Others share one
// place there, and need TEXTURE_KEEPS_DATA, or new texels, after another texture was in use.
#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

#include "devices/opengl/ogl.hh"
#include "devices/textures/texture_image.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"

using namespace zl::ogl;

namespace
{

constexpr GLenum targets[] = {0, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D};
constexpr GLenum color_formats[] = {GL_COLOR_INDEX, GL_RED,       GL_GREEN,
                                    GL_BLUE,        GL_ALPHA,     GL_RGB,
                                    GL_RGBA,        GL_LUMINANCE, GL_LUMINANCE_ALPHA};
constexpr GLenum data_formats[] = {GL_UNSIGNED_BYTE, GL_BYTE, GL_UNSIGNED_SHORT, GL_SHORT,
                                   GL_UNSIGNED_INT,  GL_INT,  GL_FLOAT,          GL_FLOAT};
constexpr GLint filters[] = {GL_NEAREST,
                             GL_LINEAR,
                             GL_NEAREST_MIPMAP_NEAREST,
                             GL_LINEAR_MIPMAP_NEAREST,
                             GL_NEAREST_MIPMAP_LINEAR,
                             GL_LINEAR_MIPMAP_LINEAR};

GLenum enabled_target;    // 0 when no texture is in use
OGL_INFO *texture_window; // whose objects stand in the table of textures, or NULL

TEXTURE_ENTRY *entry_of(int handle)
{
    return g_texture_check_handle(handle) ? &g_global_textures[handle] : nullptr;
}

// The texture that has the texels: a child uses those of its parent.
TEXTURE_ENTRY &physical(const TEXTURE_ENTRY &entry)
{
    return g_global_textures[g_texture_get_phys_handle(entry.handle)];
}

GLenum target_of(const TEXTURE_ENTRY &entry)
{
    return targets[std::clamp(entry.dimension, 1, 3)];
}

bool has_place_of_its_own(const TEXTURE_ENTRY &entry)
{
    return entry.flags & (TEXTURE_USES_OBJECT | TEXTURE_USES_LISTS) &&
           usable(*current_info_ogl, texture_objects);
}

void use_target(GLenum target)
{
    if (enabled_target) glDisable(enabled_target);
    enabled_target = target;
    if (target) glEnable(target);
}

void bind(TEXTURE_ENTRY &entry)
{
    if (!entry.texture_object && has_place_of_its_own(entry)) {
        GLuint object;
        glGenTextures(1, &object);
        entry.texture_object = int(object);
    }
    glBindTexture(target_of(entry), entry.texture_object);
}

// ---- sending

void send_colormap(const TEXTURE_ENTRY &entry)
{
    glPixelTransferi(GL_MAP_COLOR, 0);
    glPixelTransferi(GL_INDEX_SHIFT, 0);
    glPixelTransferi(GL_INDEX_OFFSET, 0);
    int size = entry.colormap_entries;
    glPixelMapfv(GL_PIXEL_MAP_I_TO_R, size, entry.colormap_red);
    glPixelMapfv(GL_PIXEL_MAP_I_TO_G, size, entry.colormap_green);
    glPixelMapfv(GL_PIXEL_MAP_I_TO_B, size, entry.colormap_blue);
    glPixelMapfv(GL_PIXEL_MAP_I_TO_A, size, entry.colormap_alpha);
}

// OpenGL gets the picture alone: when the texture repeats itself the padding would show.
void send_image(TEXTURE_ENTRY &entry, const void *texels)
{
    if (entry.state & TEXTURE_HAS_COLORMAP) send_colormap(entry);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    std::vector<char> picture;
    if (!(entry.state & TEXTURE_SIZE_IDENTITY)) {
        picture.resize(zl::picture_size(entry));
        zl::copy_rows(entry, picture.data(), texels, false);
        texels = picture.data();
    }
    int rim = 2 * entry.border;
    int width = entry.width + rim, height = entry.height + rim, depth = entry.depth + rim;
    GLenum format = color_formats[entry.format], type = data_formats[entry.type];
    switch (entry.dimension) {
    case 1:
        glTexImage1D(GL_TEXTURE_1D, 0, entry.internal_format, width, entry.border, format, type,
                     texels);
        break;
    case 2:
        glTexImage2D(GL_TEXTURE_2D, 0, entry.internal_format, width, height, entry.border, format,
                     type, texels);
        break;
    case 3:
        glTexImage3D(GL_TEXTURE_3D, 0, entry.internal_format, width, height, depth, entry.border,
                     format, type, texels);
    }
    entry.state &= ~TEXTURE_RESIZED;
}

GLint wrap_mode(int code)
{
    bool at_edge = usable(*current_info_ogl, edge_clamp);
    if (code == G_TEXTURE_REPEAT) return GL_REPEAT;
    bool wants_edge = code == G_TEXTURE_EDGE_CLAMP || code == G_TEXTURE_BEST_CLAMP;
    return wants_edge && at_edge ? GL_CLAMP_TO_EDGE : GL_CLAMP;
}

void send_parameters(const TEXTURE_ENTRY &entry)
{
    GLenum target = target_of(entry);
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, filters[entry.min_filter]);
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, filters[entry.mag_filter]);
    glTexParameteri(target, GL_TEXTURE_WRAP_S, wrap_mode(entry.wrap_x));
    if (entry.dimension > 1) glTexParameteri(target, GL_TEXTURE_WRAP_T, wrap_mode(entry.wrap_y));
    if (entry.dimension > 2) glTexParameteri(target, GL_TEXTURE_WRAP_R, wrap_mode(entry.wrap_z));
    float color[4];
    std::copy_n(entry.border_color, 4, color);
    glTexParameterfv(target, GL_TEXTURE_BORDER_COLOR, color);
}

GLint environment_mode(const TEXTURE_ENTRY &entry)
{
    switch (entry.mode) {
    case G_TEXTURE_BLEND_MODE:
        return GL_BLEND;
    case G_TEXTURE_MODULATE_MODE:
        return GL_MODULATE;
    case G_TEXTURE_REPLACE_MODE:
        return GL_REPLACE;
    case G_TEXTURE_ADD_MODE:
        return GL_ADD;
    }
    // A decal is defined for colours only.
    bool colored = entry.format == G_RGB || entry.format == G_RGBA || entry.format == G_COLOR_INDEX;
    return colored ? GL_DECAL : GL_REPLACE;
}

void send_environment(const TEXTURE_ENTRY &entry)
{
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, environment_mode(entry));
    float color[4];
    std::copy_n(entry.env_color, 4, color);
    glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, color);
}

// Sends what changed. `texels` are those of the physical texture, or NULL when there are none.
// Answers whether the texture has its image.
bool update_texture(TEXTURE_ENTRY &entry, const void *texels)
{
    constexpr int any = TEXTURE_RELOAD | TEXTURE_REPLAY;
    TEXTURE_ENTRY &image = physical(entry);
    bool kept = has_place_of_its_own(image);
    bool complete = true;
    bind(image);
    int needed = kept ? TEXTURE_RELOAD : any; // what another texture may have replaced
    bool new_image = (image.image_outdated | image.colormap_outdated) & needed;
    if (new_image && texels) send_image(image, texels);
    if (new_image && !texels) complete = kept && !(image.state & TEXTURE_RESIZED);
    bool new_parameters = image.parameters_outdated & needed;
    if (new_parameters) send_parameters(image);
    if (image.min_filter > G_TEXTURE_LINEAR_MODE && (new_image || new_parameters) && complete)
        glGenerateMipmap(target_of(image));
    if (image.parameters_outdated & any) send_environment(image);
    if (entry.matrix_outdated & any) send_texture_matrix(entry);
    if (complete) image.image_outdated &= ~any;
    image.colormap_outdated &= ~any;
    image.parameters_outdated &= ~any;
    entry.matrix_outdated &= ~any;
    return complete;
}

// ---- texels

void *convert_texels(const TEXTURE_ENTRY &entry, const void *data)
{
    int rim = 2 * entry.border;
    return g_texture_convert(entry.width + rim, entry.dimension > 1 ? entry.height + rim : 1,
                             entry.dimension > 2 ? entry.depth + rim : 1, entry.components,
                             entry.components, entry.user_format, entry.format, entry.user_type,
                             entry.type, data);
}

// A copy of the texels as OpenGL takes them, with the entry's data size.
void *device_texels(const TEXTURE_ENTRY &entry, const void *data)
{
    void *converted = nullptr, *texels = nullptr;
    if (entry.type != entry.user_type) {
        data = converted = convert_texels(entry, data);
        if (!data) return nullptr;
    }
    bool reshaped = g_texture_reshape(entry.handle, data, &texels);
    if (!reshaped && entry.state & TEXTURE_SIZE_IDENTITY)
        if ((texels = g_mem_alloc(entry.data_size))) memcpy(texels, data, entry.data_size);
    if (converted) g_mem_free(converted, MEM_UNKNOWN_SIZE);
    return texels;
}

} // namespace

bool zl::ogl::texture_in_use()
{
    return enabled_target;
}

// OpenGL keeps the textures of each window apart. Those that went to another one, or changed there,
// are sent when they are begun.
void zl::ogl::use_textures_of(OGL_INFO *info)
{
    if (info == texture_window) return;
    const std::span entries(g_global_textures, global_texture_count);
    for (OGL_INFO *window : {info, texture_window})
        if (window) window->texture_objects.resize(entries.size());
    for (size_t handle = 0; handle < entries.size(); handle++) {
        TEXTURE_ENTRY &entry = entries[handle];
        if (texture_window) texture_window->texture_objects[handle] = entry.texture_object;
        entry.texture_object = info ? info->texture_objects[handle] : 0;
        entry.image_outdated |= TEXTURE_RELOAD;
        entry.parameters_outdated |= TEXTURE_RELOAD;
    }
    texture_window = info;
    g_texture_invalidate_current_texture();
}

void zl::ogl::forget_textures_of(const OGL_INFO &info)
{
    if (&info == texture_window) use_textures_of(nullptr);
}

void zl::ogl::send_texture_matrix(const TEXTURE_ENTRY &entry)
{
    glMatrixMode(GL_TEXTURE);
    glLoadMatrixd(entry.texture_matrix[0]);
    glMatrixMode(GL_MODELVIEW);
}

int g_ogl_add_texture(int dimension, int width, int height, int depth, int border, int components,
                      int format, int type, void *context, int flags, const void *data)
{
    if (!current_info_ogl) return -1;
    const OGL_INFO &info = *current_info_ogl;
    if (dimension < 1 || dimension > 3 || format < 0 || format > G_LUMINANCE_ALPHA || type < 0 ||
        type > G_TEXTURE_DOUBLE) {
        zl::error("g_ogl_add_texture: unknown dimension or format");
        return -1;
    }
    if (dimension == 1 &&
        (info.workaround == no_smooth_lines || info.workaround == no_1d_textures)) {
        dimension = 2;
        height = 1;
    }
    if (flags & TEXTURE_IS_PROXY && !usable(info, proxy_textures)) return -2;
    if (dimension == 3 && !usable(info, textures_3d)) return -1;
    if (flags & TEXTURE_USES_OBJECT && info.workaround == no_texture_objects)
        flags = (flags & ~TEXTURE_USES_OBJECT) | TEXTURE_KEEPS_DATA;

    int device_type = type;
    if (type == G_TEXTURE_FLOAT && info.workaround == float_textures_as_bytes)
        flags |= TEXTURE_FLOAT_AS_CHAR;
    if (type != G_TEXTURE_FLOAT) flags &= ~TEXTURE_FLOAT_AS_CHAR;
    if (flags & TEXTURE_FLOAT_AS_CHAR) device_type = G_TEXTURE_UNSIGNED_CHAR;
    if (type == G_TEXTURE_DOUBLE) device_type = G_TEXTURE_FLOAT; // OpenGL takes no doubles

    int handle = g_texture_get_handle();
    if (handle < 0) return -1;
    g_texture_init_texture(handle, dimension, width, height, depth, border,
                           color_format_size[format], format, format, device_type, type, context,
                           flags, data);
    // An index has one component, the colours that it stands for have four.
    g_global_textures[handle].internal_format = format == G_COLOR_INDEX ? GL_RGBA : components;
    g_global_textures[handle].state |= TEXTURE_RESIZED;
    if (data) g_ogl_set_texture_data(handle, data);
    return handle;
}

int g_ogl_set_texture_data(int handle, const void *data)
try {
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!current_info_ogl || !entry || !data) return 0;
    flush_draw();
    TEXTURE_ENTRY &image = physical(*entry);
    void *texels = device_texels(image, data);
    if (!texels) return 0;
    if (image.data) g_mem_free(image.data, image.data_size);
    // Another colour map needs the texels again.
    bool keeps = image.flags & TEXTURE_KEEPS_DATA || image.state & TEXTURE_HAS_COLORMAP;
    image.data = keeps ? texels : nullptr;
    const auto free_texels = [&image](void *unused) { g_mem_free(unused, image.data_size); };
    const std::unique_ptr<void, decltype(free_texels)> unused(keeps ? nullptr : texels,
                                                              free_texels);
    image.image_outdated |= TEXTURE_RELOAD;

    bool current =
        g_texture_is_current_texture(handle) || g_texture_get_current_texture() == handle;
    if (current && entry->state & TEXTURE_BEGUN) {
        update_texture(*entry, texels);
        use_target(target_of(image));
    } else if (has_place_of_its_own(image)) {
        bind(image);
        send_image(image, texels);
        if (image.min_filter > G_TEXTURE_LINEAR_MODE) glGenerateMipmap(target_of(image));
        image.image_outdated &= ~TEXTURE_RELOAD;
        if (TEXTURE_ENTRY *begun = entry_of(g_texture_get_current_texture()))
            bind(physical(*begun));
    }
    if (current) g_texture_current_data = image.data;
    return 1;
} catch (...) {
    return zl::without_memory(__func__);
}

int g_ogl_begin_texture(int handle)
try {
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!current_info_ogl || !entry) return 0;
    flush_draw();
    if (entry->state & TEXTURE_BEGUN) fprintf(stderr, "end_texture was not called\n");
    entry->state |= TEXTURE_BEGUN;
    TEXTURE_ENTRY &image = physical(*entry);
    if (g_texture_get_current_texture() != handle) {
        g_texture_set_current_texture(handle);
        for (int *outdated : {&image.parameters_outdated, &image.image_outdated,
                              &entry->matrix_outdated, &image.colormap_outdated})
            *outdated |= TEXTURE_REPLAY;
        if (!image.data && !image.texture_object) return 0; // the caller has to load the texels
    }
    g_texture_current_data = image.data;
    bool complete = update_texture(*entry, image.data);
    use_target(target_of(image));
    return complete;
} catch (...) {
    return zl::without_memory(__func__);
}

int g_ogl_end_texture(void)
{
    flush_draw();
    TEXTURE_ENTRY *entry = entry_of(g_texture_get_current_texture());
    if (!entry) {
        fprintf(stderr, "pointless call of end_texture()\n");
    } else if (!(entry->state & TEXTURE_BEGUN)) {
        fprintf(stderr, "end_texture called without a preceeding begin_texture\n");
    } else {
        entry->state &= ~TEXTURE_BEGUN;
        use_target(0);
    }
    return 0;
}

// Before another context is made current.
void g_ogl_invalidate_texture(void)
{
    if (TEXTURE_ENTRY *entry = entry_of(g_texture_get_current_texture()))
        if (entry->state & TEXTURE_BEGUN) g_ogl_end_texture();
    for (GLenum target : {GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D}) glBindTexture(target, 0);
    g_texture_invalidate_current_texture();
}

static void g_ogl_remove_lists(int handle)
{
    TEXTURE_ENTRY &entry = g_global_textures[handle];
    GLuint object = GLuint(entry.texture_object);
    if (object) glDeleteTextures(1, &object);
    entry.texture_object = 0;
    for (const INSTANCE *device = GraphicOgl->first_instance; device; device = device->next) {
        auto *info =
            static_cast<OGL_INFO *>(reinterpret_cast<const GRAPHICDEVICE *>(device)->dev_info);
        if (info && size_t(handle) < info->texture_objects.size())
            info->texture_objects[handle] = 0; // the handle will stand for another texture
    }
}

int g_ogl_remove_texture(int handle)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    if (g_texture_check_handle(handle) && g_texture_get_current_texture() == handle) use_target(0);
    return g_texture_remove_handle(handle, g_ogl_remove_lists);
}

int g_ogl_texture_colormap(int handle, int count, int type, const void *colors)
try {
    if (!current_info_ogl) return 0;
    flush_draw();
    if (!g_texture_set_colormap(handle, count, type, colors)) return 0;
    TEXTURE_ENTRY &entry = g_global_textures[handle];
    if (entry.state & TEXTURE_BEGUN) update_texture(entry, physical(entry).data);
    return 1;
} catch (...) {
    return zl::without_memory(__func__);
}

// ---- attributes

namespace
{

struct Choice {
    int TEXTURE_ENTRY::*field;
    int highest;
};

const Choice *choice_of(int function)
{
    static constexpr Choice choices[] = {
        {&TEXTURE_ENTRY::min_filter, 5}, {&TEXTURE_ENTRY::mag_filter, 1},
        {&TEXTURE_ENTRY::wrap_x, 4},     {&TEXTURE_ENTRY::wrap_y, 4},
        {&TEXTURE_ENTRY::wrap_z, 4},     {nullptr, 0},
        {&TEXTURE_ENTRY::mode, 4}};
    bool known = function >= 0 && function < int(std::size(choices)) && choices[function].field;
    return known ? &choices[function] : nullptr;
}

void set_choice(TEXTURE_ENTRY &entry, const Choice &choice, int value)
{
    int &field = entry.*choice.field;
    if (value < 0 || value > choice.highest || value == field) return;
    field = value;
    entry.parameters_outdated |= TEXTURE_RELOAD;
}

void set_color(TEXTURE_ENTRY &entry, VEC4 &field, const void *values)
{
    memcpy(field, values, sizeof(VEC4));
    entry.parameters_outdated |= TEXTURE_RELOAD;
}

// The base format, whatever number of bits is wanted: OpenGL chooses these well.
int internal_format(const TEXTURE_ENTRY &entry)
{
    switch (entry.format) {
    case G_ALPHA:
    case G_RGB:
    case G_RGBA:
    case G_LUMINANCE:
    case G_LUMINANCE_ALPHA:
        return int(color_formats[entry.format]);
    }
    return entry.internal_format;
}

void get_texels(const TEXTURE_ENTRY &entry, void *out)
{
    const TEXTURE_ENTRY &image = physical(entry);
    if (image.data) {
        memcpy(out, image.data, image.data_size);
    } else if (g_texture_get_current_texture() == entry.handle) {
        std::vector<char> picture(zl::picture_size(image));
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glGetTexImage(target_of(image), 0, color_formats[image.format], data_formats[image.type],
                      picture.data());
        memset(out, 0, image.data_size);
        zl::copy_rows(image, out, picture.data(), true);
    } else {
        memset(out, 0, image.data_size);
    }
}

bool get_attribute(const TEXTURE_ENTRY &entry, int function, void *values)
{
    if (const Choice *choice = choice_of(function))
        *static_cast<int *>(values) = entry.*choice->field;
    else if (function == G_TEXTURE_BORDER_COLOR)
        memcpy(values, entry.border_color, sizeof(VEC4));
    else if (function == G_TEXTURE_ENV_COLOR)
        memcpy(values, entry.env_color, sizeof(VEC4));
    else if (function == G_TEXTURE_MATRIX)
        memcpy(values, entry.texture_matrix, sizeof(MATRIX44));
    else if (function == G_TEXTURE_DATA)
        get_texels(entry, values);
    else
        return false;
    return true;
}

bool set_attribute(TEXTURE_ENTRY &entry, int function, const void *values)
{
    if (const Choice *choice = choice_of(function))
        set_choice(entry, *choice, *static_cast<const int *>(values));
    else if (function == G_TEXTURE_BORDER_COLOR)
        set_color(entry, entry.border_color, values);
    else if (function == G_TEXTURE_ENV_COLOR)
        set_color(entry, entry.env_color, values);
    else if (function == G_TEXTURE_MATRIX)
        memcpy(entry.texture_matrix, values, sizeof(MATRIX44));
    else if (function == G_TEXTURE_INTERNAL_FORMAT)
        entry.internal_format = internal_format(entry);
    else
        return false;
    return true;
}

} // namespace

int g_ogl_texture_attribute(int mode, int function, int handle, void *values)
try {
    if (!current_info_ogl) return 0;
    flush_draw();
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return zl::error("g_ogl_texture_attribute: invalid handle");
    if (mode != G_MODE_GET && mode != G_MODE_SET) {
        printf("g_ogl_texture_attribute: invalid mode %d for function %d", mode, function);
        return 0;
    }
    if (!values) return zl::error("g_ogl_texture_attribute: NULL data pointer");
    if (mode == G_MODE_SET && function == G_TEXTURE_DATA)
        return g_ogl_set_texture_data(handle, values);
    bool known = mode == G_MODE_GET ? get_attribute(*entry, function, values)
                                    : set_attribute(*entry, function, values);
    if (known && mode == G_MODE_SET && entry->state & TEXTURE_BEGUN)
        update_texture(*entry, physical(*entry).data);
    if (known) return 1;
    printf("g_ogl_texture_attribute: unknown function %d", function);
    return 0;
} catch (...) {
    return zl::without_memory(__func__);
}

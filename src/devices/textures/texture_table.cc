// The table of textures: what each texture is, whatever device draws it.
#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstring>

#include "devices/textures/texture_image.hh"
#include "kernel/system/error.hh"
#include "zolpa/devices/texture.h"
#include "zolpa/math/matrices.h"

TEXTURE_ENTRY *g_global_textures;
int global_texture_count;
int g_texture_current_handle = -1;
int g_glbl_previous_texture = -1;
void *g_texture_current_data;
const int data_format_size[8] = {1, 1, 2, 2, 4, 4, 4, 8};
const int color_format_size[9] = {1, 1, 1, 1, 1, 3, 4, 1, 2};

namespace
{

constexpr int table_step = 256;
constexpr int child_step = 16;
float default_colormap[] = {0, 1};

// The entry in use under a handle, or NULL.
TEXTURE_ENTRY *entry_of(int handle)
{
    if (unsigned(handle) >= unsigned(global_texture_count)) return nullptr;
    TEXTURE_ENTRY *entry = &g_global_textures[handle];
    return entry->handle == handle ? entry : nullptr;
}

bool is_identity(const MATRIX44 m)
{
    return memcmp(m, ident_matrix44, sizeof(MATRIX44)) == 0;
}

void set_bit(int &word, int bit, bool on)
{
    word = on ? word | bit : word & ~bit;
}

void replace_label(char *&label, const char *text)
{
    if (!text) return;
    char *copy = *text ? g_strdup(text) : nullptr;
    if (label) g_strfree(label);
    label = copy;
}

void *mem_alloc_init(long size)
{
    void *block = g_mem_alloc(size);
    if (block) memset(block, 0, size);
    return block;
}

void reset_entry(TEXTURE_ENTRY &entry)
{
    entry.handle = entry.parent = -1;
    entry.data = nullptr;
    entry.children = nullptr;
    entry.child_count = entry.child_capacity = 0;
    entry.flags = entry.state = 0;
    entry.parameters_outdated = entry.image_outdated = 0;
    entry.matrix_outdated = entry.colormap_outdated = 0;
    replace_label(entry.owner, "");
    replace_label(entry.label, "");
}

// A parent that goes takes its children along. A child that goes first leaves its parent's list.
void leave_parent(const TEXTURE_ENTRY &child)
{
    TEXTURE_ENTRY *parent = entry_of(child.parent);
    if (!parent) return;
    int *end = parent->children + parent->child_count;
    parent->child_count = int(std::remove(parent->children, end, child.handle) - parent->children);
}

void release_children(TEXTURE_ENTRY &entry)
{
    for (int i = 0; i < entry.child_count; i++)
        if (TEXTURE_ENTRY *child = entry_of(entry.children[i])) {
            if (child->handle == g_texture_current_handle) g_texture_current_handle = -1;
            reset_entry(*child);
        }
    int_free(entry.children, entry.child_capacity);
}

void free_colormap(TEXTURE_ENTRY &entry)
{
    if (entry.colormap_entries > 0 && !(entry.state & TEXTURE_DEFAULT_COLORMAP))
        for (float *channel :
             {entry.colormap_red, entry.colormap_green, entry.colormap_blue, entry.colormap_alpha})
            g_mem_free(channel, entry.colormap_bytes);
}

void install_default_colormap(TEXTURE_ENTRY &entry)
{
    entry.colormap_entries = 2;
    entry.colormap_bytes = sizeof default_colormap;
    entry.state |= TEXTURE_DEFAULT_COLORMAP;
    entry.colormap_red = entry.colormap_green = default_colormap;
    entry.colormap_blue = entry.colormap_alpha = default_colormap;
}

bool install_colormap(TEXTURE_ENTRY &entry, int count, int type, const void *colors)
{
    int entries = get_min_2_pot(count);
    long bytes = long(entries) * sizeof(float);
    float *channels[4];
    for (int c = 0; c < 4; c++) {
        channels[c] = static_cast<float *>(mem_alloc_init(bytes));
        if (channels[c]) continue;
        while (c-- > 0) g_mem_free(channels[c], bytes);
        return false;
    }
    for (int i = 0; i < count; i++)
        for (int c = 0; c < 4; c++)
            if (type == G_TEXTURE_DOUBLE)
                channels[c][i] = float(static_cast<const double *>(colors)[4 * i + c]);
            else // integer maps carry the bits of floats
                memcpy(&channels[c][i], static_cast<const int *>(colors) + 4 * i + c, 4);
    entry.colormap_type = type;
    entry.colormap_entries = entries;
    entry.colormap_bytes = int(bytes);
    entry.state &= ~TEXTURE_DEFAULT_COLORMAP;
    entry.colormap_red = channels[0];
    entry.colormap_green = channels[1];
    entry.colormap_blue = channels[2];
    entry.colormap_alpha = channels[3];
    return true;
}

// ---- images, in the user's size and in the padded one, both with their border

int rows_of(const TEXTURE_ENTRY &entry)
{
    return entry.dimension > 1 ? entry.height + 2 * entry.border : 1;
}

int slices_of(const TEXTURE_ENTRY &entry)
{
    return entry.dimension > 2 ? entry.depth + 2 * entry.border : 1;
}

} // namespace

long zl::picture_size(const TEXTURE_ENTRY &entry)
{
    long texels = long(entry.width + 2 * entry.border) * rows_of(entry) * slices_of(entry);
    return texels * entry.texel_size;
}

void zl::copy_rows(const TEXTURE_ENTRY &entry, void *target, const void *source, bool to_padded)
{
    int rim = 2 * entry.border;
    long row_size = long(rim + entry.width) * entry.texel_size;
    long padded_row_size = long(rim + entry.padded_width) * entry.texel_size;
    long padded_rows = entry.dimension > 1 ? entry.padded_height + rim : 1;
    long target_step = to_padded ? padded_row_size : row_size;
    long target_rows = to_padded ? padded_rows : rows_of(entry);
    long source_step = to_padded ? row_size : padded_row_size;
    long source_rows = to_padded ? rows_of(entry) : padded_rows;
    for (int slice = 0; slice < slices_of(entry); slice++)
        for (int row = 0; row < rows_of(entry); row++)
            memcpy(static_cast<char *>(target) + (slice * target_rows + row) * target_step,
                   static_cast<const char *>(source) + (slice * source_rows + row) * source_step,
                   row_size);
}

// ---- handles

int g_texture_get_handle(void)
{
    for (int handle = 1; handle < global_texture_count; handle++)
        if (g_global_textures[handle].handle < 0) return handle;

    long old_size = global_texture_count * long(sizeof(TEXTURE_ENTRY));
    long added = table_step * long(sizeof(TEXTURE_ENTRY));
    void *table = g_global_textures ? g_mem_realloc(g_global_textures, old_size, old_size + added)
                                    : g_mem_alloc(added);
    if (!table) return -1;
    g_global_textures = static_cast<TEXTURE_ENTRY *>(table);
    memset(static_cast<void *>(g_global_textures + global_texture_count), 0, added);
    int first = global_texture_count;
    global_texture_count += table_step;
    for (int i = first; i < global_texture_count; i++)
        g_global_textures[i].handle = g_global_textures[i].parent = -1;
    return std::max(first, 1);
}

int g_texture_init_texture(int handle, int dimension, int width, int height, int depth, int border,
                           int components, int format, int user_format, int type, int user_type,
                           void *context, int flags, const void *)
{
    TEXTURE_ENTRY &entry = g_global_textures[handle];
    entry = {};
    entry.reserved = 256;
    entry.flags = flags;
    entry.state = TEXTURE_SIZE_IDENTITY | TEXTURE_MATRIX_IDENTITY;
    entry.parameters_outdated = entry.image_outdated = TEXTURE_RELOAD | TEXTURE_RECORD;
    entry.matrix_outdated = TEXTURE_RELOAD | TEXTURE_RECORD;
    entry.colormap_outdated = TEXTURE_RECORD;
    entry.dimension = dimension;
    entry.width = std::max(width, 1);
    entry.height = std::max(height, 1);
    entry.depth = std::max(depth, 1);
    entry.border = std::clamp(border, 0, 1);
    entry.components = components;
    entry.format = format;
    entry.user_format = user_format;
    entry.type = type;
    entry.user_type = user_type;
    entry.context = context;
    if (format == G_COLOR_INDEX) {
        entry.state |= TEXTURE_HAS_COLORMAP;
        entry.colormap_outdated |= TEXTURE_RELOAD;
    }
    entry.handle = handle;
    entry.parent = -1;
    entry.wrap_x = entry.wrap_y = entry.wrap_z = G_TEXTURE_REPEAT;
    entry.border_color[3] = 1;
    for (auto *matrix :
         {&entry.size_matrix, &entry.parent_matrix, &entry.texture_matrix, &entry.combined_matrix})
        memcpy(*matrix, ident_matrix44, sizeof(MATRIX44));
    entry.colormap_type = -1;
    int result = g_texture_calc_texture_size(handle);
    return entry.state & TEXTURE_HAS_COLORMAP ? g_texture_set_colormap(handle, 0, -1, nullptr)
                                              : result;
}

int g_texture_remove_handle(int handle, void (*release)(int handle))
{
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return 0;
    g_texture_set_colormap(handle, 0, 0, nullptr);
    if (entry->state & TEXTURE_IS_CHILD) {
        leave_parent(*entry);
    } else {
        if (entry->data) g_mem_free(entry->data, entry->data_size);
        if (entry->children) release_children(*entry);
        entry->children = nullptr;
    }
    entry->data = nullptr;
    if (release) release(handle);
    if (handle == g_texture_current_handle) g_texture_current_handle = -1;
    reset_entry(*entry);
    return 1;
}

int g_texture_check_handle(int handle)
{
    return entry_of(handle) != nullptr;
}

int g_texture_get_phys_handle(int handle)
{
    const TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return -1;
    return entry->state & TEXTURE_IS_CHILD && entry_of(entry->parent) ? entry->parent : handle;
}

int g_texture_next_handle(int handle)
{
    for (int next = std::max(handle, -1) + 1; next < global_texture_count; next++)
        if (entry_of(next)) return next;
    return -1;
}

int g_texture_prev_handle(int handle)
{
    if (handle <= 0) return handle - 1;
    for (int previous = std::min(handle, global_texture_count) - 1; previous >= 0; previous--)
        if (entry_of(previous)) return previous;
    return -1;
}

void g_texture_set_label(int handle, const char *owner, const char *label)
{
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return;
    replace_label(entry->owner, owner);
    replace_label(entry->label, label);
}

int g_texture_set_parent(int child, int parent, const VEC3 low, const VEC3 high)
{
    TEXTURE_ENTRY *entry = entry_of(child);
    TEXTURE_ENTRY *above = entry_of(parent);
    if (!entry || !above || entry == above) return 0;
    if (above->child_count == above->child_capacity) {
        int capacity = above->child_capacity + child_step;
        int *grown = int_realloc(above->children, above->child_capacity, capacity);
        if (!grown) return 0;
        above->children = grown;
        above->child_capacity = capacity;
    }
    if (entry->state & TEXTURE_IS_CHILD) leave_parent(*entry);
    above->children[above->child_count++] = child;
    entry->parent = parent;
    entry->state |= TEXTURE_IS_CHILD;
    for (int i = 0; i < 3; i++) {
        entry->child_low[i] = low[i];
        entry->child_high[i] = high[i];
        entry->parent_matrix[i][i] = 1 / (high[i] - low[i]);
        entry->parent_matrix[3][i] = low[i];
    }
    g_texture_build_matrix(child);
    return 0;
}

// ---- sizes

int get_min_2_pot(int n)
{
    int power = 1;
    while (power < n && power <= INT_MAX / 2) power *= 2;
    return power;
}

int g_texture_calc_texture_size(int handle)
{
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return 0;
    int components = entry->format == G_COLOR_INDEX ? 1 : entry->components;
    // Devices take doubles as floats.
    int bytes = unsigned(entry->type) < 8 ? std::min(data_format_size[entry->type], 4) : 4;
    entry->texel_size = components * bytes;

    int width = get_min_2_pot(entry->width), height = get_min_2_pot(entry->height);
    switch (entry->dimension) {
    case 1:
        entry->padded_width = std::max(width, height);
        entry->padded_height = entry->padded_depth = 1;
        break;
    case 2:
    case 3:
        entry->padded_width = width;
        entry->padded_height = height;
        entry->padded_depth = entry->dimension == 3 ? get_min_2_pot(entry->depth) : 1;
    }
    // A texture of one dimension may be given as a column; only what it uses is scaled.
    entry->size_matrix[0][0] = double(entry->width) / std::max(entry->padded_width, 1);
    entry->size_matrix[1][1] = double(entry->height) / std::max(entry->padded_height, 1);
    entry->size_matrix[2][2] = double(entry->depth) / std::max(entry->padded_depth, 1);

    int rim = 2 * entry->border;
    entry->data_size = entry->texel_size * long(rim + entry->padded_width);
    if (entry->dimension > 1) entry->data_size *= rim + entry->padded_height;
    if (entry->dimension > 2) entry->data_size *= rim + entry->padded_depth;
    g_texture_build_matrix(handle);
    return 1;
}

int g_texture_reshape(int handle, const void *data, void **out)
{
    const TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry || entry->state & TEXTURE_SIZE_IDENTITY) return 0;
    auto *block = static_cast<char *>(mem_alloc_init(entry->data_size));
    *out = block;
    if (!block) return 0;
    zl::copy_rows(*entry, block, data, true);
    return 1;
}

// ---- colour maps

int g_texture_set_colormap(int handle, int count, int type, const void *entries)
{
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry || !(entry->state & TEXTURE_HAS_COLORMAP)) return 0;
    free_colormap(*entry);
    install_default_colormap(*entry);
    entry->colormap_outdated |= TEXTURE_RELOAD;
    if (count == 0) return 1;
    bool known =
        type == G_TEXTURE_UNSIGNED_INT || type == G_TEXTURE_SIGNED_INT || type == G_TEXTURE_DOUBLE;
    return known && count > 0 && entries && install_colormap(*entry, count, type, entries);
}

// ---- matrices

int g_texture_transform(int type, int handle, double *data)
{
    if (!data) return zl::error("g_texture_transform: NULL data pointer given");
    TEXTURE_ENTRY *entry = entry_of(handle);
    if (!entry) return 0;
    entry->image_outdated |= TEXTURE_RELOAD;
    if (type == G_MODE_GET) {
        memcpy(data, entry->texture_matrix, sizeof(MATRIX44));
    } else if (type == G_MODE_SET) {
        memcpy(entry->texture_matrix, data, sizeof(MATRIX44));
        g_texture_build_matrix(handle);
    } else if (type >= G_TRANSFORM_ROTATE && type <= G_TRANSFORM_SCALE_BACK) {
        MATRIX44 step, step_by_columns;
        g_build_transform_matrix(type, step, data);
        g_matrix44_transp(step, step_by_columns);
        g_matrix44_mult(entry->texture_matrix, step_by_columns, entry->texture_matrix);
        g_texture_build_matrix(handle);
    } else {
        return type - 1;
    }
    return 1;
}

void g_texture_build_matrix(int handle)
{
    TEXTURE_ENTRY &entry = g_global_textures[handle];
    set_bit(entry.state, TEXTURE_SIZE_IDENTITY, is_identity(entry.size_matrix));
    set_bit(entry.state, TEXTURE_MATRIX_IDENTITY, is_identity(entry.texture_matrix));
    entry.matrix_outdated |= TEXTURE_RELOAD | TEXTURE_RECORD;
    // The numbers stand column by column, which turns the factors round.
    g_matrix44_mult(entry.combined_matrix, entry.texture_matrix, entry.size_matrix);
}

int g_texture_matrix_changed(void)
{
    const TEXTURE_ENTRY *current = entry_of(g_texture_current_handle);
    const TEXTURE_ENTRY *previous = entry_of(g_glbl_previous_texture);
    if (!current) return 0;
    if (!previous) return 1;
    constexpr int both = TEXTURE_SIZE_IDENTITY | TEXTURE_MATRIX_IDENTITY;
    return (current->state & previous->state & both) != both;
}

// ---- the current texture

int g_texture_set_current_texture(int handle)
{
    if (!entry_of(handle)) return 0;
    g_glbl_previous_texture = g_texture_current_handle;
    g_texture_current_handle = handle;
    g_texture_current_data = nullptr;
    return 1;
}

int g_texture_get_current_texture(void)
{
    return g_global_textures ? g_texture_current_handle : -1;
}

int g_texture_is_current_texture(int handle)
{
    return g_texture_get_phys_handle(handle) == g_texture_current_handle;
}

void g_texture_invalidate_current_texture(void)
{
    if (global_texture_count) g_texture_current_handle = g_glbl_previous_texture = -1;
}

// ---- through the device

int g_texture_set_attribute(GRAPHICDEVICE *dev, int function, int handle, ...)
{
    union {
        int numbers[4];
        double reals[16];
    } values;
    void *given = &values;
    va_list arguments;
    va_start(arguments, handle);
    auto read_reals = [&](int count) {
        for (int i = 0; i < count; i++) values.reals[i] = va_arg(arguments, double);
    };
    auto read_numbers = [&](int count) {
        for (int i = 0; i < count; i++) values.numbers[i] = va_arg(arguments, int);
    };
    switch (function) {
    case G_TEXTURE_BORDER_COLOR:
    case G_TEXTURE_ENV_COLOR:
        read_reals(4);
        break;
    case G_TEXTURE_MATRIX:
        read_reals(16);
        break;
    case G_TEXTURE_INTERNAL_FORMAT:
        read_numbers(4);
        break;
    case G_TEXTURE_DATA:
        given = va_arg(arguments, void *);
        break;
    default:
        read_numbers(1);
    }
    va_end(arguments);
    return dev->texture_attribute(G_MODE_SET, function, handle, given);
}

int g_texture_copy(GRAPHICDEVICE *dev, int handle, int components, int format, int type)
{
    if (!entry_of(handle) || !entry_of(handle)->data) return -1;
    TEXTURE_ENTRY source = *entry_of(handle); // making the copy may move the table
    long size = zl::picture_size(source);
    void *image = g_mem_alloc(size);
    if (!image) return -1;
    zl::copy_rows(source, image, source.data, false);
    int rim = 2 * source.border;
    void *texels =
        g_texture_convert(rim + source.width, rows_of(source), slices_of(source), source.components,
                          components, source.format, format, source.type, type, image);
    g_mem_free(image, size);
    if (!texels) return -1;
    int copy =
        dev->add_texture(source.dimension, source.width, source.height, source.depth, source.border,
                         components, format, type, source.context, source.flags, texels);
    g_mem_free(texels, MEM_UNKNOWN_SIZE);
    return copy;
}

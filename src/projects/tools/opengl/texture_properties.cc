// The menu "props" of the texture editor: what the table of textures knows of one of them, and
// choice buttons for its filters, wraps and mode.
#include <algorithm>
#include <string>

#include "kernel/system/text.hh"
#include "projects/tools/opengl/texture_editor.hh"
#include "zolpa/widgets.h"

namespace zl::texedit
{
namespace
{

using Texture = const TEXTURE_ENTRY &;

// ---- names

#define NAMED(value)                                                                               \
    {                                                                                              \
        value, #value                                                                              \
    }
const BUTTON_LABEL texture_min_mode[] = {NAMED(G_TEXTURE_NEAREST_MODE),
                                         NAMED(G_TEXTURE_LINEAR_MODE),
                                         NAMED(G_TEXTURE_NEAREST_MIPMAP_NEAREST_MODE),
                                         NAMED(G_TEXTURE_LINEAR_MIPMAP_NEAREST_MODE),
                                         NAMED(G_TEXTURE_NEAREST_MIPMAP_LINEAR_MODE),
                                         NAMED(G_TEXTURE_LINEAR_MIPMAP_LINEAR_MODE),
                                         {}};
const BUTTON_LABEL texture_mag_mode[] = {
    NAMED(G_TEXTURE_NEAREST_MODE), NAMED(G_TEXTURE_LINEAR_MODE), {}};
const BUTTON_LABEL wrap_mode[] = {
    {G_TEXTURE_CLAMP, "CLAMP"},           {G_TEXTURE_REPEAT, "REPEAT"},
    {G_TEXTURE_EDGE_CLAMP, "EDGE_CLAMP"}, {G_TEXTURE_BORDER_CLAMP, "BORDER_CLAMP"},
    {G_TEXTURE_BEST_CLAMP, "BEST_CLAMP"}, {}};
const BUTTON_LABEL texture_mode[] = {NAMED(G_TEXTURE_DECAL_MODE),    NAMED(G_TEXTURE_BLEND_MODE),
                                     NAMED(G_TEXTURE_MODULATE_MODE), NAMED(G_TEXTURE_REPLACE_MODE),
                                     NAMED(G_TEXTURE_ADD_MODE),      {}};
const BUTTON_LABEL color_format[] = {NAMED(G_COLOR_INDEX),
                                     NAMED(G_RED),
                                     NAMED(G_GREEN),
                                     NAMED(G_BLUE),
                                     NAMED(G_ALPHA),
                                     NAMED(G_RGB),
                                     NAMED(G_RGBA),
                                     NAMED(G_LUMINANCE),
                                     NAMED(G_LUMINANCE_ALPHA),
                                     {}};
const BUTTON_LABEL data_format[] = {
    NAMED(G_TEXTURE_UNSIGNED_CHAR), NAMED(G_TEXTURE_SIGNED_CHAR),  NAMED(G_TEXTURE_UNSIGNED_SHORT),
    NAMED(G_TEXTURE_SIGNED_SHORT),  NAMED(G_TEXTURE_UNSIGNED_INT), NAMED(G_TEXTURE_SIGNED_INT),
    NAMED(G_TEXTURE_FLOAT),         NAMED(G_TEXTURE_DOUBLE),       {}};
#undef NAMED

const char *name_in(const BUTTON_LABEL *table, int value)
{
    while (table->label && table->value != value) table++;
    return table->label;
}

std::string name_or_none(const char *name)
{
    return name ? name : "<none>";
}

// The bits of the components of one of OpenGL's sized formats, or NULL.
const char *bit_depth(int internal_format)
{
    constexpr int packed_rgb = 0x2A10, first_alpha = 0x803B;
    static const char *const depths[] = {
        "(4)",          "(8)",           "(12)",         "(16)", // alpha
        "(4)",          "(8)",           "(12)",         "(16)", // luminance
        "(4,4)",        "(6,2)",         "(8,8)",        "(12,4)",     "(12,12)",
        "(16,16)", // both
        "()",           "(4)",           "(8)",          "(12)",       "(16)",
        nullptr, // intensity
        "(4,4,4)",      "(5,5,5)",       "(8,8,8)",      "(10,10,10)", "(12,12,12)",
        "(16,16,16)",   "(2,2,2,2)",     "(4,4,4,4)",    "(5,5,5,1)",  "(8,8,8,8)",
        "(10,10,10,2)", "(12,12,12,12)", "(16,16,16,16)"};
    if (internal_format == packed_rgb) return "(3,3,2)";
    const size_t index = internal_format - first_alpha;
    return index < std::size(depths) ? depths[index] : nullptr;
}

// ---- texts

std::string flag_letters(Texture t)
{
    const std::pair<int, const char *> letters[] = {{TEXTURE_KEEPS_DATA, "B "},
                                                    {TEXTURE_USES_LISTS, "L "},
                                                    {TEXTURE_FLOAT_AS_CHAR, "F "},
                                                    {TEXTURE_USES_OBJECT, "O "}};
    std::string text;
    for (auto [flag, letter] : letters)
        if (t.flags & flag) text += letter;
    return text;
}

std::string true_size(Texture t)
{
    return format("%d x %d x %d (%ldK)", t.padded_width, t.padded_height, t.padded_depth,
                  t.data_size / 1024);
}

std::string format_and_bits(Texture t)
{
    const char *bits = bit_depth(t.internal_format);
    return name_or_none(name_in(color_format, t.format)) + (bits ? std::string(" ") + bits : "");
}

std::string colormap(Texture t)
{
    if (!t.colormap_entries) return "<none>";
    return format("%s, %d entries (%dK)",
                  name_or_none(name_in(data_format, t.colormap_type)).c_str(), t.colormap_entries,
                  t.colormap_bytes / 1024);
}

struct TextField {
    const char *name;
    int row;
    double x, end;
    std::string (*text)(Texture);
    const char *help;
};

constexpr double full_width = 11.5;

const TextField text_fields[] = {
    {"owner", 1, 0, full_width, [](Texture t) { return name_or_none(t.owner); },
     "Owner tag of the texture (may not be filled in)"},
    {"label", 2, 0, full_width, [](Texture t) { return name_or_none(t.label); },
     "Optional name of the texture (may not be filled in)"},
    {"flags", 3, 0, 5, flag_letters,
     "texture flags:\n  L: display lists enabled\n  B: buffering enabled\n"
     "  F: float texture workaround enabled\n  O: texture objects enabled\n"},
    {"object code", 3, 5, full_width, [](Texture t) { return format("%u", t.texture_object); },
     "OpenGL texture object code; zero means no texture object"},
    {"user size", 4, 0, full_width,
     [](Texture t) { return format("%d x %d x %d", t.width, t.height, t.depth); },
     "Size of the texture (width x height x depth) as set by the user"},
    {"true size", 5, 0, full_width, true_size,
     "Size of the texture (width x height x depth) as used by the texture driver"},
    {"border", 6, 0, 2.75, [](Texture t) { return std::to_string(t.border); },
     "Size of the border of the texture in texels; may be zero or one"},
    {"dimensions", 6, 2.75, 6.5, [](Texture t) { return std::to_string(t.dimension); },
     "Dimensions of the texture; one-, two- and threedimensional textures are currently supported"},
    {"components", 6, 6.5, full_width, [](Texture t) { return std::to_string(t.components); },
     "Number of color components; may be one to four"},
    {"color format", 7, 0, full_width, format_and_bits,
     "Color format of the texture data, e.g. RGB, RGBA, LUMINANCE etc."},
    {"data format", 8, 0, full_width,
     [](Texture t) { return name_or_none(name_in(data_format, t.type)); },
     "Data format of the texture data, e.g. INT, CHAR, FLOAT etc."},
    {"context", 9, 0, 6, [](Texture t) { return format("%p", t.context); },
     "Each texture should have a context to support the texture driver inswapping them to and from "
     "texture memory."},
    {"data", 9, 6, full_width, [](Texture t) { return format("%p", t.data); },
     "Pointer to texture data; 0x0 or NIL means the data is not buffered by the driver"},
    {"colormap", 14, 0, full_width, colormap,
     "Colormap information; not present if the texture has no colormap"}};

// ---- choices

struct ChoiceField {
    const char *name;
    int row;
    int attribute;
    int TEXTURE_ENTRY::*value;
    const BUTTON_LABEL *labels;
    const char *help;
};

const ChoiceField choice_fields[] = {
    {"min filter", 10, G_TEXTURE_MIN_FILTER, &TEXTURE_ENTRY::min_filter, texture_min_mode,
     "The filter to be applied when the texture is scaled down"},
    {"mag filter", 11, G_TEXTURE_MAG_FILTER, &TEXTURE_ENTRY::mag_filter, texture_mag_mode,
     "The filter to be applied when the texture is magnified"},
    {"wrapping", 12, G_TEXTURE_WRAP_X, &TEXTURE_ENTRY::wrap_x, wrap_mode,
     "Texture border mode in x-direction"},
    {"wrap y", 12, G_TEXTURE_WRAP_Y, &TEXTURE_ENTRY::wrap_y, wrap_mode,
     "Texture border mode in y-direction"},
    {"wrap z", 12, G_TEXTURE_WRAP_Z, &TEXTURE_ENTRY::wrap_z, wrap_mode,
     "Texture border mode in z-direction"},
    {"mode", 13, G_TEXTURE_MODE, &TEXTURE_ENTRY::mode, texture_mode,
     "The texture mode determines in which way texture and fragment color are blended."}};

// The three wraps share a row.
double button_width(const ChoiceField &field, CONTROLDEVICE *device)
{
    double widest = 0;
    for (const BUTTON_LABEL *entry = field.labels; entry->label; entry++)
        widest = std::max(widest, device->stringwidth(entry->label));
    return (field.labels == wrap_mode ? std::min(widest, 2.45) : widest) + 0.5;
}

// ---- the groups of the fields

ITEM *new_text(const char *name, const std::string &text, double width, int color)
{
    return new_item(StaticText, I_Name, name, I_Text, text.c_str(), I_Size, width, 1, I_Align,
                    afLeft, I_TextcolorIndex, color, I_FillMode, mfNorthWest, I_End);
}

double label_width(const char *name, CONTROLDEVICE *device)
{
    return device->stringwidth((name + std::string(": ")).c_str()) + 0.1;
}

// With a label of the given width, unless that is 0, and the item behind it.
void add_field(GROUP *menu, const std::string &name, const char *help, double x, int row,
               double width, double label, ITEM *item)
{
    GROUP *group = new_item(Group, I_Name, ("g-" + name).c_str(), I_Size, width, 1, I_Pos, x, row,
                            I_FillMode, mfNorthWest, I_HelpText, help, I_End);
    if (label) send(group, "add-inter", new_text("static", name + ": ", label, YELLOW_COLOR));
    send(group, "add-inter", item);
    send(menu, "add-inter", group);
}

ITEM *find_in_field(GROUP *menu, const std::string &field, const std::string &name)
{
    GROUP *group = send(menu, "get-entry-by-name", ("g-" + field).c_str(), 0);
    return group ? send(group, "get-entry-by-name", name.c_str(), 0) : nullptr;
}

std::string button_name(const ChoiceField &field)
{
    return std::string("cb-") + field.name;
}

} // namespace

void add_properties(GROUP *menu, TEXTURE_EDITOR *editor, CONTROLDEVICE *device)
{
    for (const TextField &field : text_fields)
        add_field(menu, field.name, field.help, field.x, field.row, field.end - field.x,
                  label_width(field.name, device),
                  new_text("dynamic", "", MENU_MAX_SIZE, TEXT_COLOR));
    double x = 0;
    int row = 0;
    for (const ChoiceField &field : choice_fields) {
        if (field.row != row) x = 0;
        row = field.row;
        const double label = x == 0 ? label_width(field.name, device) : 0;
        const double width = std::min(label + button_width(field, device), full_width - x);
        ITEM *button = new_item(ComboButton, I_Name, button_name(field).c_str(), I_Instance, editor,
                                I_Method, "handle-cycle-buttons", I_LabelList, field.labels,
                                I_SizeX, MENU_MAX_SIZE, I_FillMode, mfNorthWest, I_End);
        add_field(menu, field.name, field.help, x, row, width, label, button);
        x += width;
    }
}

void show_properties(GROUP *menu, const TEXTURE_ENTRY *texture)
{
    for (const TextField &field : text_fields)
        if (ITEM *text = find_in_field(menu, field.name, "dynamic"))
            send(text, "set-text", texture ? field.text(*texture).c_str() : "");
    for (const ChoiceField &field : choice_fields) {
        ITEM *button = find_in_field(menu, field.name, button_name(field));
        if (button && texture && name_in(field.labels, texture->*field.value))
            send(button, "set-value", texture->*field.value);
    }
}

int attribute_of_button(const char *name)
{
    for (const ChoiceField &field : choice_fields)
        if (button_name(field) == name) return field.attribute;
    return -1;
}

} // namespace zl::texedit

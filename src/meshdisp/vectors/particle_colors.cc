// The colours and names of the particle display: how they are made and edited, and their file.
#include "meshdisp/vectors/particle_colors.hh"

#include <rpc/xdr.h>

#include <array>
#include <cmath>

#include "kernel/files/replace_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;
using particles::most_components;

namespace
{

constexpr int longest_name = 256, typed_name = 30;

struct Table {
    Table()
    {
        for (auto &name : names) strcpy(name, "none");
    }
    VEC3 colors[most_components] = {};
    char names[most_components][longest_name + 1];
} table;

int components = 0;                               // of the function on show
int colors_made = 0;                              // from the present range
Vec3 lowest = {1.5, 1, 0.2}, highest = {1, 1, 1}; // hue from 0 to 6, saturation, intensity

int color_number = 0; // the component that is edited
char file_name[50] = "color_descr";
ITEM *number_input, *name_input, *color_selector;

void show_component()
{
    if (number_input) send(number_input, "update");
    if (name_input) send(name_input, "set-variable", table.names[color_number]);
    if (color_selector) send(color_selector, "set-var", table.colors[color_number]);
}

// ---- colours from a range

Vec3 HSItoRGB(const Vec3 &hsi)
{
    auto part = [&](int shift) {
        return (1 - (1 - (cos((hsi[0] + shift) * M_PI / 3) + 1) / 2) * hsi[1]) * hsi[2];
    };
    return {part(0), part(4), part(2)};
}

// The hue always runs upwards, round the circle if need be.
void HSIsetColors(const Vec3 &low, Vec3 high, int count)
{
    if (high[0] < low[0]) high[0] += 6;
    for (int i = 0; i < count; i++)
        (count == 1 ? Vec3(1, 1, 1) : HSItoRGB(low + (high - low) * i / (count - 1)))
            .copy_to(table.colors[i]);
}

// ---- the file: version, count, colours, names

bool code_table(XDR *file, Table &coded)
{
    int version = 1, count = components;
    if (!g_xdr_version(file, &version) || !xdr_int(file, &count)) return false;
    if (count != components) {
        g_errorbox("Dimension of value does not fit!", __FILE__, __LINE__, "0");
        return false;
    }
    VEC3 *colors = coded.colors;
    if (!g_xdr_array(file, &colors, count, count, "VEC3")) return false;
    for (char *name : std::span(coded.names, count))
        if (!xdr_string(file, &name, longest_name)) return false;
    return true;
}

std::string path()
{
    return format("%s.md", file_name);
}

} // namespace

void particles::use_components(int count)
{
    components = count;
    const bool is_outdated = colors_made < count,
               is_beyond = color_number && unsigned(color_number) >= unsigned(count);
    if (is_outdated) HSIsetColors(lowest, highest, colors_made = count);
    if (is_beyond) color_number = 0;
    if (is_outdated || is_beyond) show_component();
}

const double *particles::color_of(int component)
{
    return table.colors[component];
}

const char *particles::name_of(int component)
{
    return table.names[component];
}

std::vector<Control> particles::component_controls()
{
    auto remember = [](ITEM *&place) { return [&place](ITEM *item) { watch(place, item); }; };
    auto file_button = [](const char *label, const char *method) {
        return custom(
            [=] { return new_item(Button, I_Name, label, I_Self, I_Method, method, I_End); }, 0.5);
    };
    return {
        custom(
            [] {
                return new_item(StaticText, I_Name, "descr", I_Text, "vector component:", I_End);
            },
            0.5),
        custom(
            [] {
                return new_item(Input, I_Name, "color number", I_Var, &color_number, dfInt, 12,
                                I_Self, I_Method, "input-value-edited", I_PrintFormat, "number: %d",
                                I_End);
            },
            0.5)
            .then(remember(number_input))
            .with_help("Enter the number (0,1,2,...) of the vector\ncomponent you want to edit.\n"
                       "Then edit the color and name if you want. "),
        custom([] {
            return new_item(Input, I_Name, "color name", I_Var, table.names[color_number], dfString,
                            typed_name, I_PrintFormat, "name: %s", I_End);
        })
            .then(remember(name_input))
            .with_help("You can change the name\n(initialized with color name)."),
        custom(
            [] { return send(Color_Sel, "new-instance", "color sel", table.colors[color_number]); },
            1, 3)
            .then(remember(color_selector))
            .with_help("You can change the color."),
        custom([] {
            return new_item(Input, I_Name, "file name", I_Var, file_name, dfString,
                            int(sizeof file_name), I_PrintFormat, "filename (*.md): %s", I_End);
        }).with_help("You can change the filename\n(ending .md added)."),
        file_button("save", "save-colors").colored(1).with_help("Press to save file."),
        file_button("read", "read-colors").with_help("Press to read file.")};
}

Control particles::color_scale_button()
{
    return layer_button("HSI Color Scale", [] {
        ITEM *layer =
            new_item(Layer, I_Name, "HSI Color Scale", I_Size, 12.0, 8.3, I_ColorIndex, 1, I_End);
        constexpr const char *labels[] = {"min. hue", "max. hue", "min. sat",
                                          "max. sat", "min. int", "max. int"};
        for (int i = 0; i < 6; i++) {
            const double most = i < 2 ? 6 : 1;
            send(layer, "add-inter",
                 new_item(Ruler, I_Name, labels[i], I_Var, &(i % 2 ? highest : lowest)[i / 2],
                          dfDouble, I_MinMax, 0.0, most, I_Scale, most, I_StepSize, 0.1, I_Size,
                          11.5, 1.0, I_FillMode, mfNorthWest, I_Action, "switch-angemeldet-colors",
                          I_End));
        }
        send(layer, "add-inter", dismiss_button(layer, 11.5));
        return layer;
    });
}

// ---- what the controls send themselves

extern "C" void *ruler_switch_angemeldet_colors()
{
    ZL_RECEIVER(ITEM);
    colors_made = 0;
    return self.done();
}
ZL_METHOD(Ruler, "switch-angemeldet-colors", ruler_switch_angemeldet_colors, 0);

extern "C" void *input_input_value_edited()
{
    ZL_RECEIVER(ITEM);
    const bool is_wrong = color_number < 0 || color_number >= components;
    if (is_wrong) color_number = 0;
    show_component();
    if (is_wrong) g_errorbox("Number too big. Set to 0.", __FILE__, __LINE__, "0");
    return self.done();
}
ZL_METHOD(Input, "input-value-edited", input_input_value_edited, 0);

extern "C" void *button_save_colors()
{
    ZL_RECEIVER(ITEM);
    const bool is_written = replace_file(path().c_str(), [](const char *name) {
        XDR *file = g_xdr_open_file(name, omWrite);
        if (!file) return false;
        const bool is_coded = code_table(file, table);
        return g_xdr_close_file(file) && is_coded;
    });
    if (!is_written) g_errorbox("Error writing file.", __FILE__, __LINE__, "0");
    return self.done_if(is_written);
}
ZL_METHOD(Button, "save-colors", button_save_colors, 0);

// Nothing changes unless the whole file can be read.
extern "C" void *button_read_colors()
{
    ZL_RECEIVER(ITEM);
    XDR *file = g_xdr_open_file(path().c_str(), omRead);
    if (!file) {
        g_errorbox("Error reading file.", __FILE__, __LINE__, "0");
        return self.done();
    }
    Table read = table;
    const bool is_coded = code_table(file, read);
    if (!g_xdr_close_file(file) || !is_coded) return self.done(nullptr);
    table = read;
    show_component();
    return self.done();
}
ZL_METHOD(Button, "read-colors", button_read_colors, 0);

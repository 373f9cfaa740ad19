// Colours of the X11 device, on every kind of visual.
//
// Where pixels are made of red, green and blue, a colour's pixel is computed. Where they are
// indices of a colour map, the device allocates a cube of colours once for each display; patches
// are dithered from two of them, everything else gets the nearest one. Other visuals are asked for
// each colour.
#include <X11/Xutil.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "devices/x11/x11.hh"
#include "kernel/system/error.hh"
#include "zolpa/kernel/memory.h"

using namespace zl::x11;
using zl::Vec3;

namespace
{

// Levels of red, green and blue, the largest cube first.
constexpr INT3 col_cube[] = {{7, 7, 4}, {6, 6, 3}, {4, 4, 4}, {3, 3, 3}, {2, 2, 2}};

// What is tried when there is no room for any cube, in the order of the last one.
constexpr const char *base_col[] = {"black", "blue",    "green",  "cyan",
                                    "red",   "magenta", "yellow", "white"};

// Colours that the display answered before: each answer is a round trip.
struct KnownColor {
    unsigned short red, green, blue;
    unsigned long pixel;
    const VisListEntry *entry; // NULL when nothing is known
};
KnownColor known_colors[1021];

bool has_cube(const VisListEntry &entry)
{
    return entry.visual_class == PseudoColor || entry.visual_class == GrayScale;
}

unsigned short level_of(double part)
{
    return static_cast<unsigned short>(part * 65535);
}

void clamp(VEC3 color)
{
    for (int i = 0; i < 3; i++) color[i] = color[i] > 0 ? std::min(color[i], 1.0) : 0;
}

// ---- visuals whose pixels are made of red, green and blue

unsigned long part_of_pixel(unsigned long mask, double part)
{
    int shift = std::countr_zero(mask);
    return static_cast<unsigned long>(part * (mask >> shift) + 0.5) << shift;
}

unsigned long true_pixel(const Visual &visual, const VEC3 color)
{
    return part_of_pixel(visual.red_mask, color[0]) | part_of_pixel(visual.green_mask, color[1]) |
           part_of_pixel(visual.blue_mask, color[2]);
}

// ---- visuals that are asked

unsigned long black_or_white(const VisListEntry &entry, const VEC3 color)
{
    return *std::max_element(color, color + 3) >= 0.1 ? entry.white_pixel : entry.black_pixel;
}

// A visual whose channels have colour maps of their own runs out of cells, unless it is asked for
// no more levels than it has.
double possible_level(unsigned long mask, double part)
{
    double highest = double(mask >> std::countr_zero(mask));
    return std::round(part * highest) / highest;
}

unsigned long asked_pixel(const VisListEntry &entry, VEC3 color)
{
    const Visual &visual = *entry.visual;
    if (entry.visual_class == DirectColor) {
        color[0] = possible_level(visual.red_mask, color[0]);
        color[1] = possible_level(visual.green_mask, color[1]);
        color[2] = possible_level(visual.blue_mask, color[2]);
    }
    XColor wanted = {0, level_of(color[0]), level_of(color[1]), level_of(color[2]), 0, 0};
    if (!wanted.red && !wanted.green && !wanted.blue) return entry.black_pixel;
    uint32_t hash = wanted.red ^ uint32_t(wanted.green) << 9 ^ uint32_t(wanted.blue) << 16;
    KnownColor &known = known_colors[hash % std::size(known_colors)];
    if (known.entry == &entry && known.red == wanted.red && known.green == wanted.green &&
        known.blue == wanted.blue)
        return known.pixel;
    XColor got = wanted; // the answer tells which colour it became
    if (!XAllocColor(entry.display, entry.colormap, &got)) return black_or_white(entry, color);
    known = {wanted.red, wanted.green, wanted.blue, got.pixel, &entry};
    return got.pixel;
}

// ---- colour maps

int cube_index(const VisListEntry &entry, const INT3 levels)
{
    int index = 0;
    for (int i = 0; i < 3; i++) index += levels[i] * entry.cube_factor[i];
    return index;
}

unsigned long cube_pixel(const VisListEntry &entry, const VEC3 color)
{
    INT3 levels;
    for (int i = 0; i < 3; i++) levels[i] = int(entry.cube_highest[i] * color[i] + 0.5);
    return entry.cube_pixels[cube_index(entry, levels)];
}

void free_colors(const VisListEntry &entry, std::vector<unsigned long> &pixels)
{
    if (!pixels.empty())
        XFreeColors(entry.display, entry.colormap, pixels.data(), int(pixels.size()), 0);
    pixels.clear();
}

// Other programs need colours too.
bool leaves_room(const VisListEntry &entry, int count)
{
    std::vector<unsigned long> cells(std::max(count / 7, 16));
    if (!XAllocColorCells(entry.display, entry.colormap, False, nullptr, 0, cells.data(),
                          unsigned(cells.size())))
        return false;
    free_colors(entry, cells);
    return true;
}

// Answers no pixels when there is no room for the cube.
std::vector<unsigned long> allocate_cube(const VisListEntry &entry, const INT3 levels)
{
    std::vector<unsigned long> pixels;
    int count = levels[0] * levels[1] * levels[2];
    for (int i = 0; i < count; i++) {
        auto part = [levels](int channel, int level) {
            return static_cast<unsigned short>(level * 65535 / (levels[channel] - 1));
        };
        XColor color = {};
        color.red = part(0, i / levels[2] / levels[1]);
        color.green = part(1, i / levels[2] % levels[1]);
        color.blue = part(2, i % levels[2]);
        if (!XAllocColor(entry.display, entry.colormap, &color)) {
            free_colors(entry, pixels);
            return pixels;
        }
        pixels.push_back(color.pixel);
    }
    if (!leaves_room(entry, count)) free_colors(entry, pixels);
    return pixels;
}

// Some corners of the smallest cube may have to be white.
std::vector<unsigned long> allocate_base_colors(const VisListEntry &entry, int &found)
{
    std::vector<unsigned long> pixels(std::size(base_col), entry.white_pixel);
    pixels[0] = entry.black_pixel;
    found = 1;
    for (size_t i = 0; i < pixels.size() && entry.depth > 1; i++) {
        XColor color;
        if (!XParseColor(entry.display, entry.colormap, base_col[i], &color) ||
            !XAllocColor(entry.display, entry.colormap, &color))
            continue;
        pixels[i] = color.pixel;
        if (i > 0) found++;
    }
    return pixels;
}

bool keep_cube(VisListEntry &entry, const INT3 levels, const std::vector<unsigned long> &pixels)
{
    size_t bytes = pixels.size() * sizeof pixels[0];
    entry.cube_pixels = static_cast<unsigned long *>(g_mem_alloc(bytes));
    if (!entry.cube_pixels) return zl::error("cannot alloc pixels vector");
    std::copy(pixels.begin(), pixels.end(), entry.cube_pixels);
    for (int i = 0; i < 3; i++) entry.cube_highest[i] = levels[i] - 1;
    entry.cube_factor[0] = levels[1] * levels[2];
    entry.cube_factor[1] = levels[2];
    entry.cube_factor[2] = 1;
    entry.cube_size = int(pixels.size());
    return true;
}

// ---- dithering

void set_stipple(const X11_INFO &info, int number)
{
    number = std::clamp(number, 0, NUMBER_OF_STIPPLES - 1);
    XSetStipple(info.display, info.fill_gc, info.entry->stipples[number]);
}

// The colour lies somewhere between two colours of the cube: the nearest one, and one that differs
// from it where the colour does. The pattern mixes them by their distances.
void dither(const X11_INFO &info, const VEC3 color)
{
    const VisListEntry &entry = *info.entry;
    Vec3 exact, rest;
    INT3 nearest, second;
    double largest = 0;
    for (int i = 0; i < 3; i++) {
        exact[i] = entry.cube_highest[i] * color[i];
        nearest[i] = int(exact[i] + 0.5);
        rest[i] = exact[i] - nearest[i];
        largest = std::max(largest, std::abs(rest[i]));
    }
    int leading = 2; // of equal ones blue leads, then green
    while (leading > 0 && std::abs(rest[leading]) < largest) leading--;
    double distance = 0.001, to_nearest = 0;
    for (int i = 0; i < 3; i++) {
        bool moves = i == leading || std::abs(rest[i]) > 0.4 * largest;
        second[i] = nearest[i] + (!moves ? 0 : rest[i] > 0 ? 1 : -1);
        distance += std::abs(exact[i] - second[i]);
        to_nearest += std::abs(rest[i]);
        second[i] = std::max(second[i], 0);
    }
    XSetForeground(info.display, info.fill_gc, entry.cube_pixels[cube_index(entry, nearest)]);
    XSetBackground(info.display, info.fill_gc, entry.cube_pixels[cube_index(entry, second)]);
    set_stipple(info, int(15 * distance / (distance + to_nearest)));
}

} // namespace

unsigned long g_x11_pixel(VEC3 color)
{
    clamp(color);
    const VisListEntry &entry = *current_info_x11->entry;
    if (entry.visual_class == TrueColor) return true_pixel(*entry.visual, color);
    if (has_cube(entry)) return cube_pixel(entry, color);
    if (entry.depth == 1) return black_or_white(entry, color);
    Vec3 copy = color;
    return asked_pixel(entry, copy);
}

unsigned long zl::x11::pixel_of(const Vec3 &color)
{
    Vec3 copy = color;
    return g_x11_pixel(copy);
}

void g_x11_RGBfillcolor(const VEC3 color)
{
    const X11_INFO &info = *current_info_x11;
    Vec3 copy = color;
    clamp(copy);
    if (has_cube(*info.entry))
        dither(info, copy);
    else
        XSetForeground(info.display, info.fill_gc, g_x11_pixel(copy));
}

void zl::x11::set_fill_grey(const X11_INFO &info, const Vec3 &color)
{
    set_stipple(info, int(16 * dot(color, {0.3, 0.59, 0.11})));
}

void zl::x11::forget_colors()
{
    std::fill(std::begin(known_colors), std::end(known_colors), KnownColor{});
}

int g_create_col_cube(VisListEntry *entry)
{
    const char *name = zl::visual_class_names[entry->visual_class];
    for (const INT3 &levels : col_cube) {
        std::vector<unsigned long> pixels = allocate_cube(*entry, levels);
        if (pixels.empty()) continue;
        printf("  Visualclass: %s,  available colors: %d\n", name, int(pixels.size()));
        return keep_cube(*entry, levels, pixels);
    }
    int found;
    std::vector<unsigned long> pixels = allocate_base_colors(*entry, found);
    printf("  Visualclass: %s,  available colors: %d, poor ... \n", name, found);
    return keep_cube(*entry, *std::rbegin(col_cube), pixels);
}

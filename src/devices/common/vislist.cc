// The list of X displays in use. Each is opened once, and its visual is chosen once.
#include "zolpa/devices/vislist.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>

#include "devices/common/x_display.hh"
#include "kernel/system/error.hh"

VisListEntry *vislist_x11;

namespace
{

constexpr const char *visual_variable = "ZolpaVISUAL";

// An ordered dither: every pattern adds one pixel to the one before. One byte is one row from the
// top, bit 0 its leftmost pixel.
constexpr char bm_data[NUMBER_OF_STIPPLES][4] = {
    {0x0, 0x4, 0x0, 0x0}, {0x0, 0x4, 0x2, 0x0}, {0x1, 0x4, 0x2, 0x0}, {0x1, 0x4, 0xa, 0x0},
    {0x1, 0x4, 0xa, 0x4}, {0x1, 0x4, 0xa, 0x5}, {0x1, 0xc, 0xa, 0x5}, {0x3, 0xc, 0xa, 0x5},
    {0x3, 0xd, 0xa, 0x5}, {0x7, 0xd, 0xa, 0x5}, {0x7, 0xd, 0xe, 0x5}, {0x7, 0xf, 0xe, 0x5},
    {0x7, 0xf, 0xf, 0x5}, {0x7, 0xf, 0xf, 0xd}, {0x7, 0xf, 0xf, 0xf}, {0xf, 0xf, 0xf, 0xf}};

struct XFreeing {
    void operator()(void *data) const { XFree(data); }
};

// What the RGB_BEST_MAP property of a screen says.
struct BestMap {
    bool present;
    VisualID visual; // 0 when the property names no usable map
};

BestMap best_map_of(Display *display, int screen)
{
    XStandardColormap *list = nullptr;
    int count = 0;
    if (!XGetRGBColormaps(display, RootWindow(display, screen), &list, &count, XA_RGB_BEST_MAP))
        return {false, 0};
    std::unique_ptr<XStandardColormap, XFreeing> maps(list);
    bool usable = count > 0 && list->colormap && list->red_max;
    return {true, usable ? list->visualid : 0};
}

// The user's choice of a visual by its index, or -1.
int visual_from_environment(int count)
{
    const char *text = getenv(visual_variable);
    if (!text) return -1;
    char *end;
    long index = strtol(text, &end, 10);
    return end != text && index >= 0 && index < count ? int(index) : -1;
}

int choose_visual(Display *display, std::span<const XVisualInfo> visuals)
{
    int chosen = -1, best = -1, screen = -1;
    bool property_present = false;
    BestMap map = {};
    for (int i = 0; i < int(visuals.size()); i++) {
        const XVisualInfo &info = visuals[i];
        if (info.visual == DefaultVisual(display, info.screen)) chosen = i;
        if (info.screen != screen) map = best_map_of(display, screen = info.screen);
        property_present |= map.present;
        if (map.visual == info.visualid) best = i;
    }
    int wanted = visual_from_environment(int(visuals.size()));
    if (wanted >= 0) chosen = wanted;

    if (best >= 0 && best != chosen)
        printf("Hint: RGB_BEST_MAP property available (%s): setenv %s %d\n",
               zl::visual_class_names[visuals[best].c_class], visual_variable, best);
    else if (!property_present)
        printf("g_vislist_entry: RGB_BEST_MAP colormap property not set.\n");
    if (chosen >= 0) return chosen;
    printf("g_vislist_entry: No visual found, using first visual\n");
    return 0;
}

void make_stipples(VisListEntry &entry)
{
    Window root = RootWindow(entry.display, entry.screen);
    for (int i = 0; i < NUMBER_OF_STIPPLES; i++) {
        entry.stipples[i] = XCreateBitmapFromData(entry.display, root, bm_data[i], 4, 4);
        if (!entry.stipples[i])
            printf("g_vislist_entry: couldn't create stipple %d on display %p\n", i,
                   (void *)entry.display);
    }
}

unsigned long grey_pixel(const VisListEntry &entry, unsigned short level)
{
    XColor color = {0, level, level, level, 0, 0};
    XAllocColor(entry.display, entry.colormap, &color);
    return color.pixel;
}

void fill(VisListEntry &entry, const XVisualInfo &info)
{
    entry.visual = info.visual;
    entry.screen = info.screen;
    entry.depth = info.depth;
    entry.visual_class = info.c_class;
    if (info.visual == DefaultVisual(entry.display, info.screen)) {
        entry.white_pixel = WhitePixel(entry.display, info.screen);
        entry.black_pixel = BlackPixel(entry.display, info.screen);
        entry.colormap = DefaultColormap(entry.display, info.screen);
    } else { // where the screen's white may be another colour
        entry.colormap = XCreateColormap(entry.display, RootWindow(entry.display, info.screen),
                                         info.visual, AllocNone);
        entry.white_pixel = grey_pixel(entry, 0xffff);
        entry.black_pixel = grey_pixel(entry, 0);
    }
    make_stipples(entry);
}

bool open(VisListEntry &entry, const char *name)
{
    entry.display = XOpenDisplay(name);
    if (!entry.display) return zl::error("get_vislist_entry : cannot open X display");
    int count = 0;
    XVisualInfo any = {};
    std::unique_ptr<XVisualInfo, XFreeing> list(
        XGetVisualInfo(entry.display, VisualNoMask, &any, &count));
    if (!list || !count) {
        XCloseDisplay(entry.display);
        return zl::error("get_vislist_entry : cannot get any visual");
    }
    std::span visuals(list.get(), count);
    fill(entry, visuals[choose_visual(entry.display, visuals)]);
    entry.name = g_strdup(name);
    return true;
}

} // namespace

VisListEntry *g_vislist_entry(const char *display_name)
{
    const char *name = XDisplayName(display_name);
    for (VisListEntry *entry = vislist_x11; entry; entry = entry->next)
        if (!strcmp(entry->name, name)) return entry;

    // The message makes an unset display visible.
    if (strlen(name) <= 1) fprintf(stderr, "\nTry to open X display '%s'\n", name);
    auto *entry = static_cast<VisListEntry *>(g_mem_alloc(sizeof(VisListEntry)));
    if (!entry) {
        zl::error("cannot allocate memory for VisListEntry");
        return nullptr;
    }
    memset(entry, 0, sizeof *entry);
    if (!open(*entry, name)) {
        g_mem_free(entry, sizeof *entry);
        return nullptr;
    }
    entry->next = vislist_x11;
    return vislist_x11 = entry;
}

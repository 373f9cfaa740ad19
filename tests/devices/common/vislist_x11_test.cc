// Displays are opened once and shared.
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "zolpa/devices/vislist.h"

#include <X11/Xutil.h>

namespace
{
int pixels_set(const VisListEntry *entry, int stipple)
{
    XImage *image = XGetImage(entry->display, entry->stipples[stipple], 0, 0, 4, 4, 1, XYPixmap);
    int count = 0;
    for (int y = 0; y < 4; y++)
        for (int x = 0; x < 4; x++) count += XGetPixel(image, x, y) != 0;
    XDestroyImage(image);
    return count;
}
} // namespace

TEST(VisList, OneEntryForEachDisplay)
{
    VisListEntry *entry = g_vislist_entry(nullptr);
    ASSERT_NE(entry, nullptr);
    EXPECT_EQ(g_vislist_entry(""), entry);
    EXPECT_EQ(g_vislist_entry(getenv("DISPLAY")), entry);
    EXPECT_EQ(entry->visual, DefaultVisual(entry->display, entry->screen));
    EXPECT_EQ(entry->colormap, DefaultColormap(entry->display, entry->screen));
    for (int i = 0; i < NUMBER_OF_STIPPLES; i++) EXPECT_EQ(pixels_set(entry, i), i + 1);
}

TEST(VisList, TheEnvironmentChoosesAVisual)
{
    Display *display = XOpenDisplay(nullptr);
    int count;
    XVisualInfo any = {};
    XVisualInfo *visuals = XGetVisualInfo(display, VisualNoMask, &any, &count);
    int other = 0;
    while (other < count && visuals[other].visual == DefaultVisual(display, 0)) other++;
    ASSERT_LT(other, count);
    std::string name = getenv("DISPLAY");

    setenv("ZolpaVISUAL", std::to_string(other).c_str(), 1);
    VisListEntry *chosen = g_vislist_entry((name + ".0").c_str()); // another name, another entry
    ASSERT_NE(chosen, nullptr);
    EXPECT_EQ(XVisualIDFromVisual(chosen->visual), visuals[other].visualid);
    EXPECT_NE(chosen->colormap, DefaultColormap(chosen->display, chosen->screen));
    unsetenv("ZolpaVISUAL");
    XFree(visuals);
    XCloseDisplay(display);
}

TEST(VisList, ADisplayThatCannotBeOpened)
{
    VisListEntry *newest = vislist_x11;
    EXPECT_EQ(g_vislist_entry(":4711"), nullptr);
    EXPECT_EQ(vislist_x11, newest);
}

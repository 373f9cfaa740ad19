/* The X displays in use: connection, visual, colours and stipples, shared by all windows there. */
#ifndef ZOLPA_VISLIST_H
#define ZOLPA_VISLIST_H

#include <X11/Xlib.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

#define NUMBER_OF_STIPPLES 16

typedef struct VisListEntry VisListEntry;
struct VisListEntry {
    VisListEntry *next; /* the display that was opened before */
    Visual *visual;
    Display *display;
    char *name; /* of the display */
    int screen;
    int depth;
    int visual_class;
    Pixmap stipples[NUMBER_OF_STIPPLES]; /* 4 by 4 pixels, of which stipple k sets k + 1 */

    /* A cube of colours for visuals with a colour map, filled by the X11 graphic device. The pixel
     * of the levels r, g, b is cube_pixels[r * factor[0] + g * factor[1] + b * factor[2]]. */
    INT3 cube_highest; /* level of red, green and blue */
    INT3 cube_factor;
    int cube_size; /* 0 until the cube is made */
    unsigned long *cube_pixels;

    unsigned long white_pixel;
    unsigned long black_pixel;
    Colormap colormap;
};

/* The entry of a display, which is opened on first use and then stays open. No name means the
 * display that the environment names. NULL after a report when it cannot be opened. */
VisListEntry *g_vislist_entry(const char *display_name);

/* All entries, the newest first. */
ZL_VARIABLE(VisListEntry *, vislist_x11);

ZL_END_C
#endif

/* Reading back the picture of a graphic device, also one that is larger than its window: it is
 * drawn and read piece by piece.
 *
 *     READDISPLAY_INFO request = {0};
 *     request.command = READDISPLAY_QUERY;
 *     dev->attribute (G_MODE_ASK, G_READDISPLAY, &request);
 *     if (request.marker != READDISPLAY_MAGIC) return 0;      -- not possible with this device
 *     request.command = READDISPLAY_START;
 *     dev->attribute (G_MODE_ASK, G_READDISPLAY, &request);   -- the window takes its size
 *     draw_frame ();
 *     request.read (0, 0, request.tile_width, request.tile_height, pixels, &request);
 *     request.command = READDISPLAY_END;
 *     dev->attribute (G_MODE_ASK, G_READDISPLAY, &request);
 *
 * "get-window" (Display **display, int *screen, Window *window, Window *drawing) tells the window
 * of a device, and the one inside it that receives the drawing. */
#ifndef ZOLPA_READDISPLAY_H
#define ZOLPA_READDISPLAY_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

#define READDISPLAY_MAGIC 0x52444953

enum {
    READDISPLAY_START = 4357,
    READDISPLAY_QUERY = 4568,
    READDISPLAY_PREVIEW_QUERY = 4569, /* the pictures are only looked at */
    READDISPLAY_END = 4654
};

typedef struct READDISPLAY_INFO READDISPLAY_INFO;
struct READDISPLAY_INFO {
    int marker; /* the device answers READDISPLAY_MAGIC */
    int command;

    int pixel_type;      /* 1: 8 bits for each channel, 2: 16 bits. A wish, until the query. */
    int bytes_per_pixel; /* 4 or 8 */
    int border;          /* pixels between the picture and the edge of the window */
    int blanker;         /* the screen saver is switched off until the end */

    int width, height;           /* of the whole picture; 0 means those of the window */
    int tile_width, tile_height; /* of the piece that is drawn and read at one time */
    int max_tile_width, max_tile_height;

    /* Where the window is while it is read, and where it was before. */
    int x, y, window_width, window_height;
    int saved_x, saved_y, saved_width, saved_height;

    int switches;      /* bit 0: single buffering until the end, bit 1: no stereo */
    int saved_timeout; /* of the screen saver */
    GRAPHICDEVICE *device;

    /* Copies a rectangle of the picture, counted from the lower left: the bottom row first, each
     * pixel as red, green, blue and alpha, which is the highest value. Answers the number of
     * pixels. 0 means that the window had to be put in place again: draw, and read once more. */
    int (*read)(int x, int y, int width, int height, void *buffer, READDISPLAY_INFO *info);
};

ZL_END_C
#endif

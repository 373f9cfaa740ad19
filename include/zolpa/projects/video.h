/* Images of any size, and films as numbered images: the project "rgbvideo". Its panel edits the two
 * records below; a client may fill them, and send the methods of the buttons to the class Button.
 *
 *     g_project_use ("rgbvideo", 0);
 *     g_savescreen.width = g_savescreen.height = 4000;
 *     ZOLPA (Button, "save-one-frame") ();    -- what the manager shows
 *
 * Format and name of the files are those of Imgfile (zolpa/devices/image_files.h). */
#ifndef ZOLPA_PROJECTS_VIDEO_H
#define ZOLPA_PROJECTS_VIDEO_H

#include "zolpa/manager/manager.h"

ZL_BEGIN_C

typedef struct SAVESCREEN {
    int width, height; /* of the image, in pixels */
    int workspace;     /* megabytes for a row of tiles */
    int border;        /* pixels that are drawn around each tile, for wide lines and points */
    double linewidth;  /* pixels in an image 1024 wide; below 0 without smoothing; 0: as usual */
} SAVESCREEN;
ZL_VARIABLE(SAVESCREEN, g_savescreen);

typedef struct VIDEO_PARAMETERS {
    double percent_preview; /* the share of the frames that a preview plays */
    int unused;
    int first_position, last_position; /* the numbers of the frames, for the message at the end */
    int frames, frames_done;
    /* The part of the window that is recorded. Its height follows from the shape of the image. */
    double xmin, xmax, ymin, ymax;
} VIDEO_PARAMETERS;
ZL_VARIABLE(VIDEO_PARAMETERS, g_video_parameters);

/* Gives the standard device a relative line width, for an image of some width or, with 0, for its
 * window. */
void g_savescreen_set_linewidth(double relative, int width);

/* Serves the user and draws the frame that is asked for. Answers 1 when he wants to stop. */
int rgbvideo_process_events_and_draw(MANAGER *manager);

ZL_END_C
#endif

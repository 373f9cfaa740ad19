/* The graphic devices that write files: PostScript, and scenes for the ray tracer.
 *
 *     GRAPHICDEVICE *screen = ZOLPA (GraphicDevice, "get-stddev") ();
 *     GRAPHICDEVICE *paper = ZOLPA (screen, "copy") (GraphicPs, "figure.eps");
 *     ZOLPA (paper, "set-stddev") ();
 *     ZOLPA (scene, "display") ();
 *     if (paper->attribute (G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL) < 0) ...   -- not written
 *     ZOLPA (screen, "set-stddev") ();
 *
 * Each frame becomes a file: figure.eps, figure.0001.eps, ... A file that is there already is kept
 * as figure.eps.old. The options stand in the section "/GraphicPs" of the resource files, and in
 * the layer that "create-config" makes.
 *
 * Every object answers "rayshade" by writing what it displays to zolpa.ray. */
#ifndef ZOLPA_PRINTING_H
#define ZOLPA_PRINTING_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

ZL_DECLARE_CLASS(GraphicPs)
ZL_DECLARE_CLASS(GraphicRay) /* its name is that of its file, which is complete when it is freed */

/* A text as it has to stand between the brackets of a PostScript string, cut after 255 characters.
 * The result lasts until the next call. */
const char *g_ps_str_ctops(const char *text);

/* Resets matrices and counters in the dev_info of a GraphicRay. */
struct RAY_INFO;
void g_init_ray(struct RAY_INFO *info);

ZL_END_C
#endif

/* ControlPS writes what is drawn in the control window into an encapsulated PostScript file, and
 * passes everything on to the control device that was the standard one when it was made:
 *
 *     CONTROLPS *tee = ZOLPA (ControlPS, "new-instance") ("panel.eps");
 *     ZOLPA (tee, "set-stddev") ();
 *     tee->write_header (0, 0, 12, 26, 26);
 *     ... mark what is to be drawn, and send the manager "check-refresh" ...
 *     ZOLPA (host, "set-stddev") ();
 *     ZOLPA (tee, "delete") (); */
#ifndef ZOLPA_MANAGER_CTL_PS_H
#define ZOLPA_MANAGER_CTL_PS_H

#include <stdio.h>

#include "zolpa/manager/ctldev.h"

ZL_BEGIN_C

/* What `info` points to begins with this. */
typedef struct CTL_INFO_PS {
    CONTROLDEVICE *host;
    FILE *file;
    int text_color;
    int color;
} CTL_INFO_PS;

/* write_header takes the rectangle to record, with y0 and y1 measured upwards from the window's
 * lower edge, and the height of the window. */
typedef struct CONTROLPS {
    CONTROLDEVICE_FIELDS
    void (*write_header)(double x0, double y0, double x1, double y1, double height);
} CONTROLPS;

ZL_DECLARE_CLASS(ControlPS)

void g_ps_ctl_write_header(double x0, double y0, double x1, double y1, double height);

ZL_END_C
#endif

/* The menus for lights and materials, and material files (*.pr). */
#ifndef ZOLPA_MENUS_APPEARANCE_H
#define ZOLPA_MENUS_APPEARANCE_H

#include "zolpa/devices/suprop.h"
#include "zolpa/widgets/file_list.h"

ZL_BEGIN_C

/* Fill the pages "light" and "surf" of the standard menu. */
void enter_light_buttons(GROUP *page);
void enter_surf_buttons(GROUP *page);

/* The pages show what the standard graphic device has now. */
void g_ctl_set_lights(void);
void g_ctl_set_surfaces(void);

/* Opens the layer that edits the Suprop of the current scene. It belongs to the opener. */
void g_create_scene_suprop_layer(INTERACTIVE *opener);

/* Read and write the file that is chosen in a list; for reading it has been opened with
 * g_open_file_stddev. They answer 1, or 0 after a message box. A failed read changes nothing. */
int g_read_suprop_stddev(SUPROP *suprop, FILELIST *list);
int g_write_suprop_stddev(SUPROP *suprop, FILELIST *list);

ZL_END_C
#endif

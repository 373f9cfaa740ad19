/* The standard menu of the control window. */
#ifndef ZOLPA_MENUS_H
#define ZOLPA_MENUS_H

#include "zolpa/menus/appearance.h"
#include "zolpa/menus/matrix_edit.h"
#include "zolpa/menus/pages.h"
#include "zolpa/menus/plane_editor.h"

#endif

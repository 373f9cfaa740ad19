/* The modules of colour bars: each is one way to map values to colours.
 *
 * A module's class derives from ColorbarModule and answers the class method "get-descr", which
 * fills a CBM_DESCR, and "xdr" and "softcopy". Whatever changes its mapping sends its bar
 * "outdate". The class is offered to the user with the bar's "add-module". */
#ifndef ZOLPA_COLORBAR_MODULE_H
#define ZOLPA_COLORBAR_MODULE_H

#include "zolpa/colorbar/colorbar.h"

ZL_BEGIN_C

#define COLORBARMODULE_FIELDS                                                                      \
    INSTANCE_FIELDS                                                                                \
    COLORBAR *colorbar; /* that uses the module, or NULL */

struct COLORBARMODULE {
    COLORBARMODULE_FIELDS
};

ZL_DECLARE_CLASS(ColorbarModule)

enum {
    CBM_NO_NONE_MODES = 1, /* it cannot map values outside the bar's range */
    CBM_NORMED = 2         /* it takes 0 for the bar's minimum and 1 for its maximum */
};

/* The last three functions answer 0 when there is nothing to map with, else 1. */
struct CBM_DESCR {
    CLASS *module_class;
    char *text; /* for the chooser; a kernel string of the record's own */
    int flags;
    struct ITEM *(*get_interactives)(COLORBARMODULE *instance); /* its panel; may be NULL */
    int (*get_color)(COLORBARMODULE *instance, double value, double rgb[3]);
    int (*get_opacity)(COLORBARMODULE *instance, double value, double *opacity); /* may be NULL */
    int (*get_rgba)(COLORBARMODULE *instance, double value, double rgba[4]);     /* may be NULL */
};

/* A class that the user may choose; NULL stands for no module. */
typedef struct CBM_HANDLER {
    CLASS *module_class;
    struct BUTTON_LABEL *label;
} CBM_HANDLER;

/* The classes that a bar offers. Failures are reported and give 0 or NULL. */
int g_colorbar_add_module(COLORBAR *bar, CLASS *module_class);
int g_colorbar_remove_module(COLORBAR *bar, CLASS *module_class);
int g_colorbar_check_module_class(CLASS *module_class);
CBM_HANDLER *g_colorbar_modulehandler_for_value(COLORBAR *bar, int value);
CBM_HANDLER *g_colorbar_modulehandler_for_class(COLORBAR *bar, CLASS *module_class);

/* The steps of g_colorbar_set_module. A bar's module is removed before another one is set. */
COLORBARMODULE *g_colorbar_moduleinst_create(COLORBAR *bar, CLASS *module_class);
int g_colorbar_moduleinst_set(COLORBAR *bar, COLORBARMODULE *instance);
int g_colorbar_moduleinst_remove(COLORBAR *bar);

ZL_END_C
#endif

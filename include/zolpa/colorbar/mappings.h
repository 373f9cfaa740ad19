/* The modules that every colour bar offers.
 *
 *     CBMXCI *table = ZOLPA (CbmXcin, "new-instance") ("heights");
 *     ZOLPA (table, "add-icolor") ("sea", 0.0, &blue);
 *     ZOLPA (table, "add-icolor") ("snow", 1.0, &white);
 *     ZOLPA (bar, "set-module-inst") (table);
 *
 * `interactives` is the module's panel, which belongs to the module; NULL until a bar asks for it.
 */
#ifndef ZOLPA_COLORBAR_MAPPINGS_H
#define ZOLPA_COLORBAR_MAPPINGS_H

#include "zolpa/colorbar/module.h"

ZL_BEGIN_C

/* The functions that a module class puts into its CBM_DESCR. */
#define ZL_DECLARE_COLOR_MAPPING(name)                                                             \
    struct ITEM *g_##name##_get_interactives(COLORBARMODULE *instance);                            \
    int g_##name##_get_color(COLORBARMODULE *instance, double value, double rgb[3]);
#define ZL_DECLARE_RGBA_MAPPING(name)                                                              \
    ZL_DECLARE_COLOR_MAPPING(name)                                                                 \
    int g_##name##_get_opacity(COLORBARMODULE *instance, double value, double *opacity);           \
    int g_##name##_get_rgba(COLORBARMODULE *instance, double value, double rgba[4]);

/* ---- one colour, and a blend of two ---- */

typedef struct CBM1C {
    COLORBARMODULE_FIELDS
    struct ITEM *interactives;
    VEC3 color;
    double opacity;
} CBM1C;

typedef struct CBM2CI {
    COLORBARMODULE_FIELDS
    struct ITEM *interactives;
    VEC3 min_color;
    double min_opacity;
    VEC3 max_color;
    double max_opacity;
} CBM2CI;

ZL_DECLARE_CLASS(Cbm1c)
ZL_DECLARE_CLASS(Cbm2ci)
ZL_DECLARE_RGBA_MAPPING(cbm1c)
ZL_DECLARE_RGBA_MAPPING(cbm2ci)

/* ---- colour tables ---- */

/* What a table or a partition does beyond its ends. With CBM_MIRROR it is repeated, and mirrored
 * below its first value. */
enum { CBM_ONCE, CBM_REPEAT, CBM_MIRROR };

typedef struct ICOLOR {
    int id; /* of its variable in the editor, which has its name */
    double value;
    VEC3 color;
    double opacity;
} ICOLOR;

/* The values of a CbmXci are those of the data, the ones of a CbmXcin fractions of the range. */
typedef struct CBMXCI {
    COLORBARMODULE_FIELDS
    int mode;
    int icolor_count;
    ICOLOR *icolors; /* by rising value */
    struct MULTIEDITOR *editor;
    struct COLOR_SEL *color_sel;  /* edits the entry that is chosen there, */
    struct BAR1D *opacity_slider; /* like this one */
    struct ITEM *interactives;
} CBMXCI;

ZL_DECLARE_CLASS(CbmXci)
ZL_DECLARE_CLASS(CbmXcin)
ZL_DECLARE_RGBA_MAPPING(cbmxci)

/* ---- a stretch of the colour circle ---- */

/* The fraction t of the range lies offset + t * range turns from magenta, towards blue. */
typedef struct CBMHSV {
    COLORBARMODULE_FIELDS
    int filter_flag; /* 1: t passes through the filter first */
    struct SPLINE1D *filter;
    struct ITEM *interactives;
    struct SPLINE_EDITOR *filter_editor;
    double offset;
    double range;
    double saturation;
    double value;
} CBMHSV;

/* Its offset and range are hsv_offset and hsv_range of the bar. */
typedef struct CBMHSVOLD {
    COLORBARMODULE_FIELDS
    struct ITEM *interactives;
    double saturation;
    double value;
} CBMHSVOLD;

ZL_DECLARE_CLASS(CbmHsv)
ZL_DECLARE_CLASS(CbmHsvOld)
ZL_DECLARE_COLOR_MAPPING(cbmhsv)
ZL_DECLARE_COLOR_MAPPING(cbmhsvold)

/* ---- partitions: areas between bounds, each with a module of its own ---- */

/* On which side of a bound the area of its module lies. */
enum { CBM_RIGHT, CBM_LEFT };

typedef struct CBM_AREA {
    int id; /* of the bound's variable in the editor */
    double bound;
    COLORBARMODULE *module; /* NULL is black; the area holds a reference */
    CBM_DESCR *descr;
    struct ITEM *item; /* the module's panel, or NULL */
} CBM_AREA;

#define ZL_PARTITION_FIELDS                                                                        \
    int area_count;                                                                                \
    CBM_AREA *areas;        /* by rising bound */                                                  \
    CBM_AREA *current_area; /* the one that is chosen in the editor, or NULL */                    \
    struct MULTIEDITOR *editor;                                                                    \
    struct CYCLE_BUTTON *area_choice;                                                              \
    struct GROUP *module_group;                                                                    \
    G_LIST *modules; /* CBM_HANDLER */                                                             \
    struct ITEM *interactives;

typedef struct CBMPART {
    COLORBARMODULE_FIELDS
    int mode;
    int orientation;
    ZL_PARTITION_FIELDS
} CBMPART;

/* Its bounds are fractions of the range; two are fixed at 0 and 1. */
typedef struct CBMPARTN {
    COLORBARMODULE_FIELDS
    int orientation;
    int left_id, right_id;
    ZL_PARTITION_FIELDS
} CBMPARTN;

ZL_DECLARE_CLASS(CbmPart)
ZL_DECLARE_CLASS(CbmPartn)
ZL_DECLARE_RGBA_MAPPING(cbmpart)
ZL_DECLARE_RGBA_MAPPING(cbmpartn)

/* Like the functions of a bar. Modules are set in the current area and removed from it, but for
 * descr_moduleinst_set, which takes any area and does not show the module's panel. */
#define ZL_DECLARE_PARTITION(name, RECORD)                                                         \
    int g_##name##_add_module(RECORD *partition, CLASS *module_class);                             \
    int g_##name##_remove_module(RECORD *partition, CLASS *module_class);                          \
    int g_##name##_check_module_class(CLASS *module_class);                                        \
    CBM_HANDLER *g_##name##_modulehandler_for_value(RECORD *partition, int value);                 \
    CBM_HANDLER *g_##name##_modulehandler_for_class(RECORD *partition, CLASS *module_class);       \
    COLORBARMODULE *g_##name##_moduleinst_create(RECORD *partition, CLASS *module_class);          \
    int g_##name##_moduleinst_set(RECORD *partition, COLORBARMODULE *instance);                    \
    int g_##name##_moduleinst_remove(RECORD *partition);                                           \
    int g_##name##_descr_moduleinst_set(RECORD *partition, CBM_AREA *area,                         \
                                        COLORBARMODULE *instance);

ZL_DECLARE_PARTITION(cbmpart, CBMPART)
ZL_DECLARE_PARTITION(cbmpartn, CBMPARTN)

ZL_END_C
#endif

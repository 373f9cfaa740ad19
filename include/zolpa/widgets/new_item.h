/* new_item makes every item of a panel: a class, then what the item shall be like, then I_End.
 *
 *     double length = 2.5;
 *     new_item(Ruler, I_Name, "length", I_Var, &length, dfDouble, I_MinMax, 0.0, 10.0, I_End);
 *
 * Each tag is followed by the values that stand beside it. C compilers cannot check them:
 * write 12.0 for a double, never 12, and NULL for a pointer, never 0. In C++ any number will do.
 *
 * The item belongs to the caller until it is added to a group or layer. Mistakes are reported on
 * the standard error stream. The answer is NULL when the item would be of no use. */
#ifndef ZOLPA_NEW_ITEM_H
#define ZOLPA_NEW_ITEM_H

#include "zolpa/manager/item.h"

/* Classes are given where only some understand a tag. */
typedef enum I_TAG {
    I_End = -99999,

    /* every item */
    I_Name,           /* const char *name: the label, too, when there is none yet */
    I_Size,           /* double width, double height */
    I_SizeX,          /* double width */
    I_SizeY,          /* double height */
    I_RSize,          /* double width, double height: fractions of the group's */
    I_RSizeX,         /* double width */
    I_RSizeY,         /* double height */
    I_Pos,            /* double x, double y: of the lower left corner in the group */
    I_PosX,           /* double x */
    I_PosY,           /* double y */
    I_Color,          /* VEC3 *color */
    I_ColorRGB,       /* double red, double green, double blue */
    I_ColorIndex,     /* int index */
    I_TextcolorIndex, /* int index */
    I_FillMode,       /* int mode: mfNorthWest ... */
    I_AddAction,      /* const char *add_method, const char *remove_method */
    I_Expert,         /* only for users of a higher level */

    I_DrawMethod, /* const char *method (Button) */
    I_State,      /* int state: 1 at rest, 0 held down (Button) */
    I_Align,      /* int flags: afLeft ... (Textmessage) */
    I_Text,       /* const char *text (Textmessage) */

    /* every Interactive */
    I_Action,     /* const char *method: sent to the item itself when it is used */
    I_Instance,   /* the target */
    I_Self,       /* the item is its own target */
    I_Method,     /* const char *method: sent to the target */
    I_Label,      /* const char *label (or Textmessage) */
    I_LabelList,  /* const BUTTON_LABEL *labels (Cycle_Button) */
    I_HelpText,   /* const char *text */
    I_Redraw,     /* int flag: whether the graphic window is drawn again after the action */
    I_Inactive,   /* can't be used yet */
    I_SideEffect, /* an item that is updated after the action */

    /* Ruler, Slider and Scrollbar */
    I_BarColor,      /* VEC3 *color */
    I_BarColorRGB,   /* double red, double green, double blue */
    I_BarColorIndex, /* int index */
    I_EvalFn,        /* double (*eval)(double), double (*inverse)(double) */
    I_MinMax,        /* double min, double max */
    I_Min,           /* double min */
    I_Max,           /* double max */
    I_FixMinMax,     /* the user can't change the range */
    I_Offset,        /* double offset: the value at the bar's left end */
    I_Scale,         /* double scale: the width of the bar in values */
    I_StepSize,      /* double step */
    I_ValueChanged,  /* const char *method */
    I_BarSize,       /* double size (Scrollbar) */
    I_TotalSize,     /* double size (Scrollbar) */

    I_PrintFormat, /* const char *format (or Input) */

    /* The client's variable:
     *     Ruler, Slider, Scrollbar     &variable, int type: dfInt, dfFloat or dfDouble
     *     Input                        &variable, int type, int size: characters with the final 0;
     *                                  the type may be dfString
     *     Checkbox, CheckField         int *variable
     *     Color_Sel                    &variable
     *     Plane_Editor                 VEC3 *normal, double *distance */
    I_Var,
    I_DefaultValue, /* double value (Input and bars, behind I_Var) */
    I_TabAction,    /* const char *method (Input) */
    I_Eval,         /* const char *eval, const char *inverse (Input, Plane, Sphere) */
    I_Type,         /* int type (Line: LINE_FLAT or LINE_ELEVATED; Plane: 0 or 2) */

    /* Group and Layer */
    I_Item,       /* a member */
    I_Border,     /* int flags: bfBorder | bfTitle (or Textmessage) */
    I_ButtonList, /* const BUTTON_DESCR *rows */
    I_RulerList,  /* const RULER_DESCR *rows */
    I_SliderList, /* const RULER_DESCR *rows */
    I_FixSize,    /* int fix_width, int fix_height (Layer) */

    /* Function_Ruler and Function_Slider */
    I_Effect,      /* int on */
    I_Spline,      /* the curve */
    I_FunctionArg, /* double *argument */

    /* CheckField */
    I_MaskMode, /* int mode: CHECK_AS_FIELD, CHECK_EXCLUSIVE or CHECK_INDEPENDENT */
    I_NewBox    /* int bit, CHECKBOX *box */
} I_TAG;

/* One button of an I_ButtonList, which ends with a NULL method. */
typedef struct BUTTON_DESCR {
    const char *method;
    void *target; /* the address of the variable that holds the target, or NULL */
    const char *name;
    VEC2 size;
    VEC2 position; /* MENU_AUTO_POSITION leaves it to the group */
    int option;    /* above 0: the page of the options on which the button appears */
} BUTTON_DESCR;

/* One bar of an I_RulerList or I_SliderList, which ends with a NULL variable. */
typedef struct RULER_DESCR {
    void *variable;
    const char *name;
    VEC2 position;
    const char *action; /* NULL for the usual one */
    int format;         /* dfInt, dfFloat or dfDouble */
    int option;
} RULER_DESCR;

ZL_BEGIN_C

void *new_item(CLASS *isa, int tag, ...);

ZL_END_C

#ifdef __cplusplus
namespace zl
{

/* A tag or a value in a list that knows its types. */
struct TagValue {
    enum Kind { tag, whole, real, pointer } kind = tag;
    intptr_t word = I_End;
    double number = 0;

    TagValue() = default;
    TagValue(I_TAG given) : word(given) {}
    template <class Value> TagValue(const Value &value)
    {
        if constexpr (is_real<Value>) {
            kind = real;
            word = 0;
            number = value;
        } else {
            kind = std::is_integral_v<Value> || std::is_enum_v<Value> ? whole : pointer;
            word = as_word(value);
            number = double(word);
        }
    }
};

/* With a C name, since the library exports no others. */
extern "C" void *zolpa_new_item_from(CLASS *isa, const TagValue *list, int count);

} // namespace zl

/* What C++ programs call: values that do not fit their tag are converted or reported. */
template <class... Values> zl::Reply new_item(CLASS *isa, I_TAG tag, const Values &...values)
{
    const zl::TagValue list[] = {tag, zl::TagValue(values)...};
    return zl::Reply(zl::zolpa_new_item_from(isa, list, sizeof...(values) + 1));
}
#endif

#endif

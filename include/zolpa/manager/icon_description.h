/* Small drawings that items show instead of a text.
 *
 * The drawing is a text such as "C(U)M(0,0)L(1,1)M(0,1)L(1,0)", a cross. x runs from the left to
 * the right edge and y from the lower to the upper one, both from 0 to 1:
 *
 *     M(x,y) move   L(x,y) line   R(x,y) filled rectangle   O(r) filled circle around the point
 *     C(c) colour   T(a) turns what follows by an angle     X ends the drawing
 *
 * With a sign in front of the first number a point is relative to the last one: L(+1) or L(-1,0).
 * Colours: k black, r red, g green, y yellow, b blue, m magenta, c cyan, w white, F foreground, B
 * background, U and L the upper and lower side of a bevel, T text, | line, O light, V the item's.
 */
#ifndef ZOLPA_ICON_DESCRIPTION_H
#define ZOLPA_ICON_DESCRIPTION_H

#include "zolpa/kernel/addon.h"

ZL_BEGIN_C

enum {
    ICON_END = 0,
    ICON_MOVE = 1,
    ICON_LINE = 3,
    ICON_COLOR = 7,
    ICON_RECT = 8,
    ICON_CIRCLE = 10
};

typedef struct ICON_OP {
    int op;
    int color; /* of ICON_COLOR; -1 for the item's own */
    double x, y;
} ICON_OP;

typedef struct ICON_SLOT {
    char *text;    /* NULL once it is compiled */
    ICON_OP *code; /* ends with ICON_END */
} ICON_SLOT;

/* The add-on IconDescr: the drawings of an item, and the margins around them. */
typedef struct ICONDESCR {
    double margin_x, margin_y;
    double pixel_margin_x, pixel_margin_y;
    double aspect;
    int count;
    ICON_SLOT *slots;
} ICONDESCR;

ZL_VARIABLE(ADDON *, IconDescr);

ZL_END_C
#endif

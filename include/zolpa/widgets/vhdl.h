/* Value handlers: each binds a widget to one variable of the client program and converts between
 * the variable and the numbers that the widget works with. */
#ifndef ZOLPA_VHDL_H
#define ZOLPA_VHDL_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* The type of a bound variable. Handlers know the first four; the others name items elsewhere. */
enum { dfInt, dfFloat, dfDouble, dfString, dfGroup, dfRegexp };

typedef struct VHDL {
    void *value; /* the variable, or NULL */
    int declaration_format;
    char *conversion_format; /* how a number is written into a text variable */
    int text_size;           /* of a text variable, in bytes; 0 when it is not known */
} VHDL;

VHDL *g_vhdl_new(void *variable, int declaration_format);
void g_vhdl_free(VHDL *handler);
void *g_vhdl_get_value_pointer(const VHDL *handler);
int g_vhdl_get_declaration_format(const VHDL *handler);

/* Answers the new copy, or NULL for a format that doesn't print one number. */
char *g_vhdl_set_conversion_format(VHDL *handler, const char *format);

/* Numbers are written into a text variable with fewer digits rather than beyond its end. Whoever
 * leaves its size open gives it room for the longest text that the conversion format makes: 14
 * bytes for "%g". */
void g_vhdl_set_text_size(VHDL *handler, int size);

double g_vhdl_get_double(const VHDL *handler);
float g_vhdl_get_float(const VHDL *handler);
int g_vhdl_get_int(const VHDL *handler);

/* Answer what the variable holds afterwards. */
double g_vhdl_set_double(VHDL *handler, double value);
float g_vhdl_set_float(VHDL *handler, float value);
int g_vhdl_set_int(VHDL *handler, int value);

/* Goes on to the next multiple of the step. */
double g_vhdl_add_double(VHDL *handler, double step);

/* Copies a value of the variable's own type. Answers 0 for texts. */
int g_vhdl_set_value(VHDL *handler, const void *value);

ZL_END_C
#endif

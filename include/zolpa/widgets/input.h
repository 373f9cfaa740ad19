/* Text fields: each shows a variable of the client as text, and lets the user type another value.
 *
 * A click gives the field the keyboard. Return stores the value and performs the field's action;
 * Tab goes on to the next field. Up and Down recall what was typed before. */
#ifndef ZOLPA_INPUT_H
#define ZOLPA_INPUT_H

#include "zolpa/manager/item.h"
#include "zolpa/widgets/vhdl.h"

ZL_BEGIN_C

/* A value of the bound variable's type. */
typedef union INPUT_VALUE {
    int as_int;
    float as_float;
    double as_double;
} INPUT_VALUE;

#define INPUT_FIELDS                                                                               \
    INTERACTIVE_FIELDS                                                                             \
    char *eval;     /* the method that stores the text in the variable, */                         \
    char *inv_eval; /* and the one that shows the variable as text */                              \
    VHDL *vhdl;                                                                                    \
    INPUT_VALUE default_value; /* what a second click stores */                                    \
    char *text;                                                                                    \
    int max_size; /* of the text with its final 0, and of a text variable */                       \
    int cursor;                                                                                    \
    int first_shown;    /* the first character in sight */                                         \
    char *print_format; /* shows the value while nobody types, or NULL */                          \
    char *tab_action;                                                                              \
    int editing;   /* the field has the keyboard */                                                \
    int fresh;     /* the next character replaces the text */                                      \
    int unchanged; /* the user has not changed the text since the edit began */

typedef struct INPUT {
    INPUT_FIELDS
} INPUT;

ZL_DECLARE_CLASS(Input)

struct MANAGER;

/* Ends an edit as Return does. */
void g_input_is_ready_with_input(struct MANAGER *manager, INPUT *field);

ZL_END_C
#endif

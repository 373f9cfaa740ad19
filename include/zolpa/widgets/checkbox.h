/* Check boxes: each shows and switches a flag of the client program, or bits of a word that the
 * boxes of a field share. */
#ifndef ZOLPA_CHECKBOX_H
#define ZOLPA_CHECKBOX_H

#include "zolpa/widgets/button.h"

ZL_BEGIN_C

struct CHECKFIELD;

/* The first two masks are used when the box was switched on, the others when it was switched off.
 * They decide about every box of the field, by the bits that it shares with them:
 *
 *   first only  neither  second only  both
 *   as it was   off      on           the other way round */
typedef int CHECK_MASKS[4];

#define CHECKBOX_FIELDS                                                                            \
    BUTTON_FIELDS                                                                                  \
    int *variable;            /* the box's own flag, or NULL */                                    \
    struct CHECKFIELD *owner; /* holds the flag of a box without a variable */                     \
    CHECK_MASKS dependencies;                                                                      \
    int mask; /* the bits of the box in its field */

typedef struct CHECKBOX {
    CHECKBOX_FIELDS
} CHECKBOX;

/* How the boxes of a field depend on each other. */
enum { CHECK_AS_FIELD, CHECK_EXCLUSIVE, CHECK_INDEPENDENT };

#define CHECKFIELD_FIELDS                                                                          \
    GROUP_FIELDS                                                                                   \
    int *bit_field;                                                                                \
    int used_bits;                                                                                 \
    int mask_mode;            /* for the boxes that come */                                        \
    CHECK_MASKS dependencies; /* of a box with mask 1, for CHECK_AS_FIELD */

typedef struct CHECKFIELD {
    CHECKFIELD_FIELDS
} CHECKFIELD;

ZL_DECLARE_CLASS(Checkbox)
ZL_DECLARE_CLASS(CheckField)

ZL_END_C
#endif

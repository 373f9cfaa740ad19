/* Typed values: objects that hold one number, text, method name or vector, and know whether it has
 * been set.
 *
 *     void *tolerance = ZOLPA (G_Double, "new-instance") ("tolerance");
 *     ZOLPA (tolerance, "eval") ("1e-6");     // NULL, and unset, for what is no number
 *     ZOLPA (tolerance, "inv-eval") (buffer); // prints it; the buffer has to be large enough
 *     ZOLPA (tolerance, "write-mem") (&variable);
 *
 * "read-mem" and "write-mem" take the address of a variable of the value's type; for texts these
 * are the text itself, and a char ** that gets a copy for the caller to free. Numbers also answer
 * "set-num-value" (number) and "get-num-value" (address), where G_Float takes and gives doubles.
 * Files hold 32 bits of a long: a larger one can't be written. */
#ifndef ZOLPA_WIDGETS_VALUES_H
#define ZOLPA_WIDGETS_VALUES_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

enum { SCALAR_IS_SET = 1 };

#define G_SCALAR_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    unsigned int flags;                                                                            \
    char *print_format; /* NULL or empty for the usual one */

typedef struct G_SCALAR {
    G_SCALAR_FIELDS
} G_SCALAR;

#define ZL_TYPED_VALUE(RECORD, TYPE)                                                               \
    typedef struct RECORD {                                                                        \
        G_SCALAR_FIELDS                                                                            \
        TYPE value;                                                                                \
    } RECORD;

ZL_TYPED_VALUE(G_FLOAT, float)
ZL_TYPED_VALUE(G_DOUBLE, double)
ZL_TYPED_VALUE(G_INT, int)
ZL_TYPED_VALUE(G_UINT, unsigned int)
ZL_TYPED_VALUE(G_LONG, long)
ZL_TYPED_VALUE(G_ULONG, unsigned long)
ZL_TYPED_VALUE(G_STRING, char *) /* of a G_MethodString as g_convert_method makes it */
ZL_TYPED_VALUE(G_VEC3, VEC3)

ZL_DECLARE_CLASS(G_Scalar)
ZL_DECLARE_CLASS(G_Number)
ZL_DECLARE_CLASS(G_Float)
ZL_DECLARE_CLASS(G_Double)
ZL_DECLARE_CLASS(G_Int)
ZL_DECLARE_CLASS(G_UInt)
ZL_DECLARE_CLASS(G_Long)
ZL_DECLARE_CLASS(G_ULong)
ZL_DECLARE_CLASS(G_String)
ZL_DECLARE_CLASS(G_MethodString)
ZL_DECLARE_CLASS(G_Vec3)

ZL_END_C
#endif

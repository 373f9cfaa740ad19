// Exports the functions that the mathematical headers define inline, for C programs and for
// programs in other languages. Everybody else compiles them in place.
#define ZL_INLINE [[gnu::used]] inline

#include "zolpa/math.h"

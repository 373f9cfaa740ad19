/* The value types that every subsystem shares: vectors, index tuples, matrices. */
#ifndef ZOLPA_TYPES_H
#define ZOLPA_TYPES_H

#ifdef __cplusplus
#    define ZL_BEGIN_C extern "C" {
#    define ZL_END_C   }
#else
#    define ZL_BEGIN_C
#    define ZL_END_C
#endif

/* Declares a variable of the library. The linker knows it by a name that C cannot spell, so that a
 * client's own `Input` or `g_time` never takes its place. */
#define ZL_VARIABLE(type, name) extern type name ZL_SYMBOL(name)

/* Gives that name to a declaration whose type stands on both sides of the variable: an array, or a
 * pointer to a function. */
#define ZL_SYMBOL(name) __asm__("zolpa." #name)

/* Promises C++ callers that a function throws nothing, which makes them shorter. */
#define ZL_NOTHROW __attribute__((nothrow))

/* Marks small functions that callers see whole. src/math/linear/exported.cc gives it another value,
 * to export them as well. */
#ifndef ZL_INLINE
#    define ZL_INLINE inline
#endif

/* Vectors and index tuples are arrays: they are passed by address and never copied by '='. */
typedef double VEC2[2];
typedef double VEC3[3];
typedef double VEC4[4];
typedef float FVEC3[3];
typedef int INT2[2];
typedef int INT3[3];
typedef int INT4[4];

/* Row-major: m[row][column]. A point v is transformed as the column (v, 1); the product a b
 * applies b first. */
typedef double MATRIX22[2][2];
typedef double MATRIX33[3][3];
typedef double MATRIX44[4][4];

typedef struct COMPLEX {
    double re, im;
} COMPLEX;

#endif

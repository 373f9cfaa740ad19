/* T_Fun: a real function of named variables that is given as text, such as "sin(x)*exp(-t/2)".
 *
 *     T_FUN *wave = ZOLPA(T_Fun, "new-instance")("wave");
 *     if (ZOLPA(wave, "compile")("sin(x)*exp(-t/2)", "x t")) {
 *         double values[2] = {1.5, 0};
 *         double height = wave->eval(wave, values);
 *     }
 */
#ifndef ZOLPA_FORMULA_H
#define ZOLPA_FORMULA_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

typedef struct T_FUN T_FUN;

/* The value for the variables' values, in the order of their names. One object is evaluated by one
 * caller at a time. */
typedef double (*T_FUN_EVALUATION)(T_FUN *self, const double *values);

/* A formula is compiled into the code of a small machine whose stack holds doubles. */
typedef struct T_FUN_INSTRUCTION {
    int operation, operand;
} T_FUN_INSTRUCTION;

enum {
    T_FUN_END = 0,
    T_FUN_NEGATE = 1,
    T_FUN_RECIPROCAL = 2,
    T_FUN_POWER = 3,       /* base below the exponent */
    T_FUN_SUM = 256,       /* of operand + 1 values */
    T_FUN_PRODUCT = 512,   /* of operand + 1 values */
    T_FUN_INTEGER = 768,   /* push the operand itself */
    T_FUN_CONSTANT = 1024, /* push constants[operand] */
    T_FUN_VARIABLE = 1280, /* push the variable's value */
    T_FUN_INTEGER_POWER = 1536,
    T_FUN_FUNCTION = 1792, /* sin, cos, ... by their place in the table of functions */
    T_FUN_BUILT_IN = 2048  /* pi and E by their place in the table of constants */
};

#define T_FUN_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    char *formula; /* NULL until a formula is compiled */                                          \
    int variable_count;                                                                            \
    char **variables;                                                                              \
    int constant_count;                                                                            \
    double *constants; /* the numbers with a decimal point */                                      \
    int code_length;                                                                               \
    T_FUN_INSTRUCTION *code;                                                                       \
    int stack_size;                                                                                \
    double *stack;                                                                                 \
    T_FUN_EVALUATION eval;

struct T_FUN {
    T_FUN_FIELDS
};

ZL_DECLARE_CLASS(T_Fun)

double fn_eval(T_FUN *self, const double *values);

/* The smallest and largest of 51 values of a function of one variable, from a to b. */
double tfun_min(T_FUN *f, double a, double b);
double tfun_max(T_FUN *f, double a, double b);

/* Arrays of formulas, handed out with every entry NULL. */
T_FUN **t_fun_p_alloc(long count);
T_FUN **t_fun_p_free(T_FUN **array, long count);

ZL_END_C
#endif

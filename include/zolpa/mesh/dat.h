/* The calculator: a Dat stands between a scene and a call-back mesh, and shows a function that is
 * derived from the mesh's own, on a set that is given by another one. Both are typed as prefix
 * terms:
 *
 *     DAT *dat = dat_generate(mesh);
 *     strcpy(dat->function_string, "SQRT(ADD(SQR(u),SQR(v)))");
 *     strcpy(dat->set_string, "LEQ(ADD(x,y),0.5)");
 *     dat_evaluate(dat); // dat->object now has this function in its slot "default"
 *
 * The user gets there by "expand-to-dat-send" of a scene. A term is a constant without an exponent,
 * the name of a function of the mesh, or a command of std_el_comm with its arguments; blanks belong
 * to names. DEF(name,term) gives a term a name, and UDEF(name) takes it back. */
#ifndef ZOLPA_MESH_DAT_H
#define ZOLPA_MESH_DAT_H

#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

enum { DAT_TEXT_SIZE = 256, DAT_NAME_LENGTH = 12, DAT_MAX_ARGS = 8 };
enum { DAT_COMM_FUNCTION = 101, DAT_COMM_SET, DAT_COMM_BOTH };
enum { DAT_ARG_CONSTANT = 201, DAT_ARG_DATA_FUNCTION, DAT_ARG_COMMAND };
enum { DAT_TYPE_GENMESH2D = 322, DAT_TYPE_GENMESH3D = 332 };
enum { DRAW_ALL = 401, DRAW_NONE, DRAW_PART };

/* Computes each of dim components from that component of the arguments. */
typedef void (*DAT_VALUE_ROUTINE)(double *args[], int nargs, int dim, double *out);
/* Bounds the values by the lower and upper bounds of the arguments. */
typedef void (*DAT_BOUND_ROUTINE)(double bounds[][2], int nargs, double *min, double *max);

/* A table of commands ends with a NULL fct. */
typedef struct DAT_EL_COMM {
    char name[16];
    DAT_VALUE_ROUTINE fct;
    int nargs;
    DAT_BOUND_ROUTINE bnd; /* or NULL */
    int kind;
    char help[DAT_TEXT_SIZE];
} DAT_EL_COMM;

extern const DAT_EL_COMM std_el_comm[] ZL_SYMBOL(std_el_comm);

/* An array of named terms ends with an empty name. */
typedef struct DAT_USR_FUNC {
    char name[DAT_NAME_LENGTH + 1];
    char command[DAT_TEXT_SIZE];
} DAT_USR_FUNC;

/* A term that has been split. An operand has no command, and itself as its only argument. */
typedef struct DAT_COMM_STR_TREE {
    char string[DAT_TEXT_SIZE];
    char command[16];
    int nargs;
    char args[DAT_MAX_ARGS][DAT_TEXT_SIZE];
    struct DAT_COMM_STR_TREE *sub[DAT_MAX_ARGS]; /* for the arguments that are commands */
} DAT_COMM_STR_TREE;

/* A term whose names have been bound. An operand has no routines. */
typedef struct DAT_COMM_FCT_TREE {
    char string[DAT_TEXT_SIZE];
    DAT_VALUE_ROUTINE fct;
    DAT_BOUND_ROUTINE bnd;
    int dim; /* of the term and of each argument */
    int nargs;
    int arg_type[DAT_MAX_ARGS];
    double value[DAT_MAX_ARGS];
    GENMESH_FDATA *data_func[DAT_MAX_ARGS];
    struct DAT_COMM_FCT_TREE *sub[DAT_MAX_ARGS];
    int complained; /* the command has told the user that it has no value here */
} DAT_COMM_FCT_TREE;

#define DAT_FIELDS                                                                                 \
    INSTANCE_FIELDS                                                                                \
    GENMESH *object;       /* the copy that is displayed, and answers what a Dat doesn't */        \
    GENMESH *basis_object; /* the client's mesh; the Dat holds a reference */                      \
    int type;                                                                                      \
    int basis_type;                                                                                \
    char function_string[DAT_TEXT_SIZE];                                                           \
    char set_string[DAT_TEXT_SIZE];                                                                \
    char initial_function[DAT_TEXT_SIZE];                                                          \
    GENMESH_FDATA *function_fdata; /* the terms as functions, or NULL */                           \
    GENMESH_FDATA *set_fdata;                                                                      \
    DAT_COMM_FCT_TREE *function_tree;                                                              \
    DAT_COMM_FCT_TREE *set_tree;                                                                   \
    DAT_EL_COMM *el_comm;                                                                          \
    G_LIST *data_functions; /* of FUNCTION_ENTRY: the operands */                                  \
    DAT_USR_FUNC *usr_func; /* or NULL */                                                          \
    int calc_bounds;        /* terms have bounds, so that displays can pass over elements */       \
    int calc_error;                                                                                \
    struct LAYER *main_layer, *help_layer, *usr_func_layer, *switches_layer;                       \
    struct ITEM *el_comm_combo, *data_func_combo, *usr_func_combo;                                 \
    int el_comm_count, data_func_count, usr_func_count; /* the highest value in each list */

typedef struct DAT {
    DAT_FIELDS
} DAT;

ZL_DECLARE_CLASS(Dat)

/* Mistakes are shown in a box, and the answer is then NULL or 0. */

DAT *dat_generate(void *mesh);
void dat_evaluate(DAT *dat);
/* The copy has the terms, the names and the meshes of the Dat, but none of its layers. */
DAT *dat_softcopy(DAT *dat, DAT *target);
int dat_object_type(const void *mesh);
void dat_list_free(DAT *dat);

/* Make or refresh the copy of the basis; give it the terms. */
void genmesh2d_generate(DAT *dat);
void genmesh3d_generate(DAT *dat);
void f_hdata2d_generate(DAT *dat);
void f_hdata3d_generate(DAT *dat);
void dat_generate_function_label_list(DAT *dat);

/* DRAW_NONE when the set, which may be NULL, is not positive at the element's first vertex. */
int g_dat_check_draw_element2d(const GENMESH_FDATA *set, HELEMENT2D *element);

/* The steps from a text to a function. */
DAT_COMM_STR_TREE *dat_gen_comm_str_tree(const char *string);
void dat_free_comm_str_tree(DAT_COMM_STR_TREE *tree);
DAT_COMM_FCT_TREE *dat_gen_comm_fct_tree(const DAT_COMM_STR_TREE *tree, DAT *dat);
void dat_free_comm_fct_tree(DAT_COMM_FCT_TREE *tree);
DAT_EL_COMM *dat_setup_elementary_comm(void);
void dat_free_elementary_comm(DAT_EL_COMM *table);
GENMESH_FDATA *dat_get_data_func(const char *name, const G_LIST *list, int type, int *dim);
void dat_get_data_func_info(const GENMESH_FDATA *record, int type, char name[DAT_TEXT_SIZE],
                            int *dim);

/* Named terms. dat_treat_usr_func answers whether the tree is a DEF or UDEF, and carries it out. */
int dat_treat_usr_func(DAT_COMM_STR_TREE *tree, DAT *dat);
void dat_add_usr_func(const char *name, const char *command, DAT *dat);
void dat_del_usr_func(const char *name, DAT *dat);
DAT_USR_FUNC *dat_get_usr_func(const char *name, DAT_USR_FUNC *array);
int dat_sub_usr_func_in_command(char command[DAT_TEXT_SIZE], DAT *dat);

/* The call-backs of a term. Their function_data is its DAT_COMM_FCT_TREE. */
void f_hdata2d_function(HELEMENT2D *element, int vertex, double *coord, double *out, void *tree);
void f_hdata3d_function(HELEMENT3D *element, int vertex, double *coord, double *out, void *tree);
void f_hdata2d_get_bounds(HELEMENT2D *element, double *min, double *max, void *tree);
void f_hdata3d_get_bounds(HELEMENT3D *element, double *min, double *max, void *tree);
void f_hdata2d_f_el_info(HELEMENT2D *element, F_EL_INFO *info, void *tree);
void f_hdata3d_f_el_info(HELEMENT3D *element, F_EL_INFO *info, void *tree);

void dat_show_error(int code, const char *context);
void dat_show_info(const char *text);

/* These print on the standard output. */
void dat_show_debug(const DAT *dat);
void dat_show_comm_str_tree(const DAT_COMM_STR_TREE *tree);
void dat_show_comm_fct_tree(const DAT_COMM_FCT_TREE *tree, const DAT *dat);
void dat_show_elementary_comm(const DAT_EL_COMM *table);
void dat_show_usr_func(const DAT_USR_FUNC *array);

ZL_END_C
#endif

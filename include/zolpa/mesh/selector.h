/* The function selector: which of a mesh's functions is shown.
 *
 * Every mesh has named slots. A display asks "get-function" for those that it prefers ("scalar",
 * "vector", "probe", "DAT set") and then for "default"; the user fills them in the panel, the
 * client with "select-function". A slot may modify its function, by log scaling or by a formula. */
#ifndef ZOLPA_MESH_SELECTOR_H
#define ZOLPA_MESH_SELECTOR_H

#include "zolpa/kernel/xdr.h"
#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

/* A function that the mesh builds itself: a vector whose components are scalar functions, named in
 * a group "multi_scalar" of the resource section "/GenMesh". */
typedef struct SYNTH_FUNCTION SYNTH_FUNCTION;
struct SYNTH_FUNCTION {
    GENMESH_FDATA *fdata;
    void (*init)(GENMESH *mesh, SYNTH_FUNCTION *synth); /* brings it up to date before a use */
    void (*release)(SYNTH_FUNCTION *synth);             /* frees the record, but not fdata */
    int count;
    GENMESH_FDATA **components; /* NULL for one that the mesh lacks, which counts as 0 */
    G_LIST *names;              /* of the components */
};

/* An entry of the function list: the client's functions, the coordinate functions "zero", "x", "y",
 * "z" and "X", and the synthetic ones, in this order. */
typedef struct FUNCTION_ENTRY {
    SYNTH_FUNCTION *synth; /* or NULL */
    GENMESH_FDATA *fdata;
} FUNCTION_ENTRY;

typedef void (*FSEL_F)(void *element, int vertex, double *coord, double *values, void *data);
typedef void (*FSEL_BOUNDS)(void *element, double *min, double *max, void *data);

enum { FSEL_NONE = 0, FSEL_LOG = 1, FSEL_FUNCTION = 2 };
enum { FSEL_TEXT_SIZE = 256 };

/* A function of the mesh as a variable of a formula. */
typedef struct FSEL_SYMBOL {
    GENMESH_FDATA *fdata; /* NULL while the mesh lacks it */
    char name[FSEL_TEXT_SIZE];
    char symbol[8];
    FSEL_F f;
    int used; /* the formula names it */
} FSEL_SYMBOL;

/* The modifier_data of the type FSEL_FUNCTION. */
typedef struct FM_T_FUN_DATA {
    char formula[FSEL_TEXT_SIZE]; /* takes effect at the next "get-function" */
    struct T_FUN *tfun;
    int number_of_values;
    double *values;     /* of the variables: t, f, F0 ..., and the symbols */
    struct ITEM *input; /* where the user edits the formula; NULL in batch mode */
    char *compiled;     /* formula and variables as they were compiled last, */
    int compiles;       /* and whether that succeeded */
} FM_T_FUN_DATA;

typedef struct FSEL_MODIFIER FSEL_MODIFIER;
struct FSEL_MODIFIER {
    int modifier_type;
    char modified_name[FSEL_TEXT_SIZE];
    GENMESH_FDATA *base_fdata;     /* the function selected */
    GENMESH_FDATA *modified_fdata; /* the copy that "get-function" hands out in its place */
    int modified_fdata_size;
    FSEL_F base_f;
    FSEL_BOUNDS base_get_bounds;
    int number_of_symbols;
    FSEL_SYMBOL *symbols;
    struct ITEM *extra_item; /* that the panel shows for it, or NULL */
    void *modifier_data;
    /* The routines of the type. Their data is the modifier. */
    FSEL_F mod_f;
    FSEL_BOUNDS mod_get_bounds;                          /* NULL: unbounded */
    GENMESH_FDATA *(*mod_init)(FSEL_MODIFIER *modifier); /* modified_fdata, or NULL on failure */
    const char *(*mod_info)(FSEL_MODIFIER *modifier);
    int (*mod_xdr)(XDR *xdrs, FSEL_MODIFIER *modifier); /* or NULL */
    void (*mod_delete)(FSEL_MODIFIER *modifier);
};

/* The current entry of a mesh's list `slots` is the slot that the panel shows. */
typedef struct FSEL_SLOT {
    char *slot_name;
    char *function_name; /* NULL or "none": the slot is passed over */
    FSEL_MODIFIER modifier;
} FSEL_SLOT;

/* Gives a slot's modifier a type, in its initial state. */
void set_slot_type(GENMESH *mesh, FSEL_MODIFIER *modifier, int type);

/* Writes or reads the slots within an object file. */
int g_xdr_genmesh_function_selector(XDR *xdrs, GENMESH *mesh);

/* The mesh that the panel of the project "uif-gm" shows, or NULL. */
ZL_VARIABLE(GENMESH *, g_pj_genmesh_current_object);

/* Tells that panel that the functions of a mesh have changed. */
void g_genmesh_reread_functions(GENMESH *mesh);

/* Collapses a group of a panel, or gives it back its border and height. */
struct GROUP;
void g_hide_group(struct GROUP *group, int hide, double height);

ZL_END_C
#endif

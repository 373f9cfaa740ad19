/* Explicit, a surface that is the image of a parameter domain, and Domain_Parm, that domain.
 *
 * A domain consists of parts, which are rectangles in the (u, v) plane. In a task file it follows
 * the parameters:
 *
 *     1; 1;            # parts, and parts to make room for
 *     0;               # for each part: 1 turns its triangles over
 *     9; 25;           #   lines of constant u, and of constant v
 *     1; 0;            #   points between two of these lines
 *     -1; 0; 1; 2*pi;  #   u_min, v_min, u_max and v_max, as formulas in the time t
 */
#ifndef ZOLPA_SURFACES_EXPLICIT_H
#define ZOLPA_SURFACES_EXPLICIT_H

#include "zolpa/geom2d/surface.h"
#include "zolpa/math/complex.h"
#include "zolpa/scene/task_files.h"
#include "zolpa/widgets/file_list.h"

ZL_BEGIN_C

/* Files that ask for more are refused. The points are those of all parts in all frames. */
enum { G_MAX_DOMAIN_PARTS = 1000, G_MAX_DOMAIN_POINTS = 5000000 };

/* Every array has max_parts entries. Rulers, curves and formulas are NULL until a file is read, and
 * in copies. */
#define DOMAIN_PARM_FIELDS                                                                         \
    INSTANCE_FIELDS                                                                                \
    FUNCTION_BAR1D **u_min_ruler, **v_min_ruler, **u_max_ruler, **v_max_ruler;                     \
    FUNCTION_BAR1D **u_dstrbn_ruler, **v_dstrbn_ruler; /* they hold the two curves */              \
    int num_parts;                                                                                 \
    int max_parts;                                                                                 \
    int *flag;                      /* not 0: a Dedevez turns the triangles of the part over */    \
    int *num_u_lines, *num_v_lines; /* at least 2 */                                               \
    int *num_u_sub, *num_v_sub;                                                                    \
    SPLINE1D **u_dstrbn, **v_dstrbn; /* how the points are spread: see dstrbn */                   \
    T_FUN **u_min_t, **v_min_t, **u_max_t, **v_max_t;                                              \
    double **u_min, **v_min, **u_max, **v_max; /* at the present time; max may lie below min */

typedef struct DOMAIN_PARM {
    DOMAIN_PARM_FIELDS
} DOMAIN_PARM;

struct EXPLICIT;

/* Turns the parameters of a point of the grid into the argument of the surface's map. */
typedef COMPLEX (*ARGUMENT_MAP)(struct EXPLICIT *surface, int part, double u, double v);

#define EXPLICIT_FIELDS                                                                            \
    SURFACE_FIELDS                                                                                 \
    DOMAIN_PARM *domain_parm;                                                                      \
    ARGUMENT_MAP compute_arg;     /* NULL stands for u + iv */                                     \
    T_FUN *x_fun, *y_fun, *z_fun; /* in x, y and the real parameters a to h; or NULL */

typedef struct EXPLICIT {
    EXPLICIT_FIELDS
} EXPLICIT;

ZL_DECLARE_CLASS(Domain_Parm)
ZL_DECLARE_CLASS(Explicit)

/* Reads the domain of a surface and makes its rulers. Curves in the files prefix + name +
 * "_u_min_0.sp", "_v_dstrbn_0.sp" and so on take the place of the formulas and of the even
 * distribution. Answers 1, or 0 with a message. */
int g_domain_parm_get_data(FILE *file, EXPLICIT *surface, const char *name, const char *prefix,
                           double *time);

/* The argument of point (i, j) of a part, for an Explicit or a Dedevez. Also sets INTEGRATE for the
 * path that ends there. Not a number, after a report, when there is no such point. */
COMPLEX get_argument(void *surface, int part, int i, int j);

/* The method "set-compute-arg", which "read-data" sends. This one does nothing; a client that
 * defines a function of this name sets compute_arg there. */
void *explicit_set_compute_arg(void);

/* ---- pictures of the parameter lines ---- */

/* Makes a chain, which may be NULL, at least n links long. Unless isa is NULL, those of the first n
 * links that are empty get an object of that class. Returns the first link. */
CHAIN *g_chain_assure_len(CHAIN *chain, int n, CLASS *isa);

/* Methods that clients may add. "lines-disp" for any object is its usual display; a scene passes it
 * on with its matrix and its surface properties. */
void *instance_lines_disp(void);
void *scene_lines_disp(void);

/* Actions of a file list, sent to a class: they write what "lines-disp" or "multi-lines-disp" shows
 * of the manager's current object to the chosen PostScript file. */
void *filelist_print_send(FILELIST *list);
void *filelist_print_multi_send(FILELIST *list);

ZL_END_C
#endif

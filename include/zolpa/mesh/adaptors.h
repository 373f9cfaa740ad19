/* Call-back meshes that the library makes of other data.
 *
 * "convert-to-mesh2d" of a Triang2d or Fe2d and "convert-to-mesh" of a Triang3d or Fe3d make a
 * Mesh2d or Mesh3d that reads the triangulation's arrays, and keeps it alive. Mesh3d
 * "read-ascii-fdiff" and "read-binary-fdiff" make one of the cells of a structured grid. */
#ifndef ZOLPA_MESH_ADAPTORS_H
#define ZOLPA_MESH_ADAPTORS_H

#include "zolpa/fe/functions.h"
#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

/* A further function on a converted 2d triangulation, for "add-functinfo" and
 * "convert-to-mesh2d-with-fdata". An array of them ends with a NULL name. */
typedef struct FUNCTINFO {
    const char *name;
    int dimension_of_value;
    int continuous_data;
    int polynomial_order; /* above 0, the function counts as continuous */
    FE2D_FUNCTION f;      /* gets the triangulation, which may be a plain Triang2d */
} FUNCTINFO;

/* The call-backs of such a function. */
void std_fe2d_f(HELEMENT2D *element, int vertex, double *coord, double *values,
                void *function_data);
void std_f_el_info(HELEMENT2D *element, F_EL_INFO *info, void *function_data);

/* A method body like "add-functinfo", which a client may add to a class. */
void *hmesh2d_add_functinfo(const FUNCTINFO *entry);

/* The boundary of a hierarchical 3d mesh, with its functions, as a surface for the 2d displays.
 * "assign-client" gives it an object that answers "convert-to-hmesh" with that mesh. A face has the
 * local coordinates of its 3d element. */
#define BNDMESH2D_FIELDS                                                                           \
    GENMESH2D_FIELDS                                                                               \
    GENMESH3D *hmesh3d;                    /* it holds a reference */                              \
    struct BND_FUNCTION *client_functions; /* by which its functions find those of that mesh */

typedef struct BNDMESH2D {
    BNDMESH2D_FIELDS
} BNDMESH2D;

ZL_DECLARE_CLASS(BndMesh2d)

ZL_END_C
#endif

/* Meshes that stay in the client's memory. The client makes an instance of one of these classes, or
 * of a subclass of its own, sets the limits and call-backs, and adds its functions:
 *
 *     GenMesh ---- GenMesh2d ---- Mesh2d                a flat list of elements
 *              |              `-- HMesh2d -- HPMesh2d   a hierarchy; with varying degrees
 *              `-- GenMesh3d ---- Mesh3d
 *                             `-- HMesh3d
 *
 * mesh/element.h says who owns the element records, mesh/function.h describes the functions.
 *
 * The client's data are its own. A subclass may add methods that the library then sends:
 * "init-data" () to a new mesh, "free-data" () before it is freed, "copy-data" (copy) when it is
 * copied, "read-data" and "write-data" (file name) when it is loaded or stored. The last three
 * return NULL on failure. A copy has the call-backs, but neither functions nor user_data unless
 * "copy-data" gives them to it. The same copy may be filled again at each time step: functions that
 * are then added replace those of the same name. Object files know a subclass only when it has an
 * "xdr" method of its own, for which a call of g_xdr_superclass is enough. */
#ifndef ZOLPA_MESH_GENMESH_H
#define ZOLPA_MESH_GENMESH_H

#include "zolpa/kernel/addon.h"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/mesh/function.h"

ZL_BEGIN_C

/* Access modes: other views of its elements that a mesh may offer in access_capability. */
enum {
    MESH_ACCESS_SORTED = 1,  /* the farthest first, by the matrix that "set-sort-matrix" sends */
    MESH_ACCESS_BOUNDARY = 2 /* only those at the boundary */
};

/* The bit of function_list_flags that is set while `functions` is up to date. */
enum { FUNCTION_LIST_VALID = 1 };

#define GENMESH_FIELDS                                                                             \
    INSTANCE_FIELDS                                                                                \
    /* The client sets these limits. */                                                            \
    int dimension_of_coord;     /* most local coordinates of an element */                         \
    int max_eindex;             /* largest eindex of an element, */                                \
    int max_vindex;             /* vindex of a vertex, */                                          \
    int max_dindex;             /* and dindex of an element type */                                \
    int max_number_of_vertices; /* of an element */                                                \
    int max_level;              /* deepest level of the hierarchy; 0: macro elements only */       \
    int level_of_interest;      /* 0..max_level: how deep displays and searches descend */         \
    /* The library keeps these (mesh/selector.h). */                                               \
    G_LIST *synthfunctions; /* of SYNTH_FUNCTION */                                                \
    G_LIST *functions;      /* of FUNCTION_ENTRY; ask "make-function-list" for it */               \
    int function_list_flags;                                                                       \
    G_LIST *slots;         /* of FSEL_SLOT */                                                      \
    int access_mode;       /* the view that the call-backs are to give now */                      \
    int access_capability; /* set by the client: the views that it offers */                       \
    GENMESH_FDATA *f_data; /* the functions added, the newest first */                             \
    void *user_data;       /* the client's */

typedef struct GENMESH {
    GENMESH_FIELDS
} GENMESH;

#define GENMESH2D_FIELDS                                                                           \
    GENMESH_FIELDS                                                                                 \
    int dimension_of_world; /* 2: the mesh lies in the plane z = 0; 3: it is a surface */          \
                                                                                                   \
    /* Returns the first macro element in a new record, NULL when the mesh is empty. */            \
    HELEMENT2D *(*first_macro)(GENMESH2D * mesh, int fill_flags);                                  \
    /* Moves the record to the next macro element and returns it; after the last one releases */   \
    /* it and returns NULL. */                                                                     \
    HELEMENT2D *(*next_macro)(HELEMENT2D * element, int fill_flags);                               \
    /* Returns the first child in a new record whose parent is element, NULL for a leaf. May be */ \
    /* NULL, like next_child, when there is no hierarchy. */                                       \
    HELEMENT2D *(*first_child)(HELEMENT2D * element, int fill_flags);                              \
    /* Moves the record of a child to the next child of its parent and returns it; after the */    \
    /* last one releases it and returns NULL. It never gets a macro element. */                    \
    HELEMENT2D *(*next_child)(HELEMENT2D * element, int fill_flags);                               \
    /* Returns a new record of the same element; the old one stays. May be NULL. */                \
    HELEMENT2D *(*copy_element)(HELEMENT2D * element, int fill_flags);                             \
    /* Releases one record, and not that of its parent. */                                         \
    void (*free_element)(HELEMENT2D * element);                                                    \
    /* Fills the parts that the record lacks, and returns it. May be NULL when every record is */  \
    /* filled whole. */                                                                            \
    HELEMENT2D *(*complete_element)(HELEMENT2D * element, int fill_flags);                         \
    /* Returns in a new record the child that contains the point with the local coordinates */     \
    /* coord, and writes its local coordinates there; NULL when there is no such child. When it */ \
    /* is NULL, g_genmesh2d_def_select_child is used. */                                           \
    HELEMENT2D *(*select_child)(HELEMENT2D * element, double *coord, double *child_coord,          \
                                int fill_flags);                                                   \
                                                                                                   \
    /* Make the mesh show its state at a time; write that time and those of the stored states */   \
    /* before and after it. Both return nonzero on success, and are NULL in a steady mesh. */      \
    int (*set_time)(GENMESH2D * mesh, double time);                                                \
    int (*get_time)(GENMESH2D * mesh, double *time, double *previous, double *next);               \
                                                                                                   \
    /* The error of the geometry at each vertex, if it stood where the parent's vertices place */  \
    /* it, and of the element in place of its descendants. Either may be NULL: then the */         \
    /* distance is measured, and no element is fine enough. Where the leaves of the mesh differ */ \
    /* in depth, an error of 0 keeps a vertex on the edge of the coarser one. */                   \
    void (*get_geometry_vertex_estimate)(HELEMENT2D * element, double *values);                    \
    double (*get_geometry_element_estimate)(HELEMENT2D * element);                                 \
    /* The size of the element's refinement, from the lens's estimates for each vindex. Where */   \
    /* the lens asks for a larger size, displays stop at the element. May be NULL. */              \
    double (*get_lens_element_estimate)(HELEMENT2D * element, double *estimates);                  \
    double threshold; /* a geometry with a smaller estimate is fine enough */

struct GENMESH2D {
    GENMESH2D_FIELDS
};

/* Every call-back has the duties of its namesake in 2d. The two geometry estimates start as
 * functions that take the largest estimate of the element's faces. Where the faces have none, no
 * element is ever fine enough, and a lens has no effect: set get_geometry_element_estimate to NULL
 * for one. */
#define GENMESH3D_FIELDS                                                                           \
    GENMESH_FIELDS                                                                                 \
    HELEMENT3D *(*first_macro)(GENMESH3D * mesh, int fill_flags);                                  \
    HELEMENT3D *(*next_macro)(HELEMENT3D * element, int fill_flags);                               \
    HELEMENT3D *(*first_child)(HELEMENT3D * element, int fill_flags);                              \
    HELEMENT3D *(*next_child)(HELEMENT3D * element, int fill_flags);                               \
    HELEMENT3D *(*select_child)(HELEMENT3D * element, double *coord, double *child_coord,          \
                                int fill_flags);                                                   \
    void (*get_geometry_vertex_estimate)(HELEMENT3D * element, double *values);                    \
    double (*get_geometry_element_estimate)(HELEMENT3D * element);                                 \
    double (*get_lens_element_estimate)(HELEMENT3D * element, double *estimates);                  \
    double threshold;                                                                              \
    HELEMENT3D *(*copy_element)(HELEMENT3D * element, int fill_flags);                             \
    void (*free_element)(HELEMENT3D * element);                                                    \
    HELEMENT3D *(*complete_element)(HELEMENT3D * element, int fill_flags);                         \
    int (*set_time)(GENMESH3D * mesh, double time);                                                \
    int (*get_time)(GENMESH3D * mesh, double *time, double *previous, double *next);

struct GENMESH3D {
    GENMESH3D_FIELDS
};

/* The data of the add-on UserMesh, which the classes below share. */
typedef struct USERMESH {
    char *filename; /* for "read-data" and "write-data"; at first the name of the mesh */
} USERMESH;

#define HMESH2D_FIELDS                                                                             \
    GENMESH2D_FIELDS                                                                               \
    USERMESH user_mesh;

typedef struct HMESH2D {
    HMESH2D_FIELDS
} HMESH2D, HPMESH2D;

#define HMESH3D_FIELDS                                                                             \
    GENMESH3D_FIELDS                                                                               \
    USERMESH user_mesh;

typedef struct HMESH3D {
    HMESH3D_FIELDS
} HMESH3D;

/* A flat mesh needs first_element, next_element and free_element. They have the duties of
 * first_macro and next_macro, which the library sets, like first_child and next_child. */
#define MESH2D_FIELDS                                                                              \
    GENMESH2D_FIELDS                                                                               \
    USERMESH user_mesh;                                                                            \
    HELEMENT2D *(*first_element)(GENMESH2D * mesh, int fill_flags);                                \
    HELEMENT2D *(*next_element)(HELEMENT2D * element, int fill_flags);

typedef struct MESH2D {
    MESH2D_FIELDS
} MESH2D;

#define MESH3D_FIELDS                                                                              \
    GENMESH3D_FIELDS                                                                               \
    USERMESH user_mesh;                                                                            \
    HELEMENT3D *(*first_element)(GENMESH3D * mesh, int fill_flags);                                \
    HELEMENT3D *(*next_element)(HELEMENT3D * element, int fill_flags);

typedef struct MESH3D {
    MESH3D_FIELDS
} MESH3D;

ZL_DECLARE_CLASS(GenMesh)
ZL_DECLARE_CLASS(GenMesh2d)
ZL_DECLARE_CLASS(GenMesh3d)
ZL_DECLARE_CLASS(Mesh2d)
ZL_DECLARE_CLASS(Mesh3d)
ZL_DECLARE_CLASS(HMesh2d)
ZL_DECLARE_CLASS(HMesh3d)
ZL_DECLARE_CLASS(HPMesh2d)

ZL_VARIABLE(ADDON *, UserMesh);

ZL_END_C
#endif

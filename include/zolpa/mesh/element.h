/* The elements of a mesh that is described by call-backs, and the descriptions of their types.
 *
 * The library never stores elements. It asks the mesh for one element record at a time, reads it,
 * and gives it back. The client allocates, fills and releases the records; it may embed them at
 * the start of a larger record of its own.
 *
 *   - first_macro, first_element, first_child, select_child and copy_element hand out a new record.
 *   - next_macro, next_element, next_child and neighbour move the record that they get on to
 *     another element. When there is none they release it and return NULL.
 *   - free_element releases a record that the library has not walked to the end.
 *
 * The record of a child points to that of its parent, which stays valid for as long as the child.
 * Several records of one mesh may be in use at a time, also of the same element. */
#ifndef ZOLPA_MESH_ELEMENT_H
#define ZOLPA_MESH_ELEMENT_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

typedef struct GENMESH2D GENMESH2D;
typedef struct GENMESH3D GENMESH3D;
typedef struct HELEMENT2D HELEMENT2D;
typedef struct HELEMENT3D HELEMENT3D;
typedef struct ELEMENT2D_DESCRIPTION ELEMENT2D_DESCRIPTION;
typedef struct ELEMENT3D_DESCRIPTION ELEMENT3D_DESCRIPTION;

/* Fill flags: the parts of a record that the caller needs. A call-back may fill more, and says in
 * the record's fill_flags what it has filled. All other fields are always filled. */
enum { FILL_COORD = 1, FILL_VINDEX = 2, FILL_VINH = 4, FILL_ALL = 7 };

enum {
    HMESH3D_MAX_LEVEL = 100,           /* level_of_interest stays below it */
    MESH3D_MAX_VERTEX = 20,            /* max_number_of_vertices stays below it, also in 2d */
    MESH3D_MAX_DIMENSION_OF_VALUE = 10 /* components of a function on a 3d mesh */
};

/* What world_to_coord and check_inside answer, unless it is the number of a side. */
enum { ELEMENT_INSIDE = -1, ELEMENT_DEGENERATE = -2 };

/* How a vertex of a child derives from the vertices of the parent. Values are interpolated with it,
 * and a vertex on the edge of a coarser neighbour is drawn there. It moves no other vertex: they
 * stand where `vertex` says, also on a curve. */
typedef struct VINH {
    int np;          /* number of parent vertices; 1: it is the parent's vertex pindex[0] */
    int *pindex;     /* their local numbers in the parent */
    double *pweight; /* a value at the vertex is the sum of theirs with these weights */
} VINH;

#define HELEMENT_FIELDS(MESH, ELEMENT, DESCRIPTION)                                                \
    MESH *mesh;         /* the mesh that handed out the record */                                  \
    double **vertex;    /* FILL_COORD: x, y, z of each vertex; z = 0 in a plane mesh */            \
    int *vindex;        /* FILL_VINDEX: 0..max_vindex for each vertex, or NULL. A mesh that is */  \
                        /* shown with a lens fills it always. */                                   \
    int eindex;         /* 0..max_eindex */                                                        \
    DESCRIPTION *descr; /* the element's type */                                                   \
    int fill_flags;     /* the parts filled so far */                                              \
    void *user_data;    /* the client's */                                                         \
    /* A Mesh2d or Mesh3d has no hierarchy: the library clears the remaining fields. */            \
    ELEMENT *parent;     /* NULL for a macro element */                                            \
    VINH *vinh;          /* FILL_VINH: one for each vertex of a child, or NULL */                  \
    int refinement_rule; /* the client's number of the rule that made the element */               \
    int level;           /* 0 for a macro element, else one more than the parent's */              \
    int has_children;

struct HELEMENT2D {
    HELEMENT_FIELDS(GENMESH2D, HELEMENT2D, ELEMENT2D_DESCRIPTION)
};

struct HELEMENT3D {
    HELEMENT_FIELDS(GENMESH3D, HELEMENT3D, ELEMENT3D_DESCRIPTION)
};

/* The local coordinates of an element type. Their meaning is the client's: barycentric ones for
 * simplices, the unit square or cube for others. World points are three doubles. */
#define ELEMENT_COORD_FIELDS(ELEMENT)                                                              \
    int dimension_of_coord; /* number of local coordinates: 3 for a barycentric triangle */        \
    double **coord;         /* those of each vertex */                                             \
    int parametric_degree;  /* of the map from local coordinates to the world; 1: affine */        \
                                                                                                   \
    /* Writes the local coordinates of a world point, also of one outside. Returns */              \
    /* ELEMENT_INSIDE, the side beyond which the point lies (for a simplex the number of the */    \
    /* most negative coordinate), or ELEMENT_DEGENERATE. Needed for searching and picking. */      \
    int (*world_to_coord)(ELEMENT * element, double *world, double *coord);                        \
                                                                                                   \
    /* Writes the world point of local coordinates. Needed wherever a function is evaluated */     \
    /* between the vertices. */                                                                    \
    void (*coord_to_world)(ELEMENT * element, double *coord, double *world);                       \
                                                                                                   \
    /* Returns ELEMENT_INSIDE or the side beyond which the local coordinates lie. When it is */    \
    /* NULL, searches rely on the answer of world_to_coord. */                                     \
    int (*check_inside)(ELEMENT * element, double *coord);                                         \
                                                                                                   \
    /* Moves the record to the element beyond a side that world_to_coord named, and returns it; */ \
    /* at the boundary releases it and returns NULL. flag is 0; coord and world are the point */   \
    /* that is looked for. Searches call it for macro elements only, and also recognise */         \
    /* triangles that number their sides as for `boundary`. May be NULL: every search that */      \
    /* leaves a macro element then tries them all. */                                              \
    ELEMENT *(*neighbour)(ELEMENT * element, int side, int flag, double *coord, double *world,     \
                          int fill_flags);                                                         \
                                                                                                   \
    /* Returns nonzero when a side lies on the boundary of the mesh. In 2d side k is the edge */   \
    /* from vertex k to the next, in 3d the polygon k. Needed to display the boundary. */          \
    int (*boundary)(ELEMENT * element, int side);

/* One for each element type, as a rule static; it must outlive the mesh. */
struct ELEMENT2D_DESCRIPTION {
    int dindex;             /* number of the type, 0..max_dindex */
    int number_of_vertices; /* they run round the element */
    ELEMENT_COORD_FIELDS(HELEMENT2D)

    /* Writes the parent's local coordinates of a point of a child. May be NULL, or
     * g_genmesh2d_def_coord_of_parent. */
    void (*coord_of_parent)(HELEMENT2D *element, double *coord, double *parent_coord);
};

struct ELEMENT3D_DESCRIPTION {
    int dindex; /* number of the type, 0..max_dindex */
    int number_of_vertices;
    int number_of_polygons; /* the faces; a side is the number of one */
    int *polygon_length;    /* vertices of each, at most MESH3D_MAX_VERTEX */
    int **polygon_vertex;   /* their local numbers, anticlockwise when seen from outside */
    int **next_polygon;     /* [i][j]: the face beyond the edge from vertex j of face i to j + 1 */
    ELEMENT_COORD_FIELDS(HELEMENT3D)

    /* Write a geometry error estimate for each vertex of a face, in the face's order, and return
     * one for the whole face. Either may be NULL: the face is then never fine enough. */
    void (*get_polygon_vertex_estimate)(HELEMENT3D *element, double *values, int polygon);
    double (*get_polygon_estimate)(HELEMENT3D *element, int polygon);

    /* As in 2d; g_genmesh3d_def_coord_of_parent fits. */
    void (*coord_of_parent)(HELEMENT3D *element, double *coord, double *parent_coord);
};

/* A ready coord_of_parent, which goes through the world point. */
void g_genmesh2d_def_coord_of_parent(HELEMENT2D *element, double *coord, double *parent_coord);
void g_genmesh3d_def_coord_of_parent(HELEMENT3D *element, double *coord, double *parent_coord);

/* A ready select_child for the mesh, which tries one child after the other. */
HELEMENT2D *g_genmesh2d_def_select_child(HELEMENT2D *element, double *coord, double *child_coord,
                                         int fill_flags);
HELEMENT3D *g_genmesh3d_def_select_child(HELEMENT3D *element, double *coord, double *child_coord,
                                         int fill_flags);

ZL_END_C
#endif

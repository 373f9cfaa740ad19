/* Adaptive meshes: triangles and tetrahedra that are bisected where they are marked, and joined
 * again. The mesh stays conforming: neighbours are bisected, too, until no point hangs on a side.
 *
 *     ADAPT2D *mesh = ZOLPA (Adapt2d, "new-instance") ("square");
 *     ZOLPA (mesh, "list-alloc") (4, 2);
 *     ... points, triangles and neighbours ...
 *     mesh->refine[0].flag = G_REFINE;
 *     ZOLPA (mesh, "refine-local") ();
 *
 * Values of fe2d_function and fe3d_function follow by themselves. Other data follow through the
 * four functions of the record, which must not change the mesh. */
#ifndef ZOLPA_FE_ADAPT_H
#define ZOLPA_FE_ADAPT_H

#include "zolpa/fe/functions.h"

ZL_BEGIN_C

typedef struct ADAPT2D ADAPT2D;
typedef struct ADAPT3D ADAPT3D;

/* The flag of a triangle is one of the first two, or 0. That of a tetrahedron is a set of bits. */
enum {
    G_REFINE = 1,
    G_COARSEN = 2,
    G_REMOVED = 8,    /* only while a mesh is coarsened */
    G_NO_REFINE = 16, /* is only shown */
    G_NO_COARSEN = 32 /* the tetrahedron stays */
};

/* A curved part of the boundary: the zeros of f. It goes along when the mesh is moved, copied or
 * merged: the data must last as long as the copies. */
typedef double (*BND_FUNCTION_F)(double x, double y, double z, void *data, ADAPT2D *self);
typedef struct BND_FUNCTION {
    long number;       /* for the client */
    BND_FUNCTION_F f;  /* or NULL */
    long size_of_data; /* for whoever owns the data */
    void *data;
} BND_FUNCTION;

#define ADAPT_BOUNDARY_FIELDS                                                                      \
    int nr_of_bnd_func;                                                                            \
    int max_nr_of_bnd_func;     /* entries of the table */                                         \
    BND_FUNCTION *bnd_function; /* or NULL; the mesh neither changes, frees nor stores it */

/* ---- triangles ---- */

/* What is written for an edge or a brother that there is not. Everything above 2 means the same. */
enum { G_REFINE_NONE = 24 };

typedef struct REFINE2D {
    unsigned char flag;
    unsigned char edge;    /* the corner opposite the edge that is bisected; none: the longest */
    unsigned char brother; /* the corner opposite the other half of the last bisection */
    unsigned char level;   /* bisections since the mesh was built */
    unsigned char vertex_level[3]; /* the later a corner was made, the higher */
} REFINE2D;

/* interpol: the edge from a to b of `parent` was bisected at `middle`. The half with b has the
 * parent's number, `kept`; the half with a is `added`.
 * coarse_interpol: `removed` is about to be joined to `kept`, whose number the parent has; `middle`
 * leaves the edge from a, in the kept half, to b. */
#define ADAPT2D_FIELDS                                                                             \
    FE2D_FIELDS                                                                                    \
    REFINE2D *refine; /* one for each of max_number_of_elements, or NULL */                        \
    ADAPT_BOUNDARY_FIELDS                                                                          \
    void (*interpol)(ADAPT2D * self, int parent, int a, int b, int middle, int kept, int added);   \
    void (*coarse_interpol)(ADAPT2D * self, int kept, int removed, int middle, int parent, int a,  \
                            int b);                                                                \
    void (*move_element)(ADAPT2D * self, int from, int to); /* when coarsening fills a gap */      \
    void (*move_point)(ADAPT2D * self, int from, int to);

struct ADAPT2D {
    ADAPT2D_FIELDS
};

/* The corner opposite the longest edge of a triangle; the last one of several. */
int g_a2_refine_edge(const ADAPT2D *self, int element);

/* The boundary function of an edge whose neighbour entry is `code`: entry -code mod 65536 of the
 * table. NULL when there is none. */
const BND_FUNCTION *g_a2_bnd_function(const ADAPT2D *self, int code);

/* ---- tetrahedra ---- */

/* Face k lies opposite corner k. Each face marks one of its edges, the same in both of its
 * tetrahedra; a tetrahedron is bisected at the edge that two of its faces mark. */
typedef struct REFINE3D {
    unsigned char flag;
    unsigned char face_level[4]; /* of the bisection that made the face; 0 in the mesh as built */
    unsigned char face_edge[4];  /* j marks the edge of face k opposite corner (k + 1 + j) % 4 */
} REFINE3D;

/* interpol: the edge from a to b of `parent` was bisected at `middle`. The half with a is `kept`,
 * the one with b `added`. When another tetrahedron at this edge was bisected before, half_a and
 * half_b are its halves; otherwise they are -1 and the point is new.
 * coarse_interpol: as for triangles. It also stands in for the two others, where they are NULL:
 * with (from, -1, -1, to, -1, -1) for an element, and (-1, -1, from, -1, to, -1) for a point. */
#define ADAPT3D_FIELDS                                                                             \
    FE3D_FIELDS                                                                                    \
    REFINE3D *refine; /* one for each of max_number_of_elements, or NULL */                        \
    ADAPT_BOUNDARY_FIELDS                                                                          \
    void (*interpol)(ADAPT3D * self, int parent, int a, int b, int middle, int kept, int added,    \
                     int half_a, int half_b);                                                      \
    void (*coarse_interpol)(ADAPT3D * self, int kept, int removed, int middle, int parent, int a,  \
                            int b);                                                                \
    void (*move_element)(ADAPT3D * self, int from, int to);                                        \
    void (*move_point)(ADAPT3D * self, int from, int to);

struct ADAPT3D {
    ADAPT3D_FIELDS
};

/* How the edges of a tetrahedron, 0 to 5, lie to its corners and faces. */
typedef struct TETRA_INFO {
    int kant2ecke[6][2];  /* the corners of an edge */
    int flach2kant[4][3]; /* the edges of a face, in the order of face_edge */
    int kant2flach[6][2]; /* the faces at an edge, which are also the corners off it */
    int ecke2kant[4][3];  /* the edges at a corner */
} TETRA_INFO;

ZL_VARIABLE(const TETRA_INFO, g_tetra_info);

/* Prints a tetrahedron with its record. signals is NULL, or has five numbers for each element:
 * whether each face has a hanging point, and how often it was bisected. Answers 0. */
int ad3d_print(const ADAPT3D *mesh, int element, const int (*signals)[5]);

ZL_DECLARE_CLASS(Adapt2d)
ZL_DECLARE_CLASS(Adapt3d)

ZL_END_C
#endif

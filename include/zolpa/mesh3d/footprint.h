/* The footprint of a polyhedron on the screen, cut into polygons over each of which the viewing
 * lines enter through one face and leave through one face. The length of the line inside, and data
 * on the two faces, can then be interpolated linearly from the corners. */
#ifndef ZOLPA_MESH3D_FOOTPRINT_H
#define ZOLPA_MESH3D_FOOTPRINT_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* The faces are convex and all wound the same way, whichever that is. They need not be plane. */
typedef struct PRJ_ELEMENT {
    int vertex_count;
    double **position; /* three doubles for each vertex: in the world, */
    double **screen;   /* and on the screen, with the depth */
    int face_count;
    int *face_size;
    int **face_vertex;
    int edge_count;
    int (*edge)[2];    /* the vertices of each */
    int **edge_number; /* [a][b] and [b][a]: of the edge between two vertices */
} PRJ_ELEMENT;

/* Where a corner lies on one face. */
typedef struct PRJ_ANCESTOR {
    int vertex;            /* of the element; -1 when it lies at none, but in this triangle: */
    double weight;         /* the share of this face in the value at the corner */
    int triangle[3];       /* vertices of the element */
    double barycentric[3]; /* their weights */
    int tag;               /* 1: the face of greater depth; 0: the other */
} PRJ_ANCESTOR;

enum { PRJ_MAX_ANCESTORS = 30, PRJ_MAX_VERTICES = 90, PRJ_MAX_POLYGONS = 90 };

typedef struct PRJ_VERTEX {
    VEC3 offset;      /* in the world, from vertex 0 of the element */
    double thickness; /* twice the depth that the viewing line runs inside */
    VEC2 screen_offset;
    int ancestor_count; /* 2, or 0 with PRJ_NO_ANCESTORS */
    PRJ_ANCESTOR ancestor[PRJ_MAX_ANCESTORS];
} PRJ_VERTEX;

typedef struct PRJ_POLYGON {
    int vertex_count;
    int vertex[PRJ_MAX_VERTICES];
} PRJ_POLYGON;

typedef struct PRJ_RESULT {
    int vertex_count;
    PRJ_VERTEX vertex[PRJ_MAX_VERTICES];
    int polygon_count;
    PRJ_POLYGON polygon[PRJ_MAX_POLYGONS]; /* convex and anticlockwise */
} PRJ_RESULT;

enum {
    PRJ_NO_ANCESTORS = 1,
    PRJ_MERGE = 2, /* polygons over which the thickness is one linear function are joined */
    PRJ_CANONICAL_FACES = 4 /* the two elements at a face that is not plane split it alike */
};

/* Polygons for which the result has no room are left out. A degenerate element has none. */
void g_project_element(PRJ_RESULT *out, const PRJ_ELEMENT *element, int flags);

ZL_END_C
#endif

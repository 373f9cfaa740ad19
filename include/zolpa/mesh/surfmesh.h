/* SurfMesh: a surface of polygons with shared vertices, in which displays of 3d meshes collect what
 * they would draw, so that it can be closed, smoothed and clipped. One surface is current:
 *
 *     g_InitSurfaceMesh();
 *     for (...) g_SurfMeshInsertPatch(points, n, normal);
 *     g_PostProcessCurrSurfMesh();   optional
 *     g_MollifyCurrSurfMesh();       optional
 *     g_DisplayCurrSurfMesh();
 */
#ifndef ZOLPA_MESH_SURFMESH_H
#define ZOLPA_MESH_SURFMESH_H

#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

typedef struct SURFMESH_VERTEX SURFMESH_VERTEX;
typedef struct SURFMESH_CORNER SURFMESH_CORNER;
typedef struct SURFMESH_PATCH SURFMESH_PATCH;
typedef struct SURFMESH_BLOCK SURFMESH_BLOCK;
typedef struct SURFMESH_POSTPROC SURFMESH_POSTPROC;

struct SURFMESH_VERTEX {
    SURFMESH_VERTEX *next;
    SURFMESH_VERTEX *next_in_bucket;
    SURFMESH_CORNER *corners;
    VEC3 point;
    VEC3 normal; /* the sum of the normals of its patches; of length 1 after "mollify-send" */
};

/* A vertex as a part of one patch. The corners of a patch form a ring. */
struct SURFMESH_CORNER {
    SURFMESH_VERTEX *vertex;
    SURFMESH_CORNER *previous;
    SURFMESH_CORNER *next;
    SURFMESH_CORNER *next_at_vertex;
};

struct SURFMESH_PATCH {
    SURFMESH_PATCH *next;
    SURFMESH_CORNER *corner;
};

/* All lists have their newest entry first. */
#define SURFMESH_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    SURFMESH_VERTEX *vertices;                                                                     \
    SURFMESH_PATCH *patches;                                                                       \
    SURFMESH_BLOCK *blocks;             /* the storage of vertices, corners and patches */         \
    SURFMESH_POSTPROC *post_processing; /* the clip planes */

typedef struct SURFMESH {
    SURFMESH_FIELDS
} SURFMESH;

ZL_DECLARE_CLASS(SurfMesh)

/* Empties the current surface, which keeps its clip planes, or makes one. Returns 0. */
int g_InitSurfaceMesh(void);

/* Adds a polygon of n points and returns its first corner; NULL when n is below 1 or no surface is
 * current. Points that neighbouring polygons computed alike become one vertex. */
SURFMESH_CORNER *g_SurfMeshInsertPatch(VEC3 *points, int n, const VEC3 normal);

/* Closes the cracks between patches of different size by adding corners. Returns 1 when it did. */
int g_PostProcessCurrSurfMesh(void);

/* Send "mollify-send" and "display" to the current surface. */
void *g_MollifyCurrSurfMesh(void);
void *g_DisplayCurrSurfMesh(void);

/* Opens the layer in which the user gives the current surface clip planes; whether it has any. */
void *g_SetPostProcessingSurfMesh(void);
int g_CheckSurfMeshPostProcess(void);

ZL_END_C
#endif

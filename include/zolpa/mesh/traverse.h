/* Walking a mesh with three call-backs: a projection prepares each element, a test decides whether
 * to descend, and an action does the work. mesh/projections.h has ready projections and tests. */
#ifndef ZOLPA_MESH_TRAVERSE_H
#define ZOLPA_MESH_TRAVERSE_H

#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

/* What a test answers. */
enum {
    MESH_INTERRUPTED = -1, /* the user asked to stop; counts as MESH_ACT */
    MESH_SKIP = 0,         /* pass over the element and its descendants */
    MESH_ACT = 1,          /* act on the element, and do not descend */
    MESH_DESCEND = 2       /* go on to the children */
};

/* The orders. In MESH_LEAVES the action gets the elements where the descent ends. In the others it
 * also gets their ancestors. In 3d these descend on every answer but MESH_SKIP, and the first two
 * of them act even on an element that the test skips. */
enum {
    MESH_LEAVES = 1,
    MESH_CHILDREN_FIRST = 2,
    MESH_ELEMENT_FIRST = 3,        /* in 3d the action comes before the test */
    MESH3D_CHILDREN_FIRST_SKIP = 4 /* in 3d only: no action on an element that is skipped */
};

/* level_data is the caller's pointer for the element's depth, parent_data that for the depth above,
 * NULL for a macro element. A projection returns nonzero on success. What an action returns is not
 * used. None of them releases the record or changes the hierarchy. */
typedef int (*MESH2D_PROJECTION)(HELEMENT2D *, void *data, void *level_data, void *parent_data);
typedef int (*MESH2D_TEST)(HELEMENT2D *, void *data, void *level_data);
typedef int (*MESH2D_ACTION)(HELEMENT2D *, void *data, void *level_data, void *action_data);
typedef int (*MESH3D_PROJECTION)(HELEMENT3D *, void *data, void *level_data, void *parent_data);
typedef int (*MESH3D_TEST)(HELEMENT3D *, void *data, void *level_data);
typedef int (*MESH3D_ACTION)(HELEMENT3D *, void *data, void *level_data, void *action_data);

/* Walks down to max_depth, as a rule the mesh's level_of_interest. level_data holds max_depth + 1
 * pointers. It may be NULL, and so may the projection and the test, which then always descends.
 * The first returns 1, the second 0. */
int g_traverse_mesh2d(GENMESH2D *mesh, void *data, int order, int max_depth,
                      MESH2D_PROJECTION projection, MESH2D_TEST test_if_proceed,
                      MESH2D_ACTION action, void **level_data, void *action_data, int fill_flags);
int g_traverse_mesh3d(GENMESH3D *mesh, void *data, int order, int max_depth,
                      MESH3D_PROJECTION projection, MESH3D_TEST test_if_proceed,
                      MESH3D_ACTION action, void **level_data, void *action_data, int fill_flags);

/* The drawing context, which displays pass as data. "general-alloc" makes it, "general-free"
 * releases it. */
typedef struct GENMESH_GENERAL {
    struct GRAPHICDEVICE *device; /* or NULL */
    struct COLORBAR *colorbar;    /* set by the display */
    struct LENS *lens;            /* a lens of the mesh's dimension, or NULL */
    GENMESH_FDATA *f_data;        /* the function shown; set by the display */
    GENMESH_FDATA *dat_set; /* elements where this function is negative are left out; or NULL */
} GENMESH_GENERAL;

ZL_END_C
#endif

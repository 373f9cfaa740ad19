/* Locating points in a mesh.
 *
 * "search" (point, coord, &element) finds the element that contains a point and writes the local
 * coordinates. The result is a chain: the element, and through `parent` its ancestors. The caller
 * passes it to the next search, which starts from there, or releases it:
 *
 *     HELEMENT2D *element = NULL;
 *     for (...) ZOLPA(mesh, "search")(point, coord, &element);   NULL: outside the mesh
 *     g_remove_tree2d(mesh, element);
 */
#ifndef ZOLPA_MESH_SEARCH_H
#define ZOLPA_MESH_SEARCH_H

#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

/* Release an element, which may be NULL, and its ancestors. */
void g_remove_tree2d(GENMESH2D *mesh, HELEMENT2D *element);
void g_remove_tree(GENMESH3D *mesh, HELEMENT3D *element);

/* The clip plane of the displays of 3d meshes, on which points are picked: the points p with
 * n . p = d, as n_x, n_y, n_z, d. The normal may have any length. */
ZL_VARIABLE(VEC4, g_mplane_parm);

/* Lets the user pick a point and releases what was found; for clients to add as a method. */
void *genmesh_test_pick_send(void);

/* A refinement rule as sparse linear maps, from which a client builds select_child and
 * coord_of_parent. The coordinates are entries of one work vector. With base = block_start[0], the
 * parent's are the entries below base, and child c owns those from block_start[c] to before
 * block_start[c + 1]. Row (entry - base) of the matrix gives an entry as a weighted sum of others:
 * at most nine terms, ended by a negative index.
 *
 * The second matrix goes the other way. The child's coordinates are the entries below
 * parent_start[0], the parent's for child c begin at parent_start[c], and the row of an entry is
 * (entry - parent_start[0]). */
enum { SEARCH_MAX_CHILDREN = 10, SEARCH_ROWS = 100, SEARCH_SLOTS = 10, SEARCH_ENTRIES = 110 };

typedef struct SEARCH_BOX {
    int order[SEARCH_MAX_CHILDREN]; /* in which the children are tried */
    int number_of_children;
    int block_start[13];
    int terms[SEARCH_ROWS]; /* of each row */
    int parent_terms[SEARCH_ROWS];
    int index[SEARCH_ROWS][SEARCH_SLOTS];
    int parent_index[SEARCH_ROWS][SEARCH_SLOTS];
    int parent_start[SEARCH_MAX_CHILDREN];
    int evaluation_order[SEARCH_ROWS]; /* at a child's rows: its entries, in the order of testing */
    int spare[SEARCH_ROWS];
    double weight[SEARCH_ROWS][SEARCH_SLOTS];
    double parent_weight[SEARCH_ROWS][SEARCH_SLOTS];
} SEARCH_BOX, SEARCH_CONTEXT;

typedef struct SEARCH_VECTOR {
    int done[SEARCH_ENTRIES]; /* the value is known */
    double value[SEARCH_ENTRIES];
} SEARCH_VECTOR;

/* The one work vector, and what it is reset to before each use. */
ZL_VARIABLE(SEARCH_VECTOR, g_hm_search_mm_vector);
ZL_VARIABLE(SEARCH_VECTOR, g_hm_search_init_vector);

/* Computes an entry of the work vector, after those that it depends on. */
void g_search_calculate_coord(int entry, SEARCH_BOX *box);

/* Prepares a box that is filled in, with `order`, `terms` and `evaluation_order`, so that searches
 * take fewer multiplications. It does all of the four steps below. */
void g_search_order_mat(SEARCH_BOX *box);

/* Sorts `order` from a position on: children with fewer weights first. Returns 1 when it changed.
 */
int g_search_fill_pc_blocks(SEARCH_BOX *box, int position);

/* A row of a later child that is a multiple of a row of the child at this position of `order`
 * becomes one term that refers to it. */
void g_search_find_dependencies(SEARCH_BOX *box, int position);

/* Removes the terms with weights below 1e-8 from both matrices. */
void g_search_filter_zeros(SEARCH_BOX *box);

/* Sorts evaluation_order within each child: rows with more terms first. */
void g_search_sort_rows(SEARCH_BOX *box);

/* Returns the number of the first child none of whose coordinates is negative, and writes them;
 * -1 when there is none. The element is not used. */
int g_hm2_search_get_selected_child(HELEMENT2D *, SEARCH_BOX *box, double *coord,
                                    double *child_coord);
int g_hm3_search_get_selected_child(HELEMENT3D *, SEARCH_BOX *box, double *coord,
                                    double *child_coord);

void g_hm2_search_get_coord_of_parent(HELEMENT2D *, SEARCH_BOX *box, int child, double *child_coord,
                                      double *parent_coord);
void g_hm3_search_get_coord_of_parent(HELEMENT3D *, SEARCH_BOX *box, int child, double *child_coord,
                                      double *parent_coord);

ZL_END_C
#endif

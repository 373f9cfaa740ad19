/* Turns a triangle about an axis and prints its corners and its normal, which turns with it. */
#include <stdio.h>

#include "zolpa.h"

int main(void)
{
    VEC3 corner[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, normal;
    MATRIX44 quarter_turn = {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    for (int turn = 0; turn < 4; turn++) {
        g_vec3_get_normal_to_plane(normal, corner[0], corner[1], corner[2]);
        printf("normal (%6.3f %6.3f %6.3f)  corners", normal[0], normal[1], normal[2]);
        for (int i = 0; i < 3; i++) {
            printf("  (%2g %2g %2g)", corner[i][0], corner[i][1], corner[i][2]);
            g_matrix44_mult_vec3(quarter_turn, corner[i]);
        }
        printf("  edge %.3f\n", g_vec3_dist(corner[0], corner[1]));
    }
    return 0;
}

/* A client in C fills a mesh, copies, merges and moves it, and stores it in a file. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <zolpa.h>

static int failures;

static void expect(int holds, const char *what)
{
    if (holds) return;
    fprintf(stderr, "not so: %s\n", what);
    failures++;
}

static double area(const TRIANG2D *mesh)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) sum += tr2d_volume(mesh, e);
    return sum;
}

/* A square of 2 count^2 triangles. */
static TRIANG2D *make_square(int count)
{
    const int side = count + 1;
    TRIANG2D *mesh = ZOLPA(Triang2d, "new-instance")("square");
    ZOLPA(mesh, "list-alloc")(side * side, 2 * count * count);
    for (int i = 0; i < side * side; i++) {
        mesh->x[i] = (double)(i % side) / count;
        mesh->y[i] = (double)(i / side) / count;
        mesh->z[i] = 0;
    }
    for (int i = 0; i < count * count; i++) {
        const int p = i / count * side + i % count;
        const INT3 corners[2] = {{p, p + 1, p + side}, {p + 1, p + side + 1, p + side}};
        memcpy(mesh->vertex[2 * i], corners, sizeof corners);
    }
    mesh->number_of_points = side * side;
    mesh->number_of_elements = 2 * count * count;
    return mesh;
}

int main(void)
{
    TRIANG2D *square = make_square(10);
    ZOLPA(square, "identify-nbs-send")();
    TRIANG2D *copy = ZOLPA(square, "hardcopy")();
    const MATRIX44 twice = {{2, 0, 0, 3}, {0, 2, 0, 0}, {0, 0, 2, 0}, {0, 0, 0, 1}};
    ZOLPA(copy, "matrix-mult")(twice);
    expect(ZOLPA(square, "merge")(copy) == square, "squares can be merged");
    expect(area(square) > 4.999 && area(square) < 5.001, "the areas are 1 and 4");

    char path[] = "/tmp/mesh.XXXXXX";
    close(mkstemp(path));
    XDR *file = g_xdr_open_file(path, omWrite | omPacked);
    expect(file && g_xdr_instance(file, &square) && g_xdr_close_file(file), "it can be written");
    TRIANG2D *stored = NULL;
    file = g_xdr_open_file(path, omRead);
    expect(file && g_xdr_instance(file, &stored) && g_xdr_close_file(file), "it can be read");
    remove(path);
    expect(stored && area(stored) == area(square), "it comes back the same");
    expect(stored && memcmp(stored->neighbour, square->neighbour, 400 * sizeof(INT3)) == 0,
           "with its neighbours");

    ZOLPA(square, "delete")();
    ZOLPA(copy, "delete")();
    ZOLPA(stored, "delete")();
    return failures;
}

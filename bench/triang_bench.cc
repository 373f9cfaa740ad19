// Time for an element or a point, in small and in large meshes. A torus of triangles and a block of
// tetrahedra have their points numbered in order and at random.
#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>
#include <random>
#include <vector>

#include "measure.hh"
#include "zolpa.h"

using namespace zl;

namespace
{

enum class Numbering { regular, random_points, random_all };

std::vector<int> shuffled(int count, bool shuffle)
{
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    if (shuffle) std::shuffle(order.begin(), order.end(), std::mt19937(1));
    return order;
}

TRIANG2D *make_torus(int elements, Numbering numbering)
{
    const int side = int(std::sqrt(elements / 2)), points = side * side;
    TRIANG2D *torus = send(Triang2d, "new-instance", "torus");
    send(torus, "list-alloc", points, 2 * points);
    torus->number_of_points = points;
    torus->number_of_elements = 2 * points;
    auto point = shuffled(points, numbering != Numbering::regular);
    auto element = shuffled(2 * points, numbering == Numbering::random_all);
    for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
            auto at = [&](int i, int j) { return point[i % side * side + j % side]; };
            double u = 2 * M_PI * i / side, v = 2 * M_PI * j / side;
            torus->x[at(i, j)] = (3 + cos(v)) * cos(u);
            torus->y[at(i, j)] = (3 + cos(v)) * sin(u);
            torus->z[at(i, j)] = sin(v);
            const int corners[] = {at(i, j),     at(i + 1, j),     at(i, j + 1),
                                   at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)};
            for (int k = 0; k < 6; k++)
                torus->vertex[element[2 * (i * side + j) + k / 3]][k % 3] = corners[k];
        }
    return torus;
}

void compare(const char *work, Numbering numbering, const std::function<void(TRIANG2D *)> &run)
{
    const char *names[] = {"in order", "points at random", "all at random"};
    TRIANG2D *small = make_torus(10'000, numbering), *large = make_torus(1'000'000, numbering);
    const int triangles = large->number_of_elements;
    const int repeats = triangles / small->number_of_elements;
    const Seconds took = in_turns( // as long as each other
        15, [&] { run(large); },
        [&] {
            for (int i = 0; i < repeats; i++) run(small);
        });
    const double large_time = 1e9 * took.ours / triangles,
                 small_time = 1e9 * took.theirs / repeats / small->number_of_elements;
    send(small, "delete");
    send(large, "delete");
    printf("%-20s %-17s %6.2f ns -> %6.2f ns a triangle, ratio %.2f\n", work, names[int(numbering)],
           small_time, large_time, large_time / small_time);
}

} // namespace

// The same for work whose pace the memory sets, beside a plain copy of the coordinates.
void compare_with_memory()
{
    TRIANG2D *torus = make_torus(2'000'000, Numbering::regular);
    const int points = torus->number_of_points;
    std::vector<double> copy(3 * size_t(points));
    auto print = [=](const char *work, const std::function<void()> &run) {
        printf("%-22s %6.2f ns a point\n", work, 1e9 / points * least_seconds(20, run));
    };
    print("memcpy of x, y and z", [&] {
        const size_t size = points * sizeof(double);
        memcpy(&copy[0], torus->x, size);
        memcpy(&copy[points], torus->y, size);
        memcpy(&copy[2 * size_t(points)], torus->z, size);
    });
    const MATRIX44 turn = {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    print("matrix-mult", [&] { send(torus, "matrix-mult", turn); });
    double box[6] = {1e37, -1e37, 1e37, -1e37, 1e37, -1e37};
    print("get-bnd-box",
          [&] { send(torus, "get-bnd-box", box, box + 1, box + 2, box + 3, box + 4, box + 5); });
    std::vector<double> normals(3 * size_t(points));
    print("get-vertex-wnormals", [&] { send(torus, "get-vertex-wnormals", normals.data()); });
    TRIANG2D *state = send(torus, "hardcopy"), *between = send(torus, "hardcopy");
    print("interpol", [&] { send(between, "interpol", torus, state, 0.5); });
    for (auto *mesh : {torus, state, between}) send(mesh, "delete");
}

int main()
{
    printf("from 10,000 to 1,000,000 triangles (accept 1.33 for neighbours)\n");
    for (auto numbering : {Numbering::regular, Numbering::random_points, Numbering::random_all}) {
        compare("identify-nbs-send", numbering,
                [](TRIANG2D *torus) { send(torus, "identify-nbs-send"); });
        compare("make-neighbour-send", numbering,
                [](TRIANG2D *torus) { send(torus, "make-neighbour-send"); });
    }
    compare_with_memory();
}

// Orientation of triangulations: neighbours run along their common edge in opposite directions.
#include <cstdio>
#include <utility>
#include <vector>

#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Spreads the orientation of the first triangle over all that hang together with it. On a surface
// with one side only, the order of the walk decides where the orientations clash.
class Orientation
{
public:
    explicit Orientation(TRIANG2D *mesh) : mesh(mesh), seen(mesh->number_of_elements) {}

    int turned = 0;

    void spread()
    {
        std::vector<Step> way;
        way.reserve(mesh->number_of_elements); // there must be room until all are turned
        if (turn_neighbours(0)) way.push_back({0, 0});
        while (!way.empty()) {
            Step &step = way.back();
            if (step.side == 3) {
                way.pop_back();
                continue;
            }
            const int next = mesh->neighbour[step.element][step.side++];
            if (next >= 0 && turn_neighbours(next)) way.push_back({next, 0});
        }
    }

private:
    struct Step {
        int element;
        int side; // the next one to cross
    };

    // Answers false when all neighbours have been seen before.
    bool turn_neighbours(int element)
    {
        bool found = false;
        for (int k = 0; k < 3; k++) {
            const int next = mesh->neighbour[element][k];
            if (next < 0 || seen[next]) continue;
            const int *corner = mesh->vertex[element];
            follow(next, corner[(k + 2) % 3], corner[(k + 1) % 3]);
            seen[next] = found = true;
        }
        return found;
    }

    // Makes the triangle run from one point to the other.
    void follow(int element, int from, int to)
    {
        int *corner = mesh->vertex[element], *side = mesh->neighbour[element];
        const int i = std::find(corner, corner + 3, from) - corner;
        if (i == 3 || corner[(i + 1) % 3] == to) return;
        std::swap(corner[i], corner[(i + 2) % 3]);
        std::swap(side[i], side[(i + 2) % 3]);
        turned++;
    }

    TRIANG2D *mesh;
    std::vector<bool> seen;
};

bool may_be_turned(TRIANG2D *mesh)
{
    return has_sound_corners(mesh) && has_sound_neighbours(mesh) && own_arrays(mesh);
}

} // namespace

/// Turns triangles over until all that are connected to the first one have its orientation, and
/// prints how many were turned.
extern "C" void *triang2d_orient_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    if (!self->neighbour && !send(self, "identify-nbs-send")) return self.done(nullptr);
    if (!may_be_turned(self)) return self.done(nullptr);
    Orientation orientation(self);
    if (self->number_of_elements) orientation.spread();
    printf("orient: changed %d of %d triangles\n", orientation.turned, self->number_of_elements);
    return self.done_if(!orientation.turned || send(self, "follow-elements"));
}
ZL_METHOD(Triang2d, "orient-send", triang2d_orient_send, changes);

/// Turns the whole surface over.
extern "C" void *triang2d_switch_orient_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    if (!may_be_turned(self)) return self.done(nullptr);
    auto turn_first = [&] {
        if (!self->number_of_elements) return;
        std::swap(self->vertex[0][0], self->vertex[0][1]);
        if (self->neighbour) std::swap(self->neighbour[0][0], self->neighbour[0][1]);
    };
    turn_first();
    printf("switch-");
    void *answer = send(self, "orient-send");
    if (!answer) turn_first();
    return self.done(answer);
}
ZL_METHOD(Triang2d, "switch-orient-send", triang2d_switch_orient_send, changes);

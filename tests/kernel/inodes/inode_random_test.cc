// Graphs of dependent objects under everything that a client may do to them, in a random order:
// also from within update methods, and with objects that belong to each other in circles. Nothing
// may be used after it is gone, and in the end everything is.
#include <gtest/gtest.h>
#include <random>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"

using namespace zl;

ZL_CLASS(Plant, Root, INSTANCE);
ZL_CLASS(Tree, Plant, INSTANCE);

namespace
{

std::minstd_rand random_number;
int nesting;

int below(int limit)
{
    return random_number() % limit;
}

const char *any_name()
{
    static const char *names[] = {"root", "leaf", "fruit", nullptr};
    return names[below(50) ? below(3) : 3];
}

INSTANCE *any_plant()
{
    std::vector<INSTANCE *> plants;
    for (CLASS *isa : {Plant, Tree})
        for (INSTANCE *plant = isa->first_instance; plant; plant = plant->next)
            plants.push_back(plant);
    return plants.empty() ? nullptr : plants[below(plants.size())];
}

void build(INSTANCE *plant)
{
    switch (below(8)) {
    case 0:
        send(plant, "add-multi-ingr", any_name(), below(2) ? Plant : Tree);
        break;
    case 1:
        send(plant, "add-multi-dep", any_name());
        break;
    case 2:
        send(plant, "attach", any_name(), any_plant(), below(2) ? "grow" : nullptr);
        break;
    case 3:
        send(plant, "add-ingr-obj", any_name(), nullptr, any_plant(), any_name());
        break;
    case 4:
        send(plant, "add-update", "grow");
        break;
    default:
        send(plant, "connect", any_name(), any_plant(), any_name());
    }
}

void take_apart(INSTANCE *plant)
{
    static const char *on_ports[] = {"disconnect-ingr", "disconnect-dep", "remove-ingr",
                                     "remove-dep"};
    switch (below(8)) {
    case 0:
        send(plant, below(2) ? "remove-one-ingr" : "remove-one-dep", any_name(), any_plant());
        break;
    case 1:
        send(plant, "remove-update", "grow");
        break;
    case 2:
        send(plant, "delete-inode");
        break;
    case 3:
        send(plant, "delete");
        break;
    default:
        send(plant, on_ports[below(4)], any_name());
    }
}

void use(INSTANCE *plant)
{
    static const char *on_ports[] = {"get-ingr", "get-first-ingr", "get-next-ingr",
                                     "first-outdated-ingr", "next-outdated-ingr"};
    switch (below(4)) {
    case 0:
        send(plant, "update-all");
        break;
    case 1:
        send(plant, "set-name", "changed");
        break;
    default:
        send(plant, on_ports[below(5)], any_name());
    }
}

void step()
{
    INSTANCE *plant = below(4) ? any_plant() : nullptr;
    if (!plant)
        send(below(2) ? Plant : Tree, "new-instance", "plant");
    else
        (below(2) ? use : below(3) ? build : take_apart)(plant);
}

} // namespace

extern "C" void *plant_grow()
{
    Self<INSTANCE> self(on_instance);
    if (nesting < 3) {
        nesting++;
        step();
        nesting--;
    }
    return below(6) ? self.done(zolpa_stack->receiver) : self.done(nullptr);
}
ZL_METHOD(Plant, "grow", plant_grow, METHOD_UPDATES | METHOD_OUTDATES);

TEST(RandomGraphs, NothingIsUsedAfterItIsGone)
{
    send(Root, "no-operation-send");
    INSTANCE *lists = G_List->first_instance;
    for (int seed = 1; seed <= 20; seed++) {
        std::string report = printed(2, [&] {
            printed(1, [&] {
                random_number.seed(seed);
                for (int i = 0; i < 500; i++) step();
                // Owned objects go with their owners, and circles of owners when they are broken.
                for (int i = 0; i < 100'000 && any_plant(); i++) take_apart(any_plant());
            });
        });
        EXPECT_EQ(report.find("Bad usage"), std::string::npos) << "seed " << seed;
        EXPECT_EQ(report.find("nodes corrupt"), std::string::npos) << "seed " << seed;
        EXPECT_EQ(any_plant(), nullptr) << "seed " << seed;
    }
    EXPECT_EQ(G_List->first_instance, lists);
}

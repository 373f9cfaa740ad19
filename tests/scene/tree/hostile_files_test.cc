// Files whose objects are well formed, and would do harm once they are used.
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <unistd.h>
#include <utility>

#include "kernel/objects/class.hh"
#include "math/linear/box.hh"
#include "objects.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/kernel/list.h"
#include "zolpa/kernel/textdev.h"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/scene/time_series.h"

namespace zl::test
{
namespace
{

class HostileFiles : public testing::Test
{
protected:
    std::string path = testing::TempDir() + "hostile_" + std::to_string(getpid());
    ~HostileFiles() override { std::filesystem::remove(path); }

    template <class Record> Record *written_and_read(Record *object)
    {
        Record *read = nullptr;
        EXPECT_TRUE(write_object(path, object) && read_object(path, &read));
        return read;
    }
};

LIST_OF_INST *list_of(void *entry)
{
    LIST_OF_INST *list = send(List_Of_Inst, "new-instance", "list");
    send(list, "list-alloc", 1, nullptr, nullptr);
    list->number = 1;
    list->flags[0] = LIST_ENTRY_ACTIVE;
    list->entries[0] = static_cast<INSTANCE *>(entry);
    return list;
}

TEST_F(HostileFiles, TheSourceOfASceneIsSentNothingButDisplayMethods)
{
    const std::pair<const char *, bool> methods[] = {
        {"line-disp", true}, {"delete", false}, {"#\x81\x81\x81look", false}};
    for (const auto &[method, is_read] : methods) {
        TIMESCENE *scene = send(TimeScene, "new-instance", "scene"), *read = nullptr;
        scene->dynamic_method = g_strdup(method);
        EXPECT_EQ(write_object(path, scene), is_read); // the file has the name all the same
        EXPECT_EQ(read_object(path, &read), is_read);
        EXPECT_STREQ(read->dynamic_method, is_read ? method : nullptr);
        for (TIMESCENE *each : {scene, read}) send(each, "delete");
    }
}

TEST_F(HostileFiles, ListsThatContainThemselvesEndTheirWalks)
{
    LIST_OF_INST *list = list_of(nullptr);
    list->entries[0] = reinterpret_cast<INSTANCE *>(list_of(list));
    LIST_OF_INST *read = written_and_read(list), *empty = list_of(nullptr);
    const std::function<void()> walks[] = {
        [=] { Box().widen(reinterpret_cast<INSTANCE *>(read)); },
        [=] { send(read, "display"); },
        [=] { send(read, "softcopy", nullptr); },
        [=] { send(read, "hardcopy"); },
        [=] { send(read, "reflect", nullptr, 0); },
        [=] { send(list_of(nullptr), "interpol", read, read, 0.5); },
        [=] { send(empty, "interpol", list_of(empty), nullptr, 0.); }};
    for (const auto &walk : walks) EXPECT_EQ(reported(walk), "a list is part of itself");

    G_LIST *linked = send(G_List, "new-instance", "linked");
    send(linked, "set-type", "INSTANCE *");
    g_list_add_tail(linked, linked);
    EXPECT_FALSE(send(written_and_read(linked), "hardcopy"));
}

// Each object refers to the one before it, so that nothing is nested in the file.
TEST_F(HostileFiles, WhatIsNestedDeeperThanTheStackIsRefusedByWalksAndDeleted)
{
    constexpr int length = 100000;
    const std::pair<CLASS *, const char *> links[] = {{Scene, "set-next"},
                                                      {Scene, "set-object"},
                                                      {TimeScene, "set-dynamic"},
                                                      {List_Of_Inst, nullptr}};
    for (const auto &[isa, setter] : links) {
        const int before = count(isa);
        LIST_OF_INST *all = send(List_Of_Inst, "new-instance", "all");
        send(all, "list-alloc", length, isa, "link");
        for (INSTANCE **link = all->entries + 1; link < all->entries + length; link++) {
            if (setter) {
                send(*link, setter, link[-1]);
                continue;
            }
            link[-1]->refcount++;
            send(std::exchange(*link, reinterpret_cast<INSTANCE *>(list_of(link[-1]))), "delete");
        }
        LIST_OF_INST *read = written_and_read(all);
        INSTANCE *head = std::exchange(read->entries[length - 1], nullptr);
        for (LIST_OF_INST *each : {all, read}) send(each, "delete");

        const std::string report = reported([&] {
            double first = 0, last = 0;
            send(head, "get-times", &first, &last);
            Box().widen(head);
        });
        const bool is_chain = setter && strcmp(setter, "set-next") == 0; // these may be long
        EXPECT_EQ(report.ends_with("is nested too deeply"), !is_chain) << isa->name << report;
        send(head, "delete");
        EXPECT_EQ(count(isa), before);
    }
}

TEST_F(HostileFiles, ASceneIsNoSourceOfItself)
{
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-dynamic", scene);
    TIMESCENE *read = written_and_read(scene);
    send(read, "unknown-send"); // fetches the object first
    EXPECT_FALSE(read->object);
    EXPECT_EQ(reported([=] { send(read, "softcopy", nullptr); }), "a scene is part of itself");
    EXPECT_EQ(reported([=] { send(read, "hardcopy"); }), "a scene is part of itself");
}

TEST_F(HostileFiles, EntriesOfDifferentClassesAreNotMixed)
{
    LIST_OF_INST *meshes = list_of(make_square());
    LIST_OF_INST *lines = list_of(make_line({{9, 9, 9}, {9, 9, 9}, {9, 9, 9}, {9, 9, 9}}));
    LIST_OF_INST *state = list_of(make_square());
    EXPECT_TRUE(send(state, "interpol", lines, meshes, 0.5));
    ASSERT_EQ(state->entries[0]->isa, Triang1d);
    EXPECT_EQ(reinterpret_cast<TRIANG1D *>(state->entries[0])->x[0], 9);
    EXPECT_TRUE(send(meshes, "softcopy", state));
    EXPECT_EQ(state->entries[0]->isa, Triang2d);
    for (LIST_OF_INST *each : {meshes, lines, state}) send(each, "delete");
}

TEST_F(HostileFiles, AStepIsNoObjectOfAStep)
{
    TIMESTEP *inner = send(TimeStep, "alloc", 2, 0.0, 1.0, "inner"), *read = nullptr;
    TIMESTEP *outer = send(TimeStep, "put", inner, nullptr, 0.0);
    EXPECT_FALSE(write_object(path, outer)); // after the inner series
    EXPECT_FALSE(read_object(path, &read));
    EXPECT_FALSE(read->pre_object);

    // Records within each other, far more than the stack holds.
    using namespace std::string_literals;
    std::ofstream file(path);
    for (int i = 0; i < 100000; i++) file << "ZOLPA 3.14\0TimeStep\0end.\0the timeNYTimeStep\0"s;
    file.close();
    TEXTDEVICE *device = send(InputFile, "new-instance", path.c_str());
    send(device, "set-stddev");
    EXPECT_FALSE(send(TimeStep, "read"));
    send(device, "delete");
}

TEST_F(HostileFiles, StepsOfTheSameTimeStayWhileOneIsHeld)
{
    TIMESTEP *ring = send(TimeStep, "alloc", 2, 1.0, 1.0, "ring");
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-object", ring);
    send(scene, "set-dynamic", ring->post_step);
    TIMESCENE *read = written_and_read(scene);
    const int steps = count(TimeStep);
    send(read, "set-object", nullptr);
    EXPECT_EQ(count(TimeStep), steps);
    send(read, "delete");
    EXPECT_EQ(count(TimeStep), steps - 2);
}

} // namespace
} // namespace zl::test

// Dependent objects: what a change outdates, what is updated before the next send, and what happens
// to objects that belong to others.
#include <gtest/gtest.h>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"

using namespace zl;

namespace
{
struct CELL {
    INSTANCE_FIELDS
    int updates;
    int fails; // the update method answers NULL
};
} // namespace

// A cell of a spreadsheet.
ZL_CLASS(Cell, Root, CELL);
ZL_CLASS(Label, Root, INSTANCE);

extern "C" void *cell_calculate()
{
    Self<CELL> self(on_instance);
    self->updates++;
    return self->fails ? self.done(nullptr) : self.done();
}
ZL_METHOD(Cell, "calculate", cell_calculate, METHOD_UPDATES | METHOD_OUTDATES);

extern "C" void *cell_change()
{
    Self<CELL> self(on_instance);
    return self.done();
}
ZL_METHOD(Cell, "change", cell_change, METHOD_UPDATES | METHOD_OUTDATES);

extern "C" void *cell_look()
{
    Self<CELL> self(on_instance);
    return self.done();
}
ZL_METHOD(Cell, "look", cell_look, METHOD_UPDATES);

namespace
{

CELL *new_cell(const char *name)
{
    CELL *cell = send(Cell, "new-instance", name);
    send(cell, "add-update", "calculate");
    send(cell, "look");
    cell->updates = 0;
    return cell;
}

bool outdated(CELL *cell)
{
    return bool(send(cell, "is-outdated"));
}

class Graph : public testing::Test
{
protected:
    void SetUp() override
    {
        testing::internal::CaptureStderr(); // every fetch and deletion says what it does
        send(Root, "no-operation-send");    // the first message starts the library
        lists = G_List->first_instance;
        a = new_cell("a");
        b = new_cell("b");
        c = new_cell("c");
    }
    void TearDown() override
    {
        for (CELL *cell : {a, b, c})
            if (cell) send(cell, "delete");
        EXPECT_EQ(Cell->first_instance, nullptr);
        EXPECT_EQ(G_List->first_instance, lists);
        testing::internal::GetCapturedStderr();
    }
    CELL *a, *b, *c;
    INSTANCE *lists; // the library's own
};

TEST_F(Graph, AChangeOutdatesAllThatDependsAndIsMendedOnce)
{
    send(b, "connect", "from", a, "to b");
    send(c, "connect", "from", b, "to c");
    send(b, "look");
    send(c, "look");
    b->updates = c->updates = 0;
    send(a, "change");
    EXPECT_TRUE(outdated(b) && outdated(c) && !outdated(a));
    EXPECT_EQ(b->updates + c->updates, 0);
    EXPECT_EQ(send(c, "ingr-is-outdated", "from"), b);
    EXPECT_EQ(send(c, "get-ingr", "from"), b);
    EXPECT_EQ(send(c, "get-ingr", "from"), b);
    EXPECT_EQ(b->updates, 1);
    EXPECT_FALSE(send(c, "ingr-is-outdated", "from"));
    send(c, "look");
    send(c, "look");
    EXPECT_EQ(c->updates, 1);
}

TEST_F(Graph, ACycleEnds)
{
    send(b, "connect", "from", a, "to");
    send(a, "connect", "from", b, "to");
    send(a, "look");
    send(b, "look");
    send(a, "change");
    EXPECT_TRUE(outdated(b));
}

TEST_F(Graph, AFailedUpdateIsTriedAgain)
{
    a->fails = 1;
    send(a, "add-update", "look");
    send(a, "look");
    EXPECT_TRUE(outdated(a));
    a->fails = 0;
    send(a, "look");
    EXPECT_FALSE(outdated(a));
    EXPECT_EQ(a->updates, 2);
    send(a, "remove-update", "look");
    EXPECT_EQ(reported([&] { send(a, "remove-update", "look"); }),
              "instance_remove_update: method is not in list");
    EXPECT_EQ(reported([&] { send(a, "add-update", "calculate"); }),
              "instance_add_update: method is already in list");
}

TEST_F(Graph, DisabledPortsPassNothing)
{
    send(b, "connect", "from", a, "to");
    send(b, "look");
    send(a, "disable-dep", "to");
    send(a, "change");
    EXPECT_FALSE(outdated(b));
    send(a, "enable-dep", "to");
    send(a, "change");
    EXPECT_TRUE(outdated(b));
    send(b, "disable-ingr", "from");
    EXPECT_FALSE(send(b, "get-ingr", "from"));
    EXPECT_FALSE(send(b, "disable-ingr", "nowhere"));
}

TEST_F(Graph, MultiPortsHoldManyConnections)
{
    send(a, "add-multi-dep", "out");
    send(c, "add-multi-ingr", "in", Cell);
    send(c, "connect", "in", a, "out");
    send(c, "connect", "in", b, "out");
    send(b, "connect", "in", a, "out");
    for (CELL *cell : {a, b, c}) send(cell, "look");
    send(c, "update-all");
    EXPECT_FALSE(send(c, "first-outdated-ingr", "in"));

    send(a, "change"); // reaches b and, also through b, c
    EXPECT_TRUE(outdated(b) && outdated(c));
    EXPECT_EQ(send(c, "first-outdated-ingr", "in"), a);
    EXPECT_EQ(send(c, "next-outdated-ingr", "in"), b);
    EXPECT_FALSE(send(c, "next-outdated-ingr", "in"));
    b->updates = 0;
    EXPECT_EQ(send(c, "get-first-ingr", "in"), a);
    EXPECT_EQ(send(c, "get-next-ingr", "in"), b);
    EXPECT_FALSE(send(c, "get-next-ingr", "in"));
    EXPECT_EQ(b->updates, 1);
    EXPECT_FALSE(send(c, "first-outdated-ingr", "in"));

    INSTANCE *label = send(Label, "new-instance", "label");
    EXPECT_EQ(reported([&] { send(c, "connect", "in", label, "out"); }),
              "root connect: dependency doesn't fit multiport type.");
    EXPECT_EQ(label->inode->dependents->head, nullptr); // no port is left over
    send(label, "delete");

    send(c, "look");
    EXPECT_EQ(send(c, "remove-one-ingr", "in", b), c);
    EXPECT_TRUE(outdated(c));
    EXPECT_FALSE(send(b, "dep-is-connected", "out"));
    EXPECT_TRUE(send(c, "ingr-is-connected", "in"));
    send(b, "look");
    EXPECT_EQ(send(a, "remove-one-dep", "out", b), a);
    EXPECT_TRUE(outdated(b));
}

TEST_F(Graph, WhatCannotBeConnectedIsRefused)
{
    send(a, "connect", "from", b, "to");
    EXPECT_EQ(reported([&] { send(a, "connect", "from", c, "to"); }),
              "connect_ports: ingr already connected");
    EXPECT_EQ(reported([&] { send(c, "connect", "from", b, "to"); }),
              "connect_ports: dep already connected");
    EXPECT_FALSE(send(c, "has-ingr", "from"));
    EXPECT_EQ(c->inode->ingredients->head, nullptr);
    send(c, "add-ingr", "label", Label);
    EXPECT_EQ(reported([&] { send(c, "connect", "label", a, "to"); }),
              "connect_ports: dep object has wrong class");
    EXPECT_EQ(reported([&] { send(c, "add-ingr", "label", Cell); }),
              "add_ingr_port: port already exists, type mismatch");
    EXPECT_EQ(send(c, "add-ingr", "label", Root), c); // a label is a Root
    send(c, "add-multi-dep", "out");
    EXPECT_EQ(reported([&] { send(c, "add-dep", "out"); }),
              "add_dep_port: port already exists, single/multi mismatch");
    PORT *in = find_port(reinterpret_cast<INSTANCE *>(c), &INODE::ingredients, "label");
    EXPECT_EQ(reported([&] { connect_ports(in, psReference, in, psReference); }),
              "connect_ports: psReference cannot be set for both ports");
}

TEST_F(Graph, OwnedIngredientsGoWithTheirLastConnection)
{
    send(a, "add-ingr-obj", "part", nullptr, b, "whole");
    EXPECT_EQ(reported([&] { send(b, "delete"); }),
              "DELETE: called directly instead by INode, not enough refs");
    EXPECT_EQ(reported([&] { send(b, "disconnect-dep", "whole"); }),
              "Root disconnect-dep: Port has References. Removal failed.");
    EXPECT_EQ(reported([&] { send(b, "delete-inode"); }),
              "instance_delete_inode: can't delete, still references left");
    // A second owner keeps the part when the first one lets it go.
    send(b, "add-multi-dep", "owners");
    PORT *owners = find_port(reinterpret_cast<INSTANCE *>(b), &INODE::dependents, "owners");
    PORT *part = add_ingr_port(reinterpret_cast<INSTANCE *>(c), "part", Cell, 0);
    connect_ports(part, 0, owners, psReference);
    b->refcount--;
    EXPECT_EQ(reported([&] { send(a, "disconnect-ingr", "part"); }), "");
    EXPECT_EQ(send(c, "get-ingr", "part"), b);
    EXPECT_EQ(reported([&] { send(c, "remove-ingr", "part"); }), "");
    b = nullptr;
    EXPECT_EQ(a->next ? a->next : a->previous, reinterpret_cast<INSTANCE *>(c));
}

TEST_F(Graph, AttachedObjectsFollowAndDieWithoutALastUpdate)
{
    send(a, "attach", "shadow", b, "look");
    send(b, "look");
    EXPECT_EQ(b->updates, 1); // "calculate"
    send(a, "look");
    send(b, "change");
    EXPECT_FALSE(outdated(a)); // its own changes do not come back
    send(a, "change");
    EXPECT_TRUE(outdated(b));
    static int updates;
    add_method(
        Cell, "free", +[]() -> void * {
            Self<CELL> self(on_instance);
            if (*self->name == 'b') updates = self->updates;
            return self.done(send(self, "^free"));
        });
    EXPECT_EQ(reported([&] { send(a, "delete"); }), "");
    EXPECT_EQ(updates, 1);
    send(Cell, "delete-method", "free");
    a = b = nullptr;
}

TEST_F(Graph, AnObjectMayGoWithWhatItLetsGo)
{
    send(a, "attach", "first", b, nullptr);
    send(b, "attach", "second", a, nullptr);
    EXPECT_FALSE(send(a, "disconnect-ingr", "first"));
    EXPECT_EQ(Cell->first_instance, reinterpret_cast<INSTANCE *>(c));
    a = b = nullptr;
}

TEST_F(Graph, AnUpdateMethodMayDeleteItsObject)
{
    auto wither = +[]() -> void * {
        Self<CELL> self(on_instance);
        send(self, "delete");
        return self.done();
    };
    add_method(Cell, "wither", wither);
    send(b, "connect", "from", a, "to");
    send(a, "add-update", "wither");
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(b, "get-ingr", "from")); }),
              "get-ingr: update on instance failed");
    EXPECT_FALSE(send(b, "has-ingr", "from"));
    send(Cell, "delete-method", "wither");
    a = nullptr;
}

TEST_F(Graph, ARefusedAttachmentLeavesTheObjectAlone)
{
    send(a, "add-multi-dep", "shadow");
    EXPECT_NE(reported([&] { EXPECT_FALSE(send(a, "attach", "shadow", b, nullptr)); }), "");
    EXPECT_EQ(b->inode->refcount, 0);
    EXPECT_EQ(b->refcount, 0);
    EXPECT_EQ(a->inode->ingredients->head, nullptr);
    EXPECT_EQ(b->inode->ingredients->head, nullptr);
}

TEST_F(Graph, TheNodeIsPrinted)
{
    send(a, "add-multi-ingr", "in", Cell);
    send(a, "connect", "in", b, "out");
    EXPECT_EQ(printed(1, [&] { send(a, "show-inode-send"); }),
              "Inode status of Instance \"a\" (Cell):\n"
              "----------------------------------------------------------------\n"
              "Refcount of Inode: 0\n"
              "Status of Inode  : (out of date) \n"
              "Ingredients:\n"
              "  Port: Name(Id): \"in\", Type: Cell, Status: (Multi) (Enabled) \n"
              "  Connected to:\n"
              "    0: Instance:\"b\" (Cell)\n"
              "       Port: Name(Id): \"out\", Status: (Single) (Enabled) \n"
              "Dependencies:\n"
              "Update Methods:\n"
              "\tcalculate\n"
              "\n");
}

} // namespace

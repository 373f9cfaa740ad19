// G_List: entries, the current position, saved positions and copies.
#include <gtest/gtest.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "printed.hh"
#include "zolpa/kernel/list.h"

using namespace zl;

namespace
{

char a[] = "a", b[] = "b", c[] = "c", d[] = "d";

class Lists : public testing::Test
{
protected:
    void SetUp() override
    {
        list = send(G_List, "new-instance", "letters");
        older = list->next;
    }
    void TearDown() override
    {
        send(list, "delete");
        EXPECT_EQ(G_List->first_instance, older);
    }
    void fill(std::vector<char *> entries)
    {
        for (char *entry : entries) g_list_add_tail(list, entry);
    }
    // The entries forwards, checked against the entries backwards.
    static std::string text(G_LIST *list)
    {
        std::string forwards, backwards;
        for (auto *node = list->head; node; node = node->next)
            forwards += static_cast<char *>(node->data);
        for (auto *node = list->tail; node; node = node->previous)
            backwards += static_cast<char *>(node->data);
        EXPECT_EQ(forwards, std::string(backwards.rbegin(), backwards.rend()));
        return forwards;
    }
    G_LIST *list;
    const INSTANCE *older; // lists of the library itself
};

TEST_F(Lists, EntriesGoWhereTheCurrentPositionSays)
{
    g_list_add_pre(list, b); // without a current entry: at the head
    g_list_add_pre(list, a);
    EXPECT_EQ(g_list_current(list), a);
    g_list_last(list);
    g_list_next(list);
    g_list_add_post(list, d); // without a current entry: at the tail
    g_list_set_current(list, b);
    g_list_add_post(list, c);
    EXPECT_EQ(text(list), "abcd");
    g_list_insert(list, a, b);
    EXPECT_EQ(text(list), "abacd");
    EXPECT_EQ(g_list_remove(list, a), a); // the first of two
    EXPECT_EQ(text(list), "bacd");
    EXPECT_EQ(g_list_count_entries(list), 4);
    EXPECT_EQ(g_list_rem_tail(list), d);
    EXPECT_EQ(g_list_rem_head(list), b);
    EXPECT_EQ(text(list), "ac");
}

TEST_F(Lists, RemovalMovesEveryPositionOn)
{
    fill({a, b, c});
    g_list_set_current(list, b);
    g_list_push_iter(list);
    EXPECT_EQ(g_list_rem_curr(list), b);
    EXPECT_EQ(g_list_current(list), c);
    EXPECT_EQ(g_list_current_for(list, 0), c);
    EXPECT_EQ(g_list_remove(list, c), c);
    EXPECT_EQ(g_list_current(list), nullptr);
    EXPECT_EQ(g_list_current_for(list, 0), nullptr);
    EXPECT_EQ(g_list_rem_curr(list), nullptr);
}

TEST_F(Lists, PopRestoresAndDropsPositions)
{
    struct Case {
        int index, popped, depth;
        char *current;
    };
    for (Case expected :
         {Case{0, 1, 1, b}, Case{2, 1, 1, b}, Case{-1, 1, 1, b}, Case{-3, 1, 1, b},
          Case{1, 1, 0, a}, Case{-2, 1, 0, a}, Case{3, 0, 2, c}, Case{-4, 0, 2, c}}) {
        send(list, "remove-all");
        fill({a, b, c});
        g_list_first(list);
        g_list_push_iter(list);
        g_list_next(list);
        g_list_push_iter(list);
        g_list_next(list);
        int popped;
        std::string report = reported([&] { popped = g_list_pop_iter(list, expected.index); });
        EXPECT_EQ(popped, expected.popped) << expected.index;
        EXPECT_EQ(report, expected.popped ? "" : "g_list_pop_iter: illegal index to pop");
        EXPECT_EQ(g_list_get_curr_iter(list), expected.depth) << expected.index;
        EXPECT_EQ(g_list_current(list), expected.current) << expected.index;
    }
    send(list, "remove-all");
    EXPECT_EQ(reported([&] { g_list_pop_iter(list, 0); }), "g_list_pop_iter: illegal index to pop");
}

TEST_F(Lists, PositionsAreCopiedAndExchanged)
{
    fill({a, b, c, d});
    g_list_first(list);
    for (int depth = 1; depth <= 9; depth++) EXPECT_EQ(g_list_push_iter(list), depth);
    EXPECT_EQ(g_list_last_for(list, 3), d);
    EXPECT_EQ(g_list_previous_for(list, 3), c);
    EXPECT_EQ(g_list_current(list), a);
    EXPECT_EQ(g_list_dup_iter(list, 3), 10);
    EXPECT_EQ(g_list_current(list), c);
    EXPECT_EQ(g_list_current_for(list, -2), a);
    EXPECT_EQ(g_list_xchg_iter(list, -2), 1);
    EXPECT_EQ(g_list_current(list), a);
    EXPECT_EQ(g_list_dup_iter(list, -1), 11); // a copy of the position just saved
    EXPECT_EQ(g_list_current(list), a);
    EXPECT_EQ(reported([&] { g_list_xchg_iter(list, -1); }), "g_list_xchg_iter: illegal index");
    EXPECT_EQ(reported([&] { g_list_next_for(list, 12); }), "g_list_next_for: illegal index");
    EXPECT_EQ(reported([&] { g_list_previous_for(list, 12); }), "g_list_prev_for: illegal index");
}

TEST_F(Lists, RefusalsAreReportedAndChangeNothing)
{
    EXPECT_EQ(reported([&] { g_list_remove(list, a); }), "g_list_remove: list empty");
    fill({a});
    EXPECT_EQ(reported([&] { g_list_remove(list, b); }), "g_list_remove: object not in list");
    EXPECT_EQ(reported([&] { g_list_add_head(list, nullptr); }),
              "g_list_add_head: no object given");
    EXPECT_EQ(reported([&] { g_list_insert(list, b, c); }),
              "g_list_insert: prev object not in list");
    EXPECT_EQ(reported([&] { g_list_count_entries(nullptr); }),
              "g_list_count_entries: no list given");
    EXPECT_EQ(reported([&] { send(list, "append", list); }), "g_list_append: can't append self");
    EXPECT_TRUE(send(list, "set-type", "char *"));
    EXPECT_EQ(reported([&] { send(list, "set-type", "INSTANCE *"); }),
              "g_list_set_type: try to change type of non empty list");
    EXPECT_EQ(text(list), "a");
}

TEST_F(Lists, AppendTakesAllEntriesOver)
{
    G_LIST *other = send(G_List, "new-instance", "others");
    fill({a, b});
    EXPECT_EQ(send(list, "append", other), list);
    g_list_add_tail(other, c);
    g_list_push_iter(other);
    EXPECT_EQ(send(list, "append", other), list);
    EXPECT_EQ(text(list), "abc");
    EXPECT_EQ(g_list_current(list), b);
    EXPECT_EQ(send(other, "is-empty"), other);
    EXPECT_EQ(g_list_get_curr_iter(other), 0);
    EXPECT_TRUE(send(list, "contains", c));
    EXPECT_FALSE(send(list, "contains", d));
    send(other, "delete");
}

TEST_F(Lists, ManyEntriesComeAndGo)
{
    for (int i = 0; i < 2500; i++) g_list_add_head(list, a);
    send(list, "remove-all");
    for (int i = 0; i < 2500; i++) g_list_add_post(list, b);
    EXPECT_EQ(text(list), std::string(2500, 'b'));
}

G_LIST *shrinking;
void take_neighbours(void *entry)
{
    g_list_remove(shrinking, entry);
    if (shrinking->head) g_list_rem_head(shrinking);
}

TEST_F(Lists, EntriesMayLeaveWhileAFunctionIsApplied)
{
    fill({a, b, c, d});
    shrinking = list;
    send(list, "apply", take_neighbours);
    EXPECT_EQ(text(list), "");
    EXPECT_EQ(g_list_get_curr_iter(list), 0);
}

TEST(ListCopies, SoftCopiesShareAndHardCopiesDuplicate)
{
    G_LIST *spheres = send(G_List, "new-instance", "spheres");
    const INSTANCE *older = spheres->next;
    INSTANCE *first = send(Root, "new-instance", "first");
    INSTANCE *second = send(Root, "new-instance", "second");
    g_list_add_tail(spheres, first);
    g_list_add_tail(spheres, second);
    g_list_first(spheres);

    G_LIST *soft = send(spheres, "softcopy", nullptr);
    EXPECT_STREQ(soft->name, "C: spheres");
    EXPECT_EQ(g_list_current(soft), first);
    EXPECT_EQ(g_list_next(soft), second);
    EXPECT_EQ(first->refcount, 1);
    EXPECT_EQ(send(soft, "softcopy", soft), nullptr);

    // A copy into a list that exists replaces what it held.
    G_LIST *again = send(G_List, "new-instance", "old");
    for (int i = 0; i < 3; i++) g_list_add_tail(again, first);
    EXPECT_EQ(send(soft, "softcopy", again), again);
    EXPECT_STREQ(again->name, "C:C: spheres");
    EXPECT_EQ(g_list_count_entries(again), 2);
    EXPECT_EQ(second->refcount, 2);

    G_LIST *hard = send(spheres, "hardcopy");
    EXPECT_STREQ(hard->name, "H: spheres");
    auto *twin = static_cast<INSTANCE *>(g_list_first(hard));
    EXPECT_NE(twin, first);
    EXPECT_STREQ(twin->name, "H: first");

    send(hard, "apply-method", "delete");
    for (int holders = 0; holders < 3; holders++) send(spheres, "apply-method", "delete");
    for (G_LIST *list : {hard, again, soft, spheres}) send(list, "delete");
    EXPECT_EQ(Root->first_instance, nullptr);
    EXPECT_EQ(G_List->first_instance, older);
}

TEST(ListCopies, TextsHaveNoReferenceCount)
{
    char text[sizeof(INSTANCE)] = "a text as long as the record of an object is";
    std::string before(text, sizeof text);
    G_LIST *texts = send(G_List, "new-instance", "texts");
    send(texts, "set-type", "char *");
    g_list_add_tail(texts, text);
    G_LIST *copy = send(texts, "softcopy", nullptr);
    EXPECT_EQ(std::string(text, sizeof text), before);
    EXPECT_STREQ(copy->type, "char *");
    EXPECT_FALSE(send(texts, "hardcopy"));
    send(copy, "delete");
    send(texts, "delete");

    // Without a type, objects may stand beside them.
    INSTANCE *object = send(Root, "new-instance", "object");
    G_LIST *both = send(G_List, "new-instance", "both");
    for (void *entry : std::initializer_list<void *>{text, object}) g_list_add_tail(both, entry);
    copy = send(both, "softcopy", nullptr);
    EXPECT_EQ(object->refcount, 1);
    G_LIST *hard = send(both, "hardcopy");
    EXPECT_EQ(g_list_first(hard), text);
    auto *twin = static_cast<INSTANCE *>(g_list_next(hard));
    EXPECT_STREQ(twin->name, "H: object");
    EXPECT_EQ(std::string(text, sizeof text), before);
    for (INSTANCE *each : {twin, object, object}) send(each, "delete");
    for (G_LIST *list : {hard, copy, both}) send(list, "delete");
}

} // namespace

// Choice lists: how the user comes to his choice, and what the client learns of it.
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

class XListTest : public ClickedPanel
{
protected:
    XListTest()
    {
        list = send(XList, "new-instance", "count", target, "names");
        send(layer, "add-inter", list);
        show();
    }
    void fill(std::initializer_list<const char *> names)
    {
        int key = 1;
        for (const char *name : names) send(list, "add-key-to-list", name, key++);
        refresh();
    }
    std::string complete(const char *typed, int size = 256)
    {
        char text[256];
        strcpy(text, typed);
        completed = bool(send(list, "complete-input", text, size));
        return text;
    }
    XLIST *list;
    bool completed = false;
};

TEST_F(XListTest, ASecondClickConfirms)
{
    fill({"alpha", "beta", "twin", "twin"});
    click(list->list, "beta");
    EXPECT_STREQ(list->choice, "beta");
    EXPECT_EQ(target->calls, 0);
    click(list->list, "beta");
    EXPECT_STREQ(list->result, "beta");
    EXPECT_EQ(list->result_key, 2);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, list);

    list->list->chosen = 3;
    send(list, "chose-changed", list->list);
    send(list, "call-chose-ready");
    EXPECT_EQ(list->result_key, 4) << "the second one of the same name";

    send(list, "chose-cancel");
    EXPECT_EQ(list->result, nullptr);
    EXPECT_EQ(target->calls, 3);
    list->choice[0] = '\0';
    send(list, "chose-ready");
    EXPECT_EQ(list->result, nullptr);
    EXPECT_EQ(list->result_key, 0);

    strcpy(list->choice, "new name");
    send(list, "chose-ready");
    EXPECT_STREQ(list->result, "new name");
    EXPECT_EQ(list->result_key, 0);
    EXPECT_EQ(list->list->chosen, -1);
}

TEST_F(XListTest, CompletesWhatIsTyped)
{
    fill({"alpha", "alpine", "beta"});
    EXPECT_EQ(complete("al"), "alp");
    EXPECT_EQ(list->list->chosen, 0);
    EXPECT_EQ(complete("be"), "beta");
    EXPECT_EQ(list->list->chosen, 2);
    EXPECT_EQ(complete("b", 4), "bet") << "no room for more";
    EXPECT_TRUE(completed);
    EXPECT_EQ(complete("x"), "x");
    EXPECT_FALSE(completed);
}

TEST_F(XListTest, RemovedEntriesAreNoResult)
{
    fill({"a", "b", "c"});
    EXPECT_FALSE(send(list, "list-is-empty"));
    for (int round = 0; round < 2; round++) {
        click(list->list, "b");
        if (!list->result) click(list->list, "b");
        EXPECT_STREQ(list->result, "b");
        round ? send(list, "remove-key-from-list", 2) : send(list, "remove-from-list", "b");
        EXPECT_EQ(list->result, nullptr);
        EXPECT_STREQ(list->choice, "b");
        list->choice[0] = '\0';
        if (!round) send(list, "add-key-to-list", "b", 2);
        refresh();
    }
    EXPECT_EQ(list->list->count, 2);
    send(list, "remove-list");
    EXPECT_TRUE(send(list, "list-is-empty"));
    EXPECT_EQ(list->scroll->max_value, 0);
}

TEST_F(XListTest, LongListsScroll)
{
    constexpr int count = 100000;
    send(list, "set-sorting-mode", LIST_SORTED);
    for (int i = 0; i < count; i++) {
        char name[32];
        snprintf(name, sizeof name, "a rather long n%06d", i * 7919 % count);
        send(list, "add-key-to-list", name, i * 7919 % count);
    }
    int columns, rows;
    send(list->list, "recalc-visible", nullptr, &columns, &rows);
    EXPECT_EQ(columns, 1);
    EXPECT_EQ(list->scroll->total_size, count);
    EXPECT_EQ(list->scroll->bar_size, rows);
    STRING_LIST *entry = send(list, "focus-element", "a rather long n050000");
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->key, 50000);
    EXPECT_EQ(list->list->start, 50000 - rows + 1);
    refresh();
    EXPECT_TRUE(control.shows("a rather long n050000"));

    double left, bottom, right, top; // the thumb is in the middle
    int state;
    g_get_abs_pos(reinterpret_cast<ITEM *>(list->scroll->pure), &left, &bottom, &right, &top,
                  &state);
    control.drag(left + 0.5, (top + bottom) / 2, left + 0.5, 20);
    play(list->scroll->pure);
    EXPECT_EQ(list->list->start, count - rows);
    EXPECT_TRUE(control.shows("a rather long n099999"));
}

// The client deletes the panel as soon as it has an answer.
TEST_F(XListTest, MayEndWithTheAnswer)
{
    add_method(
        Counter, "end-list", +[](XLIST *sender) -> void * {
            Self<COUNTER> self(on_instance);
            self->calls++;
            send(sender->group, "remove-inter", sender);
            send(sender, "delete");
            return self.done();
        });
    fill({"a", "b"});
    send(list, "set-method", "end-list");
    click(list->list, "b");
    PURELIST *inner = list->list;
    inner->refcount++;
    click(inner, "b");
    EXPECT_EQ(target->calls, 1);
    send(inner, "delete");
}

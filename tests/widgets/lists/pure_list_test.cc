// Lists of texts: their order, and how the user marks an entry and turns pages.
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets/lists.h"

using namespace zl;
using namespace zl::test;

TEST(StringList, KnowsFourOrders)
{
    const std::pair<int, const char *> cases[] = {{LIST_APPEND, "b a/ c b/ "},
                                                  {LIST_SORTED, "a/ b b/ c "},
                                                  {LIST_SLASH_FIRST, "a/ b/ b c "},
                                                  {LIST_PARENTHESIS_FIRST, "a/ b b/ c "}};
    for (auto [mode, expected] : cases) {
        STRING_LIST *list = nullptr;
        for (const char *string : {"b", "a/", "c", "b/"})
            g_string_list_add_in(&list, string, 0, mode);
        std::string order;
        for (const STRING_LIST *node = list; node; node = node->next)
            order += std::string(node->string) + " ";
        EXPECT_EQ(order, expected) << "mode " << mode;
        EXPECT_EQ(g_string_list_delete_one(&list, "c"), 1);
        EXPECT_EQ(g_string_list_delete_one(&list, "c"), 0);
        g_string_list_delete_all(&list);
        EXPECT_EQ(list, nullptr);
    }
}

class PureListTest : public ClickedPanel
{
protected:
    PureListTest()
    {
        list = send(PureList, "new-instance", "count", target, "list");
        send(list, "set-pref-size", 2.5, 5.4); // one column of five rows
        send(layer, "add-inter", list);
        for (int i = 0; i < 12; i++)
            send(list, "add-to-list", ("e" + std::to_string(i)).c_str(), 0, LIST_APPEND, nullptr,
                 nullptr);
        show();
    }
    PURELIST *list;
};

TEST_F(PureListTest, MarksWhatIsClicked)
{
    EXPECT_EQ(control.texts(), (std::vector<std::string>{"e0", "e1", "e2", "e3", "e4"}));
    click(list, "e3");
    EXPECT_EQ(list->chosen, 3);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, list);

    send(list, "save-status");
    GRECT place = control.place_of("e1");
    control.drag(place.x0, place.y0 + 0.1, 11, 15);
    play(list);
    EXPECT_EQ(list->chosen, 3) << "released elsewhere";
    EXPECT_EQ(target->calls, 1);
    send(list, "copy-text-send");
    EXPECT_EQ(control.copied.substr(0, 17), "e0\ne1\ne2\n[e3]\ne4\n");
}

TEST_F(PureListTest, TurnsPages)
{
    const std::pair<double, int> clicks[] = {{5, 5}, {5, 7}, {5, 7}, {1, 2}, {1, 0}};
    for (auto [y, start] : clicks) {
        control.click(1, y, EV_BUTTON3);
        play(list);
        EXPECT_EQ(list->start, start);
    }
    send(list, "remove-list", nullptr, nullptr);
    control.click(1, 5, EV_BUTTON3);
    control.click(1, 1);
    play(list);
    EXPECT_EQ(list->start, 0);
    EXPECT_EQ(list->chosen, -1);
}

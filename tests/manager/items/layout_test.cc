// Where the members of groups go, and what becomes of them when groups and members end.
#include <gtest/gtest.h>
#include <random>

#include "manager/panel.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

GRECT place_of(const void *item)
{
    GRECT place;
    grect_assign_with_item(&place, static_cast<const ITEM *>(item));
    return place;
}

// "0 0 2 1" are the left, upper, right and lower edge.
std::string shown(const void *item)
{
    if (!g_has_to_be_drawn(static_cast<const ITEM *>(item))) return "no place";
    GRECT at = place_of(item);
    char text[100];
    snprintf(text, sizeof text, "%g %g %g %g", at.x0, at.y0, at.x1, at.y1);
    return text;
}

// Every member that has a place lies inside the group's border and beside the others.
void expect_sound(const GROUP *group)
{
    double left = 0, top = 0, margin = 0;
    g_group_get_border_diff(group, &left, &top, &margin);
    for (ITEM *a : members(group)) {
        EXPECT_EQ(a->group, group);
        if (!g_has_to_be_drawn(a)) continue;
        GRECT place = place_of(a);
        EXPECT_GE(place.x0, left - 0.001);
        EXPECT_GE(place.y0, top - 0.001);
        EXPECT_LE(place.x1, group->constr_size[0] - margin + 0.001);
        EXPECT_LE(place.y1, group->constr_size[1] - margin + 0.001);
        for (ITEM *b = a->next_item; b; b = b->next_item) {
            GRECT other = place_of(b), common;
            if (!g_has_to_be_drawn(b) || !grect_intersect(&common, &place, &other)) continue;
            EXPECT_LT(std::min(common.x1 - common.x0, common.y1 - common.y0), 0.001)
                << a->name << " and " << b->name;
        }
    }
}

class Layout : public Panel
{
protected:
    Layout()
    {
        group = add<GROUP>(layer, Group, "group", 12, 5);
        spare = add<GROUP>(layer, Group, "spare", 12, 5);
        send(group, "add-replacement", spare);
    }
    // What was drawn bit by bit is what a whole picture would show.
    void expect_picture()
    {
        refresh();
        static std::mt19937 random(1);
        for (int i = 0; i < 50; i++) {
            double x = random() % 1200 / 100.0 + 0.003, y = random() % 2000 / 100.0 + 0.003;
            ITEM *item = send(layer, "get-item", x, y);
            EXPECT_EQ(control.color_at(x, y), item->color_index)
                << item->name << " at " << x << " " << y;
        }
    }
    GROUP *group, *spare;
};

TEST_F(Layout, MixedFillModesAndAReplacementGroup)
{
    PROBE *items[] = {
        add_probe(group, "north west", 4, 2, mfNorthWest),
        add_probe(group, "south east", 5, 2, mfSouthEast),
        add_probe(group, "east north", 3, 1, mfEastNorth),
        add_probe(group, "west south", 4, 2, mfWestSouth),
        add_probe(group, "too much", 12, 2, mfNorthWest),
    };
    const char *places[] = {"0 0 4 2", "7 3 12 5", "9 0 12 1", "0 3 4 5", "0 0 12 2"};
    for (int i = 0; i < 5; i++) EXPECT_EQ(shown(items[i]), places[i]) << items[i]->name;
    for (GROUP *each : {group, spare}) expect_sound(each);
    EXPECT_EQ(items[4]->group, spare);
    EXPECT_EQ(send(group, "path-to-item", "group/too much"), items[4]);

    send(group, "set-constr-size", 12.0, 8.0);
    EXPECT_EQ(items[4]->group, group);
    EXPECT_EQ(shown(items[4]), "0 2 12 4");
    EXPECT_EQ(spare->first_item, nullptr);
    expect_sound(group);

    send(group, "set-constr-size", 12.0, 5.0);
    EXPECT_EQ(items[4]->group, spare);
    send(group, "remove-replacement", spare); // comes back and finds no room
    EXPECT_EQ(items[4]->group, group);
    EXPECT_EQ(shown(items[4]), "no place");
}

TEST_F(Layout, WishesComeFirst)
{
    struct {
        double x, y, width, height;
        int relative;
        const char *place;
    } cases[] = {
        {3, 2, 2, 1, 0, "3 1 5 2"},           {-100, 3, 2, 1, 0, "0 2 2 3"}, // any x in this row
        {11, 2, 2, 1, 0, "0 0 2 1"},          // sticks out: goes anywhere
        {-100, -100, -100, 1, 0, "0 0 12 1"}, // as wide as possible
        {-100, -100, 0.5, 0.2, 3, "0 0 6 1"}, // half the width, a fifth of the height
        {0, 4, -100, -100, 0, "0 0 12 5"},    // an unknown height has no lower edge
    };
    for (auto &wish : cases) {
        PROBE *item = send(Probe, "new-instance", "item");
        send(item, "set-rel-size-mode", wish.relative & 1, wish.relative & 2);
        send(item, "set-pref-size", wish.width, wish.height);
        send(item, "set-pref-pos", wish.x, wish.y);
        send(group, "add-inter", item);
        EXPECT_EQ(shown(item), wish.place);
        send(group, "calc-inter");
        bool half = (wish.x == -100) != (wish.y == -100); // holds until the next layout
        EXPECT_EQ(shown(item), half ? "0 0 2 1" : wish.place);
        send(group, "remove-inter", item);
        send(item, "delete");
    }
}

TEST_F(Layout, BordersTakeTheirRoom)
{
    PROBE *item = add_probe(group, "item", -100, -100);
    struct {
        int border;
        const char *place;
        double width, height; // refused
    } cases[] = {{bfBorder, "0.25 0.25 11.75 4.75", 0.4, 3},
                 {bfTitle, "0 0.75 12 5", 3, 0.99},
                 {bfBorder | bfTitle, "0.25 1 11.75 4.75", 3, 0.99},
                 {bfNoBorder, "0 0 12 5", 0, 3}};
    for (auto &border : cases) {
        send(group, "change-border", border.border);
        EXPECT_EQ(shown(item), border.place);
        EXPECT_FALSE(send(group, "set-constr-size", border.width, border.height));
        double width, height;
        send(group, "get-size", &width, &height);
        EXPECT_NEAR(width, item->constr_size[0], 1e-9);
        EXPECT_NEAR(height, item->constr_size[1], 1e-9);
    }
}

TEST_F(Layout, RefusesWhatCannotBeAMember)
{
    PROBE *item = add_probe(group, "item");
    auto refusal = [&](void *receiver, const char *method, void *argument) {
        return reported([&] { EXPECT_FALSE(send(receiver, method, argument)); });
    };
    EXPECT_EQ(refusal(group, "add-inter", nullptr), "Can't add NULL Item to a Group");
    EXPECT_EQ(refusal(spare, "add-inter", item), "Item is already member of another group");
    LAYER *free_layer = new_layer("free", 0, 0, 5, 5);
    EXPECT_EQ(refusal(group, "add-inter", free_layer),
              "group_add_inter: try to add Layer. Use Manager-add-layer instead");
    send(free_layer, "delete");
    GROUP *a = send(Group, "new-instance", "a"), *b = add<GROUP>(a, Group, "b", 1, 1);
    EXPECT_EQ(refusal(b, "add-inter", a),
              "group_add_inter: Loop detected. No recursive \"add-inter\" allowed.");
    send(a, "delete");
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(spare, "remove-inter", item)); }),
              "Item Probe item, which should be removed, not found in group Group spare.\n");
}

TEST_F(Layout, TheLowestHeightThatFits)
{
    for (int i = 0; i < 7; i++) add_probe(group, "half", 6, 1);
    add_probe(group, "too wide", 13, 1);
    send(group, "set-pref-size", 12.0, 1.0);
    send(group, "optimize-height");
    EXPECT_EQ(group->pref_size[1], 4);
    EXPECT_EQ(group->constr_size[1], 5);
    EXPECT_EQ(*static_cast<int *>(send(group, "count-entries", nullptr)), 8);
}

TEST_F(Layout, FindsMembers)
{
    GROUP *inside = add<GROUP>(group, Group, "inside", 6, 3);
    PROBE *a = add_probe(group, "a"), *b = add_probe(inside, "b"), *c = add_probe(inside, "c");
    EXPECT_EQ(send(layer, "get-item", 3.0, 0.5), c);
    EXPECT_EQ(send(layer, "get-item", 5.0, 2.5), inside);
    EXPECT_EQ(send(layer, "get-item", 11.0, 4.0), group);
    EXPECT_EQ(send(group, "get-entry", nullptr, Probe), a);
    EXPECT_EQ(send(group, "get-entry", a, Probe), nullptr);
    EXPECT_EQ(send(group, "get-entry-by-name", "b", 0), nullptr);
    EXPECT_EQ(send(group, "get-entry-by-name", "b", 1), b);
    char *path = send(c, "get-item-path");
    EXPECT_STREQ(path, "/panel/group/inside/c");
    EXPECT_EQ(send(layer, "path-to-item", path), c);
    g_strfree(path);
    G_LIST *list = send(G_List, "new-instance", "found");
    struct {
        int minimum, up, count;
    } cases[] = {{0, 0, 2}, {3, 0, 3}, {9, 0, 3}, {0, 1, 3}};
    for (auto &search : cases) {
        send(list, "remove-all");
        send(inside, "find-class-items", list, nullptr, Probe, search.minimum, search.up);
        EXPECT_EQ(g_list_count_entries(list), search.count);
    }
    send(list, "delete");
}

// The add actions of nested members wait until their group is shown.
TEST_F(Layout, ActionsOnEnteringAndLeavingAVisibleGroup)
{
    GROUP *page = send(Group, "new-instance", "page");
    PROBE *item = send(Probe, "new-instance", "item");
    send(item, "set-add-action", "update", "switch");
    send(page, "add-inter", item);
    EXPECT_EQ(item->updates, 0);
    send(layer, "add-inter", page);
    EXPECT_EQ(item->updates, 1);
    send(layer, "remove-inter", page);
    EXPECT_EQ(item->active, INACTIVE);
    send(page, "delete");
}

// Somebody deletes items more often than he may.
TEST_F(Layout, AFreedMemberLeavesItsGroups)
{
    for (auto [width, host] : {std::pair(3, group), std::pair(12, spare)}) {
        PROBE *item = add_probe(group, "item", width, 5);
        PROBE *next = add_probe(host, "next", 1, 1);
        refresh();
        send(item, "set-refresh", 1);
        EXPECT_EQ(item->group, host);
        for (int i = 0; i < 3; i++) send(item, "delete");
        refresh();
        EXPECT_EQ(host->first_item, reinterpret_cast<ITEM *>(next));
        EXPECT_EQ(group->replaced_items, nullptr);
        send(group, "calc-inter");
    }
}

// Groups and items are made, moved and freed in any order; members are handed from group to group.
TEST_F(Layout, SurvivesAnyOrder)
{
    std::mt19937 random(1);
    auto below = [&](int n) { return int(random() % n); };
    std::vector<GROUP *> groups = {group, spare};
    for (int i = 0; i < 4; i++) groups.push_back(add<GROUP>(layer, Group, "more", 6, 3));
    std::vector<ITEM *> mine; // items that this test holds, too
    auto release = [](ITEM *item) {
        int holders = item->refcount + 1 - (item->group ? 2 : 0);
        if (item->group) send(item->group, "remove-inter", item);
        for (; holders > 0; holders--) send(item, "delete");
    };
    for (int step = 0; step < 3000; step++) {
        GROUP *some = groups[below(groups.size())], *other = groups[below(groups.size())];
        switch (below(9)) {
        case 0:
        case 1:
            send(add_probe(some, "theirs", 0.5 + below(6), 0.5 + below(3), mfNorthWest + below(8)),
                 "set-color-index", below(8));
            if (below(2)) // gives up what the test holds of the last one
                for (ITEM *last = some->first_item; last; last = last->next_item)
                    if (!last->next_item && last->refcount == 2) send(last, "delete");
            break;
        case 2:
            mine.push_back(reinterpret_cast<ITEM *>(add_probe(some, "mine", 1 + below(4), 1)));
            mine.back()->refcount++;
            break;
        case 3:
            if (mine.empty()) break;
            release(mine.back());
            mine.pop_back();
            break;
        case 4:
            if (some->first_item && some->first_item->refcount < 3) release(some->first_item);
            break;
        case 5:
            send(some, "add-replacement", other);
            break;
        case 6:
            send(some, "remove-replacement", other);
            break;
        case 7:
            send(some, "set-pref-size", 2.0 + below(10), 1.0 + below(6));
            send(layer, "calc-inter");
            break;
        case 8: // a group ends, and another one begins
            for (ITEM *item : mine)
                if (item->group == some) send(some, "remove-inter", item);
            if (some == group || some == spare || below(4)) break;
            std::replace(groups.begin(), groups.end(), some, group);
            send(layer, "remove-inter", some);
            send(some, "delete");
            groups.push_back(some = add<GROUP>(layer, Group, "more", 6, 3));
        }
        if (step % 10 == 0) expect_picture();
        expect_sound(some);
        ASSERT_FALSE(HasFailure()) << "step " << step;
    }
    for (ITEM *item : mine) release(item);
    send(layer, "delete");
    layer = nullptr;
    EXPECT_EQ(Probe->first_instance, nullptr) << "every item was freed with its group";
    EXPECT_EQ(Group->first_instance, nullptr);
}

} // namespace

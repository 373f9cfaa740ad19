// Rectangle lists, and the places that items get in them.
#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

#include "manager/items/free_place.hh"
#include "printed.hh"
#include "zolpa/manager/item.h"

using namespace zl;

bool operator==(const GRECT &a, const GRECT &b)
{
    return grect_equal(&a, b.x0, b.y0, b.x1, b.y1);
}
void PrintTo(const GRECT &rect, std::ostream *out)
{
    *out << "(" << rect.x0 << ", " << rect.y0 << ", " << rect.x1 << ", " << rect.y1 << ")";
}

namespace
{

using Rects = std::vector<GRECT>;

GRECT_LIST *make(const Rects &rects)
{
    GRECT_LIST *list = nullptr;
    for (auto rect = rects.rbegin(); rect != rects.rend(); ++rect)
        list = grect_list_append(list, grect_alloc(rect->x0, rect->y0, rect->x1, rect->y1));
    return list;
}

Rects take(GRECT_LIST *list)
{
    Rects rects;
    for (GRECT_LIST *node = list; node; node = node->next) {
        EXPECT_EQ(node->mark, 0);
        rects.push_back(*node->rect);
    }
    grect_list_free(list);
    return rects;
}

double area(const Rects &rects)
{
    double sum = 0;
    for (const GRECT &rect : rects) sum += (rect.x1 - rect.x0) * (rect.y1 - rect.y0);
    return sum;
}

const GRECT ten = {0, 0, 10, 10};

} // namespace

TEST(Rectangles, NarrowOnesDoNotExist)
{
    EXPECT_EQ(grect_alloc(0, 0, 0.00005, 1), nullptr);
    EXPECT_EQ(grect_alloc(0, 1, 1, 0), nullptr);
    EXPECT_EQ(grect_list_append(nullptr, nullptr), nullptr);
}

TEST(Rectangles, Cutting)
{
    GRECT hole = {4, 4, 6, 6}, touching = {10, 0, 12, 10}, all = {-1, -1, 11, 11};
    EXPECT_EQ(take(grect_cut(make({ten}), &hole)),
              (Rects{{6, 0, 10, 10}, {0, 0, 4, 10}, {0, 6, 10, 10}, {0, 0, 10, 4}}));
    EXPECT_EQ(take(grect_list_del_intersects(make({ten}), &hole)),
              (Rects{{6, 4, 10, 6}, {0, 4, 4, 6}, {0, 6, 10, 10}, {0, 0, 10, 4}}));
    EXPECT_EQ(take(grect_cut(make({ten}), &touching)), Rects{ten});
    EXPECT_EQ(take(grect_cut(make({ten, {20, 0, 21, 1}, ten}), &all)), (Rects{{20, 0, 21, 1}}));
}

TEST(Rectangles, WhatACutTakesOutOfAListIsHandedOver)
{
    GRECT_LIST *list = make({{0, 0, 4, 4}, {4, 0, 8, 4}, {2, 2, 6, 6}, {20, 0, 21, 1}});
    GRECT area_taken = {3, 1, 5, 3};
    Rects inside = take(grect_cut_list(&list, nullptr, &area_taken));
    EXPECT_DOUBLE_EQ(area(inside), 4); // once, although rectangles overlapped there
    for (const GRECT &rect : take(list)) {
        GRECT common;
        grect_intersect(&common, &rect, &area_taken);
        EXPECT_DOUBLE_EQ(area({common}), 0);
    }
}

TEST(Rectangles, Packing)
{
    struct {
        Rects before, after;
    } cases[] = {{{{0, 0, 4, 4}, {4, 0, 8, 4}}, {{0, 0, 8, 4}}},
                 {{{0, 4, 4, 8}, {0, 0, 4, 4}}, {{0, 0, 4, 8}}},
                 {{{0, 0, 4, 4}, {4, 0, 8, 5}}, {{4, 0, 8, 5}, {0, 0, 4, 4}}},
                 {{{0, 0, 8, 8}, {0, 0, 4, 4}}, {{0, 0, 8, 8}}},
                 {{{2, 2, 4, 4}, {0, 0, 8, 8}}, {{0, 0, 8, 8}}},
                 {{{0, 0, 4, 4}, {0, 0, 8, 8}}, {{0, 0, 8, 8}, {0, 0, 4, 4}}}};
    for (auto &test : cases) EXPECT_EQ(take(grect_pack(make(test.before))), test.after);
}

// A panel of buttons that are all removed again.
TEST(Rectangles, PlacesThatAreGivenBackGrowTogether)
{
    constexpr int n = 5;
    GRECT_LIST *list = nullptr;
    for (int i = 0; i < n * n; i++) {
        int cell = i * 7 % (n * n); // in no particular order
        double x = cell % n, y = cell / n;
        GRECT rect = {x, y, x + 1, y + 1};
        list = grect_unpack(list, &rect);
    }
    EXPECT_EQ(take(list), (Rects{{0, 0, n, n}}));
}

TEST(Places, FillModesNameTheCorner)
{
    struct {
        int fill_mode;
        GRECT place;
    } cases[] = {{mfNorthWest, {0, 0, 2, 1}},
                 {mfNorthEast, {8, 0, 10, 1}},
                 {mfEastSouth, {8, 9, 10, 10}},
                 {mfSouthWest, {0, 9, 2, 10}}};
    GRECT_LIST *list = make({ten});
    for (auto &test : cases) {
        Priorities priorities = get_search_priorities(test.fill_mode, MAXPOS, MAXPOS);
        EXPECT_EQ(find_optimal_place(list, MAXPOS, MAXPOS, 2, 1, priorities), test.place);
    }
    grect_list_free(list);

    Priorities one_way = get_search_priorities(mfNorthWest, MAXPOS, 3);
    EXPECT_EQ(one_way.first, west);
    EXPECT_EQ(one_way.second, nowhere);
    EXPECT_EQ(printed(2, [] { get_search_priorities(mfMouseRelative, MAXPOS, MAXPOS); }),
              "handle/grect: get_search_priorities: invalid fill mode\n");
}

TEST(Places, TheFirstOfEquallyGoodOnesIsTakenAndTheLargestWhenItMatters)
{
    GRECT_LIST *list = make({{0, 2, 3, 4}, {5, 0, 8, 2}, {0, 5, 9, 9}, {5, 0, 7, 4}});
    auto place = [&](double x, double y, double width, double height, Priorities priorities) {
        return find_optimal_place(list, x, y, width, height, priorities);
    };
    EXPECT_EQ(place(MAXPOS, MAXPOS, 1, 1, {north, west}), (GRECT{5, 0, 6, 1}));
    EXPECT_EQ(place(MAXPOS, MAXPOS, 1, 1, {east, nowhere}), (GRECT{8, 5, 9, 6}));
    EXPECT_EQ(place(MAXPOS, MAXPOS, MAXSIZE, 1, {north, west}), (GRECT{0, 5, 9, 6}));
    EXPECT_EQ(place(MAXPOS, MAXPOS, MAXSIZE, MAXSIZE, {north, west}), (GRECT{0, 5, 9, 9}));
    EXPECT_EQ(place(5, 0, 2, 2, {}), (GRECT{5, 0, 7, 2}));
    EXPECT_EQ(place(5, 0, 2, MAXSIZE, {}), (GRECT{5, 0, 7, 4}));
    EXPECT_EQ(place(MAXPOS, MAXPOS, 1, 5, {north, west}), std::nullopt);
    EXPECT_EQ(place(9.5, 9.5, MAXSIZE, MAXSIZE, {}), std::nullopt); // outside all of them
    grect_list_free(list);
}

TEST(Places, AnItemGoesWhereItWantsOrElseWhereThereIsRoom)
{
    GROUP group = {};
    group.border = bfBorder | bfTitle;
    group.free_place = make({{0.25, 1, 10, 10}});
    ITEM item = {};
    item.fill_mode = mfSouthEast;
    item.pref_size[0] = item.constr_size[0] = 2;
    item.pref_size[1] = item.constr_size[1] = 1;

    item.pref_pos[0] = item.pref_pos[1] = 3;
    ASSERT_TRUE(g_pref_place_free(&group, &item, 0.25, 1));
    GRECT place;
    grect_assign_with_item(&place, &item);
    EXPECT_EQ(place, (GRECT{3.25, 3, 5.25, 4}));
    EXPECT_TRUE(item.item_flags & ITEM_PLACED);

    ASSERT_TRUE(g_find_free_place(&group, &item));
    grect_assign_with_item(&place, &item);
    EXPECT_EQ(place, (GRECT{8, 9, 10, 10}));
    EXPECT_EQ(item.pref_pos[0], 3);

    item.pref_pos[0] = 9;
    EXPECT_FALSE(g_pref_place_free(&group, &item, 0.25, 1));
    EXPECT_FALSE(item.item_flags & ITEM_PLACED);
    EXPECT_EQ(item.constr_pos[0], -1);
    grect_list_free(group.free_place);
}

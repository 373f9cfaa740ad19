// How items are drawn: only those that changed, once, and only where no layer covers them.
#include <gtest/gtest.h>

#include "manager/panel.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

class Refresh : public Panel
{
protected:
    // A panel with a group inside a group.
    Refresh()
    {
        outer = add<GROUP>(layer, Group, "outer", 12, 10);
        inner = add<GROUP>(outer, Group, "inner", 6, 5);
        probes = {add_probe(layer, "a"), add_probe(outer, "b"), add_probe(inner, "c"),
                  add_probe(inner, "d")};
        refresh();
        forget();
    }
    void forget()
    {
        for (PROBE *probe : probes) probe->draws = probe->backgrounds = 0;
        control.forget();
    }
    std::string draws() const
    {
        std::string text;
        for (PROBE *probe : probes) text += std::to_string(probe->draws) + " ";
        return text;
    }
    GROUP *outer, *inner;
    std::vector<PROBE *> probes;
};

TEST_F(Refresh, OneChangeDrawsOneItemOnce)
{
    refresh();
    EXPECT_EQ(draws(), "0 0 0 0 ");
    EXPECT_TRUE(control.drawn.empty());

    send(probes[2], "set-color-index", int(RED_COLOR));
    send(probes[2], "set-label", "again");
    send(probes[2], "mark-side-effect");
    refresh();
    refresh();
    EXPECT_EQ(draws(), "0 0 1 0 ");
    EXPECT_EQ(control.drawn.size(), 1u);
    EXPECT_EQ(control.drawn[0].color, RED_COLOR);
    EXPECT_TRUE(control.drawn[0].clip.empty());

    forget();
    for (int i : {3, 0, 2}) send(probes[i], "set-refresh", 1);
    refresh();
    EXPECT_EQ(draws(), "1 0 1 1 ");
    EXPECT_EQ(control.drawn.size(), 3u);

    forget(); // two buffers: both get the picture
    send(probes[1], "set-refresh", 1);
    send(layer, "check-refresh", 1);
    refresh();
    refresh();
    EXPECT_EQ(draws(), "0 2 0 0 ");
}

TEST_F(Refresh, MembersThatStayAreNotDrawnAgain)
{
    PROBE *added = add_probe(inner, "e");
    refresh();
    EXPECT_EQ(added->draws, 1);
    EXPECT_EQ(draws(), "0 0 0 0 ");

    GRECT place;
    grect_assign_with_item(&place, reinterpret_cast<ITEM *>(added));
    send(inner, "remove-inter", added);
    send(added, "delete");
    control.forget();
    refresh();
    EXPECT_EQ(draws(), "0 0 0 0 ");
    EXPECT_EQ(control.color_at(place.x0 + 1, place.y0 + 0.5), BACKGROUND_COLOR);

    // Only what follows the wider item moves.
    send(probes[2], "set-pref-size", 3.0, 1.0);
    send(inner, "calc-inter");
    refresh();
    EXPECT_EQ(draws(), "0 0 1 1 ");

    forget(); // a new size moves the members of a group in the window
    send(outer, "set-constr-size", 12.0, 9.0);
    refresh();
    EXPECT_EQ(draws(), "0 1 1 1 ");
}

TEST_F(Refresh, ExposedRegionsMarkWhatLiesInThem)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(reinterpret_cast<ITEM *>(probes[3]), &left, &bottom, &right, &top, &state);
    GRECT_LIST *region =
        grect_list_append(nullptr, grect_alloc(left + 0.5, top + 0.5, right - 0.5, bottom - 0.1));
    EXPECT_FALSE(send(layer, "mark-refresh-region", region));
    refresh();
    EXPECT_EQ(draws(), "0 0 0 1 ");
    EXPECT_EQ(control.drawn.size(), 1u);

    forget();
    region = grect_list_append(nullptr, grect_alloc(0, 0, 12, 20));
    send(layer, "mark-refresh-region", region);
    refresh();
    EXPECT_EQ(draws(), "1 1 1 1 ");
}

TEST_F(Refresh, CoveredPartsAreLeftAlone)
{
    // probes[1] lies right of the inner group, from 6 to 8.
    LAYER *cover = new_layer("cover", 7, 0, 1, 20);
    layer->above = cover;
    for (PROBE *probe : probes) send(probe, "set-refresh", 1);
    refresh();
    EXPECT_EQ(draws(), "1 1 1 1 ");
    for (const Drawn &drawn : control.drawn) EXPECT_FALSE(drawn.covers(7.5, 0.5));
    EXPECT_EQ(control.drawn.size(), 4u);

    forget();
    cover->constr_pos[0] = 5.9;
    cover->constr_size[0] = 3;
    send(probes[1], "set-refresh", 1);
    refresh();
    EXPECT_EQ(draws(), "0 0 0 0 ") << "nothing of it can be seen";

    send(probes[1], "set-refresh", 1);
    cover->layer_flags = LAYER_OUT_OF_SIGHT;
    refresh();
    EXPECT_EQ(draws(), "0 1 0 0 ");
    layer->above = nullptr;
    send(cover, "delete");
}

// The layers above are drawn again after the item.
TEST_F(Refresh, DevicesThatCannotClip)
{
    static int none[2];
    control->kind_of_clipping = [] { return none; };
    LAYER *cover = new_layer("cover", 7, 0, 2, 5);
    PROBE *lid = add_probe(cover, "lid", 2, 1);
    layer->above = cover;
    send(cover, "check-refresh", 0);
    forget();
    send(probes[1], "set-refresh", 1); // from 6 to 8, under the lid
    refresh();
    EXPECT_EQ(draws(), "0 1 0 0 ");
    EXPECT_EQ(lid->refresh, 1);
    layer->above = nullptr;
    send(cover, "delete");
}

TEST_F(Refresh, OnlyRealChangesAreDrawn)
{
    PROBE *item = probes[0];
    VEC3 red = {1, 0, 0}, nearly = {1, 0, 0.000005}, pink = {1, 0.5, 0.5};
    send(item, "set-color", red);
    refresh();
    struct {
        const char *what;
        bool drawn;
        std::function<void()> change;
    } cases[] = {
        {"no place", false, [&] { send(item, "set-constr-pos", -1.0, -1.0); }},
        {"a place", true, [&] { send(item, "set-constr-pos", 0.0, 11.0); }},
        {"the same label", false, [&] { send(item, "set-label", "a"); }},
        {"a label", true, [&] { send(item, "set-label", "b"); }},
        {"the same colour", false, [&] { send(item, "set-color", nearly); }},
        {"a colour", true, [&] { send(item, "set-color", pink); }},
        {"a wish", false, [&] { send(item, "set-pref-size", -100.0, 5.0); }},
        {"no size", false, [&] { EXPECT_FALSE(send(item, "set-constr-size", 0.0, 5.0)); }},
        {"the same state", false, [&] { send(item, "set", int(ACTIVE)); }},
    };
    for (auto &each : cases) {
        each.change();
        EXPECT_EQ(item->refresh, each.drawn) << each.what;
        refresh();
    }
    send(item, "set-pref-size", 0.0, 7.0); // refused
    EXPECT_EQ(item->pref_size[1], 5);
}

TEST_F(Refresh, ItemsAboveTheUserLevelShowTheirBackground)
{
    send(probes[0], "set-user-level", 1);
    send(inner, "set-user-level", 1);
    refresh();
    refresh();
    EXPECT_EQ(draws(), "0 0 0 0 ");
    EXPECT_EQ(probes[0]->backgrounds, 1);
    EXPECT_EQ(control.drawn.size(), 2u);
    forget();
    send(probes[2], "set-refresh", 1); // hidden with its group
    refresh();
    manager->user_level = 1;
    send(inner, "set-refresh", 1);
    refresh();
    EXPECT_EQ(draws(), "0 0 1 1 ");
}

TEST_F(Refresh, ColorsAreLoadedOnceAndReplaceTheOldest)
{
    GROUP *palette = add<GROUP>(layer, Group, "palette", 12, 4);
    std::vector<PROBE *> colored;
    for (int i = 0; i < 15; i++) { // one more than the device has
        VEC3 color = {i / 15.0, 0.5, 0.5};
        colored.push_back(add_probe(palette, "colored", 1, 1));
        send(colored.back(), "set-color", color);
    }
    refresh();
    EXPECT_EQ(control.free_colors.size(), 14u);
    auto color_of = [&](PROBE *probe) {
        send(probe, "set-refresh", 1);
        control.forget();
        refresh();
        return control.free_colors[control.drawn.back().color][0];
    };
    EXPECT_EQ(color_of(colored[14]), 14 / 15.0);
    EXPECT_EQ(color_of(colored[0]), 0); // takes the cell of colored[1]
    EXPECT_EQ(color_of(colored[2]), 2 / 15.0);
    send(layer, "remove-inter", palette);
    send(palette, "delete");
    VEC3 color = {1, 1, 1};
    send(probes[0], "set-color", color); // uses a cell whose owner is gone
    EXPECT_EQ(color_of(probes[0]), 1);
    EXPECT_EQ(reported([&] { g_item_realize_color(reinterpret_cast<ITEM *>(probes[0])); }),
              "g_item_realize_color: want to draw item without refresh set");
}

TEST_F(Refresh, ANewWindowGetsTheColors)
{
    VEC3 color = {1, 0, 0};
    send(probes[0], "set-color", color);
    for (int window = 0; window < 2; window++) {
        RecordingControl other;
        send(probes[0], "set-refresh", 1);
        refresh();
        EXPECT_EQ(other.free_colors.size(), 1u);
    }
    send(control, "set-stddev");
}

} // namespace

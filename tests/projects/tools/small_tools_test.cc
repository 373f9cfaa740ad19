// The projects "house", "model" and "help".
#include "kernel/objects/class_tree.hh"
#include "manager/desk.hh"
#include "projects/project.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Tools : public Desk
{
protected:
    Tools() { send(manager, "set-current-object", garden); }
    ~Tools() override { send(garden, "delete"); }

    TIMESCENE *add_house()
    {
        g_project_add("house");
        g_project_remove("house");
        auto *house = reinterpret_cast<SCENE *>(garden->object);
        return reinterpret_cast<TIMESCENE *>(house->next_scene);
    }
    const TRIANG2D *shown_at(TIMESCENE *scene, double time)
    {
        scene->time = time;
        send(scene, "display");
        return reinterpret_cast<TRIANG2D *>(scene->object);
    }
    static void move_ruler(const char *name, double value)
    {
        BAR1D *ruler = reinterpret_cast<BAR1D *>(find_instance(Ruler, name));
        g_vhdl_set_double(ruler->vhdl, value);
        send(ruler, "model");
    }

    SCENE *garden = send(Scene, "new-instance", "garden");
};

TEST_F(Tools, TheTreeOfTheHouseGrowsStoreyByStorey)
{
    TIMESCENE *tree = add_house();
    double height = 0;
    for (auto [time, storeys] : {std::pair{0.05, 2}, {0.45, 6}, {0.9, 10}, {1.0, 10}}) {
        const TRIANG2D *mesh = shown_at(tree, time);
        ASSERT_EQ(mesh->number_of_points, 7 * storeys);
        EXPECT_GT(mesh->y[7 * storeys - 1], height);
        height = mesh->y[7 * storeys - 1];
    }
}

TEST_F(Tools, ModelRulersApplyTheirStepsToEveryObject)
{
    TIMESCENE *tree = add_house();
    tree->next_scene = send(tree, "copy"); // what both show is moved once
    const double x = shown_at(tree, 0.45)->x[1], z = shown_at(tree, 0.45)->z[1];
    g_project_add("model");
    EXPECT_EQ(reinterpret_cast<BAR1D *>(find_instance(Ruler, "rot y"))->offset, -180);
    move_ruler("rot y", 30);
    move_ruler("rot y", 90);
    move_ruler("scale x", 0);
    move_ruler("scale x", 2);
    move_ruler("trans z", 1);
    g_project_remove("model");
    EXPECT_NEAR(shown_at(tree, 0.45)->x[1], 2 * z, 1e-12);
    EXPECT_NEAR(shown_at(tree, 0.45)->z[1], 1 - x, 1e-12);
}

TEST_F(Tools, TheHelpViewerKeepsAHistoryWithScrollPositions)
{
    g_project_add("help");
    auto *viewer = reinterpret_cast<HELP_LAYER *>(Help_Layer->first_instance);
    const std::string text = "first" + std::string(30, '\n') + "last";
    ITEM *button = new_item(Button, I_Name, "go", I_Method, "act", I_HelpText, text.c_str(), I_End);
    for (int request = 0; request < 2; request++) send(button, "show-help-text");
    send(button, "display-help-text", "go", "**none**");
    EXPECT_EQ(g_list_count_entries(viewer->history), 2);
    EXPECT_STREQ(viewer->label, "Help for \"go\"");
    EXPECT_EQ(viewer->line_count, 31);

    viewer->scroll = 2;
    for (int position : {0, 1}) {
        viewer->history_position = position;
        send(viewer, "get-old-help");
        EXPECT_EQ(viewer->scroll, 2 * position);
    }
    send(button, "delete");
    g_project_remove("help");
}

} // namespace

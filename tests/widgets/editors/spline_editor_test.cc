// The editor of curves, and the bars that follow one.
#include "printed.hh"
#include "widgets/widget_window.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// Through (0, 0), (0.5, 0.5) and (1, 1).
class SplineEditor : public WidgetWindow
{
protected:
    SplineEditor()
    {
        send(spline, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 10);
        send(spline, "set-value-for", 0.5, 0.5, 0.0, 1);
        editor = send(Spline_Editor, "new-instance", "editor");
        send(editor, "set-spline", spline);
        send(editor, "set-instance", client);
        send(editor, "set-method", "count");
        pure = show(editor, 12, 15)->pure;
    }
    ~SplineEditor() override { send(spline, "delete"); }

    Spot at(double u, double v) const
    {
        return spot_in(pure, (u - pure->umin) / (pure->umax - pure->umin),
                       (v - pure->bmin) / (pure->bmax - pure->bmin), 0.25);
    }

    SPLINE1D *spline = send(Spline1d, "new-instance", "curve");
    SPLINE_EDITOR *editor;
    PURESPLINEEDITOR *pure;
};

TEST_F(SplineEditor, NodesFollowTheMouseButKeepTheirOrder)
{
    click(at(0.5, 0.5));
    EXPECT_EQ(client->calls, 0);
    drag(at(0.5, 0.5), at(0.6, 0.8));
    EXPECT_NEAR(g_spline1d_eval(spline, 0.6), 0.8, 1e-9);
    EXPECT_EQ(client->calls, 1);
    EXPECT_TRUE(control.shows("Y: 0.8"));
    drag(at(0.6, 0.8), at(1.05, 0.3));
    EXPECT_NEAR(spline->x[1], 0.6, 1e-9);
    EXPECT_NEAR(spline->y[1], 0.3, 1e-9);
}

TEST_F(SplineEditor, AFixedNodeMovesOnlyByTyping)
{
    click(at(0.5, 0.5), EV_BUTTON3, EV_CONTROL);
    drag(at(0.5, 0.5), at(0.6, 0.8));
    EXPECT_EQ(spline->y[1], 0.5);
    click("Y: 0.5");
    enter("2");
    EXPECT_EQ(spline->y[1], 2);
    EXPECT_GT(pure->bmax, 2);
    click("X: 0.5");
    enter("7");
    EXPECT_TRUE(control.shows("X: 0.5"));
}

TEST_F(SplineEditor, BothHandlesTurnTheSlope)
{
    const Spot node = at(0.5, 0.5);
    const double way = 30.0 / 28 * std::sqrt(0.5);
    drag({node.x - way, node.y + way}, at(0.3, 0.5));
    EXPECT_NEAR(spline->tangent[1], 0, 1e-9);
    drag({node.x + 30.0 / 28, node.y}, at(0.4, 0.9)); // to the wrong side
    EXPECT_NEAR(spline->tangent[1], 0, 1e-9);
    drag({node.x + 30.0 / 28, node.y}, at(0.7, 0.1));
    EXPECT_NEAR(spline->tangent[1], -2, 1e-9);
}

TEST_F(SplineEditor, NodesComeAndGoButTwoStay)
{
    click(at(0.25, 0.7), EV_BUTTON3);
    EXPECT_NEAR(g_spline1d_eval(spline, 0.25), 0.7, 1e-9);
    click("fixX");
    click(at(1, 1), EV_BUTTON3, EV_SHIFT);
    EXPECT_EQ(spline->last, 3);
    click("fixX");
    for (int node : {3, 2, 1}) click(at(spline->x[node], spline->y[node]), EV_BUTTON3, EV_SHIFT);
    EXPECT_EQ(spline->last, 1);
}

TEST_F(SplineEditor, TheMiddleButtonUndoesADrag)
{
    const Spot from = at(0.5, 0.5), to = at(0.6, 0.9);
    control.press(from.x, from.y);
    control.move(to.x, to.y);
    control.press(to.x, to.y, EV_BUTTON2);
    play();
    EXPECT_EQ(g_spline1d_eval(spline, 0.5), 0.5);
    EXPECT_EQ(client->calls, 2);
}

TEST_F(SplineEditor, ZoomsAboutTheMiddle)
{
    for (double request : {2.0, 0.0}) {
        pure->zoom_request = request;
        send(pure, "update");
        EXPECT_DOUBLE_EQ(pure->umin, 0.5 - 1.25 / 4);
        EXPECT_EQ(pure->zoom_request, 2);
    }
}

TEST_F(SplineEditor, CurvesAreSavedAndLoaded)
{
    drag(at(0.5, 0.5), at(0.5, 0.9));
    click(spot_in(member(editor, "cb-lin-mode")));
    click("save");
    enter("peak");
    click("linear");
    click(spot_in(member(editor, "cb-lin-mode")));
    EXPECT_EQ(spline->last, 1);
    client->calls = 0;
    click("load");
    enter("peak.sp");
    EXPECT_NEAR(g_spline1d_eval(spline, 0.25), 0.45, 1e-9);
    EXPECT_TRUE(pure->mode & SE_LINEAR);
    EXPECT_EQ(client->calls, 1);
    EXPECT_EQ(menu->above, nullptr);
}

TEST_F(SplineEditor, BadFilesAreReportedAndChangeNothing)
{
    std::ofstream("bad.sp") << "3 3\n 5 9\n0 0 0\n";
    const char *cases[][3] = {{"load", "bad.sp", "File cannot be read"},
                              {"save", "missing/new", "File cannot be written"}};
    for (auto [button, name, message] : cases) {
        click(button);
        printed(1, [&, name = name] { enter(name); });
        EXPECT_TRUE(control.shows(message)) << name;
        click("dismiss");
        EXPECT_EQ(spline->last, 2);
    }
    EXPECT_EQ(client->calls, 0);
}

TEST_F(SplineEditor, AFullDiskLeavesTheOldFile)
{
    send(spline, "write", "old");
    const auto size = std::filesystem::file_size("old.sp");
    {
        FullDisk full(20);
        EXPECT_FALSE(send(spline, "write", "old"));
    }
    EXPECT_EQ(std::filesystem::file_size("old.sp"), size);
}

using FunctionBars = WidgetWindow;

TEST_F(FunctionBars, FollowTheCurveOfTheirFileWhileItIsUsed)
{
    directory.make({"dir/"});
    std::ofstream("dir/My_Speed.sp") << "3 3\n 1 1\n0 10 0\n1 20 0\n4\n";
    double time = 0.5, speed = 1;
    FUNCTION_BAR1D *bar;
    EXPECT_EQ(printed(1,
                      [&] {
                          bar = send(Function_Ruler, "new-instance", nullptr, &time, &speed,
                                     "dir/My Speed", dfDouble);
                      }),
              "file = ::dir/My_Speed.sp:: found\n");
    show(bar, 12, 1);
    EXPECT_TRUE(control.shows("My Speed"));
    click("E");
    EXPECT_EQ(speed, 1);
    click("Use");
    EXPECT_EQ(speed, 15);

    speed = 30; // by hand, until the time goes on
    send(bar, "update");
    EXPECT_EQ(speed, 30);
    send(bar, "adjust-spline");
    time = 0.75;
    send(bar, "update");
    EXPECT_EQ(speed, 25);

    send(bar->spline, "set-linear", 3.0, 3.0, 0.0, 1.0, 3, 2);
    click("dismiss");
    EXPECT_EQ(speed, 3);
    EXPECT_EQ(bar->e_button->state, 0);
    click("E");
    send(menu, "remove-inter", bar);
    EXPECT_EQ(menu->above, nullptr);
}

} // namespace

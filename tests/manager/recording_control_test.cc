// The recording control device tells what a user would see, and does what a user would do.
#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "manager/recording_control.hh"

using namespace zl;
using namespace zl::test;

TEST(RecordingControl, KnowsWhatIsOnTop)
{
    RecordingControl control;
    ASSERT_EQ(send(ControlDevice, "get-stddev"), control.dev);
    control->set_color(RED_COLOR);
    control->rectangle(1, 1, 5, 5);
    control->draw_string(2, 3, "ok");
    EXPECT_EQ(control.color_at(2, 2), RED_COLOR);
    EXPECT_EQ(control.color_at(6, 2), BACKGROUND_COLOR);
    EXPECT_TRUE(control.shows("ok"));

    GRECT_LIST *clip = grect_list_append(nullptr, grect_alloc(0, 0, 4, 2.5));
    control->set_clip_rects(clip);
    grect_list_free(clip);
    control->set_color(BLUE_COLOR);
    control->circle(2, 2, 1);
    EXPECT_EQ(control.color_at(2, 2), BLUE_COLOR);
    EXPECT_EQ(control.color_at(2, 2.9), RED_COLOR);
    EXPECT_TRUE(control.shows("ok"));
    control->set_clip_rects(nullptr);
    control->clear();
    EXPECT_EQ(control.texts(), std::vector<std::string>());
}

TEST(RecordingControl, PlaysTheUser)
{
    RecordingControl control;
    control->draw_string(2, 3, "ok");
    control.click("ok");
    control.later([&] { control.type("a"); });
    std::vector<int> types;
    CTL_EVENT event;
    while (control->handle_events(&event, 1)) types.push_back(event.type);
    EXPECT_EQ(types, (std::vector<int>{EV_PRESS, EV_RELEASE, EV_CHAR}));
    EXPECT_EQ(control->menu_button(), 0);
    double x, y;
    control->get_mouse(&x, &y);
    EXPECT_EQ(x, 2.25);
    EXPECT_EQ(control->handle_events(&event, 0), 1) << "there may be events later";
    EXPECT_EQ(event.type, EV_NONE);
}

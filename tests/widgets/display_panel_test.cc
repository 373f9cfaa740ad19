// The settings of display methods, in the control window.
#include "manager/desk.hh"

#include "zolpa/triang/triang.h"

namespace zl::test
{
namespace
{

using DisplayPanels = Desk;

TEST_F(DisplayPanels, AreShownWhileTheirMethodIsInThePicture)
{
    TRIANG0D *point = send(Triang0d, "new-instance", "point");
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    send(line, "list-alloc", 2);
    line->number_of_points = 2;
    std::fill_n(line->x, 2, 0);
    std::fill_n(line->y, 2, 0);
    line->z[0] = 0, line->z[1] = 1;
    const void *shown = point;
    display = [&] {
        send(shown, "display");
        send(shown, "display"); // a second object of the same kind
    };
    control.later([&] {
        EXPECT_TRUE(control.shows("ball radius"));
        shown = line;
        g_ctl_draw_procedure(manager);
        send(manager, "check-refresh");
    });
    control.later([&] {
        EXPECT_TRUE(control.shows("pipe excentr."));
        EXPECT_FALSE(control.shows("ball radius"));
        shown = point;
        g_ctl_draw_procedure(manager);
        send(manager, "check-refresh");
    });
    control.later([&] { EXPECT_TRUE(control.shows("ball radius")); });
    show();
    send(point, "delete");
    send(line, "delete");
}

} // namespace
} // namespace zl::test

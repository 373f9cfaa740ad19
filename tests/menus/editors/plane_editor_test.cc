// The editor of a plane, and the plane in the picture.
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/desk.hh"
#include "triang/geometry.hh"
#include "zolpa/menus.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

namespace
{

class PlaneEditor : public Desk
{
protected:
    PlaneEditor()
    {
        act = [this] { told++; };
        watch(editor, new_item(Plane_Editor, I_Name, "plane", I_Var, plane, plane + 3, I_Instance,
                               actor, I_Method, "act", I_End));
        send(manager, "add-inter", editor);
        send(manager, "set-current-object", cube);
        send_stored(editor, editor->action, nullptr); // as a click does
    }
    ~PlaneEditor() override { watch(editor, nullptr); }

    void click(const std::string &path) { ASSERT_TRUE(click_at("/plane-editor-layer/" + path)); }
    void set_plane(Vec3 normal, double distance)
    {
        send(editor, "set-plane-normal", normal.v);
        send(editor, "set-plane-distance", distance);
    }
    void expect_plane(Vec3 normal, double distance) const
    {
        EXPECT_LT(length(normal - Vec3(plane)), 1e-12);
        EXPECT_NEAR(plane[3], distance, 1e-12);
    }
    double drawn_length()
    {
        device.forget();
        EXPECT_TRUE(send(editor->plane_object, "display"));
        return device.length();
    }

    static inline VEC4 plane;
    const bool is_reset = std::ranges::copy(std::array{0, 0, 2, 4}, plane).out;
    const Solid cube = send(Triang3d, "make", nullptr, nullptr, nullptr, 2, 2, 2, "cube");
    PLANE_EDITOR *editor = nullptr;
    int told = 0;
};

} // namespace

TEST_F(PlaneEditor, ButtonsChangeTheClientsPlaneAndTellHim)
{
    click("normalize");
    expect_plane({0, 0, 1}, 2);
    click("invert");
    expect_plane({0, 0, -1}, -2);
    EXPECT_EQ(told, 2);

    click("options/show");
    EXPECT_NEAR(drawn_length(), 12, 1e-12); // it misses the box
    click("force");
    expect_plane({0, 0, -1}, -0.5);
    send(editor, "set-plane-distance", 0.25);
    click("force-yz");
    expect_plane({1, 0, 0}, 0.25);
    set_plane({}, 1);
    click("normalize");
    expect_plane({}, 1);
}

TEST_F(PlaneEditor, TheOutlineRunsRoundTheBox)
{
    click("options/show");
    click("options/bndbox");
    set_plane({0, 0, 1}, 0.5);
    EXPECT_NEAR(drawn_length(), 4 + 2 * 5, 1e-12);
    click("options/grid");
    const double root = std::sqrt(2);
    const struct {
        Vec3 normal;
        double distance;
        int points;
        double length;
    } cases[] = {{{0, 0, 1}, 0, 4, 4},
                 {{1, 1, 1}, 1.5, 6, 3 * root},
                 {{1, 1, 1}, 1, 3, 3 * root},
                 {{1, -1, 0}, 0, 4, 2 + 2 * root},
                 {{1, 1, 2}, 2, 4, 2 * std::sqrt(5)},
                 {{1, 1, 1}, 4, 0, 0}};
    for (const auto &c : cases) {
        set_plane(c.normal, c.distance);
        EXPECT_NEAR(drawn_length(), c.length, 1e-12);
        EXPECT_EQ(editor->plane_object->point_count, c.points);
    }
}

TEST_F(PlaneEditor, TheMatrixTurnsThePlaneRoundItsCentreAndMovesIt)
{
    click("options/show");
    set_plane({0, 0, 2}, 0.5);
    drawn_length();
    const MATRIX44 step = {{0, 0, 1, 0.1}, {0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 0, 1}};
    memcpy(editor->matrix, step, sizeof step);
    send(editor, "matrix-changed");
    expect_plane({1, 0, 0}, 0.6);
    send(editor, "matrix-changed"); // the step is used up
    expect_plane({1, 0, 0}, 0.6);
}

TEST_F(PlaneEditor, LayerAndPlaneComeAndGoWithTheButton)
{
    device.abilities[G_CLIPPLANE_ABILITY] = 1;
    click("options/show");
    send(manager, "remove-inter", editor);
    EXPECT_FALSE(editor->option_layer || editor->plane_object);
    send(manager, "add-inter", editor);
    EXPECT_TRUE(editor->option_layer && editor->plane_object);

    set_plane({0, 1, 0}, 0.5);
    click("test/clipogl");
    drawn_length();
    EXPECT_EQ(device.attribute<OGL_CLIPPLANE>(G_CLIPPLANE).d, -0.5);

    send(editor, "set-variable", nullptr, nullptr);
    EXPECT_FALSE(editor->option_layer || editor->plane_object);
    EXPECT_EQ(editor->active, INACTIVE);
}

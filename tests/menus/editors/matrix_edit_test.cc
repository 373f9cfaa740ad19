// The editor of transformations.
#include "zolpa/menus/matrix_edit.h"

#include "math/linear/vec3.hh"
#include "widgets/widget_window.hh"
#include "zolpa/math.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

class MatrixEditor : public WidgetWindow
{
protected:
    MatrixEditor()
    {
        g_matrix44_set_identity(matrix);
        editor = send(Matrix_Edit, "new-instance", "editor", &matrix, 1);
        send(editor, "change-border", bfBorder);
        send(editor, "set-instance", client);
        send(editor, "set-method", "count");
        show(editor, 12, 19);
    }

    void type_into(void *bar, const std::string &text)
    {
        click(spot_in(member(bar, "input")));
        enter(text);
    }
    void expect_image(Vec3 point, Vec3 expected)
    {
        g_matrix44_mult_vec3(matrix, point);
        EXPECT_LT(length(point - expected), 1e-9) << point[0] << " " << point[1] << " " << point[2];
    }

    MATRIX44 matrix;
    MATRIX_EDIT *editor;
};

TEST_F(MatrixEditor, EachChangeComesOnTopOfTheOthers)
{
    type_into(member(editor->trans_group, "x"), "1");
    type_into(member(editor->rot_group, "z"), "90");
    send(editor, "compute-matrix", 0);
    expect_image({1, 0, 0}, {0, 2, 0});
    type_into(editor->scale_ruler, "0");
    expect_image({1, 0, 0}, {0, 0.5, 0});
    click("N");
    type_into(member(editor->non_uniform_layer, "scale-x"), "3"); // in the object's own axes
    click("dismiss");
    expect_image({1, 0, 0}, {0, 1, 0});
    type_into(editor->scale_ruler, "1e9");
    expect_image({1, 0, 0}, {0, 1, 0});

    client->calls = 0;
    click("reset");
    expect_image({1, 2, 3}, {1, 2, 3});
    EXPECT_GT(client->calls, 0);
    EXPECT_EQ(editor->current.rotation[2], 0);
}

TEST_F(MatrixEditor, TheSphereTurnsAboutItsCentreOnlyWhileDragged)
{
    click("sphere");
    auto on_disc = [&](double x) { return spot_in(editor->sphere, x, 0.5, 0.5); };
    click(on_disc(0.1));
    expect_image({0, 0, 1}, {0, 0, 1});
    editor->sphere->center[0] = 2;
    drag(on_disc(0.5), on_disc(1));
    expect_image({2, 0, 1}, {3, 0, 0});
    drag(on_disc(1), on_disc(0)); // to the opposite point at one go
    expect_image({2, 0, 0}, {2, 0, 0});
}

TEST_F(MatrixEditor, ThePlaneTiltsAndBeginsAnewAfterOtherTurns)
{
    click("plane");
    click(spot_in(member(editor->selector->page, "x")));
    enter("90");
    expect_image({1, 0, 0}, {0, 0, 1});
    click("ruler");
    type_into(member(editor->rot_group, "x"), "90");
    EXPECT_EQ(editor->current.plane[0], 0);
    expect_image({1, 0, 0}, {0, -1, 0});
}

TEST_F(MatrixEditor, RulersStayAboveThePagesWhereThereIsRoom)
{
    GROUP *const above = as_group(editor), *const page = editor->ruler_page;
    const struct {
        double height;
        int mode;
        GROUP *translation, *scale;
    } cases[] = {{19, 0, above, above},
                 {18, 0, above, page},
                 {15.5, 0, page, page},
                 {15.5, MATRIX_EDIT_SCALE_DISTANCE, page, above},
                 {19, MATRIX_EDIT_JUST_ROTATE, nullptr, nullptr},
                 {14, MATRIX_EDIT_SCALE_DISTANCE, page, page},
                 {14, MATRIX_EDIT_JUST_ROTATE, nullptr, nullptr}};
    for (auto [height, mode, translation, scale] : cases) {
        send(editor, "set-constr-size", 12.0, height);
        send(editor, "set-scale-dist", mode);
        send(editor, "just-rotate", mode);
        EXPECT_EQ(editor->trans_group->group, translation) << height << " " << mode;
        EXPECT_EQ(editor->scale_ruler->group, scale) << height << " " << mode;
        EXPECT_TRUE(g_has_to_be_drawn(as_item(editor->rot_group)));
    }
}

TEST_F(MatrixEditor, LetsGoOfTheMatrixOfASceneThatIsFreed)
{
    SCENE *scene = send(Scene, "new-instance", "scene");
    scene->matrix_flag = G_MATRIX_MODEL;
    send(editor, "current-inst-matrix", scene);
    type_into(member(editor->trans_group, "y"), "0.5");
    EXPECT_EQ(scene->matrix[1][3], 0.5);
    send(scene, "delete");
    EXPECT_EQ(editor->matrix, nullptr);
    EXPECT_EQ(editor->active, INACTIVE);
}

} // namespace

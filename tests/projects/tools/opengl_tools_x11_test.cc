// The texture editor and the tuning dialog, on a real OpenGL device and a recorded control window.
#include "zolpa/projects/opengl_tools.h"

#include <GL/gl.h>
#include <sstream>

#include "objects.hh"
#include "printed.hh"
#include "widgets/widget_window.hh"
#include "zolpa/devices/texture.h"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

using namespace zl;
using namespace zl::test;

namespace
{

class OpenGlTools : public WidgetWindow
{
protected:
    OpenGlTools()
    {
        static GRAPHICDEVICE *const opengl = send(GraphicOgl, "new-instance", "opengl");
        send(dev = opengl, "set-stddev");
    }
    template <class Record> Record *use(const char *project, CLASS *const &isa)
    {
        EXPECT_TRUE(g_project_use(project, 0));
        auto *layer = reinterpret_cast<Record *>(isa->first_instance);
        if (!send(layer, "is-visible")) send(layer, "show");
        play();
        return layer;
    }
    void choose(void *button, const char *label)
    {
        const Spot at = spot_in(button);
        control.press(at.x, at.y);
        play();
        const GRECT entry = control.place_of(label);
        control.move((entry.x0 + entry.x1) / 2, (entry.y0 + entry.y1) / 2);
        control.release();
        play();
    }

    GRAPHICDEVICE *dev;
};

TEST_F(OpenGlTools, TexturesAreShownChangedDumpedAndKilled)
{
    const unsigned char colors[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 14, 15, 16, 17, 18, 19};
    const float greys[] = {0.2f, 1}; // what eight bits can hold
    const int image = dev->add_texture(2, 3, 2, 1, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, nullptr,
                                       TEXTURE_KEEPS_DATA, colors);
    const int ramp = dev->add_texture(1, 2, 1, 1, 0, 1, G_LUMINANCE, G_TEXTURE_FLOAT, nullptr,
                                      TEXTURE_USES_OBJECT, greys);
    auto *editor = use<TEXTURE_EDITOR>("texedit", Texture_Editor);
    auto dumped = [&] {
        printed(1, [&] { click("dump"); });
        return (std::stringstream() << std::ifstream("texdump.asc").rdbuf()).str();
    };
    EXPECT_TRUE(control.shows("3 x 2 x 1"));
    EXPECT_EQ(dumped(), "static const unsigned char texture_data [3*2][3] =\n"
                        "{{1,2,3},{4,5,6},{7,8,9},\n {11,12,13},{14,15,16},{17,18,19}};\n");
    choose(member(editor, "cb-wrap y"), "CLAMP");
    EXPECT_EQ(g_global_textures[image].wrap_y, G_TEXTURE_CLAMP);

    click(spot_in(member(editor, "cb-matrix")));
    click(spot_in(member(member(member(editor, "texture matrix"), "trans"), "input")));
    printed(1, [&] { enter("0.5"); });
    EXPECT_EQ(g_global_textures[image].texture_matrix[3][0], 0.5);
    editor->options = 0; // displayed without its matrix
    send(client, "texture-editor-disp");
    EXPECT_EQ(g_global_textures[image].texture_matrix[3][0], 0.5);

    click(spot_in(member(editor, "b-next")));
    click(spot_in(member(editor, "i-handle")));
    enter("99");
    EXPECT_EQ(editor->handle, ramp);
    EXPECT_EQ(dumped(), "static const float texture_data [2*1] =\n{0.200,\n 1.000};\n");
    for (int left : {image, -1}) {
        click("Kill!");
        EXPECT_EQ(editor->handle, left);
    }

    click("display");
    EXPECT_STREQ(manager->display_method, "texture-editor-disp");
    g_project_unuse("texedit");
    EXPECT_STREQ(manager->display_method, "display");
    EXPECT_EQ(count(Texture_Editor), 0);
}

TEST_F(OpenGlTools, GizmosChangeTheStateOfOpenGl)
{
    auto *dialog = use<TUNEOGL>("tuneogl", TuneOgl);
    auto state = [](GLenum name) {
        GLint value;
        glGetIntegerv(name, &value);
        return value;
    };
    click("line gizmo");
    click(spot_in(member(dialog->line_layer, "i-line-width")));
    enter("3");
    click("line stipple");
    choose(member(dialog->line_layer, "cb-line-smooth-hint"), "GL_FASTEST");
    EXPECT_EQ(state(GL_LINE_WIDTH), 3);
    EXPECT_TRUE(state(GL_LINE_STIPPLE));
    EXPECT_EQ(state(GL_LINE_SMOOTH_HINT), GL_FASTEST);
    click("close");

    click("zbuffer gizmo");
    choose(member(dialog->zbuffer_layer, "cb-alpha-func"), "GL_GEQUAL");
    EXPECT_EQ(state(GL_ALPHA_TEST_FUNC), GL_GEQUAL);
    EXPECT_EQ(state(GL_DEPTH_FUNC), GL_LESS);

    send(dialog, "open-info-l");
    EXPECT_TRUE(strstr(dialog->info_text, "Extensions:\nGL_"));
    g_project_unuse("tuneogl");
    EXPECT_EQ(menu->above, nullptr);
}

} // namespace

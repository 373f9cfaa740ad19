// The layer of the PostScript options, used with the mouse.
#include "devices/postscript/ps.hh"
#include "devices/rendered.hh"
#include "manager/desk.hh"
#include "printed.hh"
#include "scratch_directory.hh"

using namespace zl;
using namespace zl::test;

namespace
{

class PostScriptLayer : public Desk
{
protected:
    PostScriptLayer()
    {
        manager->user_level = 1;
        paper = send(GraphicPs, "new-instance", "pic");
        layer = send(paper, "create-config");
        send(manager, "add-layer", layer);
        display = [] {
            GRAPHICDEVICE *dev = send(GraphicDevice, "get-stddev");
            dev->text(Vec3(), "on show");
        };
    }
    ~PostScriptLayer() override { send(paper, "delete"); }
    void click(const char *text)
    {
        control.later([this, text] { control.click(text); });
    }
    PS_INFO &info() { return ps::info_of(paper); }

    ScratchDirectory scratch;
    GRAPHICDEVICE *paper;
    LAYER *layer;
};

} // namespace

TEST_F(PostScriptLayer, GoPrintsWhatIsOnShowAndLeavesTheScreenStandard)
{
    for (const char *text : {"EPS", "Go", "Go", "movie", "Cancel"}) click(text);
    show();
    EXPECT_NE(text_of("pic.eps").find("(on show)"), std::string::npos);
    EXPECT_EQ(text_of("pic.0001.eps"), text_of("pic.eps"));
    EXPECT_EQ(text_of("pic.0002.eps"), "");
    EXPECT_EQ(standard_graphic_device, device.dev);
    EXPECT_EQ(manager->graphic, device.dev);
}

TEST_F(PostScriptLayer, OptionsAreKeptConsistent)
{
    info().specular_correction = 0.05;
    info().paper_width = 100;
    strcpy(info().entered_name, "other");
    for (const char *text : {"sqr-bndbox", "obscure", "fast mode", "Paper Size", "reset to A4"})
        click(text);
    show();
    EXPECT_EQ(info().no_cutting_check, 1);
    EXPECT_EQ(info().square_bndbox + info().obscure + info().draw_cutting_lines, 0);
    EXPECT_EQ(info().specular_correction, 1);
    EXPECT_EQ(info().paper_width, 596);
    EXPECT_STREQ(info().file_name, "other");
    EXPECT_EQ(standard_graphic_device, device.dev);
}

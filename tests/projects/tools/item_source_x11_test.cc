// A panel that is changed with the real mouse, written as source, compiled, and shown again.
#include <dlfcn.h>

#include "devices/rendered.hh"
#include "kernel/system/text.hh"
#include "menus/menu.hh"
#include "real_user.hh"
#include "scratch_directory.hh"
#include "source_tree.hh"
#include "zolpa.h"

namespace zl::test
{
namespace
{

// With names and texts that C would stumble over.
LAYER *new_panel()
{
    auto button = [](const char *name, const char *label) -> ITEM * {
        return new_item(Button, I_Name, name, I_Label, label, I_Method, "no-method", I_Size, 3, 1,
                        I_End);
    };
    const BUTTON_LABEL shades[] = {{3, "light"}, {5, "\"dark\""}, {}};
    return new_item(
        Layer, I_Name, "panel", I_Size, 10, 7, I_Pos, 0, 8, I_HelpText,
        "a long text with \\, \"quotes\", \xe4"
        "b and ?\?/ that is broken into lines",
        I_Item, button("int", "back\\slash"), I_Item, button("int", "100%s"),    //
        I_Item, button("panel", "old"), I_Item, button("3 \"d\"", "\"quoted\""), //
        I_Item,
        new_item(Button, I_Name, "Button", I_Method, "no-method", I_ColorRGB, 0.2, 0.4, 0.6, I_Size,
                 3, 1, I_End),
        I_Item, new_item(StaticText, I_Name, "", I_Text, "left", I_Align, afLeft, I_End), //
        I_Item,
        new_item(Input, I_Name, "field", I_Var, nullptr, dfDouble, 20, I_Size, 2, 1, I_End), //
        I_Item,
        new_item(Group, I_Name, "default", I_Border, 3, I_Size, 9, 2.25, I_Item,
                 new_item(Ruler, I_Name, "ruler", I_Var, nullptr, dfDouble, I_RSizeX, 1, I_End),
                 I_End),
        I_Item, new_item(Checkbox, I_Name, "box", I_Size, 3, 1, I_End), //
        I_Item,
        new_item(ComboButton, I_Name, "shade", I_LabelList, shades, I_Method, "no-method", I_Size,
                 3, 1, I_End),
        I_End);
}

Picture screenshot_of_panel()
{
    send(standard_manager, "check-refresh");
    const Picture window = picture_from("import -window zolpaControl -depth 8 rendered.ppm");
    Picture part = window;
    part.pixels.resize(size_t(window.width) * (window.width * 8 / 12));
    return part;
}

// All of the program but its main loop.
void run_written_source()
{
    const std::string compile =
        "cc -Wall -Werror -I/usr/include/tirpc -I" + source_path("include ");
    ASSERT_EQ(system((compile + "-c items.c && grep -v '\"handle\"' items.c > panel.c && " +
                      compile + "-Dmain=make_panel -shared -fPIC -o panel.so panel.c")
                         .c_str()),
              0);
    void *module = dlopen("./panel.so", RTLD_NOW);
    ASSERT_TRUE(module) << dlerror();
    reinterpret_cast<int (*)()>(dlsym(module, "make_panel"))();
}

TEST(ItemSource, BuildsThePanelThatTheUserHasChanged)
{
    ScratchDirectory directory;
    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *panel = new_panel();
    send(manager, "add-inter", panel);
    g_project_add("item-edit");
    const std::string editor = "/project-item-edit/", help = panel->help_text;
    Picture before;
    RealUser user;
    user.click(editor + "choose-item");
    user.click("/panel/panel");
    user.click(editor + "label");
    user.enter("new");
    user.click(editor + "-");
    user.click(editor + "item-editor");
    user.save_picture("item-editor");
    user.then([] { send(item_at("/project-item-edit/item-editor"), "switch-off"); });
    user.then([] { send(Manager, "update-item-editor"); });
    user.click("/panel/panel", 0.5, 0.5, 3);
    user.click(editor + "c-show");
    user.then([&] {
        EXPECT_STREQ(reinterpret_cast<BUTTON *>(panel->first_item->next_item)->label, "new");
        send(Manager, "marked-write-ps");
        EXPECT_GT(printed_page("panel.eps", "-dEPSCrop").width, 200);
        g_project_remove("item-edit");
        for (LAYER *layer = manager->menu->above; layer && (layer != panel || layer->above);)
            send(layer == panel ? layer->above : layer, "hide"), layer = manager->menu->above;
        before = screenshot_of_panel();
        send(panel, "remove");
    });
    user.then(run_written_source);
    user.then([&] {
        EXPECT_TRUE(screenshot_of_panel().pixels == before.pixels);
        EXPECT_EQ(item_at("/panel")->help_text, help);
    });
    user.save_picture("written");
    SCENE *scene = send(Scene, "new-instance", "empty");
    user.use(scene);
    send(scene, "delete");
}

} // namespace
} // namespace zl::test

// The editor of a colour bar, used with a real mouse, and the bar in the graphic window.
#include "colorbar/colors.hh"
#include "devices/common/device_state.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "real_user.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::test;

namespace
{

class BarEditor : public testing::Test
{
protected:
    BarEditor()
    {
        double width, height; // the main loop would fit the menu to the window
        manager->control->get_control_size(&width, &height);
        send(manager->menu, "set-pref-size", width, height);
        send(manager->menu, "set-pref-pos", 0.0, height);
        send(manager, "set-user-level", 1);
        bar->title = g_strdup("pressure");
        ZOLPA(bar, "setup")
        (CB_POSITION, -0.5, -0.8, 0.0, CB_SIZE, 0.6, 1.6, CB_RESOLUTION, 99, CB_END);
        ITEM *button = send(bar, "get-rgbabutton");
        panel = new_item(Layer, I_Name, "display", I_Size, 10, 3, I_Item, button, I_End);
        send(panel, "show");
        send(manager, "push-instance", bar.bar, ' ');
        send(manager, "check-refresh");
        click(button);
        EXPECT_TRUE(send(bar->modify_layer, "is-visible"));
    }
    ~BarEditor() override
    {
        send(manager, "pop-instance");
        send(panel, "remove");
    }

    void click(void *item) { user.act(at(item) + "click 1"); }
    static ITEM *find(void *layer, const char *name)
    {
        return send(layer, "get-entry-by-name", name, 9);
    }

    void draw(int mode)
    {
        send(manager->graphic, "set-glbl-gr-ptch", G_TEXTURE);
        send(manager->graphic, "set-grid-patch", mode);
        g_ctl_draw_procedure(manager);
    }

    // The colour that the graphic window shows at a fraction of the bar.
    Vec3 drawn(double t)
    {
        int size[2];
        get(manager->graphic, G_RESOLUTION, size);
        const std::string command =
            format("import -window zolpaOutput -crop 1x1+%d+%d -depth 8 rgb:-", int(0.4 * size[0]),
                   int((0.9 - 0.8 * t) * size[1]));
        FILE *pixel = popen(command.c_str(), "r");
        Vec3 color;
        for (int i = 0; i < 3; i++) color[i] = fgetc(pixel) / 255.0;
        pclose(pixel);
        return color;
    }

    // Whatever stands in the group has a place, and so have the items of its pages.
    void look_at(GROUP *group, const std::string &name)
    {
        for (ITEM *item : members(group)) {
            EXPECT_TRUE(g_has_to_be_drawn(item)) << name << ": " << item->name;
            if (item->isa == Group || item->isa == CheckField || item->isa == MultiEditor)
                look_at(reinterpret_cast<GROUP *>(item), name);
            if (item->isa != Selector) continue;
            for (ITEM *button : members(reinterpret_cast<GROUP *>(item))) {
                click(button);
                GROUP *page = reinterpret_cast<SELECTOR *>(item)->page;
                save_picture((name + " " + page->name).c_str(), "zolpaControl");
                look_at(page, name + " " + page->name);
            }
            return; // the rest is the page
        }
    }
    void look_at(LAYER *layer, const std::string &name)
    {
        send(manager, "check-refresh");
        save_picture(name.c_str(), "zolpaControl");
        look_at(as_group(layer), name);
    }

    MANAGER *manager = send(Manager, "get-stdmgr");
    RealUser user;
    Bar bar;
    LAYER *panel;
};

} // namespace

TEST_F(BarEditor, AnEntryMadeWithTheMouseColoursThePicture)
{
    choose_sample(bar, 4);
    draw(G_TEXTURE);
    EXPECT_TRUE(same(drawn(0.375), {0, 1, 0.5}, 0.05));
    click(find(bar->modify_layer, "modules"));
    auto *table = reinterpret_cast<CBMXCI *>(bar->module);
    user.act(at(table->editor->pure, 0.3) + "click 3");
    user.act(at(table->editor->pure, 0.3) + "mousedown 1 " + at(table->editor->pure, 0.39) +
             "mouseup 1");
    for (int channel : {0, 2})
        user.act(at(table->color_sel->shown[channel]->pure, 0.97) + "click 1");
    save_picture("edited", "zolpaControl");

    ASSERT_EQ(table->icolor_count, 6);
    const ICOLOR entry = table->icolors[2];
    EXPECT_NEAR(entry.value, 0.36, 0.02);
    EXPECT_TRUE(same(drawn(entry.value), {1, 0, 1}, 0.15)); // the picture has followed by itself
}

TEST_F(BarEditor, EveryItemHasAPlace)
{
    look_at(bar->modify_layer, "main");
    click(find(bar->modify_layer, "values"));
    user.act(at(bar->values_editor->pure, 0.3) + "click 3");
    look_at(bar->values_layer, "values");
    send(bar, "change-module");
    for (int mode = 1; mode < bar->module_choice->count; mode++) {
        send(bar, "set-mode", mode);
        look_at(bar->modules_layer, bar->module->isa->name);
    }
    choose_sample(bar, 6);
    MULTIEDITOR *editor = reinterpret_cast<CBMPARTN *>(bar->module)->editor;
    click(editor->pure);
    look_at(bar->modules_layer, "area");
    click(find(editor, "swap mode"));
    click(find(editor, "get-config-menu"));
    look_at(editor->config_layer, "ruler");

    bar->scale_modes = CB_SCALE_MARKS | CB_SCALE_LABELS | CB_SCALE_COLORED_TEXT;
    for (int key = 0; key < sample_count; key++) {
        choose_sample(bar, key);
        draw(key % 2 ? G_PATCH : G_TEXTURE);
        EXPECT_TRUE(same(drawn(0.54), bar.color(0.54), 0.06)) << key;
        save_picture(format("sample %02d", key).c_str(), "zolpaOutput");
    }
}

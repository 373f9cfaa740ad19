// The pages for lights and for the material, and the layer for the material of a scene.
#include "zolpa/menus/appearance.h"

#include "devices/common/device_state.hh"
#include "devices/recording_device.hh"
#include "printed.hh"
#include "widgets/widget_window.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Appearance : public WidgetWindow
{
protected:
    Appearance()
    {
        manager->user_level = 1;
        g_ctl_init_light();
        g_ctl_init_surf();
    }
    void show_page(void (*fill)(GROUP *))
    {
        page = new_item(Group, I_Name, "page", I_Size, 12, 22, I_End);
        fill(page);
        show(page, 12, 22);
    }
    void type_into(void *group, const char *bar, const std::string &text)
    {
        click(spot_in(member(member(group, bar), "input")));
        enter(text);
    }
    LAYER *top_layer() const
    {
        LAYER *layer = menu;
        while (layer->above) layer = layer->above;
        return layer;
    }

    RecordingDevice device;
    GROUP *page;
};

class Lights : public Appearance
{
protected:
    Lights() { show_page(enter_light_buttons); }
    LIGHTSOURCE_DEV light(int number)
    {
        LIGHTSOURCE_DEV record;
        device->lightsource(G_MODE_GET, number, &record);
        return record;
    }
    void press(const char *button) { click(spot_in(member(member(page, "source"), button))); }
    bool is_pressed(const char *button)
    {
        return !reinterpret_cast<BUTTON *>(member(member(page, "source"), button))->state;
    }
};

TEST_F(Lights, ALightIsSwitchedOnColouredTurnedAndMoved)
{
    press("5");
    press("5");
    EXPECT_TRUE(is_pressed("5") && !is_pressed("1") && !is_pressed("on-off"));
    press("on-off");
    type_into(page, "red", "0.8");
    type_into(member(page, "rot"), "y", "90");
    EXPECT_EQ(Vec3(light(3).color), Vec3(0.8, 0, 0));
    EXPECT_NEAR(light(3).direction[0], 1, 1e-12);
    EXPECT_EQ(light(2).direction[2], 1);

    press("position");
    type_into(member(page, "trans"), "x", "-1"); // takes the direction to the origin
    EXPECT_EQ(light(3).type, G_LIGHT_POSITIONAL);
    EXPECT_EQ(light(3).position[0], -1);
    EXPECT_NEAR(length(light(3).direction), 1, 1e-12);
    click("reset");
    EXPECT_EQ(light(3).position[0], 0);
    press("on-off");
    EXPECT_EQ(light(3).type, G_LIGHT_FREE);
}

TEST_F(Lights, TheAmbientLightKeepsItsNumberAndItsKind)
{
    press("0");
    press("direction");
    EXPECT_FALSE(is_pressed("direction"));
    for (int on : {0, 1}) {
        press("on-off");
        EXPECT_EQ(light(1).type, G_LIGHT_AMBIENT);
        EXPECT_EQ(light(1).on, on);
    }
}

TEST_F(Lights, TheIntensityDimsTheDeviceButNotTheSwatches)
{
    type_into(page, "intensity-factor", "0.5");
    EXPECT_EQ(light(1).color[0], 0.25);
    EXPECT_EQ(light(2).color[0], 0.25);
    EXPECT_EQ(member(page, "light1")->color[0], 0.5);
}

TEST_F(Lights, AllLightsAreTakenBackFromTheDevice)
{
    LIGHTSOURCE_DEV last = {G_LIGHT_POSITIONAL, 7, {0, 1, 0}, {1, 2, 3}, {0, 0, 1}, 0};
    device->delete_lightsource(2);
    device->lightsource(G_MODE_SET, MAX_NUMBER_OF_LIGHTS, &last);
    g_ctl_set_lights();
    play();
    EXPECT_TRUE(is_pressed("position") && is_pressed("on-off"));
    EXPECT_EQ(member(page, "light1")->color[1], 1);
    press("on-off");
    EXPECT_EQ(light(MAX_NUMBER_OF_LIGHTS).type, G_LIGHT_FREE);
}

class Surface : public Appearance
{
protected:
    Surface() { show_page(enter_surf_buttons); }
    SUPROP_DEV material() const { return device.attribute<SUPROP_DEV>(G_PATCH_SUPROP); }
    void use_file(const char *button, const std::string &name)
    {
        click(spot_in(member(page, button)));
        enter(name);
    }
    // Answers whether the user saw the message.
    bool fails(const char *button, const std::string &name, const char *message)
    {
        bool told = false;
        click(spot_in(member(page, button)));
        control.later([&] {
            told = control.shows(message);
            control.click("No");
        });
        printed(2, [&] { printed(1, [&] { enter(name); }); });
        return told;
    }
};

TEST_F(Surface, EditsAndResetsTheMaterial)
{
    auto *reset = reinterpret_cast<BUTTON *>(member(page, "reset"));
    EXPECT_EQ(reset->active, INACTIVE);
    type_into(member(page, "diffuse"), "green", "0.9");
    type_into(page, "opacity", "0.5");
    type_into(page, "point-size", "7");
    EXPECT_EQ(material().diffuse[1], 0.9);
    EXPECT_EQ(material().opacity, 0.5);
    click("reset");
    EXPECT_EQ(material().diffuse[1], 0.4);
    EXPECT_EQ(device.attribute<double>(G_POINT_SIZE), 7);
    EXPECT_EQ(reset->active, INACTIVE);
}

TEST_F(Surface, ShowsTheDeviceWithoutChangingIt)
{
    SUPROP_DEV glaring = material();
    glaring.shininess = 100;
    glaring.specular[0] = 2;
    set(device, G_PATCH_SUPROP, glaring);
    g_ctl_set_surfaces();
    EXPECT_EQ(material().shininess, 100);
    EXPECT_EQ(material().specular[0], 2);
}

TEST_F(Surface, ColoursHaveLayersAndAreInverted)
{
    set(device, G_BACKGROUND_COLOR, Vec3(0, 0, 0.25));
    click("background");
    type_into(top_layer(), "red", "0.5");
    click("dismiss");
    EXPECT_EQ(top_layer(), menu);
    click("invert");
    EXPECT_EQ(device.attribute<Vec3>(G_BACKGROUND_COLOR), Vec3(0.5, 1, 0.75));
}

TEST_F(Surface, MaterialFilesComeBackOrChangeNothing)
{
    type_into(member(page, "emission"), "blue", "0.3");
    use_file("write pr", "glow.pr");
    click("reset");
    std::filesystem::copy_file("glow.pr", "cut.pr");
    std::filesystem::resize_file("cut.pr", std::filesystem::file_size("cut.pr") - 40);
    std::ofstream("text.pr") << "no material at all";
    EXPECT_TRUE(fails("read pr", "cut.pr", "Error reading suprop."));
    EXPECT_TRUE(fails("read pr", "text.pr", "Error opening file."));
    EXPECT_EQ(material().opacity, 1);
    EXPECT_EQ(material().emission[2], 0);
    use_file("read pr", "glow.pr");
    EXPECT_EQ(material().emission[2], 0.3);
    EXPECT_EQ(device.attribute<double>(G_POINT_SIZE), 4);
    EXPECT_TRUE(fails("write pr", "missing/new.pr", "Error opening file."));

    const auto size = std::filesystem::file_size("glow.pr");
    click(spot_in(member(page, "write pr")));
    control.later([&] { control.click("Yes"); });
    control.later([&] { control.click("No"); });
    {
        FullDisk full(40);
        enter("glow.pr");
    }
    EXPECT_TRUE(control.steps.empty());
    EXPECT_EQ(std::filesystem::file_size("glow.pr"), size);
}

class SceneMaterial : public Appearance
{
protected:
    SceneMaterial()
    {
        INTERACTIVE *opener = send(Button, "new-instance", "count", client, "opener");
        go_to(first);
        g_create_scene_suprop_layer(show(opener, 3, 1));
        layer = top_layer();
        send(layer, "set-pref-pos", 0.0, 13.0);
        play();
    }
    ~SceneMaterial() override
    {
        for (SCENE *scene : {first, second})
            if (scene) send(scene, "delete");
    }
    void go_to(void *object)
    {
        watch(manager->current, static_cast<INSTANCE *>(object));
        if (layer) send(layer, "update-suprop-layer", object);
        play();
    }
    void press(const char *button)
    {
        send(manager, "pop-layer", layer);
        click(spot_in(member(layer, button)));
    }

    SCENE *first = send(Scene, "new-instance", "first");
    SCENE *second = send(Scene, "new-instance", "second");
    LAYER *layer = nullptr;
};

TEST_F(SceneMaterial, EditsSwitchOnWhatTheyNeedAndKeepTheRest)
{
    EXPECT_STREQ(layer->label, "first: no Suprop");
    press("diffuse");
    type_into(top_layer(), "red", "1");
    ASSERT_TRUE(first->suprop);
    EXPECT_EQ(first->suprop->enable, SUPROP_MATERIAL);
    set(device, G_LINE_COLOR, Vec3(0, 1, 0));
    press("linecolor");
    press("Ps");
    EXPECT_EQ(first->suprop->enable, SUPROP_MATERIAL | SUPROP_LINE_COLOR | SUPROP_POINT_SIZE);
    EXPECT_EQ(Vec3(first->suprop->line_color), Vec3(0, 1, 0));
    EXPECT_EQ(Vec3(first->suprop->suprop_dev.diffuse), Vec3(1, 0.4, 0.4));
    press("to-global");
    EXPECT_EQ(device.attribute<SUPROP_DEV>(G_PATCH_SUPROP).diffuse[0], 1);
    press("reset");
    EXPECT_EQ(first->suprop, nullptr);
}

TEST_F(SceneMaterial, OpenSelectorsFollowTheSceneOnShow)
{
    send(second, "store-suprop");
    press("ambient");
    LAYER *colors = top_layer();
    go_to(second);
    type_into(colors, "blue", "0.1");
    EXPECT_EQ(second->suprop->suprop_dev.ambient[2], 0.1);
    EXPECT_EQ(first->suprop->suprop_dev.ambient[2], 0.5);

    press("special");
    send(std::exchange(second, nullptr), "delete");
    COLOR_SEL *selector = send(colors, "get-entry", nullptr, Color_Sel);
    EXPECT_EQ(selector->variable, nullptr);
    go_to(client);
    EXPECT_STREQ(layer->label, "Suprop: no scene");
}

TEST_F(SceneMaterial, GoesFromSceneToSceneInAFile)
{
    press("special");
    type_into(top_layer(), "point-size", "9");
    press("write pr");
    enter("dots.pr");
    go_to(second);
    std::ofstream("bad.pr") << "ZOLPA, but no more";
    press("read pr");
    control.later([&] { control.click("No"); });
    printed(1, [&] { enter("bad.pr"); });
    EXPECT_EQ(second->suprop, nullptr);
    press("read pr");
    enter("dots.pr");
    ASSERT_TRUE(second->suprop);
    EXPECT_EQ(second->suprop->point_size, 9);
    EXPECT_EQ(second->suprop->enable, SUPROP_MATERIAL | SUPROP_POINT_SIZE);
}

} // namespace

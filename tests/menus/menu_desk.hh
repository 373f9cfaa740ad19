// The standard menu without windows, used item by item: the test is inside the main loop, as it
// were.
#pragma once

#include "manager/desk.hh"
#include "zolpa/scene/time_series.h"
#include "zolpa/triang/triang.h"
#include "zolpa/widgets/lists.h"

namespace zl::test
{

class MenuDesk : public Desk
{
protected:
    MenuDesk()
    {
        g_ctl_handle_finish_button = 1;
        show_page("manag");
    }

    // The manager takes the caller's reference.
    void begin_with(void *object)
    {
        while (manager->instances) send(manager, "pop-instance");
        send(manager, "push-instance", object, ' ');
        send(object, "delete");
        send(manager, "recalc-cross");
    }

    // Scenes of these names, each with a triangle named by the small letter.
    static SCENE *new_chain(std::string_view names)
    {
        if (names.empty()) return nullptr;
        SCENE *scene = send(Scene, "new-instance", std::string(1, names[0]).c_str());
        scene->object = (INSTANCE *)new_triangle(std::string(1, char(tolower(names[0]))).c_str());
        scene->next_scene = new_chain(names.substr(1));
        return scene;
    }
    static TRIANG2D *new_triangle(const char *name, double size = 1)
    {
        TRIANG2D *mesh = send(Triang2d, "new-instance", name);
        send(mesh, "list-alloc", 3, 1);
        for (int i = 0; i < 3; i++) {
            mesh->x[i] = size * (i == 1), mesh->y[i] = size * (i == 2), mesh->z[i] = 0;
            mesh->vertex[0][i] = i;
        }
        mesh->number_of_points = 3;
        mesh->number_of_elements = 1;
        return mesh;
    }

    // "A(a) B(b)": a chain with its objects.
    static std::string describe(const void *object)
    {
        auto *scene = static_cast<const SCENE *>(object);
        if (!g_has_superclass(scene, Scene)) return scene ? scene->name : "";
        const std::string rest = describe(scene->next_scene);
        return scene->name + ("(" + describe(scene->object) + ")") +
               (rest.empty() ? "" : " " + rest);
    }
    std::string tree() const
    {
        const INSTANCE_NODE *root = manager->instances;
        while (root->next) root = root->next;
        return describe(root->object);
    }

    // Opens the list of a button and confirms a text.
    XLIST *open_list(const std::string &path)
    {
        EXPECT_TRUE(click_at(path));
        return reinterpret_cast<XLIST *>(item_at<BUTTON>(path)->target);
    }
    static void confirm(XLIST *list, const std::string &text)
    {
        if (standard_manager->key_active) send(standard_manager->key_active, "cancel-action");
        strcpy(list->choice, text.c_str());
        send(list, "chose-ready");
    }

    bool shows_line(const std::string &start)
    {
        send(manager, "check-refresh");
        return std::ranges::any_of(control.texts(), [&](auto &t) { return t.starts_with(start); });
    }
    // An information box is open, and is closed now.
    void expect_note(const std::string &text)
    {
        EXPECT_TRUE(shows_line(text)) << text;
        send(item_at("/infobox"), "remove");
    }
    // The next message box gets this answer.
    void expect_box(const std::string &text, const char *answer)
    {
        control.later([=, this] {
            EXPECT_TRUE(shows_line(text)) << text;
            control.click(answer);
            control.events.push_back({}); // the next step is not for this box
        });
    }
    void TearDown() override { EXPECT_TRUE(control.steps.empty()) << "a box has not come"; }
};

} // namespace zl::test

// A manager without windows that draws one display method, so that a test can use its panel.
//
//     draw(square.mesh, "shrink-disp");
//     set_control("shrink-factor", 0.5); // until the end of the test
//     draw(square.mesh, "shrink-disp", G_GRID);
//     EXPECT_NEAR(picture().length(), ...);
#pragma once

#include "kernel/objects/sending.hh"
#include "manager/desk.hh"
#include "zolpa/widgets.h"

namespace zl::test
{

class DisplayDesk : public Desk
{
protected:
    ~DisplayDesk() override
    {
        for (auto undo = undos.rbegin(); undo != undos.rend(); ++undo) (*undo)();
    }

    RecordingDevice &picture() { return device; }

    // Answers whether the method succeeded. It must leave the device as it found it.
    bool draw(void *object, const char *method, int mode = G_PATCH)
    {
        bool succeeded = false;
        size_t patches = 0, lines = 0, texts = 0;
        display = [&] {
            picture()->grid_patch = mode;
            RecordingDevice::Settings before = picture().state();
            succeeded = bool(send_stored(object, method));
            RecordingDevice::Settings after = picture().state();
            if (!strcmp(method, "set-inter-disp")) // its view stays: picks have to meet it
                before["matrix 1"] = after["matrix 1"];
            EXPECT_EQ(before, after) << method;
            patches = picture().patches.size();
            lines = picture().lines.size();
            texts = picture().texts.size();
        };
        picture().forget();
        send(manager, "set-current-object", actor);
        g_ctl_draw_procedure(manager);
        display = [] {};
        picture().patches.resize(patches); // without the colour bars, which are drawn last
        picture().lines.resize(lines);
        picture().texts.resize(texts);
        return succeeded;
    }

    // The control of that name in the panels on show, or NULL.
    ITEM *control_named(const char *name) const
    {
        for (char page : {'0', '1', '2', '3', '4', '5'}) // a panel that finds no room moves on
            if (ITEM *group = item_at(std::string("/main/opts/opt-") + page))
                if (ITEM *item = send(group, "get-entry-by-name", name, 10)) return item;
        return nullptr;
    }

    // Of a check box, ruler or slider.
    void set_control(const char *name, double value)
    {
        ITEM *item = control_named(name);
        ASSERT_TRUE(item) << name;
        VHDL handler = g_has_superclass(item, Bar1d)
                           ? *reinterpret_cast<BAR1D *>(item)->vhdl
                           : VHDL{reinterpret_cast<CHECKBOX *>(item)->variable, dfInt, nullptr, 0};
        undos.push_back([handler, old = g_vhdl_get_double(&handler)]() mutable {
            g_vhdl_set_double(&handler, old);
        });
        g_vhdl_set_double(&handler, value);
    }

private:
    std::vector<std::function<void()>> undos;
};

} // namespace zl::test

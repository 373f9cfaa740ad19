// A user who tries out all that is new on the desk: he presses each button, moves each ruler, types
// into each field, also in the layers that open on the way, and answers every question.
//
//     ThoroughUser user(control); // knows what is there now
//     user.try_all_of([] { g_project_add("clock"); });
#pragma once

#include <algorithm>
#include <map>
#include <set>

#include "kernel/objects/class_tree.hh"
#include "manager/items/members.hh"
#include "manager/main_loop/main_loop.hh"
#include "manager/recording_control.hh"
#include "manager/standard.hh"
#include "menus/menu.hh"
#include "zolpa/widgets.h"

namespace zl::test
{

class ThoroughUser
{
public:
    explicit ThoroughUser(RecordingControl &control) : control(control)
    {
        for (CLASS *isa : class_and_subclasses(Item))
            for (INSTANCE *item = isa->first_instance; item; item = item->next)
                known.insert(reinterpret_cast<ITEM *>(item));
        for (int i = 0; i < 6; i++)
            pages.push_back(item_at("/main/opts/opt-row/opt-" + std::to_string(i)));
    }

    // Also knows what is in sight now.
    void look_around()
    {
        for (const Control &each : controls()) known.insert(each.item);
    }

    // Answers how many controls `begin` has brought.
    int try_all_of(std::function<void()> begin)
    {
        outermost = zolpa_stack;
        control.later(std::move(begin));
        go_on();
        g_ctl_handle_finish_button = 1;
        CTL_EVENT event;
        while (!control.steps.empty() || !control.events.empty())
            if (next_event(standard_manager, &event, true))
                g_manager_dispatch_event(standard_manager, &event);
        g_ctl_handle_finish_button = 1;
        return int(tried.size());
    }

    std::function<void()> prepare = [] {}; // before each control, unless somebody waits

private:
    struct Control {
        ITEM *item;
        std::string path;
        double left = 0, bottom = 0, right = 0, top = 0;
    };

    // All that can be used at the moment, topmost layer first.
    static std::vector<Control> controls()
    {
        std::vector<Control> found;
        LAYER *layer = standard_manager->menu;
        while (layer && layer->above) layer = layer->above;
        for (; layer; layer = layer->below)
            if (g_layer_is_visible(layer)) collect(as_group(layer), layer->name, found);
        return found;
    }
    static void collect(const GROUP *group, const std::string &path, std::vector<Control> &found)
    {
        int number = 0;
        for (ITEM *member : members(group)) {
            Control here = {member, path + "/" + std::to_string(number++) + " " + member->name};
            if (!g_user_level_match(member, standard_manager)) continue;
            if (g_has_superclass(member, Group))
                collect(reinterpret_cast<GROUP *>(member), here.path, found);
            else if (g_has_superclass(member, Interactive) && can_be_used(here))
                found.push_back(here);
        }
    }
    static bool can_be_used(Control &control)
    {
        auto &[item, path, left, bottom, right, top] = control;
        int state;
        const LAYER *layer = g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
        return state == ACTIVE && g_has_to_be_drawn(item) &&
               send(standard_manager, "get-layer", (left + right) / 2, (bottom + top) / 2) == layer;
    }

    // One thing at a time: the next control, and behind the last one that is in sight, what hides
    // others.
    void act()
    {
        control.forget();
        const std::vector<Control> all = controls();
        for (const Control &each : all)
            if (!known.contains(each.item) && !tried[each.path]++) return use(each);
        if (zolpa_stack != outermost) return insist(all);
        for (LAYER *layer = standard_manager->menu->above; layer; layer = layer->above)
            if (g_layer_is_visible(layer) && closed.insert(layer).second) {
                send(layer, "hide");
                return go_on();
            }
        if (page == pages.size()) return;
        Control button = {pages[page++], "page"};
        can_be_used(button) ? use(button) : act();
    }

    // Somebody waits for an answer that has been given before, or for another mouse button.
    void insist(const std::vector<Control> &all)
    {
        if (all.empty() || ++answers % 3 == 0)
            control.click(1, 1, answers % 2 ? EV_BUTTON2 : EV_BUTTON3);
        else
            return use(all[answers % all.size()]);
        go_on();
    }

    void use(const Control &chosen)
    {
        const auto &[item, path, left, bottom, right, top] = chosen;
        const double x = (left + right) / 2, y = (bottom + top) / 2;
        if (zolpa_stack == outermost) prepare();
        control.click(x, y);
        if (g_has_superclass(item, Input)) {
            control.later([this] {
                if (!standard_manager->key_active) return;
                control.type("1");
                control.key(KEY_RETURN);
            });
        } else if (!g_has_superclass(item, Button) && !g_has_superclass(item, PureList)) {
            control.drag(x, y, left + 0.1, y);
            control.click(right - 0.1, y);
        }
        go_on();
    }

    // Loops that serve the user while there is anything to serve come to their end before.
    void go_on()
    {
        control.events.push_back({});
        control.later([this] { act(); });
    }

    RecordingControl &control;
    std::set<const ITEM *> known;
    std::map<std::string, int> tried;
    std::set<const LAYER *> closed;
    const CALL_FRAME *outermost = nullptr;
    std::vector<ITEM *> pages; // the buttons of the options
    size_t page = 0;
    int answers = 0;
};

} // namespace zl::test

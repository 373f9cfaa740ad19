// A user who does anything at all: clicks with every button and key, drags, types, resizes.
#pragma once

#include <random>

#include "manager/items/members.hh"
#include "manager/recording_control.hh"
#include "manager/standard.hh"

namespace zl::test
{

class RandomUser
{
public:
    RandomUser(RecordingControl &control, unsigned seed) : control(control), random(seed) {}

    // Does something, and goes on when that is done.
    void act(int events)
    {
        prepare();
        for (control.forget(); control.events.empty();) do_something();
        const int left = events - int(control.events.size());
        if (left > 0) control.later([this, left] { act(left); });
    }

    std::function<void()> prepare = [] {}; // before each action

private:
    int below(int end) { return std::uniform_int_distribution(0, end - 1)(random); }
    double between(double low, double high)
    {
        return std::uniform_real_distribution(low, high)(random);
    }

    void do_something()
    {
        static constexpr int buttons[] = {EV_BUTTON1, EV_BUTTON1, EV_BUTTON1, EV_BUTTON1,
                                          EV_BUTTON2, EV_BUTTON3, EV_BUTTON4, EV_BUTTON5};
        static constexpr int keys[] = {EV_SHIFT, EV_CONTROL, EV_ALT, EV_SHIFT | EV_CONTROL};
        const int button = buttons[below(8)];
        control.modifiers = below(6) ? 0 : keys[below(4)];
        choose_place();
        switch (below(12)) {
        case 0:
        case 1:
            control.press(x, y, button);
            control.hold(below(3));
            control.press(x, y, buttons[below(8)]); // a second one
            choose_place();
            return control.release(x, y);
        case 2:
        case 3:
            control.press(x, y, button);
            for (int way = below(5); way > 0; way--)
                control.move(x + between(-3, 3), y + between(-3, 3));
            return control.release();
        case 4:
            return control.type({char(' ' + below(95)), char('0' + below(10))});
        case 5:
            return control.key(below(KEY_F12 + 1));
        case 6:
            return below(4) ? control.key(KEY_RETURN)
                            : control.resize(between(1, 30), between(1, 40));
        case 7:
            return control.expose({{x, y, x + 3, y + 2}, {0, 0, 1, 9}});
        }
        control.click(x, y, button);
    }

    // Most of the time this is in an item that can be used.
    void choose_place()
    {
        x = between(-1, control.size[0] + 1);
        y = between(-1, control.size[1] + 1);
        if (!below(4)) return;
        std::vector<ITEM *> items;
        for (LAYER *layer = standard_manager->menu; layer; layer = layer->above)
            collect(reinterpret_cast<GROUP *>(layer), items);
        for (int attempt = 0; attempt < 9 && !items.empty(); attempt++) {
            double left, bottom, right, top;
            int state;
            g_get_abs_pos(items[below(int(items.size()))], &left, &bottom, &right, &top, &state);
            x = between(left, right);
            y = between(top, bottom);
            LAYER *layer = send(standard_manager, "get-layer", x, y);
            if (layer && layer->active == ACTIVE) break;
        }
    }
    static void collect(const GROUP *group, std::vector<ITEM *> &items)
    {
        for (ITEM *member : members(group))
            if (g_has_superclass(member, Group))
                collect(reinterpret_cast<GROUP *>(member), items);
            else if (g_has_to_be_drawn(member))
                items.push_back(member);
    }

    RecordingControl &control;
    std::mt19937 random;
    double x = 0, y = 0;
};

} // namespace zl::test

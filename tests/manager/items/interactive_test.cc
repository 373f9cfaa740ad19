// What a click sends, what is updated and drawn afterwards, and what remains when the objects that
// an item knows are freed before it.
#include <gtest/gtest.h>

#include "manager/panel.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

// Keeps what it was sent last, and by whom.
struct TARGET {
    INSTANCE_FIELDS
    char heard;
    void *sender;
};
ZL_CLASS(Target, Root, TARGET);

static void *hear(char letter, void *sender)
{
    Self<TARGET> self(on_instance);
    self->heard = letter;
    self->sender = sender;
    return self.done();
}
extern "C" void *target_plain(void *sender)
{
    return hear('p', sender);
}
ZL_METHOD(Target, "plain", target_plain, 0);
extern "C" void *target_shifted(void *sender)
{
    return hear('s', sender);
}
ZL_METHOD(Target, "shifted", target_shifted, 0);
extern "C" void *target_right()
{
    return hear('r', nullptr);
} // doesn't want to know the sender
ZL_METHOD(Target, "right", target_right, 0);

namespace
{

class Clicks : public Panel
{
protected:
    Clicks()
    {
        group = add<GROUP>(layer, Group, "group", 12, 5);
        item = add_probe(group, "item");
        target = send(Target, "new-instance", "target");
        send(item, "set-method", "plain");
        send(item, "set-instance", target);
    }
    ~Clicks() override
    {
        if (target) send(target, "delete");
    }
    GROUP *group;
    PROBE *item;
    TARGET *target;
};

TEST_F(Clicks, ButtonAndModifiersChooseTheMethod)
{
    send(item, "set-nstd-method", int(EV_BUTTON1), int(EV_SHIFT), "shifted");
    send(item, "set-nstd-method", int(EV_BUTTON3), 0, "right");
    send(item, "set-nstd-rflag", int(EV_BUTTON3), 0, 2);
    send(item, "set-nstd-rflag", int(EV_BUTTON4), 0, 1); // without a method
    struct {
        int button, modifiers;
        char heard;
        int redraws;
    } cases[] = {
        {EV_BUTTON1, 0, 'p', 1},    {EV_BUTTON1, EV_LOCK, 'p', 1}, {EV_BUTTON1, EV_SHIFT, 's', 0},
        {EV_BUTTON1, EV_ALT, 0, 1}, {EV_BUTTON3, 0, 'r', 2},       {EV_BUTTON3, EV_SHIFT, 0, 1},
        {EV_BUTTON4, 0, 0, 1},
    };
    for (auto &click : cases) {
        CTL_EVENT event = {};
        event.code = click.button;
        event.state = click.modifiers;
        target->heard = 0;
        manager->redraws = 0;
        EXPECT_EQ(bool(send(item, "is-valid-event", &event)), click.heard != 0);
        EXPECT_EQ(send(item, "default-action", &event), item);
        send(item, "use-redraw-flag", &event);
        EXPECT_EQ(target->heard, click.heard);
        EXPECT_EQ(manager->redraws, click.redraws) << click.button << " " << click.modifiers;
    }
    send(item, "default-action", nullptr);
    EXPECT_EQ(target->sender, item);
    send(item, "set-nstd-method", int(EV_BUTTON3), 0, nullptr);
    EXPECT_EQ(reported([&] { send(item, "set-nstd-method", int(EV_BUTTON3), 0, nullptr); }),
              "interactive_set_nstd_method: method not found");
}

TEST_F(Clicks, GroupsForbidOrChangeTheRedraw)
{
    struct {
        int item, group, layer, redraws;
    } cases[] = {{1, 1, 1, 1}, {1, 0, 1, 0}, {1, 2, 1, 2},
                 {0, 2, 1, 0}, {1, 2, 0, 0}, {2, 1, 1, 2}};
    for (auto &flags : cases) {
        send(layer, "set-redraw-flag", flags.layer);
        send(group, "set-redraw-flag", flags.group);
        send(item, "set-redraw-flag", flags.item);
        manager->redraws = 0;
        send(item, "use-redraw-flag", nullptr);
        EXPECT_EQ(manager->redraws, flags.redraws);
    }
}

TEST_F(Clicks, ActiveOnlyWithAllGroupsAround)
{
    auto is_active = [&] { return *static_cast<const int *>(send(item, "is-active")); };
    EXPECT_EQ(is_active(), 1);
    send(group, "set", int(INACTIVE));
    EXPECT_EQ(is_active(), 0);
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(reinterpret_cast<ITEM *>(item), &left, &bottom, &right, &top, &state);
    EXPECT_EQ(state, INACTIVE);
    send(group, "switch");
    group->user_level = 1;
    EXPECT_EQ(is_active(), 0);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(item, "set", 3)); }),
              "interactive_set: set ACTIVE or INACTIVE");
}

TEST_F(Clicks, SideEffectsFollowTheAction)
{
    PROBE *first = add_probe(group, "first"), *second = add_probe(group, "second");
    for (PROBE *effect : {first, second, first}) send(item, "add-side-effect", effect);
    EXPECT_FALSE(send(item, "add-side-effect", item));
    send(item, "perform-action");
    EXPECT_EQ(target->heard, 'p');
    EXPECT_EQ(first->updates, 2);
    EXPECT_EQ(second->updates, 1);
    send(item, "remove-side-effect", first); // one of two: it comes first
    send(item, "remove-side-effect", first);
    send(item, "perform-action");
    EXPECT_EQ(first->updates, 2);
    EXPECT_EQ(second->updates, 2);
}

// Item, target, side effect and layer know each other and end in every order.
TEST_F(Clicks, PointersEndWithTheirObjects)
{
    for (int order = 0; order < 24; order++) {
        std::vector<int> sequence = {0, 1, 2, 3};
        for (int i = 0; i < order; i++) std::next_permutation(sequence.begin(), sequence.end());
        PROBE *button = send(Probe, "new-instance", "button");
        void *objects[] = {button, send(Target, "new-instance", "t"),
                           send(Probe, "new-instance", "effect"), new_layer("popup", 0, 0, 2, 2)};
        send(button, "set-method", "plain");
        send(button, "set-instance", objects[1]);
        for (int twice = 0; twice < 2; twice++) send(button, "add-side-effect", objects[2]);
        send(button, "layer-list-add", objects[3]);
        manager->mouse_active = reinterpret_cast<ITEM *>(button);
        bool alive = true;
        for (int which : sequence) {
            if (which == 3) send(objects[3], "delete"); // the reference of the button's list
            if (which != 3 || alive) send(objects[which], "delete");
            alive = alive && which != 0;
            std::string complaints;
            if (alive) complaints = printed(2, [&] { send(button, "perform-action"); });
            EXPECT_EQ(complaints, "");
        }
        EXPECT_EQ(manager->mouse_active, nullptr);
    }
}

TEST_F(Clicks, LayersBelongToOneItem)
{
    LAYER *popup = new_layer("popup", 0, 0, 2, 2);
    PROBE *other = add_probe(group, "other");
    send(item, "layer-list-add", popup);
    EXPECT_EQ(send(item, "layer-list-contains", popup), popup);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(other, "layer-list-add", popup)); }),
              "layer can only belong to one interactive");
    send(item, "send-to-layers", "switch");
    EXPECT_EQ(popup->active, INACTIVE);
    send(item, "layer-list-remove", popup);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(item, "layer-list-remove", popup)); }),
              "error in interactive_layer_list_remove: delete layer is not a member of the list");
    send(popup, "delete");
}

} // namespace

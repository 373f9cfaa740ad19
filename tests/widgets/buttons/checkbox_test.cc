// Check boxes show and switch the client's flags, alone and in fields.
#include "printed.hh"
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets/checkbox.h"

using namespace zl;
using namespace zl::test;

class CheckboxTest : public ClickedPanel
{
protected:
    // The boxes a, b, c have the bits 1, 2, 4.
    CHECKFIELD *add_field(int mode)
    {
        CHECKFIELD *field = send(CheckField, "new-instance", "field", &bits);
        send(field, "set-pref-size", 12.0, 3.0);
        send(field, "set-mask-mode", mode);
        for (int i = 0; i < 3; i++)
            boxes[i] =
                send(field, "new-checkbox", std::string(1, char('a' + i)).c_str(), 1 << i, nullptr);
        send(layer, "add-inter", field);
        show();
        return field;
    }
    void click_box(int i) { click(boxes[i], std::string(1, char('a' + i))); }

    int bits = 0;
    CHECKBOX *boxes[3];
};

TEST_F(CheckboxTest, SwitchesItsVariable)
{
    int flag = 0;
    CHECKBOX *box = send(Checkbox, "new-instance", "shadows", &flag);
    send(box, "set-method", "count");
    send(box, "set-instance", target);
    send(layer, "add-inter", box);
    show();
    click(box, "shadows");
    EXPECT_EQ(flag, 1);
    EXPECT_EQ(box->state, 1);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, nullptr);
    click(box, "shadows");
    EXPECT_EQ(flag, 0);

    send(box, "set-variable", nullptr);
    control.click("shadows");
    EXPECT_EQ(reported([&] { play(box); }), "checkbox_set_flag: the_flag == NULL");
    EXPECT_EQ(box->state, 1);
}

TEST_F(CheckboxTest, FieldsMayExcludeOthers)
{
    add_field(CHECK_EXCLUSIVE);
    const std::pair<int, int> clicks[] = {{0, 1}, {2, 4}, {2, 4}, {1, 2}};
    for (auto [box, expected] : clicks) {
        click_box(box);
        EXPECT_EQ(bits, expected) << "after box " << box;
    }
}

TEST_F(CheckboxTest, FieldsMayLetThemIndependent)
{
    CHECKFIELD *field = add_field(CHECK_INDEPENDENT);
    click_box(0);
    click_box(2);
    EXPECT_EQ(bits, 5);
    int *on = send(field, "get-bitfield");
    EXPECT_EQ(*on, 5);
    // b switches a on and c off whenever it is switched on.
    send(boxes[1], "set-dependency-masks", 2, 1, -1, 0);
    bits = 4;
    click_box(1);
    EXPECT_EQ(bits, 3);
    click_box(1);
    EXPECT_EQ(bits, 1);
}

TEST_F(CheckboxTest, FieldsRotateTheirMasks)
{
    CHECKFIELD *field = add_field(CHECK_AS_FIELD);
    send(field, "set-dependency-masks", 1, 2, 3, int(0x80000000));
    CHECKBOX *box = send(field, "new-checkbox", "d", 24, nullptr);
    EXPECT_EQ(box->dependencies[0], 8 | 24);
    EXPECT_EQ(box->dependencies[1], 16);
    EXPECT_EQ(box->dependencies[3], 4);
}

TEST_F(CheckboxTest, FieldsGiveEveryBitOnce)
{
    CHECKFIELD *field = add_field(CHECK_INDEPENDENT);
    auto refused = [&](int mask) {
        return reported([&] { EXPECT_FALSE(send(field, "new-checkbox", "x", mask, nullptr)); });
    };
    EXPECT_EQ(refused(0), "Checkfield-index out of range.");
    EXPECT_EQ(refused(12), "Checkfield-index already in use.");
    send(field, "remove-inter", boxes[1]);
    int *free_mask = send(field, "get-free-mask");
    EXPECT_EQ(*free_mask, 2);
    field->used_bits = -1;
    EXPECT_FALSE(send(field, "get-free-mask"));

    send(layer, "remove-inter", field);
    send(field, "delete");
    int flag = 1;
    send(boxes[1], "get-flag", &flag);
    EXPECT_EQ(flag, 0) << "its field is gone";
    send(boxes[1], "delete");
}

// CheckField, a group of check boxes over the bits of one word, which may depend on each other:
// boxes that exclude each other, or one that switches several others on.
#include <bit>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "widgets/buttons/checkbox.hh"
#include "widgets/face.hh"

using namespace zl;

ZL_CLASS(CheckField, Group, CHECKFIELD);

namespace
{

CHECKBOX *as_box(ITEM *item)
{
    return g_has_superclass(item, Checkbox) ? reinterpret_cast<CHECKBOX *>(item) : nullptr;
}

int rotated(int mask, int places)
{
    return static_cast<int>(std::rotl(static_cast<unsigned>(mask), places));
}

void set_dependencies(const CHECKFIELD *field, CHECKBOX *box, int mask)
{
    const int *masks = field->dependencies;
    int lowest = std::countr_zero(static_cast<unsigned>(mask));
    switch (field->mask_mode) {
    case CHECK_AS_FIELD:
        send(box, "set-dependency-masks", rotated(masks[0], lowest), rotated(masks[1], lowest),
             rotated(masks[2], lowest), rotated(masks[3], lowest));
        break;
    case CHECK_EXCLUSIVE:
        send(box, "set-dependency-masks", mask, 0, ~mask, mask);
        break;
    case CHECK_INDEPENDENT:
        send(box, "set-dependency-masks", -1, 0, -1, 0);
        break;
    }
    box->dependencies[0] |= mask; // what was switched on stays on
}

} // namespace

/// Makes a field whose boxes switch the bits of an int of the client.
extern "C" void *checkfield_new_instance(const char *name, int *bit_field)
{
    ZL_RECEIVER(CLASS, on_class);
    CHECKFIELD *field = send(self, "^new-instance", name);
    if (!field) return self.done(nullptr);
    field->bit_field = bit_field;
    field->mask_mode = CHECK_INDEPENDENT;
    set_masks(field->dependencies, -1, 0, -1, 0);
    return self.done(field);
}
ZL_METHOD(CheckField, "new-instance", checkfield_new_instance, 0);

extern "C" void *checkfield_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, nullptr));
}
ZL_METHOD(CheckField, "new-item", checkfield_new_item, 0);

/// Binds the field to another int.
extern "C" void *checkfield_set_variable(int *bit_field)
{
    ZL_RECEIVER(CHECKFIELD);
    self->bit_field = bit_field;
    send(self, "update");
    return self.done();
}
ZL_METHOD(CheckField, "set-variable", checkfield_set_variable, 0);

/// The masks that new boxes get with CHECK_AS_FIELD, each rotated to the lowest bit of the box: see
/// CHECK_MASKS.
extern "C" void *checkfield_set_dependency_masks(int on_1, int on_2, int off_1, int off_2)
{
    ZL_RECEIVER(CHECKFIELD);
    set_masks(self->dependencies, on_1, on_2, off_1, off_2);
    return self.done();
}
ZL_METHOD(CheckField, "set-dependency-masks", checkfield_set_dependency_masks, 0);

/// How boxes that are added from now on depend on each other: CHECK_AS_FIELD, CHECK_EXCLUSIVE (one
/// of them is always on) or CHECK_INDEPENDENT.
extern "C" void *checkfield_set_mask_mode(int mode)
{
    ZL_RECEIVER(CHECKFIELD);
    self->mask_mode = mode;
    return self.done();
}
ZL_METHOD(CheckField, "set-mask-mode", checkfield_set_mask_mode, 0);

// ---- boxes come and go

/// Adds a box for the bits of a mask that no other box of the field has. NULL when that fails.
extern "C" void *checkfield_insert_checkbox(CHECKBOX *box, int mask)
{
    ZL_RECEIVER(CHECKFIELD);
    if (!mask) return self.fail("Checkfield-index out of range.");
    if (mask & self->used_bits) return self.fail("Checkfield-index already in use.");
    if (!box) return self.fail("checkfield_insert_checkbox: checkbox_new_instance failed");
    if (self->mask_mode < CHECK_AS_FIELD || self->mask_mode > CHECK_INDEPENDENT)
        return self.fail("checkfield_new_checkbox: invalid mask_mode");
    self->used_bits |= mask;
    if (!box->variable) watch(box->owner, self);
    send(box, "set-mask", mask);
    set_dependencies(self, box, mask);
    send(box, "set-action", "checkfield-action");
    send(self, "add-inter", box);
    return self.done();
}
ZL_METHOD(CheckField, "insert-checkbox", checkfield_insert_checkbox, 0);

/// Makes a box and adds it. With a variable of its own it leaves the field's int alone. Returns the
/// box, or NULL.
extern "C" void *checkfield_new_checkbox(const char *label, int mask, int *variable)
{
    ZL_RECEIVER(CHECKFIELD);
    CHECKBOX *box = send(Checkbox, "new-instance", label, variable);
    if (send(self, "insert-checkbox", box, mask)) return self.done(box);
    if (box) send(box, "delete");
    return self.done(nullptr);
}
ZL_METHOD(CheckField, "new-checkbox", checkfield_new_checkbox, 0);

extern "C" void *checkfield_remove_inter(ITEM *item)
{
    ZL_RECEIVER(CHECKFIELD);
    const CHECKBOX *box = as_box(item);
    if (box && box->owner == self) self->used_bits &= ~box->mask;
    return self.done(send(self, "^remove-inter", item));
}
ZL_METHOD(CheckField, "remove-inter", checkfield_remove_inter, 0);

// ---- bits. These two answer a pointer to the result, which the next call overwrites.

/// Returns the address of the lowest bit that no box uses, or NULL. The next call overwrites it.
extern "C" void *checkfield_get_free_mask()
{
    ZL_RECEIVER(CHECKFIELD);
    static int free_mask;
    unsigned unused = ~static_cast<unsigned>(self->used_bits);
    free_mask = static_cast<int>(unused & -unused);
    return self.done(free_mask ? &free_mask : nullptr);
}
ZL_METHOD(CheckField, "get-free-mask", checkfield_get_free_mask, 0);

/// Returns the address of the masks of all boxes that are on. The next call overwrites it.
extern "C" void *checkfield_get_bitfield()
{
    ZL_RECEIVER(CHECKFIELD);
    static int bits;
    bits = 0;
    for (ITEM *member : members(as_group(self)))
        if (const CHECKBOX *box = as_box(member); box && is_on(box)) bits |= box->mask;
    return self.done(&bits);
}
ZL_METHOD(CheckField, "get-bitfield", checkfield_get_bitfield, 0);

/// Switches the boxes as two masks say, see CHECK_MASKS, and performs the action of the field.
extern "C" void *checkfield_check_boxes(int first, int second, const CTL_EVENT *event)
{
    ZL_RECEIVER(CHECKFIELD);
    for (ITEM *member : members(as_group(self))) {
        const CHECKBOX *box = as_box(member);
        if (!box || !box->mask) continue;
        bool in_first = box->mask & first, in_second = box->mask & second;
        if (in_second)
            send(member, in_first ? "switch-flag" : "switch-on");
        else if (!in_first)
            send(member, "switch-off");
    }
    if (names_method(self->action)) send_stored(self, self->action, event);
    return self.done();
}
ZL_METHOD(CheckField, "check-boxes", checkfield_check_boxes, 0);

// XList_Button, a button that opens a list in a layer of its own. The list is its target, and ends
// with it.
#include <cstdio>
#include <cstring>

#include "manager/items/members.hh"
#include "zolpa/widgets/file_list.h"

using namespace zl;

ZL_CLASS(XList_Button, Button, BUTTON);

namespace
{

// The layer is named after the list, before that gets the name by which it is found in there.
BUTTON *new_button(CLASS *isa, XLIST *list, const char *label, const char *method, const char *name)
{
    BUTTON *button = list ? send(isa, "new-instance", nullptr, nullptr, label) : nullptr;
    if (!button) {
        if (list) send(list, "delete");
        error("Can't create xlist_button instance");
        return nullptr;
    }
    g_xlist_connect_button(list, button, method);
    send(list, "set-name", name);
    return button;
}

XLIST *list_of(const BUTTON *button)
{
    return g_has_superclass(button->target, XList) ? reinterpret_cast<XLIST *>(button->target)
                                                   : nullptr;
}

bool same_text(const char *a, const char *b)
{
    return a && b && strcmp(a, b) == 0;
}

const char *why_no_layer(const BUTTON *button)
{
    const XLIST *list = list_of(button);
    if (!button->target) return "xlist_button_free: xlist == NULL";
    if (!list) return "xlist_button_free: not an xlist";
    if (!list->group) return "xlist_button_free: xlist->menu_ptr == NULL";
    if (!g_has_superclass(list->group, Layer)) return "xlist_button_free: xlist not in a layer";
    return nullptr;
}

} // namespace

/// Makes a button with an XList. The list sends `method` to the target when the user has chosen;
/// the button sends `button_method` to the list when it opens it, or `method` for NULL.
extern "C" void *xlist_button_new_for_xlist(const char *method, INSTANCE *target, const char *label,
                                            const char *button_method)
{
    ZL_RECEIVER(CLASS, on_class);
    XLIST *list = send(XList, "new-instance", method, target, label);
    return self.done(new_button(self, list, label, button_method, "list"));
}
ZL_METHOD(XList_Button, "new-for-xlist", xlist_button_new_for_xlist, 0);

/// Like "new-for-xlist", with a FileList of the given pattern and flags. The button's method is
/// usually "get-files".
extern "C" void *xlist_button_new_for_filelist(const char *method, INSTANCE *target,
                                               const char *label, const char *button_method,
                                               const char *pattern, int flags)
{
    ZL_RECEIVER(CLASS, on_class);
    XLIST *list = send(FileList, "new-instance", method, target, label, pattern, flags);
    return self.done(new_button(self, list, label, button_method, "file"));
}
ZL_METHOD(XList_Button, "new-for-filelist", xlist_button_new_for_filelist, 0);

/// Like "new-for-xlist", with a MethList of the methods that have a suffix, and some extra ones.
extern "C" void *xlist_button_new_for_methlist(const char *method, INSTANCE *target,
                                               const char *label, const char *button_method,
                                               const char *suffix, int count, void *extras)
{
    ZL_RECEIVER(CLASS, on_class);
    CLASS *lists = class_named("MethList");
    XLIST *list =
        lists ? send(lists, "new-instance", method, target, label, suffix, count, extras) : nullptr;
    return self.done(new_button(self, list, label, button_method, "method"));
}
ZL_METHOD(XList_Button, "new-for-methlist", xlist_button_new_for_methlist, 0);

extern "C" void *xlist_button_new_item(const char *)
{
    ZL_RECEIVER(CLASS, on_class);
    fputs("xlist_button_new_item: not implemented\n", stderr);
    return self.done(nullptr);
}
ZL_METHOD(XList_Button, "new-item", xlist_button_new_item, 0);

extern "C" void *xlist_button_free()
{
    ZL_RECEIVER(BUTTON);
    if (const char *reason = why_no_layer(self))
        error(reason);
    else
        send(list_of(self)->group, "remove");
    return self.done(send(self, "^free"));
}
ZL_METHOD(XList_Button, "free", xlist_button_free, 0);

/// The list and its layer get the label, too, if they had that of the button.
extern "C" void *xlist_button_set_label(const char *label)
{
    ZL_RECEIVER(BUTTON);
    if (XLIST *list = list_of(self)) {
        if (same_text(list->label, self->label)) send(list, "set-label", label);
        if (g_has_superclass(list->group, Layer) && same_text(list->group->label, self->label))
            send(list->group, "set-label", label);
    }
    return self.done(send(self, "^set-label", label));
}
ZL_METHOD(XList_Button, "set-label", xlist_button_set_label, 0);

/// From now on the button's file list shows the directory of the other button's list.
extern "C" void *xlist_button_share_path(BUTTON *other)
{
    ZL_RECEIVER(BUTTON);
    if (!g_has_superclass(other, XList_Button))
        return self.fail("xlist_button_share_path: can only share path with another XList_Button");
    if (!list_of(self)) return self.fail("xlist_button_share_path: no list");
    return self.done_if(send(self->target, "share-path", other->target));
}
ZL_METHOD(XList_Button, "share-path", xlist_button_share_path, 0);

/// Gives the list another target.
extern "C" void *xlist_button_set_list_inst(INSTANCE *target)
{
    ZL_RECEIVER(BUTTON);
    if (!list_of(self)) return self.fail("xlist_button_set_list_inst: no list");
    send(self->target, "set-instance", target);
    return self.done();
}
ZL_METHOD(XList_Button, "set-list-inst", xlist_button_set_list_inst, 0);

// The project "dso": a panel with which the user loads, unloads, replaces and runs modules.
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "projects/loader/modules.hh"
#include "projects/project.hh"
#include "zolpa/widgets/file_list.h"

using namespace zl;

namespace
{

// The body of a list's method: closes the list, and acts on what the user chose.
void *act_on_choice(int (*action)(const char *path), const char *expression)
{
    ZL_RECEIVER(XLIST);
    g_hide_layer(as_item(self));
    if (!self->result || action(std::string(self->result).c_str())) return self.done();
    g_errorbox("", __FILE__, __LINE__, expression);
    return self.done(nullptr);
}

} // namespace

extern "C" void *filelist_add_dso()
{
    return act_on_choice([](const char *path) { return g_load_lib(path, 1); },
                         "g_load_lib (self->chosen, YES)");
}
ZL_PROJECT_METHOD("dso", FileList, "add-dso", filelist_add_dso, 0);

extern "C" void *filelist_replace_dso()
{
    return act_on_choice(g_replace_lib_by_descr, "g_replace_lib_by_descr (self->chosen)");
}
ZL_PROJECT_METHOD("dso", FileList, "replace-dso", filelist_replace_dso, 0);

extern "C" void *filelist_dso_action()
{
    return act_on_choice(g_lib_one_action, "g_lib_one_action (self->chosen)");
}
ZL_PROJECT_METHOD("dso", FileList, "dso-action", filelist_dso_action, 0);

extern "C" void *xlist_remove_dso()
{
    return act_on_choice([](const char *path) { return g_unload_lib(path, 1); },
                         "g_unload_lib (self->chosen, 1)");
}
ZL_PROJECT_METHOD("dso", XList, "remove-dso", xlist_remove_dso, 0);

extern "C" void *xlist_get_removable_dsos()
{
    ZL_RECEIVER(XLIST);
    send(self, "remove-list");
    for (const DSO_ENTRY &module : open_modules())
        if (module.extra_uses > 0 || module.code.symbol("g_lib_exit"))
            send(self, "add-to-list", module.path.c_str());
    return self.done();
}
ZL_PROJECT_METHOD("dso", XList, "get-removable-dsos", xlist_get_removable_dsos, 0);

extern "C" void *button_list_dsos()
{
    ZL_RECEIVER(BUTTON);
    std::string text;
    for (const DSO_ENTRY &module : open_modules()) {
        if (!text.empty()) text += '\n';
        text += format("%d x %s", module.extra_uses + 1, module.path.c_str());
        if (module.ident) text += format("\n     %s", module.ident->c_str());
    }
    if (!text.empty()) g_infobox("loaded DSOs", text.c_str());
    return self.done();
}
ZL_PROJECT_METHOD("dso", Button, "list-dsos", button_list_dsos, 0);

extern "C" void *button_rescan_dsos()
{
    ZL_RECEIVER(BUTTON);
    g_rescan_libs();
    return self.done();
}
ZL_PROJECT_METHOD("dso", Button, "rescan-dsos", button_rescan_dsos, 0);

namespace
{

// The list acts itself.
BUTTON *list_button(BUTTON *button)
{
    if (!button) return nullptr;
    send(button, "set-list-inst", button->target);
    send(button, "set-rel-size-mode", 1, 1);
    send(button, "set-pref-size", 0.5, 0.35);
    return button;
}

BUTTON *file_button(const char *label, const char *method)
{
    return list_button(send(XList_Button, "new-for-filelist", method, nullptr, label, "get-files",
                            "*.gso", FILELIST_READ));
}

BUTTON *remove_button()
{
    BUTTON *button = list_button(send(XList_Button, "new-for-xlist", "remove-dso", nullptr,
                                      "remove dso", "get-removable-dsos"));
    if (button) send(button->target, "set-sorting-mode", LIST_SORTED);
    return button;
}

BUTTON *plain_button(const char *label, const char *method)
{
    return new_item(Button, I_Method, method, I_Name, label, I_RSize, 0.5, 0.3, I_Self, I_End);
}

} // namespace

ZL_PROJECT("dso", project_dso_setup, hidden)
{
    project.item([] {
        return new_item(Group, I_Name, "Project dso", I_RSizeX, 1.0, I_SizeY, 4.0, I_Border, 3, //
                        I_Item, file_button("add dso", "add-dso"),                              //
                        I_Item, remove_button(),                                                //
                        I_Item, file_button("replace dso", "replace-dso"),                      //
                        I_Item, file_button("one action", "dso-action"),                        //
                        I_Item, plain_button("list dsos", "list-dsos"),                         //
                        I_Item, plain_button("rescan dsos", "rescan-dsos"), I_End);
    });
}

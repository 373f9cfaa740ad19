// The project "switch-dev": replaces the graphic device by one of another class, with the same
// settings.
#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "projects/tools/device_classes.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

namespace
{

std::vector<std::string> offered_classes; // by the values of the selector

// NULL when there is no manager.
void *switch_to(const char *class_name)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    CLASS *isa = send(GraphicDevice, "find-class", class_name);
    if (manager && isa && isa != GraphicDevice) send(manager, "switch-grdev", isa);
    return manager;
}

GROUP *panel()
{
    const GRAPHICDEVICE *current = g_graphicdevice_internal_get_current();
    std::vector<BUTTON_LABEL> labels;
    for (const CLASS *driver : drivers_of(GraphicDevice)) {
        labels.push_back({int(offered_classes.size()), driver->name});
        offered_classes.push_back(driver->name);
        if (current && current->isa == driver) std::swap(labels.front(), labels.back());
    }
    labels.push_back({});
    ITEM *selector = send(ComboButton, "new-instance", "switch-grdev-index", Manager,
                          "grdev-classes", labels.data());
    send(selector, "set-rel-size-mode", 1, 0);
    send(selector, "set-pref-size", 1.0, 1.0);
    return new_item(Group, I_Name, "switch-dev", I_Label, "project switch-dev", I_Border, 3, I_Size,
                    12.0, 2.25, I_Item, selector, I_End);
}

} // namespace

/// Replaces the standard graphic device by a copy of another class. When none can be made, the old
/// one stays and the answer is NULL.
extern "C" void *manager_switch_grdev(CLASS *isa)
{
    ZL_RECEIVER(MANAGER);
    GRAPHICDEVICE *old = self->graphic;
    if (!old || old != g_graphicdevice_internal_get_current() || old->isa == isa)
        return self.done();
    GRAPHICDEVICE *copy = send(old, "copy", isa, old->name);
    if (!copy || !send(copy, "set-stddev")) {
        if (copy) send(copy, "delete");
        send(old, "set-stddev");
        return self.done(nullptr);
    }
    watch(self->graphic, copy);
    send(old, "delete");
    send(copy, "set-stddev");
    enlarge_window(copy);
    send(self, "set-graphic-redraw", 1);
    return self.done();
}
ZL_PROJECT_METHOD("switch-dev", Manager, "switch-grdev", manager_switch_grdev, 0);

extern "C" void *manager_switch_grdev_index(int value)
{
    ZL_RECEIVER(CLASS, on_class);
    if (size_t(value) >= offered_classes.size()) return self.done(nullptr);
    return switch_to(offered_classes[value].c_str()) ? self.done() : self.fail("");
}
ZL_PROJECT_METHOD("switch-dev", Manager, "switch-grdev-index", manager_switch_grdev_index, 0);

/// Asks on the terminal for the class of the new graphic device. "?" lists the classes.
extern "C" void *root_switch_grdev_send()
{
    ZL_RECEIVER(INSTANCE, on_both);
    for (char word[256];;) {
        printf("New class for standard GraphicDevice: ");
        fflush(stdout);
        if (scanf("%255s", word) != 1) return self.done();
        if (strcmp(word, "?") != 0) return switch_to(word) ? self.done() : self.fail("");
        send(GraphicDevice, "print-classes-send");
    }
}
ZL_PROJECT_METHOD("switch-dev", Root, "switch-grdev-send", root_switch_grdev_send, 0);

ZL_PROJECT("switch-dev", project_switch_dev_setup, hidden)
{
    project.item(panel);
}

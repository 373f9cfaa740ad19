// The panels of display methods.
#include "widgets/display_panel.hh"

#include <map>

#include "kernel/objects/class.hh"
#include "manager/standard.hh"

void zl::show_panel(const void *display, Panel (*make)())
{
    if (!standard_manager || !standard_manager->drawing) return;
    static auto &panels = *new std::map<const void *, Panel>;
    auto [place, is_new] = panels.try_emplace(display);
    Panel &panel = place->second;
    if (is_new) {
        panel = make();
        std::erase(panel, nullptr); // its failure is reported, and the picture is drawn without it
    }
    if (!send(standard_manager, "new-handle", display, panel.size())) return;
    for (ITEM *item : panel) send(standard_manager, "add-inter", item);
}

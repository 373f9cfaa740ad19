// The panels of display methods.
#include "widgets/display_panel.hh"

#include <map>

#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"

using namespace zl;

namespace
{

// The items on show end with their manager, and are made again for the next one.
class KeptPanel
{
public:
    const Panel &items(Panel (*make)())
    {
        if (!is_made || std::ranges::count(kept, nullptr)) renew(make());
        return kept;
    }

private:
    void renew(Panel made)
    {
        for (ITEM *&item : kept) {
            ITEM *left = item;
            watch(item, nullptr);
            if (left) send(left, "delete");
        }
        std::erase(made, nullptr); // its failure is reported, and the picture is drawn without it
        kept.assign(made.size(), nullptr);
        for (size_t i = 0; i < made.size(); i++) watch(kept[i], made[i]);
        is_made = true;
    }

    Panel kept;
    bool is_made = false;
};

} // namespace

void zl::show_panel(const void *display, Panel (*make)())
{
    if (!standard_manager || !standard_manager->drawing) return;
    static auto &panels = *new std::map<const void *, KeptPanel>;
    const Panel &panel = panels[display].items(make);
    if (!send(standard_manager, "new-handle", display, panel.size())) return;
    for (ITEM *item : panel) send(standard_manager, "add-inter", item);
}

// The project "grfont": the user chooses the X font of the texts in the graphic window.
#include <algorithm>
#include <set>
#include <vector>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/input.h"

#include "zolpa/devices/vislist.h" // last: Xlib's macros take many names

using namespace zl;

namespace
{

constexpr int most_fonts = 10000;

std::vector<std::string> fonts; // sorted; the selector's values are their indices
size_t current_number;
char editstr[256], searchstr[256];
ITEM *selector, *editor, *finder;

std::vector<std::string> fonts_of_display()
{
    const VisListEntry *entry = g_vislist_entry(getenv(g_output_envar));
    int count = 0;
    char **names = entry ? XListFonts(entry->display, "*", most_fonts, &count) : nullptr;
    if (!names) return {};
    const std::set<std::string> sorted(names, names + count);
    XFreeFontNames(names);
    return {sorted.begin(), sorted.end()};
}

GROUP *panel(PROJECT *project)
{
    watch(selector, new_item(ComboButton, I_Name, "font", I_Method, "choose-font", I_RSizeX, 1.0,
                             I_FillMode, mfSouthWest, I_End));
    watch(editor,
          new_item(
              Input, I_Name, "edit", I_Method, "set-edited-font", I_Var, editstr, dfString,
              sizeof editstr, I_RSizeX, 1.0, I_FillMode, mfSouthWest, I_HelpText,
              "-fndry-fmly-wght-slant-sWdth-adstyl-pxlsz-ptSz-resx-resy-spc-avgWdth-rgstry-encdng",
              I_End));
    watch(finder, new_item(Input, I_Name, "find", I_Method, "find-font", I_Var, searchstr, dfString,
                           sizeof searchstr, I_PrintFormat, "find...", I_RSizeX, 0.5, I_FillMode,
                           mfNorthWest, I_End));
    ITEM *rescan = new_item(Button, I_Name, "rescan", I_Method, "grfont-rescan-fonts", I_Instance,
                            project, I_RSizeX, 0.5, I_FillMode, mfNorthWest, I_End);
    return new_item(Group, I_Name, "grfont", I_Label, "graphic font", I_Border, bfBorder | bfTitle,
                    I_Size, MENU_MAX_SIZE, 4.25, I_Item, finder, I_Item, rescan, I_Item, editor,
                    I_Item, selector, I_End);
}

void *project_grfont_rescan_fonts(int)
{
    ZL_RECEIVER(PROJECT);
    GRAPHICDEVICE *dev = selector ? graphic_device() : nullptr;
    if (!dev) return self.done(nullptr);
    for (ITEM *item : {selector, finder, editor}) send(item, "set-instance", dev);
    return self.done_if(send(dev, "rescan-fonts"));
}

} // namespace

/// Draws texts with the font whose name stands in the panel's field.
extern "C" void *graphicdevice_set_edited_font()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    StandardDevice standard(self);
    self->attribute(G_MODE_SET, G_FONT, editstr);
    return self.done();
}
ZL_PROJECT_METHOD("grfont", GraphicDevice, "set-edited-font", graphicdevice_set_edited_font, 0);

/// Draws texts with a font of the panel's list, counted from 0. NULL when there is none.
extern "C" void *graphicdevice_choose_font(int number)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (size_t(number) >= fonts.size()) return self.done(nullptr);
    current_number = number;
    snprintf(editstr, sizeof editstr, "%s", fonts[number].c_str());
    if (editor) send(editor, "update");
    return self.done(send(self, "set-edited-font"));
}
ZL_PROJECT_METHOD("grfont", GraphicDevice, "choose-font", graphicdevice_choose_font, 0);

/// Chooses the next font whose name fits the pattern in the panel, or the present one again.
extern "C" void *graphicdevice_find_font()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (fonts.empty() || !selector) return self.done(nullptr);
    size_t number = current_number;
    do number = (number + 1) % fonts.size();
    while (number != current_number && !g_wildcard_match(searchstr, fonts[number].c_str()));
    send(selector, "label-selected", fonts[number].c_str());
    return self.done();
}
ZL_PROJECT_METHOD("grfont", GraphicDevice, "find-font", graphicdevice_find_font, 0);

/// Lists the fonts of the X server anew, and shows the one that the device uses.
extern "C" void *graphicdevice_rescan_fonts()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!selector) return self.done(nullptr);
    fonts = fonts_of_display();
    current_number = 0;
    std::vector<BUTTON_LABEL> labels;
    for (const std::string &font : fonts) labels.push_back({int(labels.size()), font.c_str()});
    labels.push_back({});
    send(selector, "set-label-list", labels.data());

    StandardDevice standard(self);
    const char *present = nullptr;
    get(self, G_FONT, present);
    if (present) send(selector, "label-selected", std::string(present).c_str());
    return self.done();
}
ZL_PROJECT_METHOD("grfont", GraphicDevice, "rescan-fonts", graphicdevice_rescan_fonts, 0);

ZL_PROJECT("grfont", project_grfont_setup, hidden)
{
    project.item([&project] { return panel(project.self); });
    project.on_init("grfont-rescan-fonts", project_grfont_rescan_fonts);
}

// The layers in which the user sets the options of PostScript output, and prints what he sees.
#include <cstring>
#include <utility>

#include "devices/common/device_state.hh"
#include "devices/postscript/ps.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/standard.hh"
#include "widgets/composite.hh"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/file_list.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/spline_editor.h"
#include "zolpa/widgets/texts.h"

using namespace zl;
using namespace zl::ps;

namespace
{

enum Level { everybody, expert };
constexpr double box_width = 8.5, row_width = box_width - 0.5, half_row = row_width / 2;

LAYER *the_layer;          // of the options, built last
GRAPHICDEVICE *the_device; // whose they are

// ---- layers end with the device whose record they edit

void layer_freed(INSTANCE *layer, void *dev);

void device_freed(INSTANCE *dev, void *data)
{
    auto *layer = static_cast<LAYER *>(data);
    forget(layer, layer_freed, dev);
    unbind_members(as_group(layer));
    if (layer->manager) send(layer, "remove");
}

void layer_freed(INSTANCE *layer, void *dev)
{
    forget(dev, device_freed, layer);
}

void tie(LAYER *layer, GRAPHICDEVICE *dev)
{
    when_freed(dev, device_freed, layer);
    when_freed(layer, layer_freed, dev);
}

// ---- items

// Adds items to a group or a layer.
class Form
{
public:
    explicit Form(void *group) : group(group) {}

    template <class... Tags>
    ITEM *add(CLASS *isa, const char *name, Level level, const Tags &...tags)
    {
        return add(new_item(isa, I_Name, name, tags..., I_End), level);
    }
    ITEM *add(ITEM *item, Level level)
    {
        if (!item) return nullptr;
        send(item, "set-user-level", level);
        send(group, "add-inter", item);
        return item;
    }
    Form box(const char *name, double height, Level level = everybody)
    {
        return Form(
            add(Group, name, level, I_Size, box_width, height, I_Border, bfBorder | bfTitle));
    }
    void chbox(const char *label, int &flag, Level level, const char *help)
    {
        control(Checkbox, label, level, help, I_Var, &flag, I_Size, half_row, 1.0);
    }
    void input(const char *label, int &number, Level level, const char *help)
    {
        field(label, &number, dfInt, 32, "%2$s: %1$d", level, help);
    }
    void input(const char *label, double &number, Level level, const char *help)
    {
        field(label, &number, dfDouble, 32, "%2$s: %1$g", level, help);
    }
    void input(const char *label, char (&text)[name_size], Level level, const char *help)
    {
        field(label, text, dfString, name_size, "%2$s: %1$s", level, help);
    }
    // A button whose method opens a further layer.
    void opener(const char *label, GRAPHICDEVICE *dev, const char *method, double width,
                const char *help)
    {
        add(Button, label, expert, I_Instance, dev, I_Method, method, I_Redraw, 0, I_Size, width,
            1.0, I_Action, "pop-layer-action", I_AddAction, nullptr, "remove-layer-action",
            I_HelpText, help);
    }
    void button(const char *label, double width, const void *target, const char *method,
                Level level = everybody, const char *help = nullptr)
    {
        ITEM *item = add(Button, label, level, I_Instance, target, I_Method, method, I_Redraw, 0,
                         I_Size, width, 1.0, I_FillMode, mfSouthEast);
        if (item && help) send(item, "set-help-text", help);
    }

private:
    template <class... Tags>
    void control(CLASS *isa, const char *label, Level level, const char *help, const Tags &...tags)
    {
        ITEM *item = add(isa, label, level, tags..., I_HelpText, help, I_Redraw, 0);
        if (!item || !the_layer) return;
        send(item, "set-instance", the_layer);
        send(item, "set-method", "check-graphicps-input");
    }
    void field(const char *label, void *variable, int type, int size, const char *print_format,
               Level level, const char *help)
    {
        control(Input, label, level, help, I_Var, variable, type, size, I_PrintFormat, print_format,
                I_Size, row_width, 1.0);
    }

    void *group;
};

void add_go(Form layer, GRAPHICDEVICE *dev)
{
    Form go(layer.add(Group, "Go-group", everybody, I_Size, 4.0, 1.0, I_FillMode, mfSouthEast));
    go.button("movie", 2, dev, "movie", expert, "Create a sequence of PostScript files.");
    go.button(
        "Go", 2, dev, "go", everybody,
        "Create the PostScript file.\nSome options may be modified\n in the PS-file by hand.\n"
        "Hint: First press invert in the\n surf-menu to get an impression\n of white paper. ");
}

void add_sizing(Form box, Options &o)
{
    box.chbox("rotate", o.optimal_rotate, everybody,
              "Allow rotating the object by 90 degree\non the paper to get a bigger size.");
    box.chbox("stretch", o.optimal_stretch, everybody, "Enable scaling to the paper's border.");
    box.chbox("sqr-bndbox", o.square_bndbox, expert,
              "When no optimal stretch: use\nZOLPA output window as boundingbox\ninstead of real "
              "boundingbox");
    box.chbox(
        "raw clipping", o.raw_clipping, expert,
        "Clip at the ZOLPA clipping box\nby deleting whole patches instead\nof exact clipping.");
}

void add_file(Form box, GRAPHICDEVICE *dev, PS_INFO &info)
{
    box.input("filename", info.entered_name, everybody,
              "Enter a filename here. When the\nlayer remains open between two\n"
              "files a number is appended to the\nname to avoid overwriting.");
    if (ITEM *browse = send(XList_Button, "new-for-filelist", "fl-filename", dev, "browse filename",
                            "get-files", "*ps", FILELIST_WRITE)) {
        send(browse, "set-pref-size", row_width, 1.0);
        send(browse, "set-redraw-flag", 0);
        box.add(browse, everybody);
    }
    box.chbox("EPS", info.eps, everybody,
              "Mark file as EPS, i.e.\nappend \" EPSF-1.2\"\nto its first line.");
    box.chbox("obscure", info.obscure, expert,
              "Do not write invisible patches to PS-file\nSlower output but may reduce file size\n"
              "which results in faster printing.");
}

void add_colors(Form box, GRAPHICDEVICE *dev, Options &o)
{
    box.chbox("colors", o.use_colors, everybody,
              "Use colors instead of\nreducing the color information\nto gray values.");
    box.chbox("blacklines", o.black_lines, everybody,
              "all lines are printed in black:\n  if (device->grid_patch == G_GRID &&\n"
              "      !checkbox_activated(\"colors\"))\n    all_colors_are_set_to_black;");
    box.chbox(
        "gouraud", o.gouraud, everybody,
        "Use gouraud patches where\npossible, include the gouraud\nshading code into the file.\n"
        "You may set the \"Gouraud\naccuracy factor\" in the file\nusing a text editor.");
    const char *const names[] = {"red", "green", "blue"};
    for (int i = 0; i < 3; i++)
        box.input(
            format("%-5s scale", names[i]).c_str(), o.rgb_to_gray[i], expert,
            format("Scaling value for '%s' when\nreducing rgb to grayscale", names[i]).c_str());
    box.opener("gamma", dev, "create-gamma-layer", half_row,
               "Open a layer with spline\neditors for the color components.\nUnfortunately only "
               "two of them\n"
               "fit in the default sized layer,\nyou may resize it.");
}

void add_patches(Form box, Options &o)
{
    box.chbox("bounds", o.patch_bounds, everybody,
              "Draw the bounds of the patches.\nThis can be switched OFF but not ON\nin the output "
              "files.");
    box.chbox("intrsc lines", o.draw_cutting_lines, everybody,
              "Compute or compute not intersection\nlines, i.e. a black line where two\npatches "
              "intersect.");
}

void add_special(Form box, Options &o)
{
    box.chbox("fast mode", o.no_cutting_check, expert,
              "fast == use painters algorithm\n instead of depthsorting.");
    box.add(Button, "surf-invert", everybody, I_Method, "invert-back-line", I_Self, I_SizeX,
            half_row, I_Redraw, 1);
    box.input("tol-factor", o.depthsort_tolerance_factor, expert,
              "Correction factor for depthsort tolerance values.\n < 1 : good but slow\n = 1 : "
              "default\n > 1 : fast");
    box.input("specular", o.specular_correction, expert,
              "Correction factor for opt-menue's specular value.");
}

// The options take the whole height of the usual window. Of the two texts that every device has,
// the first says nothing here, and the second moves into the row of the buttons.
void make_room(LAYER *layer)
{
    bool is_first = true;
    for (ITEM *item = layer->first_item, *next; item; item = next) {
        next = item->next_item;
        if (!g_has_superclass(item, Textmessage)) continue;
        if (std::exchange(is_first, false)) {
            send(layer, "remove-inter", item);
            send(item, "delete");
        } else {
            send(item, "set-fill-mode", mfSouthWest);
        }
    }
    send(layer, "set-pref-size", box_width + 0.5, 26.0);
    send(layer, "set-pref-pos", 0.0, 26.0);
}

// It belongs to the button that asked for it.
LAYER *further_layer(GRAPHICDEVICE *dev, ITEM *caller, const char *name, double width,
                     double height)
{
    LAYER *layer = new_item(Layer, I_Name, name, I_Size, width, height, I_Redraw, 0, I_End);
    if (!layer) return nullptr;
    tie(layer, dev);
    if (caller) send(caller, "layer-list-add", layer);
    Form(layer).button("dismiss", 2.5, layer, "remove");
    return layer;
}

// Options that exclude each other, and values that make no sense. Answers whether it changed any.
bool correct(Options &o)
{
    bool has_changed = false;
    auto put = [&has_changed](auto &option, auto value) {
        has_changed |= std::exchange(option, value) != value;
    };
    if (o.optimal_stretch) put(o.square_bndbox, 0);
    if (!(o.specular_correction >= 0.1)) put(o.specular_correction, 1.0);
    if (o.no_cutting_check) {
        put(o.draw_cutting_lines, 0);
        put(o.obscure, 0);
    }
    return has_changed;
}

// ---- printing

// Lets the manager draw on paper what it draws on the screen. `name` is the method's, for reports.
template <class Draw> bool print(GRAPHICDEVICE *paper, const char *name, Draw draw)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return false;
    GRAPHICDEVICE *screen = graphic_device();
    if (screen == paper) screen = manager->graphic;
    if (!screen) return error(Report("%s: no std grdev", name));
    if (!send(screen, "copy", paper, "zolpa.ps")) return error(Report("%s: copy failed", name));
    const int failures = info_of(paper).failures;
    Held held(paper);
    {
        StandardDevice standard(paper);
        draw(manager);
    }
    send(screen, "set-stddev");
    send(manager, "set-graphic-redraw", 0);
    return info_of(paper).failures == failures;
}

} // namespace

/// The layer of the PostScript options, with the button that prints. It belongs to the caller.
extern "C" void *graphicps_create_config()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    LAYER *layer = send(self, "^create-config");
    if (!layer) return self.done(nullptr);
    PS_INFO &info = info_of(self);
    info.files_written = 0;
    watch(the_layer, layer);
    watch(the_device, self);
    tie(layer, self);
    make_room(layer);
    send(layer, "set-help-text", "Postscript output option layer.\nPress \"Go\" to write file.");

    Form form(layer);
    add_go(form, self);
    add_sizing(form.box("Optimize Sizing", 3.25), info);
    add_file(form.box("File", 4.25), self, info);
    form.opener("Paper Size", self, "create-paper-layer", box_width, "Change paper size.");
    add_colors(form.box("Colors", 6.25), self, info);
    form.box("Lines", 2.25, expert)
        .input("linewidth", info.linewidth, expert,
               "default linewidth, may be\nchanged in the output file\nusing a text editor");
    add_patches(form.box("Patches", 2.25), info);
    add_special(form.box("Special", MENU_MAX_SIZE), info);
    return self.done(layer);
}
ZL_METHOD(GraphicPs, "create-config", graphicps_create_config, 0);

/// Opens the layer with the size of the paper. It closes with `caller`, the button that asked for
/// it.
extern "C" void *graphicps_create_paper_layer(ITEM *caller)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!standard_manager) return self.fail("graphicps_create_paper_layer: need a mgr.");
    LAYER *layer = further_layer(self, caller, "paper", box_width, 5.25);
    if (!layer) return self.fail("graphicps_create_paper_layer: no layer, no paper");
    Form form(layer);
    Options &o = info_of(self);
    watch(the_device, self);
    form.button("reset to A4", 4, layer, "reset-graphicps-paper");
    form.input("height", o.paper_height, everybody, "Height of paper in 1/72 inch.");
    form.input("width", o.paper_width, everybody, "Width of paper in 1/72 inch.");
    form.input("margin", o.paper_margin, everybody, "Width of the 4 margins in 1/72 inch.");
    send(standard_manager, "add-layer", layer);
    return self.done();
}
ZL_METHOD(GraphicPs, "create-paper-layer", graphicps_create_paper_layer, 0);

/// Opens the layer with the curves that grey and the three colours pass through. It closes with
/// `caller`, the button that asked for it.
extern "C" void *graphicps_create_gamma_layer(ITEM *caller)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!standard_manager) return self.fail("graphicps_create_gamma_layer: need a mgr.");
    LAYER *layer = further_layer(self, caller, "gamma", MENU_MAX_SIZE, MENU_MAX_SIZE);
    if (!layer) return self.fail("graphicps_create_gamma_layer: no layer, no gamma");
    for (Channel channel : {grey, red, green, blue}) {
        const char *help =
            channel == grey
                ? "Edit curve for gray values,\nwhich is the only one used\nwhen not in color mode."
                : "Edit curve for one of the 3 RGB\ncolor components,\nwhich are the ones used\n"
                  "when in color mode.";
        ITEM *editor = send(Spline_Editor, "new-instance", "Gamma");
        if (!editor) continue;
        send(editor, "set-spline", info_of(self).curves[channel]);
        send(editor, "set-pref-size", 11.5, 8.0);
        send(editor, "change-border", bfBorder | bfTitle);
        send(editor, "set-help-text", help);
        send(layer, "add-inter", editor);
    }
    send(layer, "set-help-text",
         "Rescale control window and\nthis layer to see all spline\neditors.");
    send(standard_manager, "add-layer", layer);
    return self.done();
}
ZL_METHOD(GraphicPs, "create-gamma-layer", graphicps_create_gamma_layer, 0);

// Sent by every check box and field of the options.
extern "C" void *layer_check_graphicps_input()
{
    ZL_RECEIVER(LAYER);
    if (!the_device) return self.fail("layer_check_graphicps_input: no PostScript device");
    PS_INFO &info = info_of(the_device);
    bool has_changed = correct(info);
    if (strcmp(info.entered_name, "vmkj") == 0) {
        strcpy(info.entered_name, info.file_name);
        fputc('\a', stderr);
        g_msgbox(nullptr, "You found a hidden feature", 0);
        has_changed = true;
    } else if (strcmp(info.entered_name, info.file_name) != 0) {
        send(the_device, "set-filename", info.entered_name);
        has_changed = true;
    }
    if (has_changed) send(self, "update");
    return self.done();
}
ZL_METHOD(Layer, "check-graphicps-input", layer_check_graphicps_input, 0);

extern "C" void *layer_reset_graphicps_paper()
{
    ZL_RECEIVER(LAYER);
    if (!the_device) return self.fail("layer_reset_graphicps_paper: no PostScript device");
    Options &o = info_of(the_device);
    o.paper_height = a4_height;
    o.paper_width = a4_width;
    o.paper_margin = usual_margin;
    send(self, "update");
    return self.done();
}
ZL_METHOD(Layer, "reset-graphicps-paper", layer_reset_graphicps_paper, 0);

extern "C" void *graphicps_fl_filename(FILELIST *list)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!list) return self.done();
    if (list->result) {
        send(self, "set-filename", list->result);
        send(list, "mark-side-effect");
        if (the_layer) send(the_layer, "update");
    }
    g_hide_layer(as_item(list));
    return self.done();
}
ZL_METHOD(GraphicPs, "fl-filename", graphicps_fl_filename, 0);

/// Prints what the manager shows, with the settings of the screen. NULL when no file was written.
extern "C" void *graphicps_go()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    GRAPHICDEVICE *paper = self;
    return self.done_if(print(paper, __func__, [paper](MANAGER *manager) {
        GRAPHICDEVICE *screen = manager->graphic;
        watch(manager->graphic, paper);
        draw_once(manager);
        watch(manager->graphic, screen);
    }));
}
ZL_METHOD(GraphicPs, "go", graphicps_go, 0);

/// Asks the user, and prints a file for each step of the manager's animation.
extern "C" void *graphicps_movie()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    const int answer = g_msgbox(
        nullptr,
        "Create movie:\nThis will create (\"# steps\"+1) files\n"
        "each with the main time set to the\nappropriate value between 0 and 1.\n\nContinue?",
        mbfCancel | mbfOk);
    if (answer != mbfOk) return self.done(nullptr);
    return self.done_if(
        print(self, __func__, [](MANAGER *manager) { send(manager, "animate-send"); }));
}
ZL_METHOD(GraphicPs, "movie", graphicps_movie, 0);

// The project "help": while it is in use, help texts go to one viewer with a history and a scroll
// bar instead of a box each.
#include "zolpa/projects/help.h"

#include "kernel/containers/list.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/items/help_text.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;

CLASS *Help_Layer, *Help_Scan_Button, *Help_Text;

extern "C" void *item_display_help_text(const char *title, const char *text);

namespace
{

HELP_LAYER *viewer;

struct View {
    const char *text, *title;
    int scroll;
};

View *view_on_show(const HELP_LAYER *layer)
{
    const G_LIST_NODE *node = layer->history->current;
    return node ? static_cast<View *>(node->data) : nullptr;
}

const char *stored(HELP_LAYER *layer, const char *text)
{
    for (const char *known : entries<char>(layer->texts))
        if (strcmp(known, text) == 0) return known;
    char *copy = new_text(text);
    g_list_add_tail(layer->texts, copy);
    return copy;
}

ITEM *member(const HELP_LAYER *layer, const char *name)
{
    return send(layer, "get-entry-by-name", name, 0);
}

void add_members(HELP_LAYER *layer)
{
    ITEM *const members[] = {
        new_item(Help_Scan_Button, I_Name, "scan", I_Label, "scan for help", I_RSizeX, 0.5, I_SizeY,
                 1.0, I_Method, "no-operation-send", I_FillMode, mfSouthWest, I_HelpText,
                 "Click and drag left to scan for help, while dragging, click right to see help",
                 I_End),
        new_item(Button, I_Name, "dismiss", I_Label, "hide", I_RSizeX, 0.5, I_SizeY, 1.0, I_Method,
                 "make-invisible-send", I_Instance, layer, I_FillMode, mfSouthWest, I_End),
        new_item(Ruler, I_Name, "history", I_Label, "historic help", I_RSizeX, 1.0, I_SizeY, 1.0,
                 I_Var, &layer->history_position, dfInt, I_MinMax, 0, 0, I_Offset, 0, I_Method,
                 "get-old-help", I_Instance, layer, I_FillMode, mfSouthWest, I_End),
        new_item(Scrollbar, I_Name, "scroll", I_Size, 1.0, MENU_MAX_SIZE, I_Var, &layer->scroll,
                 dfInt, I_Method, "reformat-text", I_Instance, layer, I_End),
        new_item(Help_Text, I_Name, "text", I_Label, "", I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE,
                 I_Align, 5, I_End)};
    for (ITEM *item : members) send(layer, "add-inter", item);
}

} // namespace

// ---- the viewer

extern "C" void *help_layer_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    HELP_LAYER *layer = send(self, "^new-instance", name);
    if (!layer) return self.fail("");
    layer->history = send(G_List, "new-instance", "history");
    layer->texts = send(G_List, "new-instance", "texts");
    send(layer, "set-help-text",
         "This is the help layer. Press F1 over a GUI element to get help, or use the "
         "\"scan for help\" button to scan for help.");
    add_members(layer);
    send(layer, "add-text", "help layer", layer->help_text);
    return self.done(layer);
}
ZL_PROJECT_METHOD("help", Help_Layer, "new-instance", help_layer_new_instance, 0);

extern "C" void *help_layer_free()
{
    ZL_RECEIVER(HELP_LAYER);
    for (View *view : entries<View>(self->history)) delete view;
    for (char *text : entries<char>(self->texts)) g_strfree(text);
    self->text = nullptr;
    send(self->history, "delete");
    send(self->texts, "delete");
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("help", Help_Layer, "free", help_layer_free, 0);

/// Shows a text, and keeps a copy of it in the history.
extern "C" void *help_layer_add_text(const char *title, const char *text)
{
    ZL_RECEIVER(HELP_LAYER);
    if (!title || !text) return self.fail("help_layer_add_text: NULL text");
    send(self, "add-view", stored(self, title), stored(self, text), 0);
    return self.done();
}
ZL_PROJECT_METHOD("help", Help_Layer, "add-text", help_layer_add_text, 0);

extern "C" void *help_layer_add_view(const char *title, const char *text, int scroll)
{
    ZL_RECEIVER(HELP_LAYER);
    const View *shown = view_on_show(self);
    if (shown && text == self->text) {
        if (title == shown->title && scroll == self->scroll) return self.done(nullptr);
        self->scroll = scroll;
        return self.done(send(self, "text-or-size-changed"));
    }
    auto *view = new View{text, title, scroll};
    G_LIST_NODE *current = self->history->current;
    g_list_add_tail(self->history, view);
    self->history->current = current;

    const int last = g_list_count_entries(self->history) - 1;
    ITEM *ruler = member(self, "history");
    send(ruler, "set-min-max", 0.0, double(last));
    self->history_position = last;
    send(ruler, "update");
    return self.done(send(self, "set-view", view));
}
ZL_PROJECT_METHOD("help", Help_Layer, "add-view", help_layer_add_view, 0);

extern "C" void *help_layer_set_view(View *view)
{
    ZL_RECEIVER(HELP_LAYER);
    View *shown = view_on_show(self);
    G_LIST_NODE *node = self->history->head;
    while (node && node->data != view) node = node->next;
    if (!node || view == shown) return self.done(nullptr);
    if (shown) shown->scroll = self->scroll;
    self->history->current = node;
    self->text = view->text;
    self->scroll = view->scroll;
    send(self, "set-label", view->title);
    return self.done(send(self, "text-or-size-changed"));
}
ZL_PROJECT_METHOD("help", Help_Layer, "set-view", help_layer_set_view, 0);

extern "C" void *help_layer_get_old_help()
{
    ZL_RECEIVER(HELP_LAYER);
    int index = 0;
    for (View *view : entries<View>(self->history))
        if (index++ == self->history_position) send(self, "set-view", view);
    return self.done();
}
ZL_PROJECT_METHOD("help", Help_Layer, "get-old-help", help_layer_get_old_help, 0);

extern "C" void *help_layer_reformat_text()
{
    ZL_RECEIVER(HELP_LAYER);
    CONTROLDEVICE *device = control_device();
    ITEM *area = member(self, "text");
    if (!device || !area) return self.done(nullptr);
    const double u = device->get_unit_per_pixel(), width = area->constr_size[0];
    std::string lines;
    if (self->text && device->stringwidth("WW") < width) {
        char *broken = g_format_string(device, u, width - device->stringwidth("W"), self->text);
        lines = broken ? broken : "";
        g_strfree(broken);
    }
    self->line_count = int(std::ranges::count(lines, '\n')) + 1;
    self->visible_lines =
        int((area->constr_size[1] - 2 * u) / (device->stringheight("jJ") + 2 * u));

    size_t start = 0;
    for (int line = 0; line < std::min(self->scroll, self->line_count - 1); line++)
        start = lines.find('\n', start) + 1;
    send(area, "set-text", &lines[start]);
    return self.done();
}
ZL_PROJECT_METHOD("help", Help_Layer, "reformat-text", help_layer_reformat_text, 0);

extern "C" void *help_layer_text_or_size_changed()
{
    ZL_RECEIVER(HELP_LAYER);
    if (!send(self, "reformat-text")) return self.done(nullptr);
    ITEM *bar = member(self, "scroll");
    send(bar, "set-min-max", 0.0, self->line_count - 1.0);
    send(bar, "set-total-size", double(self->line_count));
    send(bar, "set-bar-size", double(self->visible_lines));
    send(bar, "set-offset", 0.0);
    send(bar, "update");
    return self.done();
}
ZL_PROJECT_METHOD("help", Help_Layer, "text-or-size-changed", help_layer_text_or_size_changed, 0);

extern "C" void *help_layer_calc_inter()
{
    ZL_RECEIVER(HELP_LAYER);
    void *result = send(self, "^calc-inter");
    if (self->text) send(self, "text-or-size-changed");
    return self.done(result);
}
ZL_PROJECT_METHOD("help", Help_Layer, "calc-inter", help_layer_calc_inter, 0);

// ---- its members

extern "C" void *help_text_copy_text_send()
{
    ZL_RECEIVER(ITEM);
    return self.done_if(viewer && send(self, "copy-text", viewer->text));
}
ZL_PROJECT_METHOD("help", Help_Text, "copy-text-send", help_text_copy_text_send, 0);

// While it is held down, the button turns red over an item that has help.
extern "C" void *help_scan_button_cause_action(const CTL_EVENT *event)
{
    Self<BUTTON> self(on_instance);
    if (!self || !standard_manager) return self.refuse();
    if (event->type & (EV_PRESS | EV_RELEASE)) {
        if (event->code == EV_BUTTON1) send(self, "switch-state");
    } else if ((event->type & (EV_HELD | EV_MOTION)) && (event->state & EV_BUTTON1)) {
        ITEM *item = nullptr;
        if (event->layer) item = send(event->layer, "get-item", event->x, event->y);
        const ITEM *helper = item;
        while (helper && !helper->help_text) helper = as_item(helper->group);
        send(self, "set-color-index", helper ? RED_COLOR : BACKGROUND_COLOR);
        if (item && (event->state & EV_BUTTON3)) send(item, "show-help-text");
    }
    return self.done();
}
ZL_PROJECT_METHOD("help", Help_Scan_Button, "cause-action", help_scan_button_cause_action, 0);

// ---- the project

namespace
{

void *show_in_viewer(const char *label, const char *text)
{
    ZL_RECEIVER(ITEM);
    if (!viewer || (text && strcmp(text, "**none**") == 0)) return self.done(nullptr);
    if (static_cast<void *>(self) == viewer) label = "help layer";
    send(viewer, "add-text", help_caption(label).c_str(), text ? text : no_help_text);
    if (!g_layer_is_visible(reinterpret_cast<LAYER *>(viewer))) send(viewer, "make-visible-send");
    return self.done();
}

void display_help_with(void *(*function)(const char *, const char *))
{
    send(Item, "delete-method", "display-help-text");
    send(Item, "add-method", "display-help-text", reinterpret_cast<ZL_CODE>(function));
}

} // namespace

extern "C" void *project_help_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (g_batch_mode) return self.done();
    display_help_with(show_in_viewer);
    if (!viewer)
        watch(viewer, new_item(Help_Layer, I_Name, "help-viewer", I_Label, "Help", I_Size, 10.0,
                               10.0, I_End));
    return self.done_if(viewer && send(viewer, "show"));
}

extern "C" void *project_help_exit()
{
    ZL_RECEIVER(PROJECT);
    if (viewer) send(viewer, "hide");
    display_help_with(item_display_help_text);
    return self.done();
}

ZL_PROJECT("help", project_help_setup, offered)
{
    /// Shows help texts with a scroll bar, and keeps those that were shown before.
    project.new_class(Layer, Help_Layer, "Help_Layer", sizeof(HELP_LAYER));
    /// A button that turns red while the user drags from it to an item that has a help text. The
    /// right mouse button then shows the text.
    project.new_class(Button, Help_Scan_Button, "Help_Scan_Button", sizeof(BUTTON));
    /// The part of a Help_Layer that shows the text.
    project.new_class(StaticText, Help_Text, "Help_Text", StaticText->instance_size);
    project.on_init("help-init", project_help_init);
    project.on_exit("help-exit", project_help_exit);
}

// The editors of single items. "get-editor" of each class puts that of its superclass above the
// widgets for what it adds; "values-edited" writes back what they hold.
#include <fstream>
#include <iterator>
#include <map>
#include <memory>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "projects/tools/items/item_edit.hh"
#include "projects/tools/items/value_names.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::item_edit;

namespace
{

// ---- what the widgets are bound to

struct Text {
    char text[256] = "";

    void load(const char *value) { snprintf(text, sizeof text, "%s", value ? value : ""); }
    void load_method(const char *stored) { load(g_strip_method(stored)); }
    // A longer one that the user has not touched is not to be cut.
    bool differs_from(const char *value) const
    {
        return strncmp(text, value ? value : "", sizeof text - 1) != 0;
    }
    const char *or_null() const { return *text ? text : nullptr; }
};

// A coordinate or a size, which may be left to the layout.
struct Measure {
    double value = 0;
    int is_automatic = 0;

    void load(double given) { is_automatic = (value = given) == MENU_MAX_SIZE; }
    double wanted() const
    {
        return is_automatic ? MENU_MAX_SIZE : value == MENU_MAX_SIZE ? 1 : value;
    }
};

struct Values {
    Text name, add_action, remove_action, label, action, method, value_changed;
    Measure pos[2], size[2];
    int relative = 0, user_level = 0;
    ITEM *editor = nullptr; // the newest

    ~Values() { watch(editor, nullptr); }

    void load_layout(const ITEM *item)
    {
        for (int i = 0; i < 2; i++) {
            pos[i].load(item->pref_pos[i]);
            size[i].load(item->pref_size[i]);
        }
        relative = item->item_flags & (ITEM_RELATIVE_WIDTH | ITEM_RELATIVE_HEIGHT);
    }
};

// Each item has values of its own, as long as a widget is bound to them.
std::map<const void *, std::weak_ptr<Values>> edited;

std::shared_ptr<Values> values_of(const void *item)
{
    const auto found = edited.find(item);
    return found == edited.end() ? nullptr : found->second.lock();
}

void item_freed(INSTANCE *item, void *)
{
    edited.erase(item);
}

// ---- widgets

class Editor
{
public:
    explicit Editor(void *item) : item(item), values(values_of(item))
    {
        if (values) return;
        if (!edited.contains(item)) when_freed(item, item_freed, nullptr);
        edited[item] = values = std::make_shared<Values>();
    }

    ITEM *input(const char *name, Text &variable) const
    {
        return bound(new_item(Input, I_Name, name, I_Var, variable.text, dfString,
                              sizeof variable.text, I_PrintFormat, "%2$s: %1$s", I_RSizeX, 1,
                              I_End));
    }
    ITEM *box(const char *name, double share, int *variable = nullptr) const
    {
        return bound(new_item(Checkbox, I_Name, name, I_RSizeX, share, I_SizeY, 1,
                              variable ? I_Var : I_End, variable, I_End));
    }
    ITEM *measure(const char *name, const char *box_name, Measure &variable) const
    {
        ITEM *ruler = bound(new_item(Ruler, I_Name, "val", I_Label, name, I_Var, &variable.value,
                                     dfDouble, I_RSizeX, 0.82, I_SizeY, 1, I_End));
        return new_item(Group, I_Name, name, I_RSizeX, 1, I_SizeY, 1, I_Item,
                        box(box_name, 0.18, &variable.is_automatic), I_Item, ruler, I_End);
    }
    ITEM *combo(const char *name, const char *method, const BUTTON_LABEL *labels, int value) const
    {
        ITEM *made = send(ComboButton, "new-instance", method, item, name, labels);
        if (name_of(value, labels))
            send(made, "set-value", value);
        else
            send(made, "select-labelnr", -1);
        send(made, "set-rel-size-mode", 1, 0);
        send(made, "set-pref-size", 1.0, 1.0);
        return made;
    }
    ITEM *bound(ITEM *widget, const char *method = "values-edited") const
    {
        send(widget, "set-instance", item);
        send(widget, "set-method", method);
        when_freed(
            widget, [](INSTANCE *, void *kept) { delete static_cast<decltype(values) *>(kept); },
            new std::shared_ptr<Values>(values));
        return widget;
    }

    // As high as its rows.
    static ITEM *column(const char *name, const char *label, std::initializer_list<ITEM *> rows)
    {
        double height = 0;
        for (const ITEM *row : rows) height += row->pref_size[1];
        ITEM *group = new_item(Group, I_Name, name, I_Label, label, I_RSizeX, 1, I_SizeY, height,
                               I_Border, bfNoBorder, I_End);
        for (ITEM *row : rows) send(group, "add-inter", row);
        return group;
    }

    void *const item;
    std::shared_ptr<Values> values;
};

// ---- the help text

bool run_text_editor(std::string path)
{
    char program[] = "vi";
    char *const arguments[] = {program, path.data(), nullptr};
    pid_t child;
    int status = 1;
    if (posix_spawnp(&child, program, nullptr, nullptr, arguments, environ) != 0) return false;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return status == 0;
}

// What the user has typed stays in the file when the editor fails.
bool edit_text(std::string &text)
{
    char folder[] = "/tmp/item_edit.XXXXXX";
    if (!mkdtemp(folder)) return false;
    const std::string path = format("%s/item_edit.%d", folder, int(getpid()));
    std::ofstream out(path);
    out << text;
    out.close();
    if (!out || !run_text_editor(path))
        return error(Report("edit-help-text: could not edit %s", path.c_str()));
    std::ifstream in(path);
    if (!in) return false;
    text.assign(std::istreambuf_iterator<char>(in), {});
    unlink(path.c_str());
    rmdir(folder);
    return true;
}

} // namespace

// ---- Item

/// Opens a layer with the item's editor.
extern "C" void *item_get_editor_send()
{
    ZL_RECEIVER(ITEM);
    MANAGER *manager = send(Manager, "get-stdmgr");
    ITEM *editor = manager ? send(self, "get-editor") : nullptr;
    if (!editor) return self.done(nullptr);
    send(manager, "add-inter",
         new_item(Layer, I_Name, "item editor", I_Size, 10, editor->pref_size[1] + 1.25, I_Item,
                  editor, I_End));
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Item, "get-editor-send", item_get_editor_send, 0);

/// Returns a new group of widgets that change the item.
extern "C" void *item_get_editor()
{
    ZL_RECEIVER(ITEM);
    const Editor edit(self);
    Values &values = *edit.values;
    values.name.load(self->name);
    values.add_action.load_method(self->add_action);
    values.remove_action.load_method(self->remove_action);
    values.load_layout(self);
    values.user_level = self->user_level;
    ITEM *editor = Editor::column(
        "item-editor", "item editor",
        {new_item(StaticText, I_Name, "class", I_Text, format("class: %s", self->isa->name).c_str(),
                  I_Align, afCenter, I_RSizeX, 1, I_SizeY, 1, I_FillMode, mfNorthWest, I_End),
         edit.input("name", values.name), edit.measure("pos-x", "auto", values.pos[0]),
         edit.measure("pos-y", "auto", values.pos[1]),
         edit.measure("size-x", "max", values.size[0]),
         edit.measure("size-y", "max", values.size[1]),
         new_item(CheckField, I_Name, "rel-size", I_Var, &values.relative, I_RSizeX, 1, I_SizeY, 1,
                  I_Border, bfNoBorder, I_MaskMode, CHECK_INDEPENDENT,   //
                  I_NewBox, ITEM_RELATIVE_WIDTH, edit.box("rel-x", 0.5), //
                  I_NewBox, ITEM_RELATIVE_HEIGHT, edit.box("rel-y", 0.5), I_End),
         edit.combo("fill-mode", "fill-mode-edited", fill_mode_names, self->fill_mode),
         edit.combo("color-index", "set-color-index", color_names, self->color_index),
         edit.combo("textcolor-index", "set-textcolor-index", color_names, self->textcolor_index),
         edit.input("add-action", values.add_action),
         edit.input("remove-action", values.remove_action),
         edit.bound(
             new_item(Button, I_Name, "help-text", I_Method, "edit-help-text", I_RSizeX, 1, I_End),
             "edit-help-text"),
         edit.bound(new_item(Input, I_Name, "user-level", I_Var, &values.user_level, dfInt, 20,
                             I_PrintFormat, "user level %d", I_RSizeX, 1, I_End),
                    "user-level-changed")});
    watch(values.editor, editor);
    return self.done(editor);
}
ZL_PROJECT_METHOD("item-edit", Item, "get-editor", item_get_editor, 0);

extern "C" void *item_values_edited()
{
    ZL_RECEIVER(ITEM);
    const auto values = values_of(self);
    if (!values) return self.done(nullptr);
    send(self, "set-rel-size-mode", (values->relative & ITEM_RELATIVE_WIDTH) != 0,
         (values->relative & ITEM_RELATIVE_HEIGHT) != 0);
    send(self, "set-pref-pos", values->pos[0].wanted(), values->pos[1].wanted());
    send(self, "set-pref-size", values->size[0].wanted(), values->size[1].wanted());
    if (values->name.differs_from(self->name)) send(self, "set-name", values->name.text);
    send(self, "set-add-action", values->add_action.or_null(), values->remove_action.or_null());
    lay_out_again(self->group);
    values->load_layout(self);
    if (values->editor) send(values->editor, "update");
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Item, "values-edited", item_values_edited, 0);

extern "C" void *item_fill_mode_edited(int mode)
{
    ZL_RECEIVER(ITEM);
    if (!send(self, "set-fill-mode", mode)) return self.done(nullptr);
    lay_out_again(self->group);
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Item, "fill-mode-edited", item_fill_mode_edited, 0);

/// Runs "vi" on the help text, in the terminal that the program was started from, and waits for it.
extern "C" void *item_edit_help_text()
{
    ZL_RECEIVER(ITEM);
    std::string text = self->help_text ? self->help_text : "";
    if (!edit_text(text)) return self.done(nullptr);
    return self.done(send(self, "set-help-text", text.empty() ? nullptr : text.c_str()));
}
ZL_PROJECT_METHOD("item-edit", Item, "edit-help-text", item_edit_help_text, 0);

extern "C" void *item_user_level_changed()
{
    ZL_RECEIVER(ITEM);
    const auto values = values_of(self);
    return self.done_if(values && send(self, "set-user-level", values->user_level));
}
ZL_PROJECT_METHOD("item-edit", Item, "user-level-changed", item_user_level_changed, 0);

// ---- Interactive

extern "C" void *interactive_get_editor()
{
    ZL_RECEIVER(INTERACTIVE);
    ITEM *inherited = send(self, "^get-editor");
    if (!inherited) return self.done(nullptr);
    const Editor edit(self);
    Values &values = *edit.values;
    values.label.load(self->label);
    values.action.load_method(self->action);
    values.method.load_method(self->method);
    return self.done(Editor::column(
        "interactive-editor", "interactive editor",
        {inherited, edit.input("label", values.label),
         edit.combo("active", "set", active_names, self->active),
         edit.input("action", values.action), edit.input("method", values.method),
         edit.combo("redraw-flag", "set-redraw-flag", redraw_names, self->redraw_flag)}));
}
ZL_PROJECT_METHOD("item-edit", Interactive, "get-editor", interactive_get_editor, 0);

extern "C" void *interactive_values_edited()
{
    ZL_RECEIVER(INTERACTIVE);
    const auto values = values_of(self);
    if (!values) return self.done(nullptr);
    if (values->label.differs_from(self->label)) send(self, "set-label", values->label.text);
    if (values->action.differs_from(g_strip_method(self->action)))
        send(self, "set-action", values->action.text);
    if (values->method.differs_from(g_strip_method(self->method)))
        send(self, "set-method", values->method.text);
    return self.done(send(self, "^values-edited"));
}
ZL_PROJECT_METHOD("item-edit", Interactive, "values-edited", interactive_values_edited, 0);

// ---- Group

enum { new_group, new_button, new_ruler };

extern "C" void *group_get_editor()
{
    ZL_RECEIVER(GROUP);
    ITEM *inherited = send(self, "^get-editor");
    if (!inherited) return self.done(nullptr);
    const BUTTON_LABEL entries[] = {
        {new_group, "Group"}, {new_button, "Button"}, {new_ruler, "Ruler"}, {}};
    const Editor edit(self);
    return self.done(Editor::column(
        "group-editor", "group editor",
        {inherited, edit.combo("border", "change-border", border_names, self->border),
         edit.combo("active", "make-new-entry", entries, new_group),
         edit.combo("background-color-index", "set-bg-color-index", color_names,
                    self->bg_color_index)}));
}
ZL_PROJECT_METHOD("item-edit", Group, "get-editor", group_get_editor, 0);

/// Puts a new group (0), button (1) or ruler (2) first into the group, and marks it.
extern "C" void *group_make_new_entry(int kind)
{
    ZL_RECEIVER(GROUP);
    ITEM *entry = nullptr;
    if (kind == new_group) entry = new_item(Group, I_Name, "new-group", I_End);
    if (kind == new_button)
        entry = new_item(Button, I_Name, "new-button", I_Size, 1, 1, I_Method, "no-method", I_End);
    if (kind == new_ruler)
        entry = new_item(Ruler, I_Name, "new-ruler", I_Size, 6, 1, I_Var, nullptr, dfDouble, I_End);
    if (!entry) return self.done();
    send(self, "add-first-inter", entry);
    lay_out_again(self);
    if (standard_manager) send(standard_manager, "mark-item", entry);
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Group, "make-new-entry", group_make_new_entry, 0);

// ---- Bar1d

extern "C" void *bar1d_get_editor()
{
    ZL_RECEIVER(BAR1D);
    ITEM *inherited = send(self, "^get-editor");
    if (!inherited) return self.done(nullptr);
    const Editor edit(self);
    edit.values->value_changed.load_method(self->value_changed);
    ITEM *type = edit.combo("declaration_format", "set-type", format_names,
                            self->vhdl ? self->vhdl->declaration_format : dfDouble);
    // With another type the bar would write beyond its variable.
    if (self->vhdl && self->vhdl->value) send(type, "set", INACTIVE);
    return self.done(
        Editor::column("group-editor", "group editor",
                       {inherited, edit.input("value_changed", edit.values->value_changed), type}));
}
ZL_PROJECT_METHOD("item-edit", Bar1d, "get-editor", bar1d_get_editor, 0);

extern "C" void *bar1d_values_edited()
{
    ZL_RECEIVER(BAR1D);
    const auto values = values_of(self);
    if (values) send(self, "set-value-changed", values->value_changed.or_null());
    return self.done(send(self, "^values-edited"));
}
ZL_PROJECT_METHOD("item-edit", Bar1d, "values-edited", bar1d_values_edited, 0);

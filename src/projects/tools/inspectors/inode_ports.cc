// The pages "Ingrs" and "Deps" of the inode editor: connecting objects, showing one port, and
// acting on it. Each method exists twice, once for each side of the node.
#include <deque>

#include "kernel/inodes/inode.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/held.hh"
#include "manager/items/layout.hh"
#include "projects/tools/inspectors/inode_editor.hh"

using namespace zl;
using namespace zl::inode_editor;

namespace
{

struct PortSide {
    bool is_ingredient;
    Side ports;
    PORT_PAGE INODEEDITOR::*page;
    const char *word, *long_word; // in the names of methods and items
    const char *title, *follow_title, *remove_title;

    // "focus-add-%s" is "focus-add-ingr" or "focus-add-dep".
    std::string name(const char *pattern) const { return format(pattern, word); }
};

constexpr PortSide ingredient_side = {
    true,   &INODE::ingredients, &INODEEDITOR::ingredients, "ingr", "ingredient",
    "Ingr", "follow dependency", "remove one ingredient"};
constexpr PortSide dependent_side = {
    false, &INODE::dependents,  &INODEEDITOR::dependents, "dep", "dependency",
    "Dep", "follow ingredient", "remove one depencency"};

// The objects at the other ends.
std::vector<INSTANCE *> partners_of(PORT *port)
{
    std::vector<INSTANCE *> partners;
    for_each_end(port, [&](PORT_END *end) {
        if (end->peer) partners.push_back(owner_of(end->peer));
    });
    return partners;
}

// One side of one editor, for as long as a method runs.
struct Ports {
    INODEEDITOR *editor;
    const PortSide &side;
    PORT_PAGE &page = editor->*side.page;

    // Ports are kept by their names, since others may remove them.
    PORT *focused() const
    {
        if (!editor->instance || !page.focused) return nullptr;
        return find_port(editor->instance, side.ports, page.focused);
    }
    bool can_connect(const INSTANCE *other) const
    {
        return editor->instance && other && other != editor->instance;
    }
    void connect(const char *own_port, INSTANCE *other, const char *other_port) const
    {
        if (side.is_ingredient)
            send(editor->instance, "connect", own_port, other, other_port);
        else
            send(other, "connect", other_port, editor->instance, own_port);
    }
    template <class... More> void send_for_focused(const char *pattern, More... more) const
    {
        if (focused())
            send(editor->instance, side.name(pattern).c_str(), std::string(page.focused).c_str(),
                 more...);
    }
    // NULL when the port has changed since the chooser was filled.
    INSTANCE *chosen_partner(const XLIST *chooser) const
    {
        if (!choice_in(chooser) || !focused()) return nullptr;
        const std::vector<INSTANCE *> partners = partners_of(focused());
        if (size_t(chooser->result_key) >= partners.size()) return nullptr;
        INSTANCE *partner = partners[chooser->result_key];
        const bool fits = !strncmp(partner->name, chooser->result, sizeof chooser->choice - 1);
        return fits ? partner : nullptr;
    }
};

// ---- the layer of one port

struct PortButton {
    const char *name, *label;
    double share;
    const char *method = name;
    bool usable = true;
};

void add_row(const Ports &ports, const char *name, std::initializer_list<PortButton> buttons)
{
    const PortSide &side = ports.side;
    GROUP *row = new_item(Group, I_Name, side.name(name).c_str(), I_Border, bfNoBorder, I_RSizeX, 1,
                          I_SizeY, 1, I_End);
    for (const PortButton &each : buttons) {
        BUTTON *button = add_button(
            row, ports.editor,
            {side.name(each.name).c_str(), each.label, each.share, side.name(each.method).c_str()});
        if (!each.usable) send(button, "set", INACTIVE);
    }
    send(ports.page.details, "add-inter", row);
}

void add_actions(const Ports &ports, PORT *port)
{
    const bool is_multi = port->flags & PORT_MULTI, ingredient = ports.side.is_ingredient;
    if (is_multi)
        add_row(ports, ingredient ? "ingr-actions" : "dep-add-remove",
                {{"focus-add-%s", ingredient ? "add conn" : "add-conn", 0.3},
                 {"focus-rem-%s", ingredient ? "remove conn" : "remove-conn", 0.4},
                 {"disconnect-%s", "disconnect", 0.3, "disconnect-focus-%s"}});
    else
        add_row(
            ports, "%s-actions",
            {{"focus-add-%s", "connect", 0.5, "focus-add-%s", !port->peer},
             {"disconnect-%s", "disconnect", 0.5, "disconnect-focus-%s", port->peer != nullptr}});
    add_row(ports, "%s-actions",
            {{"remove-%s", "remove", 0.3, "remove-focus-%s"},
             {"disable-%s", "dis/enable", 0.4, "switch-focus-%s"},
             {"follow-ingr", "follow", 0.3, is_multi ? "focus-m%s-follow" : "focus-%s-follow"}});
}

void add_status(const Ports &ports, PORT *port)
{
    auto add_text = [&](const std::string &text, double height) {
        send(ports.page.details, "add-inter",
             new_item(StaticText, I_Name, ports.side.name("%s-stat").c_str(), I_Text, text.c_str(),
                      I_Align, afLeft, I_FillMode, mfNorthWest, I_RSizeX, 1, I_SizeY, height,
                      I_End));
    };
    const bool is_multi = port->flags & PORT_MULTI;
    add_text((port->isa ? format("Type: %s\n", port->isa->name) : "") +
                 format("Status: %s%s%s\nConnected to:", is_multi ? "(Multi) " : "(Single) ",
                        port->flags & psReference ? "(Ref) " : "",
                        port->flags & psDisabled ? "(Disabled) " : "(Enabled) "),
             port->isa ? 3 : 2);
    int number = 0;
    for (const INSTANCE *partner : partners_of(port))
        add_text((is_multi ? format("(%d) ", number++) : "") +
                     format("%s (%s)", partner->name, partner->isa->name),
                 1);
}

void show_focused(const Ports &ports)
{
    if (!ports.page.details) return;
    release_members(ports.page.details);
    PORT *port = ports.focused();
    if (!port) return void(send(ports.page.layer, "hide"));
    add_actions(ports, port);
    add_status(ports, port);
    show_with_title(ports.page.layer, format("%s: %s", ports.side.title, port->name).c_str());
}

void show_port(const Ports &ports, XLIST *list)
{
    if (!inspected_node(ports.editor) || !choice_in(list)) return;
    forget_focus(ports.page);
    ports.page.focused = new_text(list->result);
    show_focused(ports);
}

// ---- new ports

template <bool multi> void ask_for_new_port(const Ports &ports)
{
    const PortSide &side = ports.side;
    ask_finder(
        ports.editor, format(multi ? "select one %s" : "select %s", side.long_word).c_str(),
        (multi ? side.name("multi-do-add-%s") : format("do-add-%s", side.long_word)).c_str());
}

// Each is named after the object at its other end, unless the user knows better.
struct PortNames {
    char own[256], other[256];

    PortNames(const INSTANCE *inspected, const INSTANCE *partner)
    {
        snprintf(own, sizeof own, "%s", partner->name);
        snprintf(other, sizeof other, "%s", inspected->name);
    }
    bool ask(const PortSide &side)
    {
        auto field = [](const char *name, char *text, const char *pattern) -> ITEM * {
            return new_item(Input, I_Name, name, I_Var, text, dfString, sizeof own, I_PrintFormat,
                            pattern, I_RSizeX, 1, I_SizeY, 1, I_End);
        };
        return is_confirmed(
            "specify port names",
            new_item(Group, I_Name, "port-names-group", I_Size, MENU_MAX_SIZE, 2, I_Border, 0, //
                     I_Item, field("ingr-id", side.is_ingredient ? own : other, "Ingr. ID : %s"),
                     I_Item, field("dep-id", side.is_ingredient ? other : own, "Dep. ID : %s"),
                     I_End));
    }
};

template <bool multi> void add_new_port(const Ports &ports, INSTANCE *other)
{
    INSTANCE *inspected = ports.editor->instance;
    if (ports.can_connect(other)) {
        PortNames names(inspected, other);
        watch(other, other);
        if (names.ask(ports.side) && other && ports.editor->instance == inspected) {
            if (multi && ports.side.is_ingredient)
                send(inspected, "add-multi-ingr", names.own, other->isa);
            else if (multi)
                send(inspected, "add-multi-dep", names.own);
            ports.connect(names.own, other, names.other);
        }
        watch(other, nullptr);
    }
    if (ports.editor->finder) send(ports.editor->finder, "hide");
    send(ports.editor, "refresh");
}

// ---- the focused port

void ask_for_connection(const Ports &ports)
{
    if (const PORT *port = ports.focused())
        ask_finder(ports.editor, format("select %s", ports.side.long_word).c_str(),
                   ports.side.name("focus-do-add-%s").c_str(), port->isa);
}

void add_connection(const Ports &ports, INSTANCE *other)
{
    if (ports.can_connect(other) && ports.focused())
        ports.connect(ports.page.focused, other, ports.editor->instance->name);
    send(ports.editor->finder, "hide");
    show_focused(ports);
}

void disconnect_focused(const Ports &ports)
{
    ports.send_for_focused("disconnect-%s");
    show_focused(ports);
}

void switch_focused(const Ports &ports)
{
    const PORT *port = ports.focused();
    ports.send_for_focused(port && port->flags & psDisabled ? "enable-%s" : "disable-%s");
    show_focused(ports);
}

void remove_focused(const Ports &ports)
{
    ports.send_for_focused("remove-%s");
    forget_focus(ports.page);
    send(ports.editor, "refresh");
}

void open_editor_on(const Ports &ports, INSTANCE *object)
{
    if (!object) return;
    if (INODEEDITOR *other = send(ports.editor, "clone")) send(other, "set-instance", object);
}

void follow(const Ports &ports)
{
    PORT_END *end = ports.focused() ? first_end(ports.focused()) : nullptr;
    if (end) open_editor_on(ports, owner_of(end->peer));
}

// ---- one connection of a multi-port

void offer_connections(const Ports &ports, const char *answer, const char *title)
{
    PORT *port = ports.focused();
    if (!port || !(port->flags & PORT_MULTI)) return;
    XLIST *chooser = ports.editor->connection_chooser;
    prepare_chooser(ports.editor, chooser, ports.side.name(answer).c_str());
    int number = 0;
    for (const INSTANCE *partner : partners_of(port))
        send(chooser, "add-key-to-list", partner->name, number++);
    show_with_title(ports.editor->connection_layer, title);
}

void ask_which_to_follow(const Ports &ports)
{
    offer_connections(ports, "focus-m%s-do-follow", ports.side.follow_title);
}

void follow_chosen(const Ports &ports, XLIST *chooser)
{
    open_editor_on(ports, ports.chosen_partner(chooser));
    send(ports.editor->connection_layer, "hide");
}

void ask_which_to_remove(const Ports &ports)
{
    offer_connections(ports, "focus-do-rem-%s", ports.side.remove_title);
}

void remove_chosen(const Ports &ports, XLIST *chooser)
{
    if (INSTANCE *partner = ports.chosen_partner(chooser))
        ports.send_for_focused("remove-one-%s", partner);
    send(ports.editor->connection_layer, "hide");
    show_focused(ports);
}

// ---- the methods

template <const PortSide &side, auto action, class... Arguments>
void *port_method(Arguments... arguments)
{
    ZL_RECEIVER(INODEEDITOR);
    INODEEDITOR *editor = self;
    Held held(editor);
    action(Ports{editor, side}, arguments...);
    return self.done();
}

template <const PortSide &side> void add_methods(ProjectSetup &project)
{
    static std::deque<std::string> names; // the project keeps pointers to them
    auto add = [&](const char *pattern, auto *function, const char *word = side.word) {
        project.method(InodeEditor, names.emplace_back(format(pattern, word)).c_str(), function, 0);
    };
    add("add-%s", method_entry<port_method<side, ask_for_new_port<false>>>, side.long_word);
    add("do-add-%s", method_entry<port_method<side, add_new_port<false>, INSTANCE *>>,
        side.long_word);
    add("multi-add-%s", method_entry<port_method<side, ask_for_new_port<true>>>);
    add("multi-do-add-%s", method_entry<port_method<side, add_new_port<true>, INSTANCE *>>);
    add("show-%s", method_entry<port_method<side, show_port, XLIST *>>);
    add("focus-add-%s", method_entry<port_method<side, ask_for_connection>>);
    add("focus-do-add-%s", method_entry<port_method<side, add_connection, INSTANCE *>>);
    add("disconnect-focus-%s", method_entry<port_method<side, disconnect_focused>>);
    add("switch-focus-%s", method_entry<port_method<side, switch_focused>>);
    add("remove-focus-%s", method_entry<port_method<side, remove_focused>>);
    add("focus-%s-follow", method_entry<port_method<side, follow>>);
    add("focus-m%s-follow", method_entry<port_method<side, ask_which_to_follow>>);
    add("focus-m%s-do-follow", method_entry<port_method<side, follow_chosen, XLIST *>>);
    add("focus-rem-%s", method_entry<port_method<side, ask_which_to_remove>>);
    add("focus-do-rem-%s", method_entry<port_method<side, remove_chosen, XLIST *>>);
}

} // namespace

void inode_editor::forget_focus(PORT_PAGE &page)
{
    g_strfree(page.focused);
    page.focused = nullptr;
}

void inode_editor::add_port_methods(ProjectSetup &project)
{
    add_methods<ingredient_side>(project);
    add_methods<dependent_side>(project);
}

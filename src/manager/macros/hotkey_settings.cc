// Hot keys as text: the groups "/Manager/hotkey" of the resource files, and "send-macro".
#include <cmath>
#include <cstdio>
#include <sstream>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "manager/macros/hotkeys.hh"
#include "zolpa/kernel/rcdev.h"

using namespace zl;

namespace
{

bool key_was_read; // in the group at hand

int state_of_letters(const char *letters)
{
    int state = 0;
    for (; *letters; letters++) {
        if (!state_of_letter(*letters)) fprintf(stderr, "Illegal state char: %c\n", *letters);
        state |= state_of_letter(*letters);
    }
    return state;
}

// "Yes|No"
int buttons_named(const char *names)
{
    static constexpr struct {
        std::string_view name;
        int flag;
    } buttons[] = {{"None", 0},
                   {"Yes", mbfYes},
                   {"No", mbfNo},
                   {"Cancel", mbfCancel},
                   {"Ok", mbfOk},
                   {"Abort", mbfAbort},
                   {"Recursive", mbfRecursive}};
    int flags = 0;
    std::istringstream words(names);
    for (std::string word; std::getline(words, word, '|');) {
        const auto *button = buttons;
        while (button != std::end(buttons) && button->name != word) button++;
        if (button == std::end(buttons)) {
            fprintf(stderr, "Illegal msgbox button : %s\n", word.c_str());
            return 0;
        }
        flags |= button->flag;
    }
    return flags;
}

// A tag that adds an action.
struct Tag {
    std::string_view name;
    int type; // of its value
    int action;
    int value = 0;                           // that goes with a text,
    int (*value_of)(const char *) = nullptr; // or that the text stands for
};

constexpr Tag tags[] = {{"send", RC_STRING, G_HOT_SEND_METHOD},
                        {"click", RC_STRING, G_HOT_MOUSE_CLICK, EV_PRESS | EV_RELEASE},
                        {"play_events", RC_STRING, G_HOT_PLAY_EVENTS},
                        {"play_event_file", RC_STRING, G_HOT_PLAY_EVENT_FILE},
                        {"pressMouse", RC_STRING, G_HOT_MOUSE_CLICK, EV_PRESS},
                        {"releaseMouse", RC_STRING, G_HOT_MOUSE_CLICK, EV_RELEASE},
                        {"typein", RC_STRING, G_HOT_ENTER_CHARS},
                        {"item_send", RC_STRING, G_HOT_ITEM_METHOD},
                        {"keystate", RC_STRING, G_HOT_SET_KEY_STATE, 0, state_of_letters},
                        {"mousestate", RC_STRING, G_HOT_SET_MOUSE_STATE, 0, state_of_letters},
                        {"cmd_delay", RC_INT, G_HOT_COMMAND_DELAY},
                        {"char_delay", RC_INT, G_HOT_CHAR_DELAY},
                        {"click_delay", RC_INT, G_HOT_CLICK_DELAY},
                        {"mouse_delay", RC_INT, G_HOT_MOUSE_DELAY},
                        {"replay_delay", RC_INT, G_HOT_REPLAY_DELAY},
                        {"replay_scale", RC_DOUBLE, G_HOT_REPLAY_SCALE},
                        {"no_abort", RC_INT, G_HOT_NO_ABORT},
                        {"pause", RC_INT, G_HOT_PAUSE},
                        {"infobox", RC_STRING, G_HOT_INFOBOX},
                        {"msgbox", RC_STRING, G_HOT_MSGBOX},
                        {"msgbox_buttons", RC_STRING, G_HOT_MSGBOX_BUTTONS, 0, buttons_named},
                        {"box_title", RC_STRING, G_HOT_BOX_TITLE}};

void print_help()
{
    printf(
        "Help for section \"/Manager/hotkey\":\n\tpossible tags:\n\tkey string\n\titem string\n");
    for (const Tag &tag : tags) printf("\t%s %s\n", tag.name.data(), g_decl_fmt_to_str(tag.type));
    for (const char *name : controlkey_names) printf("\tpress%s\n", name);
    printf("\thelp\n");
}

// Answers false when the item is no action.
bool read_action(const RC_ITEM *item, HotAction &action)
{
    const std::string_view name = item->identifier;
    const auto *text = static_cast<const char *>(item->value);
    const int number = item->type == RC_INT ? *static_cast<const int *>(item->value) : 0;
    if (item->type == RC_INT && name.starts_with("press") && key_named(name.substr(5)) >= 0) {
        action = {G_HOT_ENTER_CTL_KEY, "", key_named(name.substr(5)), number};
        return true;
    }
    for (const Tag &tag : tags) {
        const bool fits = tag.type == item->type || (tag.type == RC_DOUBLE && item->type == RC_INT);
        if (tag.name != name || !fits) continue;
        action = {tag.action, "", number, 0};
        if (tag.type == RC_STRING) {
            action.text = text;
            action.value = tag.value_of ? tag.value_of(text) : tag.value;
        } else if (tag.type == RC_DOUBLE) {
            const double real = item->type == RC_INT ? number : *static_cast<double *>(item->value);
            action.value = int(std::fmax(std::fmin(real, 1e6), -1e6) * 1000);
        }
        return true;
    }
    return false;
}

} // namespace

bool zl::parse_hotkey_group(MANAGER *manager, void *resource_device)
{
    key_was_read = false;
    return bool(send(resource_device, "parse", "=", manager, "resource-hotkey", nullptr));
}

// What comes before "key" in a group is passed over.
extern "C" void *manager_resource_hotkey(const RC_ITEM *item, void *)
{
    ZL_RECEIVER(MANAGER);
    const std::string_view name = item->identifier;
    Hotkey *key = key_was_read ? newest_hotkey(self) : nullptr;
    HotAction action;
    if (name == "help") {
        print_help();
    } else if (name == "key" && item->type == RC_STRING) {
        key_was_read = bool(send(self, "add-hotkey", item->value));
    } else if (name == "item" && item->type == RC_STRING) {
        if (key) send(self, "add-hot-valid-path", item->value);
    } else if (name == "autostart" && item->type == RC_INT) {
        if (key) key->autostart = *static_cast<const int *>(item->value);
    } else if (read_action(item, action)) {
        if (key && (action.type != G_HOT_ENTER_CTL_KEY || action.count))
            send(self, "add-hot-action", action.type, action.text.c_str(), action.value,
                 action.count);
    } else {
        const std::string complaint = "Can't resolve identifier " + std::string(name);
        send(item->device, "print-error", complaint.c_str(), nullptr);
        return self.done(nullptr);
    }
    return self.done();
}
ZL_METHOD(Manager, "resource-hotkey", manager_resource_hotkey, 0);

/// Runs a macro as the next thing that the main loop does. The text is written as the body of a
/// group "hotkey" is: "click = \"/main/top-row/opts\"; send = \"fit2window\";". Returns NULL, and
/// runs nothing, when the text has a mistake.
extern "C" void *manager_send_macro(const char *text)
{
    ZL_RECEIVER(MANAGER);
    if (!text) return self.fail("manager_send_macro: no text");
    RESOURCEDEV *device = send(ResourceDev, "new-instance", "macro");
    if (!device) return self.done(nullptr);
    const std::string key_text = "\1"; // which nobody can type
    send(device, "append-string", "macro", ("key = \"" + key_text + "\"; " + text).c_str());
    const bool parsed = bool(send(device, "parse", "/", self, "resource-hotkey", nullptr));
    send(device, "delete");
    for (Hotkey *key : entries<Hotkey>(self->hotkeys)) {
        if (key->text != key_text || key->once) continue;
        key->once = true; // further macros wait beside it
        if (!parsed) remove_hotkey(self, key);
    }
    CTL_EVENT event = event_from_nowhere();
    event.type = EV_CHAR;
    event.code = key_text[0];
    if (parsed) g_add_playlist_event(self, &event, -1);
    return self.done_if(parsed);
}
ZL_METHOD(Manager, "send-macro", manager_send_macro, 0);

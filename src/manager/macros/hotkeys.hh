// Hot keys, and the macros that they run.
#pragma once

#include <string>
#include <vector>

#include "zolpa/manager/hotkeys.h"

namespace zl
{

struct HotAction {
    int type; // G_HOT_SEND_METHOD ...
    std::string text;
    int value, count;
};

struct Hotkey {
    std::string text; // as it was defined: "C-a"
    int kind = 0;     // the type of its event; 0 for a key that is not known
    int code = 0, state = 0;
    bool autostart = false;
    bool once = false; // it is forgotten when it has run
    std::vector<HotAction> actions;
    std::vector<std::string> items; // patterns of the paths where it is preferred
};

// By their codes, from KEY_RETURN on.
inline constexpr const char *controlkey_names[] = {
    "Return",  "Escape",     "Backspace", "Tab",    "Delete",   "Home", "LeftArrow",
    "UpArrow", "RightArrow", "DownArrow", "PageUp", "PageDown", "End",  "Begin",
    "F1",      "F2",         "F3",        "F4",     "F5",       "F6",   "F7",
    "F8",      "F9",         "F10",       "F11",    "F12"};

// The modifier key or mouse button that a letter of "SCALMR" stands for; 0 for any other.
int state_of_letter(char letter);

// What starts a macro when no key does.
CTL_EVENT event_from_nowhere();

// -1 for any other name.
int key_named(std::string_view name);

// The one that actions are added to, or NULL.
Hotkey *newest_hotkey(const MANAGER *manager);
void remove_hotkey(MANAGER *manager, Hotkey *key);
void release_hotkeys(MANAGER *manager);

// Answers whether all went well. The actions are a copy: they may define their own key anew.
bool exec_macro(MANAGER *manager, std::vector<HotAction> actions, const CTL_EVENT &trigger);

// Reads the group "hotkey" that the resource device has come to.
bool parse_hotkey_group(MANAGER *manager, void *resource_device);

} // namespace zl

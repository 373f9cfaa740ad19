// The manager's hot keys: how they are defined, and which one a key that no item took belongs to.
#include "manager/macros/hotkeys.hh"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <utility>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "manager/main_loop/graphic_redraw.hh"

using namespace zl;

namespace
{

// ---- "C-A-x": letters for what is held, then a character or the name of a key

int modifier_of(char letter)
{
    const int state = state_of_letter(letter);
    if (!state) fprintf(stderr, "Unknown modifier.\n");
    return state;
}

// As the control device reports it: with Control in upper case, and otherwise as it is typed.
void set_character(Hotkey &key, char character)
{
    const bool is_lower = character >= 'a' && character <= 'z';
    const bool is_upper = character >= 'A' && character <= 'Z';
    key.kind = EV_CHAR;
    key.code = static_cast<signed char>(character);
    if (key.state & EV_CONTROL) {
        if (is_lower) key.code ^= 'a' ^ 'A';
        if (is_upper) key.state |= EV_SHIFT;
    } else if (key.state & EV_SHIFT) {
        if (is_lower || is_upper) key.code ^= 'a' ^ 'A';
        key.state &= ~EV_SHIFT;
    }
}

void parse_key(Hotkey &key)
{
    const char *rest = key.text.c_str();
    for (; strlen(rest) >= 3 && rest[1] == '-'; rest += 2) key.state |= modifier_of(rest[0]);
    if (strlen(rest) == 1) return set_character(key, *rest);
    key.code = key_named(rest);
    if (key.code >= 0) {
        key.kind = EV_CTLKEY;
        return;
    }
    fprintf(stderr, "manager_add_hotkey: Can't identify \"%s\", assuming NULL key.\n", rest);
    if (*rest)
        fprintf(stderr, "manager_add_hotkey: ignoring following chars of \"%s\": \"%s\"\n",
                key.text.c_str(), rest + 1);
}

// The newest key takes the place of older ones like it. That is known only when it has all its
// items: when the next one is defined, or the keys are used.
void drop_replaced(MANAGER *manager)
{
    const Hotkey *newest = newest_hotkey(manager);
    auto items = [](const Hotkey *key) { return std::set(key->items.begin(), key->items.end()); };
    for (Hotkey *key : entries<Hotkey>(manager->hotkeys))
        if (key != newest && !key->once && key->text == newest->text && items(key) == items(newest))
            remove_hotkey(manager, key);
}

// ---- finding the key of an event

bool matches(const Hotkey &key, const CTL_EVENT &event)
{
    if (!key.kind || key.kind != event.type || key.code != event.code) return false;
    if (key.kind == EV_CTLKEY || key.state & EV_CONTROL)
        return (event.state & (EV_SHIFT | EV_CONTROL | EV_ALT)) == key.state;
    if (key.state & EV_ALT) return (event.state & EV_ALT) == key.state;
    return !(event.state & (EV_CONTROL | EV_ALT));
}

// Empty unless the item is an interactive one.
std::string path_under_pointer(const CTL_EVENT &event)
{
    ITEM *item = event.layer ? send(event.layer, "get-item", event.x, event.y) : nullptr;
    if (!g_has_superclass(item, Interactive)) return "";
    char *path = send(item, "get-item-path");
    std::string result = path ? path : "";
    g_strfree(path);
    return result;
}

// The more exactly a key names the item, the higher.
size_t score(const Hotkey &key, const std::string &path)
{
    if (key.items.empty() || path.empty()) return 1;
    size_t longest = 0;
    for (const std::string &pattern : key.items)
        if (g_strcmpr(pattern.c_str(), path.c_str())) longest = std::max(longest, pattern.size());
    return longest;
}

} // namespace

int zl::state_of_letter(char letter)
{
    constexpr std::string_view letters = "SCALMR";
    constexpr int states[] = {EV_SHIFT, EV_CONTROL, EV_ALT, EV_BUTTON1, EV_BUTTON2, EV_BUTTON3};
    const size_t index = letters.find(letter);
    return index == letters.npos ? 0 : states[index];
}

int zl::key_named(std::string_view name)
{
    const auto *found = std::ranges::find(controlkey_names, name);
    return found == std::end(controlkey_names) ? -1 : int(found - controlkey_names);
}

Hotkey *zl::newest_hotkey(const MANAGER *manager)
{
    const G_LIST_NODE *head = manager->hotkeys ? manager->hotkeys->head : nullptr;
    return head ? static_cast<Hotkey *>(head->data) : nullptr;
}

void zl::remove_hotkey(MANAGER *manager, Hotkey *key)
{
    g_list_remove(manager->hotkeys, key);
    delete key;
}

void zl::release_hotkeys(MANAGER *manager)
{
    while (Hotkey *key = newest_hotkey(manager)) remove_hotkey(manager, key);
    if (manager->hotkeys) send(manager->hotkeys, "delete");
    manager->hotkeys = nullptr;
}

// ---- definitions

/// Begins a hot key, such as "w", "C-g" or "S-F2". "S", "C" and "A" stand for Shift, Control and
/// Alt. It takes the place of an earlier one with the same text and the same paths.
extern "C" void *manager_add_hotkey(const char *text)
{
    ZL_RECEIVER(MANAGER);
    if (!text) return self.fail("manager_add_hotkey: NULL key");
    if (!self->hotkeys) self->hotkeys = send(G_List, "new-instance", "Hotkeys");
    if (!self->hotkeys) return self.fail("manager_add_hotkey: No List");
    drop_replaced(self);
    auto *key = new Hotkey;
    key->text = text;
    parse_key(*key);
    if (g_list_add_head(self->hotkeys, key)) return self.done();
    delete key;
    return self.fail("manager_add_hotkey: Out of memory");
}
ZL_METHOD(Manager, "add-hotkey", manager_add_hotkey, 0);

/// Appends an action to the newest hot key. zolpa/manager/hotkeys.h lists the types and what they
/// take. The text is copied.
extern "C" void *manager_add_hot_action(int type, const char *text, int value, int count)
{
    ZL_RECEIVER(MANAGER);
    if (!self->hotkeys) return self.fail("manager_add_hot_action: No List");
    Hotkey *key = newest_hotkey(self);
    if (!key) return self.fail("manager_add_hot_action: no current key");
    if (type < 0 || type > G_HOT_BOX_TITLE)
        return self.fail("manager_add_hot_action: illegal type");
    const bool has_text = type <= G_HOT_ENTER_CHARS || type == G_HOT_ITEM_METHOD ||
                          type == G_HOT_MSGBOX || type >= G_HOT_INFOBOX;
    key->actions.push_back({type, has_text && text ? text : "", value, count});
    return self.done();
}
ZL_METHOD(Manager, "add-hot-action", manager_add_hot_action, 0);

/// Where the path of the item under the pointer fits the pattern, in which '*' stands for any text,
/// the newest hot key is preferred to others of the same key.
extern "C" void *manager_add_hot_valid_path(const char *pattern)
{
    ZL_RECEIVER(MANAGER);
    Hotkey *key = newest_hotkey(self);
    if (!key || !pattern) return self.fail("manager_add_hot_valid_path: no current key or no path");
    key->items.push_back(pattern);
    return self.done();
}
ZL_METHOD(Manager, "add-hot-valid-path", manager_add_hot_valid_path, 0);

void *manager_print_hotkeys_send(void)
try {
    static const char *const names[] = {
        "SendMethod",  "MouseClick",  "PlayEvents", "PlayEventFile", "EnterChars",
        "EnterCtlKey", "SetKeyState", "ItemMethod", "SetMouseState", "CommandDelay",
        "CharDelay",   "ClickDelay",  "MouseDelay", "ReplayDelay",   "ReplayScale",
        "NoAbort",     "Pause",       "MsgBox",     "MsgBoxButtons", "InfoBox",
        "BoxTitle"};
    ZL_RECEIVER(MANAGER);
    drop_replaced(self);
    printf("Manager: the currently defined hotkeys are:\n");
    for (const Hotkey *key : entries<Hotkey>(self->hotkeys)) {
        printf("\t%s:\n", key->text.c_str());
        if (!key->items.empty()) printf("\t\tItems:\n");
        for (const std::string &pattern : key->items) printf("\t\t\t%s\n", pattern.c_str());
        printf("\t\tAction:\n");
        for (const auto &[type, text, value, count] : key->actions) {
            printf("\t\t\t%s:\n", names[type]);
            if (!text.empty()) printf("\t\t\t\t%s\n", text.c_str());
            if (value || count) printf("\t\t\t\tval=%d count=%d\n", value, count);
        }
        printf("\n");
    }
    return self.done();
} catch (...) {
    return without_memory(__func__);
}

// ---- running them

/// Runs the hot key that fits the event best. Returns NULL when there is none, or its macro fails.
extern "C" void *manager_call_hotkey(const CTL_EVENT *event)
{
    ZL_RECEIVER(MANAGER);
    if (!event) return self.fail("manager_call_hotkey: no event");
    drop_replaced(self);
    const std::string path = path_under_pointer(*event);
    Hotkey *best = nullptr; // of equals the oldest
    for (Hotkey *key : entries<Hotkey>(self->hotkeys))
        if (matches(*key, *event) && (!best || score(*key, path) >= score(*best, path))) best = key;
    if (!best) return self.done(nullptr);
    std::vector<HotAction> actions = best->actions;
    if (best->once) remove_hotkey(self, best);
    return self.done_if(exec_macro(self, std::move(actions), *event));
}
ZL_METHOD(Manager, "call-hotkey", manager_call_hotkey, 0);

extern "C" void *manager_at_start()
{
    ZL_RECEIVER(MANAGER);
    drop_replaced(self);
    std::vector<std::vector<HotAction>> macros;
    for (Hotkey *key : entries<Hotkey>(self->hotkeys))
        if (std::exchange(key->autostart, false)) macros.insert(macros.begin(), key->actions);
    for (const auto &actions : macros) exec_macro(self, actions, event_from_nowhere());
    if (!macros.empty()) draw_after_event(self, false);
    send(self, "check-refresh");
    return self.done();
}
ZL_METHOD(Manager, "at-start", manager_at_start, 0);

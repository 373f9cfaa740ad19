// Questions, notes and error reports for the user: small layers in the control window. Questions
// stop the program until they are answered; they nest, and the innermost one is answered first.
// Without a window the terminal takes their place.
#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>
#include <unistd.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/terminal.hh"
#include "kernel/system/text.hh"
#include "manager/dialogs/wait_states.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

constexpr int all_buttons = mbfYes | mbfNo | mbfCancel | mbfOk | mbfAbort;

struct Answer {
    int flag;
    const char *label;
    const char *prompt; // on the terminal: its first letter is the answer
    const char *help;
};
// In the order of the terminal's prompt.
constexpr Answer answers[] = {
    {mbfOk, "Ok", "O)k", "  Ok    : accept\r\n"},
    {mbfAbort, "Abort", "A)bort", "  Abort : abandon\r\n"},
    {mbfYes, "Yes", "Y)es", "  Yes   : confirm\r\n"},
    {mbfNo, "No", "N)o", "  No    : reject\r\n"},
    {mbfCancel, "Cancel", "C)ancel", "  Cancel: cancel current action\r\n"}};

const Answer &answer_of(int flag)
{
    return *std::find_if(std::begin(answers), std::end(answers),
                         [flag](const Answer &answer) { return answer.flag == flag; });
}

bool has_window()
{
    return !g_batch_mode && standard_manager && standard_manager->current &&
           standard_manager->control;
}

// ---- on the terminal

int ask_on_terminal(const char *title, const char *text, int flags)
{
    std::string choice;
    for (const Answer &answer : answers)
        if (flags & answer.flag)
            choice += (choice.empty() ? "" : ", ") + std::string(answer.prompt);
    for (;;) {
        printf("%s: %s\n%s : ", title, text, choice.c_str());
        int typed = read_typed_answer();
        if (typed == EOF) return 0;
        if (typed != '\n') putchar('\n');
        int letter = typed == '\n' ? 'O' : toupper(typed);
        for (const Answer &answer : answers)
            if (flags & answer.flag && letter == answer.prompt[0]) return answer.flag;
    }
}

// ---- the parts of a box

struct Size {
    double width, height;
};

struct Text {
    std::string text;
    int lines = 0;
    Size size = {};
};

Text measure(const CONTROLDEVICE *device, std::string text)
{
    Text measured;
    for (size_t start = 0; start <= text.size(); measured.lines++) {
        size_t end = std::min(text.find('\n', start), text.size());
        std::string line = text.substr(start, end - start);
        measured.size.width = std::max(measured.size.width, device->stringwidth(line.c_str()));
        measured.size.height += device->stringheight(line.c_str()) + 0.3;
        start = end + 1;
    }
    measured.text = std::move(text);
    return measured;
}

// Breaks lines that are too long for the window.
Text fit(CONTROLDEVICE *device, const char *text)
{
    Text measured = measure(device, text);
    double width, height;
    device->get_control_size(&width, &height);
    if (measured.size.width <= width - 1) return measured;
    char *broken = g_format_string(device, 0, width - 1, text);
    measured = measure(device, broken);
    g_strfree(broken);
    return measured;
}

// A box that is no larger than the window: its title is cut, and the text gets what the buttons
// leave. The frame needs one unit across.
Size limit(const CONTROLDEVICE *device, Size size)
{
    double width, height;
    device->get_control_size(&width, &height);
    return {std::min(size.width, width - 1), std::min(size.height, height)};
}

double width_of_title(const CONTROLDEVICE *device, const LAYER *layer)
{
    if (!layer->head) return device->stringwidth(layer->label);
    const int *buttons = send(layer->head, "count-entries", Item);
    return device->stringwidth(layer->label) + *buttons * layer->head->constr_size[1];
}

void add_button(GROUP *row, ITEM *button, const char *label, Size &size)
{
    if (!button) return;
    double width = control_device()->stringwidth(label) + 1;
    send(button, "set-fill-mode", mfSouthEast);
    send(button, "set-pref-size", width, 1.0);
    send(button, "set-redraw-flag", 0);
    send(row, "add-inter", button);
    size.width += width;
    size.height = 1.5;
}

GROUP *new_row(const char *title)
{
    GROUP *row = send(Group, "new-instance", title);
    if (!row) {
        error("msgbox: could not allocate group instance");
        return nullptr;
    }
    send(row, "set-fill-mode", mfSouthEast);
    send(row, "set-pref-size", MENU_MAX_SIZE, 1.5);
    return row;
}

// Answers the size of the row, which is empty without buttons.
Size add_answers(LAYER *layer, const char *title, int flags, int border)
{
    Size size = {};
    GROUP *row = flags ? new_row(title) : nullptr;
    if (!row) return size;
    send(row, "change-border", border);
    send(layer, "add-inter", row);
    for (int flag : {mbfCancel, mbfNo, mbfYes, mbfAbort, mbfOk}) {
        if (!(flags & flag)) continue;
        const char *label = answer_of(flag).label;
        ITEM *button = send(Button, "new-instance", nullptr, nullptr, label);
        if (button) send(button, "set-action", "msgbox-action");
        add_button(row, button, label, size);
    }
    return size;
}

// The lower part of the box, with its buttons, comes under the pointer.
void place_at_pointer(LAYER *layer, Size size, double row_height)
{
    send(layer, "set-pref-size", size.width + 1, size.height);
    send(layer, "set-pref-pos", (size.width + 1) / 2,
         std::min(size.height / 2 + 1, size.height - row_height));
    send(layer, "set-fill-mode", mfMouseRelative);
}

void add_text(LAYER *layer, const char *title, const std::string &text)
{
    ITEM *item = send(StaticText, "new-instance", title, text.c_str());
    if (!item) return;
    send(item, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(item, "set-fill-mode", mfNorthWest);
    send(layer, "add-inter", item);
}

std::string help_for(const char *kind, int flags)
{
    std::string help = format("In a %s box the program is halted, until one of the possible "
                              "actions is selected.\n",
                              kind);
    help += flags ? "In this case that are:\n\n" : "\nNo actions possible.\n";
    for (int flag : {mbfAbort, mbfCancel, mbfNo, mbfOk, mbfYes})
        if (flags & flag) help += answer_of(flag).help;
    help.pop_back();
    return help;
}

// ---- boxes that wait for an answer

struct OpenBox {
    LAYER *layer;
    int running;
    int answer;
};
std::vector<OpenBox *> open_boxes; // the innermost one is the last

// Serves the window for some time.
void show_for(MANAGER *manager, int seconds)
{
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::seconds(seconds);
    while (Clock::now() < end && send(manager, "process-events", nullptr)) usleep(20000);
}

class ModalBox
{
public:
    ModalBox(MANAGER *manager, const char *title, const char *name, const char *kind, int flags)
        : manager(manager), state()
    {
        state.layer = begin_waiting(manager);
        if (flags & mbfRecursive) send(manager, "enable-all-layers");
        open_boxes.push_back(&state);
        if (!state.layer) return;
        send(state.layer, "set-label", title);
        send(state.layer, "set-name", name);
        send(state.layer, "set-help-text", help_for(kind, flags & all_buttons).c_str());
    }
    ~ModalBox()
    {
        std::erase(open_boxes, &state);
        send(manager, "enable-menu");
    }
    ModalBox(const ModalBox &) = delete;
    ModalBox &operator=(const ModalBox &) = delete;

    LAYER *layer() const { return state.layer; }

    void show(Size size, double row_height)
    {
        place_at_pointer(state.layer, size, row_height);
        send(manager, "add-layer", state.layer);
    }

    int wait_for_answer()
    {
        state.running = 1;
        while (state.running && send(manager, "process-events", &state.running)) {
        }
        return state.answer;
    }

private:
    MANAGER *manager;
    OpenBox state;
};

} // namespace

// What every button of a box does.
extern "C" void *button_msgbox_action()
{
    ZL_RECEIVER(BUTTON);
    send(self, "switch-state");
    const GROUP *layer = outermost_group(as_item(self));
    for (OpenBox *box : open_boxes) {
        if (as_group(box->layer) != layer) continue;
        box->running = 0;
        for (const Answer &answer : answers)
            if (strcmp(answer.label, self->name) == 0) box->answer = answer.flag;
        if (box != open_boxes.back())
            g_infobox(nullptr,
                      "Button press will be effective\nwhen other Messageboxes are closed.");
        break;
    }
    return self.done();
}
ZL_METHOD(Button, "msgbox-action", button_msgbox_action, 0);

int g_msgbox(const char *title, const char *text, int flags)
try {
    if (!title) title = "Alert";
    if (!text) text = "NULL";
    const int buttons = flags & all_buttons;
    if (!has_window()) {
        if (buttons) return ask_on_terminal(title, text, buttons);
        printf("%s: %s\n", title, text);
        return 0;
    }
    CONTROLDEVICE *device = control_device();
    if (!device) return error("msgbox: no controldevice found");
    MANAGER *manager = standard_manager;
    ModalBox box(manager, title, "msgbox", "message", flags);
    if (!box.layer()) return 0;
    const Text fitted = fit(device, text);
    const Size row = add_answers(box.layer(), title, buttons, bfNoBorder);
    add_text(box.layer(), title, fitted.text);
    double width = std::max({width_of_title(device, box.layer()), fitted.size.width, row.width});
    box.show(limit(device, {width, fitted.size.height + 1.25 + row.height}), row.height);
    if (buttons) return box.wait_for_answer();
    show_for(manager, fitted.lines);
    return 0;
} catch (...) {
    return without_memory(__func__);
}

int g_dialogbox(const char *title, GROUP *group, double width, double height, int flags)
try {
    const int buttons = flags & all_buttons;
    if (!group) return g_msgbox(title, nullptr, buttons);
    if (!title) title = "Dialog";
    if (!has_window()) {
        fprintf(stderr, "Dialog not possible without handle.");
        return 0;
    }
    if (!control_device()) return error("g_dialogbox: ControlDevice  not found");
    MANAGER *manager = standard_manager;
    ModalBox box(manager, title, "dialogbox", "dialog", flags);
    if (!box.layer()) return 0;
    const Size row = add_answers(box.layer(), title, buttons, bfBorder);
    GROUP *frame = send(Group, "new-instance", title);
    if (!frame) return error("msgbox: could not allocate group instance");
    send(frame, "set-fill-mode", mfSouthEast);
    send(frame, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(box.layer(), "add-inter", frame);
    send(frame, "add-inter", group);
    box.show({std::max(width, row.width), height + 1.25 + row.height}, row.height);
    if (buttons) return box.wait_for_answer();
    show_for(manager, 10);
    return 0;
} catch (...) {
    return without_memory(__func__);
}

// ---- boxes that stay until the user dismisses them

void g_infobox(const char *title, const char *text)
try {
    if (!title) title = "Note";
    if (!text) text = "NULL";
    if (!has_window()) {
        fprintf(stderr, "%s: %s\n", title, text);
        return;
    }
    CONTROLDEVICE *device = control_device();
    LAYER *layer = device ? send(Layer, "new-instance", "infobox") : nullptr;
    GROUP *row = layer ? new_row(title) : nullptr;
    if (!row) {
        error("infobox: could not allocate group instance");
        return;
    }
    send(layer, "set-label", title);
    send(layer, "set-help-text", "**none**");
    send(layer, "add-inter", row);
    Size size = {};
    add_button(row, send(Button, "new-instance", "remove", layer, "dismiss"), "dismiss", size);
    const Text fitted = fit(device, text);
    add_text(layer, title, fitted.text);
    double width = std::max({width_of_title(device, layer), fitted.size.width, size.width});
    place_at_pointer(layer, limit(device, {width, fitted.size.height + 1.25 + size.height}),
                     size.height);
    send(standard_manager, "add-layer", layer);
    send(layer, "delete"); // the manager has the only reference
} catch (...) {
    without_memory(__func__);
}

// ---- error reports

void g_errorbox(const char *message, const char *file, int line, const char *expression)
try {
    std::string details = format("In file \"%s\", line %d:\n", file ? file : "(unknown)", line);
    bool has_expression = expression && strcmp(expression, "0") && strcmp(expression, "NULL");
    if (has_expression) details += format("Assertion failed:\n\"%s\"", expression);
    if (!message || !message[strspn(message, " \t\n\v\f\r")]) {
        g_msgbox(nullptr, details.c_str(), mbfOk);
        return;
    }
    std::string question = std::string(message) + "\nMore information?";
    if (g_msgbox(nullptr, question.c_str(), mbfYes | mbfNo) == mbfYes)
        g_msgbox("Detailed error information", (details + "\n" + message).c_str(), mbfOk);
} catch (...) {
    without_memory(__func__);
}

// ---- for the subsystems below the manager, which reach the boxes by messages

/// Shows a note as `g_infobox` does.
extern "C" void *root_show_info_box(const char *title, const char *text)
{
    Self<INSTANCE> self(on_both);
    g_infobox(title, text);
    return self.done();
}
ZL_METHOD(Root, "show-info-box", root_show_info_box, 0);

/// Shows an error report as `g_errorbox` does.
extern "C" void *root_show_error_box(const char *text, const char *file, int line,
                                     const char *condition)
{
    Self<INSTANCE> self(on_both);
    g_errorbox(text, file, line, condition);
    return self.done();
}
ZL_METHOD(Root, "show-error-box", root_show_error_box, 0);

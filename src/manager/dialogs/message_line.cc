// The message line of the control window, and the messages that wait for the one on show to go.
#include "manager/dialogs/message_line.hh"

#include <string>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/kept_report.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

constexpr int max_length = 256;

ITEM *message;
std::vector<std::string> saved_messages;

std::string report, replaced; // the one on show, and the text that was there before

std::string text_on_show()
{
    char text[max_length] = "";
    if (message) send(message, "get-text", text, max_length);
    return text;
}

} // namespace

void zl::show_reports(MANAGER *manager)
{
    const std::string text = take_report();
    if (text.find_first_not_of(" \n") == text.npos || !message || !manager->control) return;
    if (report.empty()) replaced = text_on_show();
    char *lines = g_format_string(manager->control, 0, message->constr_size[0] - 0.5, text.c_str());
    send(manager, "set-message", lines, nullptr, nullptr);
    g_strfree(lines);
    report = text_on_show();
}

void zl::forget_reports(MANAGER *manager)
{
    take_report();
    if (report.empty()) return;
    if (text_on_show() == report) send(manager, "set-message", replaced.c_str(), nullptr, nullptr);
    report.clear();
}

/// Shows up to three texts in the message line, one below the other. NULL leaves one out.
extern "C" void *manager_set_message(const char *a, const char *b, const char *c)
{
    ZL_RECEIVER(MANAGER);
    std::string text;
    bool first = true;
    for (const char *line : {a, b, c}) {
        if (!line) continue;
        if (!first) text += '\n';
        text += line;
        first = false;
    }
    if (text.size() >= max_length) text.resize(max_length - 1);
    if (!message) return self.done();
    send(message, "set-text", text.c_str());
    send(self, "check-refresh");
    return self.done();
}
ZL_METHOD(Manager, "set-message", manager_set_message, 0);

/// Shows other texts in the message line until "pop-message" brings those before back.
extern "C" void *manager_push_message(const char *a, const char *b, const char *c)
{
    ZL_RECEIVER(MANAGER);
    saved_messages.push_back(text_on_show());
    send(self, "set-message", a, b, c);
    return self.done();
}
ZL_METHOD(Manager, "push-message", manager_push_message, 0);

/// Shows the texts that the last "push-message" put aside, or else the standard message.
extern "C" void *manager_pop_message()
{
    ZL_RECEIVER(MANAGER);
    if (saved_messages.empty()) {
        send(self, "set-standard-message");
        return self.done();
    }
    std::string text = saved_messages.back();
    saved_messages.pop_back();
    send(self, "set-message", text.c_str(), nullptr, nullptr);
    return self.done();
}
ZL_METHOD(Manager, "pop-message", manager_pop_message, 0);

/// Empties the message line.
extern "C" void *manager_remove_message()
{
    ZL_RECEIVER(MANAGER);
    send(self, "set-message", "", nullptr, nullptr);
    return self.done();
}
ZL_METHOD(Manager, "remove-message", manager_remove_message, 0);

/// Shows the name and the version of the library in the message line. Returns the item that shows
/// messages, which the first call makes.
extern "C" void *manager_set_standard_message()
{
    ZL_RECEIVER(MANAGER, on_both);
    constexpr char product[] = "ZOLPA", version[] = "Version 5.4.2 Build  438";
    if (message) {
        saved_messages.clear();
        if (standard_manager) send(standard_manager, "set-message", product, version, "");
        return self.done(message);
    }
    watch(message, send(Textmessage, "new-instance", "Message"));
    if (!message) return self.done(nullptr);
    send(message, "set-text", "ZOLPA\nVersion 5.4.2 Build  438\n");
    return self.done(message);
}
ZL_METHOD(Manager, "set-standard-message", manager_set_standard_message, 0);

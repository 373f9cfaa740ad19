// Events that are written down and played again. A record is three lines of text:
//
//     type code state x y dx dy window text
//         delay left bottom right top
//         path
//
// The last two tell how many milliseconds had passed, and which item was where under the pointer.
#pragma once

#include <istream>
#include <optional>
#include <string>

#include "zolpa/manager/manager.h"

namespace zl
{

// The settings of the section "/Manager".
extern int log_events;   // 1: the log is kept only when the program doesn't end well; 2: always
extern int replay_delay; // milliseconds between all events; 0: as they were logged
extern double replay_scale;

// A position that an event has when it happened nowhere.
constexpr double nowhere_in_window = -100;

struct EventRecord {
    CTL_EVENT event = {}; // of type EV_NONE for `code` looks at an empty queue
    unsigned long delay = 0;
    double left = 0, bottom = 0, right = 0, top = 0;
    std::string path;

    // Notes the item under the pointer, if there is one.
    void find_item(MANAGER *manager);
    std::string text() const;
    static std::optional<EventRecord> read(std::istream &text);
};

// Adds an event to the log, when there is one.
void log_event(MANAGER *manager, const CTL_EVENT *event);

// The session ended well: its log isn't needed any more.
void end_event_log(MANAGER *manager);

// Dispatches the records of a text, and what the user does meanwhile.
void feed_and_exec_playlist_events(MANAGER *manager, const std::string &text);

} // namespace zl

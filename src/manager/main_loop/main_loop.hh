// Taking events, for the main loop and for those inside it: long computations and message boxes.
#pragma once

#include <functional>

#include "zolpa/manager/manager.h"

namespace zl
{

// Stores the next event, of the user or a recorded one. Without any it waits, or answers false.
// When the control window is gone it answers false, too, and the main loop is asked to end.
bool next_event(MANAGER *manager, CTL_EVENT *event, bool wait);

// An event that was taken too early: next_event gives it before any other.
void postpone_event(const CTL_EVENT &event);

// Shows a picture that `draw` makes, and makes again when it was covered, until the user presses
// the middle mouse button. Whatever else he does is dropped. `meanwhile` is called again and again,
// and ends that, too, when it answers false.
void show_until_middle_button(MANAGER *manager, const std::function<void()> &draw,
                              const std::function<bool()> &meanwhile = {});

// Whether the user leaves the program while "handle" is still running.
inline bool is_leaving(const MANAGER *manager)
{
    return manager->instances && !g_ctl_handle_finish_button;
}

// A manager that was made in batch mode gets its windows. Answers what is wrong, or NULL.
const char *open_windows_after_batch_mode(MANAGER *manager);

// The lowest layer gets the size of the control window, so that items find all the room there is.
void fill_window(MANAGER *manager);

// Asks the layers to draw an area of the control window again. Frees the list.
void refresh_area(MANAGER *manager, GRECT_LIST *area);

} // namespace zl

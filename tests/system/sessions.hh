// What the tests share that use the whole system, with all of its projects.
#pragma once

#include <vector>

#include "devices/recording_device.hh"
#include "projects/project.hh"
#include "zolpa/devices/picking.h"

namespace zl::test
{

inline std::vector<PROJECT *> all_projects()
{
    start_kernel();
    std::vector<PROJECT *> all;
    for (INSTANCE *each = Project->first_instance; each; each = each->next)
        all.push_back(reinterpret_cast<PROJECT *>(each));
    return all;
}

// Whoever asks for places in the picture gets some, until he has enough.
inline void answer_picks(RecordingDevice &device)
{
    device.forget();
    device.picks.clear();
    for (int i = 0; i < 9; i++)
        for (int code : {G_PICK_LEFT, G_PICK_RIGHT, G_PICK_LEFT, G_PICK_MIDDLE})
            device.picks.push_back({0.1 * (i % 7 - 3), 0.1 * (i % 5 - 2), code});
}

} // namespace zl::test

// What the minimisers tell the progress window, and what they learn from it. The window's class,
// MinInfo, is made at run time; without it a minimiser works silently and to the end.
#pragma once

#include "zolpa/kernel/object.h"

namespace zl
{

class MinimiseProgress
{
public:
    MinimiseProgress();
    bool is_shown(int step) const { return step % interval == 0; }
    void show_step(int step) const;
    void show_residuum(int step, double residuum, double enough) const;
    bool is_aborted() const;

private:
    CLASS *window;
    bool prints = false;
    int interval = 1;
};

} // namespace zl

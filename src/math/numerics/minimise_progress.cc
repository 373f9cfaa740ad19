// STAND-IN. What the minimisers tell the progress window, and what they learn from it.
#include "math/numerics/minimise_progress.hh"

#include <cstdio>

zl::MinimiseProgress::MinimiseProgress() : window(send(Root, "find-class", "MinInfo"))
{
    if (!window) return;
    prints = static_cast<bool>(send(window, "get-print"));
    send(window, "get-interval", &interval);
    if (interval < 1) interval = 1;
}

void zl::MinimiseProgress::show_step(int step) const
{
    if (window) send(window, "set-step", step);
}

void zl::MinimiseProgress::show_residuum(int step, double residuum, double enough) const
{
    if (window) send(window, "set-residuum", residuum);
    if (prints) printf("step %d: %.12f (%.12f)\n", step, residuum, enough);
}

bool zl::MinimiseProgress::is_aborted() const
{
    return window && send(window, "get-abort");
}

// What every fuzzer does first.
#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <sys/time.h>

#include "kernel/objects/class.hh"
#include "zolpa/manager/manager.h"

namespace zl::test
{

// Nobody answers the reports. The kernel starts and gives the timer back, by which the fuzzer tells
// an endless loop: it leaves a signal alone that has a handler.
inline void start_fuzzing()
{
    if (!freopen("/dev/null", "r", stdin)) abort();
    g_batch_mode = 1; // stored parameters would open a window for their rulers
    link_own_declarations();
    send(Root, "find-class", "Root");
    const itimerval never = {};
    setitimer(ITIMER_REAL, &never, nullptr);
    signal(SIGALRM, SIG_DFL);
}

} // namespace zl::test

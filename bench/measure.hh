// How the benchmarks measure. Each figure is a line that ends with "ratio R (aim A, accept B)".
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <string>

#include <sys/resource.h>

#include "silence.hh"

// Processor time of all threads: what else the machine does counts little.
template <class Work> double seconds_for(Work work)
{
    const clock_t start = clock();
    work();
    return double(clock() - start) / CLOCKS_PER_SEC;
}

// What the work prints is dropped.
template <class Work> double least_seconds(int runs, Work work)
{
    const Silence silence;
    double least = HUGE_VAL;
    while (runs-- > 0) least = std::min(least, seconds_for(work));
    return least;
}

struct Seconds {
    double ours = HUGE_VAL, theirs = HUGE_VAL;

    Seconds each(double count) const { return {ours / count, theirs / count}; }
};

// The least of both. They take turns, so that they find the machine in the same state.
template <class Ours, class Theirs> Seconds in_turns(int runs, Ours ours, Theirs theirs)
{
    const Silence silence;
    Seconds least;
    while (runs-- > 0) {
        least.ours = std::min(least.ours, seconds_for(ours));
        least.theirs = std::min(least.theirs, seconds_for(theirs));
    }
    return least;
}

// ---- saying it

struct Goal {
    double aim, accept;
};

inline std::string with_unit(double seconds)
{
    const char *unit = "s";
    for (const char *smaller : {"ms", "us", "ns"}) {
        if (seconds >= 1) break;
        seconds *= 1000;
        unit = smaller;
    }
    char text[32];
    snprintf(text, sizeof text, "%.3g %s", seconds, unit);
    return text;
}

inline void print_ratio(const std::string &what, Seconds took, const char *others, Goal goal)
{
    printf("%s: %s, %s %s, ratio %.2f (aim %g, accept %g)\n", what.c_str(),
           with_unit(took.ours).c_str(), others, with_unit(took.theirs).c_str(),
           took.ours / took.theirs, goal.aim, goal.accept);
    fflush(stdout);
}

// The most memory that the process has used so far.
inline long peak_kilobytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

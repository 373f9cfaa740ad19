// What happens when the system gives no more memory: what was set aside is used, and then the user
// may be asked on the terminal.
// Nothing here allocates.
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <unistd.h>

#include "kernel/memory/heap.hh"
#include "zolpa/kernel/memory.h"

int g_mem_wait_for_mem;

namespace
{

// Standing answers of the user.
bool always_fail, always_wait;

void say(const char *text)
{
    if (write(STDERR_FILENO, text, strlen(text)) < 0) return;
}

void wait_three_seconds()
{
    timespec deadline;
    clock_gettime(CLOCK_MONOTONIC, &deadline);
    deadline.tv_sec += 3;
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &deadline, nullptr) == EINTR) continue;
}

// One letter of a line. At the end of input nobody is there to wait for.
char read_answer()
{
    char answer, rest;
    ssize_t count = read(STDIN_FILENO, &answer, 1);
    if (count < 0) return 'w';
    if (count == 0) return 'n';
    if (answer != '\n' && read(STDIN_FILENO, &rest, 1) < 0) return 'w';
    return answer;
}

bool ask_user(size_t size, bool &waiting)
{
    if (!g_mem_wait_for_mem || always_fail) return false;
    if (!always_wait && !waiting) {
        char text[128];
        snprintf(text, sizeof text,
                 "ZOLPA: out of memory, failed to allocate %zu bytes from operating system.\n",
                 size);
        say(text);
        for (char answer = 0; answer != 'w' && answer != 'W';) {
            say("       r)etry, w)ait, return n)ULL or t)erminate? ");
            answer = read_answer();
            if (answer == 'N') always_fail = true;
            if (answer == 'W') always_wait = true;
            if (answer == 'n' || answer == 'N') return false;
            if (answer == 'r') return true;
            if (answer == 't') exit(-1);
        }
        waiting = true;
    }
    wait_three_seconds();
    return true;
}

} // namespace

bool zl::heap::ask_for_memory(size_t size, bool &waiting)
{
    if (open_reserve(size) || ask_user(size, waiting)) return true;
    refused_blocks++;
    return false;
}

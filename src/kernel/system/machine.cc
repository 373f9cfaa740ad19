// The machine layer: the seconds counter, clocks and signals.
#include <cmath>
#include <csignal>
#include <ctime>
#include <fcntl.h>
#include <sys/time.h>
#include <sys/times.h>
#include <unistd.h>

#include "zolpa/kernel/error.h"

int g_time;

namespace
{

const double usec_scale = 1000000.0 / sysconf(_SC_CLK_TCK); // microseconds in a clock tick
int time_scale; // 1 while the counter lags and the timer runs fast, -1 while it runs ahead

constexpr int signals[] = {SIGALRM, SIGINT, SIGHUP, SIGPIPE, SIGQUIT};
constexpr int signal_count = sizeof signals / sizeof *signals;

void start_timer(int microseconds)
{
    timeval period = {microseconds / 1000000, microseconds % 1000000};
    itimerval timer = {period, period};
    setitimer(ITIMER_REAL, &timer, nullptr);
}

// Keeps the counter in step with the calendar by running the timer a little faster or slower.
void inc_g_time(int)
{
    long lag = time(nullptr) - ++g_time;
    int scale = (lag > 0) - (lag < 0);
    if (scale == time_scale) return;
    time_scale = scale;
    start_timer(1000000 - 10000 * scale);
}

unsigned microseconds(clock_t ticks)
{
    return static_cast<unsigned>(fmod(ticks * usec_scale, 4294967295.0));
}

bool known(int index)
{
    return index >= 0 && index < signal_count;
}

} // namespace

// Else the next file to be opened takes the place of a stream that the client's launcher has
// closed, and gets what the library prints.
static void open_standard_streams()
{
    int file;
    do file = open("/dev/null", O_RDWR);
    while (file >= 0 && file <= STDERR_FILENO);
    if (file >= 0) close(file);
}

void g_init_machine(void)
{
    open_standard_streams();
    g_time = time(nullptr);
    time_scale = 0;
    g_signal(G_SIGALRM, inc_g_time, 1);
    start_timer(1000000);
}

unsigned g_time_usec(void)
{
    tms ignored;
    return microseconds(times(&ignored));
}

unsigned g_usertime_usec(void)
{
    tms used;
    times(&used);
    return microseconds(used.tms_utime);
}

G_SIGNAL_HANDLER g_signal(int index, G_SIGNAL_HANDLER handler, int flags)
{
    if (!known(index)) return SIG_ERR;
    struct sigaction action = {}, previous = {};
    action.sa_handler = handler;
    action.sa_flags = flags & 1 ? SA_RESTART : 0;
    sigemptyset(&action.sa_mask);
    sigaction(signals[index], &action, &previous);
    return previous.sa_handler;
}

int g_raise(int index)
{
    return known(index) ? raise(signals[index]) : -1;
}

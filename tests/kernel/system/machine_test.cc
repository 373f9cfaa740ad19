// Reports of internal errors, the seconds counter and signals.
#include <atomic>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/time.h>
#include <thread>
#include <unistd.h>

#include "kernel/objects/class.hh"
#include "printed.hh"

using namespace zl;

namespace
{

// Answers the question of zolpa_error with a typed text.
int answer(const std::string &typed)
{
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    EXPECT_EQ(write(ends[1], typed.data(), typed.size()), ssize_t(typed.size()));
    close(ends[1]);
    int before = dup(STDIN_FILENO);
    dup2(ends[0], STDIN_FILENO);
    close(ends[0]);
    clearerr(stdin);
    int result = 0;
    printed(1, [&] { result = zolpa_error("oil is low", nullptr, 0, 1); });
    while (getchar() != EOF) {
    }
    dup2(before, STDIN_FILENO);
    close(before);
    clearerr(stdin);
    return result;
}

TEST(Errors, AreReportedWithTheirPlace)
{
    EXPECT_EQ(printed(1, [] { EXPECT_EQ(zolpa_error("oil is low", "car.c", 7, 0), -1); }),
              "\nZOLPA ERROR: oil is low\nError detected in file 'car.c', line 7.\n"
              "Press RETURN to continue ... \n");
    EXPECT_EQ(printed(1, [] { zolpa_error(nullptr, nullptr, 7, 1); }),
              "\nZOLPA ERROR: \nCorrect error (y/n) ? \n");
}

TEST(Errors, AreCorrectedWhenTheUserAgrees)
{
    EXPECT_EQ(answer("maYbe"), 1);
    EXPECT_EQ(answer("no, yes"), -1);
    EXPECT_EQ(answer("hm"), -1); // end of input
}

TEST(Errors, TheRestOfATypedLineAnswersNoLaterQuestion)
{
    int keyboard = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_EQ(unlockpt(keyboard), 0);
    int terminal = open(ptsname(keyboard), O_RDONLY | O_NOCTTY), before = dup(STDIN_FILENO);
    dup2(terminal, STDIN_FILENO);
    clearerr(stdin);
    std::atomic<bool> done = false;
    std::thread user([&] {
        while (!done && write(keyboard, "no way\n", 7) == 7) usleep(20'000);
    });
    for (int question = 0; question < 2; question++)
        printed(1, [] { EXPECT_EQ(zolpa_error("oil is low", nullptr, 0, 1), -1); });
    done = true;
    user.join();
    dup2(before, STDIN_FILENO);
    for (int descriptor : {before, terminal, keyboard}) close(descriptor);
}

long timer_period()
{
    itimerval timer;
    getitimer(ITIMER_REAL, &timer);
    return timer.it_interval.tv_sec * 1000000 + timer.it_interval.tv_usec;
}

TEST(Clock, TheSecondsCounterCatchesUpWithTheCalendar)
{
    send(Root, "no-operation-send"); // starts the kernel and with it the timer
    EXPECT_NEAR(g_time, time(nullptr), 1);
    struct Case {
        int shift;
        long period;
    };
    for (Case off : {Case{-10, 990000}, Case{10, 1010000}, Case{-1, 1000000}}) {
        g_time = time(nullptr) + off.shift;
        g_raise(G_SIGALRM);
        EXPECT_EQ(timer_period(), off.period);
    }
}

int signals_seen;

TEST(Signals, AreHandledByTheirPlaceInTheTable)
{
    auto before = g_signal(
        G_SIGHUP, [](int) { signals_seen++; }, 1);
    EXPECT_EQ(g_raise(G_SIGHUP), 0);
    EXPECT_EQ(signals_seen, 1);
    g_signal(G_SIGHUP, before, 0);
    EXPECT_EQ(g_raise(5), -1);
    EXPECT_EQ(g_signal(-1, SIG_DFL, 0), SIG_ERR);
}

TEST(Machine, FilesDoNotTakeThePlaceOfAClosedStream)
{
    const int before = dup(STDERR_FILENO);
    close(STDERR_FILENO);
    g_init_machine();
    const int file = open("/dev/null", O_WRONLY);
    EXPECT_GT(file, STDERR_FILENO);
    close(file);
    dup2(before, STDERR_FILENO);
    close(before);
}

} // namespace

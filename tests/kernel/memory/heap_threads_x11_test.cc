// Eight threads allocate, resize and free at random while an OpenGL context draws, whose driver has
// threads of its own. In the end every byte is accounted for. ZL_SECONDS sets how long they work:
//     ZL_SECONDS=10 tools/with-display build/tests/test_kernel_heap_threads_x11
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <malloc.h>
#include <random>
#include <thread>
#include <vector>

#include <GL/glx.h>

#include "zolpa/kernel/memory.h"

// The driver's libraries are gone when the test ends, which the leak sanitizer does not survive.
extern "C" int __lsan_is_turned_off()
{
    return 1;
}

namespace
{

using Clock = std::chrono::steady_clock;

class Picture
{
public:
    Picture()
    {
        int attributes[] = {GLX_RGBA, GLX_DOUBLEBUFFER, GLX_DEPTH_SIZE, 16, None};
        XVisualInfo *visual = glXChooseVisual(display, DefaultScreen(display), attributes);
        Window root = DefaultRootWindow(display);
        XSetWindowAttributes settings = {};
        settings.colormap = XCreateColormap(display, root, visual->visual, AllocNone);
        window = XCreateWindow(display, root, 0, 0, 400, 400, 0, visual->depth, InputOutput,
                               visual->visual, CWColormap, &settings);
        context = glXCreateContext(display, visual, nullptr, True);
        XFree(visual);
        XMapWindow(display, window);
        glXMakeCurrent(display, window, context);
    }
    ~Picture()
    {
        glXMakeCurrent(display, None, nullptr);
        glXDestroyContext(display, context);
        XCloseDisplay(display);
    }
    void draw(int frame)
    {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glRotated(frame % 7, 0, 0, 1);
        glBegin(GL_TRIANGLES);
        for (int i = 0; i < 3000; i++) {
            glColor3d(i % 3 / 2.0, i % 5 / 4.0, i % 7 / 6.0);
            glVertex2d(i % 31 / 15.0 - 1, i * i % 37 / 18.0 - 1);
        }
        glEnd();
        glXSwapBuffers(display, window);
        glFinish();
    }

private:
    Display *display = XOpenDisplay(nullptr);
    Window window;
    GLXContext context;
};

// A block that knows what it holds. Half of them come from malloc and its kin.
class Block
{
public:
    void renew(std::minstd_rand &random)
    {
        release();
        size = random_size(random);
        sized = random() % 2;
        mark = random();
        if (sized)
            start = static_cast<char *>(g_mem_alloc(size));
        else if (random() % 4 == 0)
            start = static_cast<char *>(memalign(16 << random() % 10, size));
        else
            start = static_cast<char *>(random() % 2 ? malloc(size) : calloc(1, size));
        fill();
    }
    void resize(std::minstd_rand &random)
    {
        if (!start) return;
        long old_size = std::exchange(size, random_size(random));
        start = static_cast<char *>(sized ? g_mem_realloc(start, old_size, size)
                                          : realloc(start, size));
        check(std::min(old_size, size));
        fill();
    }
    // Frees the middle, and then what is left.
    void release_in_parts()
    {
        if (!start || !sized || size < 3) return;
        check(size);
        g_mem_free(start + size / 3, size / 3);
        g_mem_free(start, size / 3);
        g_mem_free(start + 2 * (size / 3), MEM_UNKNOWN_SIZE);
        start = nullptr;
    }
    void release()
    {
        if (!start) return;
        check(size);
        if (sized)
            g_mem_free(start, size);
        else
            free(start);
        start = nullptr;
    }

private:
    static long random_size(std::minstd_rand &random)
    {
        return 1 + random() % (random() % 8 ? 300 : random() % 50 ? 20'000 : 2'000'000);
    }
    void fill() { memset(start, mark, size); }
    void check(long length) const
    {
        if (start[0] != mark || memcmp(start, start + 1, length - 1)) abort();
    }
    char *start = nullptr;
    long size = 0;
    char mark = 0;
    bool sized = false;
};

// The threads meet in a common row of blocks, so that they free each other's.
struct Exchange {
    std::atomic<Block *> places[64] = {};
};

// Answers the number of operations.
long work(unsigned seed, Clock::time_point end, Exchange &exchange)
{
    std::minstd_rand random(seed);
    std::vector<Block *> blocks(2000);
    for (Block *&block : blocks) block = new Block;
    long count = 0;
    for (; count % 1000 || Clock::now() < end; count++) {
        Block *&block = blocks[random() % blocks.size()];
        switch (random() % 8) {
        case 0:
            block->resize(random);
            break;
        case 1:
            block->release();
            break;
        case 2:
            block->release_in_parts();
            break;
        case 3:
            block = exchange.places[random() % 64].exchange(block);
            if (!block) block = new Block;
            break;
        default:
            block->renew(random);
        }
    }
    for (Block *block : blocks) {
        block->release();
        delete block;
    }
    return count;
}

// Runs the threads, and something else beside them.
template <class Beside> long run_threads(unsigned count, Clock::duration duration, Beside beside)
{
    Exchange exchange;
    std::atomic<long> operations = 0;
    Clock::time_point end = Clock::now() + duration;
    std::vector<std::thread> threads;
    for (unsigned seed = 1; seed <= count; seed++)
        threads.emplace_back([&, seed] { operations += work(seed, end, exchange); });
    while (Clock::now() < end) beside();
    for (std::thread &thread : threads) thread.join();
    for (std::atomic<Block *> &place : exchange.places) {
        if (Block *block = place) block->release();
        delete place;
    }
    return operations;
}

// Answers how many bytes more are in use afterwards.
template <class Work> long lost_by(Work work)
{
    long before = g_get_memory_manager_used_size();
    work();
    return g_get_memory_manager_used_size() - before;
}

constexpr auto shortly = std::chrono::milliseconds(100);

} // namespace

TEST(HeapThreads, EveryByteIsAccountedFor)
{
    auto work = [] { run_threads(8, shortly, std::this_thread::yield); };
    work(); // the C library keeps something for later threads
    testing::internal::CaptureStderr();
    long lost = lost_by(work);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(lost, 0);
}

TEST(HeapThreads, EveryByteIsAccountedForWhileOpenGlDraws)
{
    long operations = 0;
    // Two contexts at a time: some of what the driver keeps of one it gives back with the next.
    auto draw = [&](unsigned thread_count, Clock::duration duration) {
        Picture().draw(0);
        Picture picture;
        int frame = 0;
        operations = run_threads(thread_count, duration, [&] { picture.draw(frame++); });
    };
    draw(8, shortly); // what the driver keeps for good, it takes with the first contexts
    draw(8, shortly);
    const char *seconds = getenv("ZL_SECONDS");
    testing::internal::CaptureStderr();
    long lost_by_driver = lost_by([&] { draw(0, shortly); });
    long lost = lost_by([&] { draw(8, std::chrono::seconds(seconds ? atoi(seconds) : 1)); });
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    printf("%ld operations; the driver keeps %ld bytes when it draws alone, and %ld beside the "
           "threads\n",
           operations, lost_by_driver, lost);
    EXPECT_NEAR(lost, lost_by_driver, 500); // the C library's tables of a thread may have grown
}

// Measuring the stack, and going on with a second one.
#include "kernel/system/stack.hh"

#include <cstdint>
#include <exception>
#include <pthread.h>
#include <sys/mman.h>
#include <ucontext.h>
#include <utility>

namespace
{

struct Stack {
    void *lowest;
    size_t size;

    // Whether no more than a part of it is left. Not so while a client runs on a stack of its own.
    bool is_down_to(double part) const
    {
        return uintptr_t(__builtin_frame_address(0)) - uintptr_t(lowest) < size_t(part * size);
    }
};

Stack measure_stack()
{
    pthread_attr_t attributes;
    Stack stack = {};
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return {};
    pthread_attr_getstack(&attributes, &stack.lowest, &stack.size);
    pthread_attr_destroy(&attributes);
    return stack;
}

Stack &stack_in_use()
{
    static thread_local Stack stack = measure_stack(); // which takes longer than a small file
    return stack;
}

// A call that is made on another stack. What it throws cannot leave that stack by itself.
struct Excursion {
    const std::function<void()> &function;
    std::exception_ptr thrown = {};
    ucontext_t here = {}, there = {};

    static inline Excursion *next;
    static void run()
    {
        Excursion *self = next;
        try {
            self->function();
        } catch (...) {
            self->thrown = std::current_exception();
        }
    }
};

} // namespace

bool zl::stack_is_low()
{
    return stack_in_use().is_down_to(0.25);
}

bool zl::stack_is_half_used()
{
    return stack_in_use().is_down_to(0.5);
}

void zl::run_on_another_stack(const std::function<void()> &function)
{
    Stack &stack = stack_in_use();
    // The system provides the memory only where it is used. Below it nothing may be written.
    void *lowest = mmap(nullptr, stack.size, PROT_READ | PROT_WRITE,
                        MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_STACK, -1, 0);
    if (lowest == MAP_FAILED) return function();
    mprotect(lowest, 1, PROT_NONE);
    void *const before = std::exchange(stack.lowest, lowest);
    Excursion excursion{function};
    getcontext(&excursion.there);
    excursion.there.uc_stack.ss_sp = lowest;
    excursion.there.uc_stack.ss_size = stack.size;
    excursion.there.uc_link = &excursion.here;
    makecontext(&excursion.there, Excursion::run, 0);
    Excursion::next = &excursion;
    swapcontext(&excursion.here, &excursion.there);
    stack.lowest = before;
    munmap(lowest, stack.size);
    if (excursion.thrown) std::rethrow_exception(excursion.thrown);
}

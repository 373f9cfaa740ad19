// Complex arithmetic ends the process when it divides by zero. Where the library calls a client's
// formulas at places that a user has chosen, it catches that:
//
//     if (!survives([&] { g = surface->weier_g(z); })) ... // it has been reported
#pragma once

namespace zl
{

struct ComplexTrap {
    struct Sprung {
    };
    static inline int depth;

    ComplexTrap() { depth++; }
    ~ComplexTrap() { depth--; }
    ComplexTrap(const ComplexTrap &) = delete;
    ComplexTrap &operator=(const ComplexTrap &) = delete;
};

// No method written in C may be running between here and the failure: it would not be ended.
template <class Work> bool survives(Work work)
{
    ComplexTrap trap;
    try {
        work();
    } catch (ComplexTrap::Sprung) {
        return false;
    }
    return true;
}

} // namespace zl

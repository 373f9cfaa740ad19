// A message with its method frame, against a virtual call that does the same work.
#include <chrono>
#include <cstdio>

#include "kernel/objects/class.hh"

using namespace zl;

struct ADDER {
    INSTANCE_FIELDS
    long sum;
};
ZL_CLASS(Adder, Root, ADDER);

extern "C" void *adder_add(long amount)
{
    Self<ADDER> self(on_instance);
    if (!self) return self.refuse();
    self->sum += amount;
    return self.done();
}
ZL_METHOD(Adder, "add", adder_add, METHOD_UPDATES | METHOD_OUTDATES);

struct VirtualAdder {
    virtual void *add(long amount)
    {
        sum += amount;
        return this;
    }
    virtual ~VirtualAdder() = default;
    long sum = 0;
};

constexpr int rounds = 200, count = 100'000;

// Lowers `best` to the time of one piece of work, when this round was less disturbed.
template <class Work> void time_round(double &best, Work work)
{
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < count; i++) work(i);
    std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
    best = std::min(best, spent.count() / count);
}

int main()
{
    link_own_declarations();
    ADDER *adder = send(Adder, "new-instance", "adder");
    VirtualAdder *volatile hidden = new VirtualAdder;
    double message = 1e9, call = 1e9;
    for (int round = 0; round < rounds; round++) {
        time_round(message, [&](long i) { send(adder, "add", i); });
        time_round(call, [&](long i) { hidden->add(i); });
    }
    printf("message %.1f ns, virtual call %.2f ns, ratio %.1f (aim 10, accept 20)\n", message, call,
           message / call);
    return adder->sum == hidden->sum ? 0 : 1;
}

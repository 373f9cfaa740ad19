// A message with its method frame, against a virtual call that does the same work.
#include "kernel/objects/class.hh"
#include "measure.hh"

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
    // Otherwise the compiler guesses the only class that there is, and adds without a call.
    [[gnu::noipa]] virtual void *add(long amount)
    {
        sum += amount;
        return this;
    }
    virtual ~VirtualAdder() = default;
    long sum = 0;
};

constexpr int rounds = 200, count = 100'000;

int main()
{
    link_own_declarations();
    ADDER *adder = send(Adder, "new-instance", "adder");
    VirtualAdder *volatile hidden = new VirtualAdder;
    const auto repeat = [](auto work) {
        return [=] {
            for (long i = 0; i < count; i++) work(i);
        };
    };
    const Seconds took = in_turns(rounds, repeat([=](long i) { send(adder, "add", i); }),
                                  repeat([=](long i) { hidden->add(i); }));
    print_ratio("message", took.each(count), "virtual call", {10, 20});
    return adder->sum == hidden->sum ? 0 : 1;
}

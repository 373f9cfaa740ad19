// A user who does anything at all: clicks with every button and key, drags, types, resizes. Nothing
// crashes, nothing is reported, and when the session is over every object is gone.
//
// RANDOM_SEED chooses another run, RANDOM_EVENTS sets its length.
#include "manager/desk.hh"
#include "manager/playground.hh"
#include "manager/random_user.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// A desk of its own for each session, since the objects are counted when it is gone.
class Session : public Desk
{
public:
    void play(unsigned seed, int events)
    {
        PLAYGROUND *playground = new_playground();
        RandomUser user(control, seed);
        control.later([&] { user.act(events); });
        while (!control.steps.empty() || !control.events.empty()) {
            send(manager, "handle", playground); // until the user finds the exit
            send(playground, "rebuild");
        }
        send(playground, "delete");
    }
    void TestBody() override {}
};

} // namespace

TEST(RandomUser, LeavesNothingBehind)
{
    const unsigned seed = setting("RANDOM_SEED", 1);
    const int events = int(setting("RANDOM_EVENTS", 10000));
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    Census before, after;
    const std::string output = printed(1, [&] {
        Session().play(1, 300); // makes what stays for good
        before = count_objects();
        Session().play(seed, events);
        after = count_objects();
    });
    EXPECT_EQ(output, "");
    EXPECT_EQ(after, before);
}

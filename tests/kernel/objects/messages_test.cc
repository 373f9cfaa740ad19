// Sends: prefixes, forwarding, failures, and what the typed send refuses.
#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "printed.hh"

using namespace zl;

namespace
{
struct CIRCLE {
    INSTANCE_FIELDS
    double radius;
};
std::string path; // which methods ran
} // namespace

// Thing < Circle < Disc, all of which answer "draw".
ZL_CLASS(Thing, Root, INSTANCE);
ZL_CLASS(Circle, Thing, CIRCLE);
ZL_CLASS(Disc, Circle, CIRCLE);
// Forwards what it does not answer.
ZL_CLASS(Parrot, Root, INSTANCE);

extern "C" void *circle_set_radius(double radius)
{
    ZL_RECEIVER(CIRCLE);
    self->radius = radius;
    return self.done();
}
ZL_METHOD(Circle, "set-radius", circle_set_radius, METHOD_UPDATES | METHOD_OUTDATES);

extern "C" void *thing_draw()
{
    Self<INSTANCE> self(on_instance);
    path += "thing ";
    return self.done();
}
ZL_METHOD(Thing, "draw", thing_draw, 0);

extern "C" void *circle_draw()
{
    Self<INSTANCE> self(on_instance);
    path += "circle ";
    return self.done(send(self, "^draw"));
}
ZL_METHOD(Circle, "draw", circle_draw, 0);

extern "C" void *disc_draw()
{
    Self<INSTANCE> self(on_instance);
    path += "disc ";
    return self.done(send(self, "^draw"));
}
ZL_METHOD(Disc, "draw", disc_draw, 0);

extern "C" void *circle_run(const char *message, INSTANCE *receiver)
{
    Self<INSTANCE> self(on_instance);
    return self.done(send(receiver ? receiver : self, message));
}
ZL_METHOD(Circle, "run", circle_run, 0);

extern "C" void *parrot_universal(const char *message)
{
    Self<INSTANCE> self(on_instance);
    path += message;
    return self.done();
}
ZL_METHOD(Parrot, "universal", parrot_universal, 0);

namespace
{

int depth()
{
    int frames = 0;
    for (CALL_FRAME *frame = zolpa_stack; frame; frame = frame->next) frames++;
    return frames;
}

class Messages : public testing::Test
{
protected:
    void SetUp() override
    {
        disc = send(Disc, "new-instance", "coin");
        parrot = send(Parrot, "new-instance", "Polly");
        frames = depth();
    }
    void TearDown() override
    {
        EXPECT_EQ(depth(), frames);
        send(disc, "delete");
        send(parrot, "delete");
        EXPECT_EQ(Disc->first_instance, nullptr);
    }
    // Which methods answer a message sent to the disc.
    std::string answers(const char *message)
    {
        path.clear();
        send(disc, message);
        return path;
    }
    CIRCLE *disc;
    INSTANCE *parrot;
    int frames;
};

TEST_F(Messages, PrefixesMoveTheStartOfTheSearch)
{
    EXPECT_EQ(answers("draw"), "disc circle thing ");
    EXPECT_EQ(answers("~draw"), "circle thing ");
    EXPECT_EQ(answers("~~draw"), "thing ");
    EXPECT_EQ(answers("@Circle:draw"), "circle thing ");
    EXPECT_EQ(answers("@Circle:~draw"), "thing ");
    char written[] = "~draw";
    path.clear();
    send(disc, written);
    EXPECT_EQ(path, "circle thing ");
    // Stored names carry a code in front, also before a prefix.
    for (const char *name : {"draw", "~draw", "@Circle:draw"}) {
        char *stored = g_convert_method(name);
        EXPECT_EQ(stored[0], '#');
        EXPECT_STREQ(g_strip_method(stored), name);
        EXPECT_EQ(answers(stored), answers(name));
        g_strfree(stored);
    }
    // Within "run", which Circle defines: '^' begins at Thing, '=' at Circle, '~' at the disc's
    // class.
    auto within_run = [&](const char *message) {
        path.clear();
        send(disc, "run", message, nullptr);
        return path;
    };
    EXPECT_EQ(within_run("^draw"), "thing ");
    EXPECT_EQ(within_run("=draw"), "circle thing ");
    EXPECT_EQ(within_run("~draw"), "circle thing ");
}

TEST_F(Messages, FailedSendsAreReportedAndGiveNull)
{
    INSTANCE *other = send(Disc, "new-instance", "other");
    INSTANCE nameless = {nullptr, nullptr, nullptr, nullptr, nullptr, 0};
    struct Case {
        const void *receiver;
        const char *message;
        const char *report;
    } cases[] = {
        {nullptr, "draw", "ZOLPA: NULL object for method draw\n"},
        {disc, nullptr, "ZOLPA: NULL method for Object (address="},
        {&nameless, "draw", "ZOLPA: object \"NULL\" has NULL class\n"},
        {disc, "sing", "ZOLPA: No method \"sing\" on class \"Disc\"\n"},
        {disc, "~sing", "ZOLPA: No method \"sing\" on class \"Circle\"\n"},
        {disc, "@Parrot:sing", "ZOLPA: No method \"@Parrot:sing\" on class \"Disc\"\n"},
        {disc, "@Parrot:~sing", "ZOLPA: Invalid method prefix: object \"coin\" method \"@Parrot:~"},
        {disc, "~~~~~draw", "ZOLPA: Invalid method prefix: object \"coin\" method \"~~~~~draw\"\n"},
        {disc, "^draw", "ZOLPA: Invalid method prefix: object \"coin\" method \"^draw\"\n"},
    };
    for (const Case &failing : cases) {
        std::string report =
            printed(2, [&] { EXPECT_FALSE(send(failing.receiver, failing.message)); });
        EXPECT_EQ(report.substr(0, strlen(failing.report)), failing.report);
    }
    // '^' continues the running method for its own receiver alone.
    std::string report = printed(2, [&] { EXPECT_FALSE(send(disc, "run", "^draw", other)); });
    EXPECT_EQ(report, "ZOLPA: Invalid method prefix: object \"other\" method \"^draw\"\n"
                      "\tActive Method : \"run\" (Circle)\t[0]\n"
                      "\t       Object : \"coin\" (Disc)\n");
    send(other, "delete");
}

TEST_F(Messages, WhatNobodyAnswersGoesToUniversal)
{
    path.clear();
    EXPECT_EQ(send(parrot, "hello", 1, 2.5), parrot);
    EXPECT_EQ(send(parrot, "@Disc:draw"), parrot);
    EXPECT_EQ(path, "hello@Disc:draw");
    send(parrot, "unset-universal-send");
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(parrot, "@Parrot:hello")); }),
              "ZOLPA: universal mode OFF: No method \"@Parrot:hello\" on class \"Parrot\"\n");
    send(parrot, "set-universal-send");
    EXPECT_EQ(path, "hello@Disc:draw");
}

TEST_F(Messages, ACastSendsToASuperclass)
{
    path.clear();
    g_class_cast_descriptor = {Circle, reinterpret_cast<INSTANCE *>(disc)};
    EXPECT_EQ(send(&g_class_cast_descriptor, "draw"), disc);
    EXPECT_EQ(path, "circle thing ");
    g_class_cast_descriptor.object = parrot;
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(&g_class_cast_descriptor, "draw")); }),
              "ZOLPA: Invalid class cast. Circle is not superclass of Parrot.\n"
              "       Method = draw\n");
    g_class_cast_descriptor.object = nullptr;
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(&g_class_cast_descriptor, "draw")); }),
              "ZOLPA: class cast for NULL object. Class = Circle.\n       Method = draw\n");
}

TEST_F(Messages, FindMethodRunsNothing)
{
    path.clear();
    METHOD *found = send(disc, "find-method", "~draw");
    EXPECT_EQ(found->isa, Circle);
    EXPECT_EQ(printed(2,
                      [&] {
                          for (const char *name : {"^draw", "=draw", "@Parrot:draw", "sing"})
                              EXPECT_FALSE(send(disc, "find-method", name)) << name;
                      }),
              "");
    EXPECT_EQ(path, "");
}

TEST_F(Messages, MethodsThatMisuseTheirFrameAreReported)
{
    std::string report = printed(1, [&] { EXPECT_FALSE(send(disc, "new-instance", "x")); });
    EXPECT_TRUE(report.starts_with(
        "ERROR !\nnew-instance: This is a CLASS method!\n\"coin\" is not a CLASS!\n"));
    auto starts_twice = +[]() -> void * {
        start_method(3);
        void *again = start_method(3);
        end_method(nullptr);
        return again;
    };
    auto never_starts = +[]() -> void * {
        end_method(nullptr);
        return nullptr;
    };
    add_method(Disc, "starts-twice", starts_twice);
    add_method(Disc, "never-starts", never_starts);
    report = printed(2, [&] { EXPECT_FALSE(send(disc, "starts-twice")); });
    EXPECT_TRUE(report.starts_with("ERROR! START_METHOD called more than once.\n\tActive Method"));
    report = printed(2, [&] { send(disc, "never-starts"); });
    EXPECT_TRUE(report.starts_with("ERROR! START_METHOD called less than once.\n\tActive Method"));
    // Called as a plain function, a method has no receiver, and the next sends work as ever.
    report = printed(1, [&] { EXPECT_FALSE(circle_set_radius(2)); });
    EXPECT_TRUE(report.starts_with("\nZOLPA ERROR: \n"));
    EXPECT_EQ(send(disc, "set-radius", 2.0), disc);
    send(Disc, "delete-method", "starts-twice");
    send(Disc, "delete-method", "never-starts");
}

// Runs once and is gone.
void *load()
{
    Self<INSTANCE> self(on_instance);
    send(self->isa, "delete-method", "load");
    EXPECT_TRUE(std::string(g_active_method_info(0)).starts_with("\tActive Method : \"-- deleted"));
    return self.done();
}

TEST_F(Messages, AMethodMayDeleteItself)
{
    send(disc, "create-inode");
    add_method(Disc, "load", load);
    EXPECT_EQ(send(disc, "load"), disc);
    EXPECT_FALSE(send(disc, "find-method", "load"));
}

void *count_down(intptr_t levels)
{
    Self<INSTANCE> self(on_instance);
    return self.done(levels ? send(self, "count-down", levels - 1) : Reply(self));
}

TEST_F(Messages, SendsNestDeeply)
{
    add_method(Disc, "count-down", count_down);
    EXPECT_EQ(send(disc, "count-down", 1000), disc);
    EXPECT_EQ(send(disc, "count-down", 1000), disc);
    send(Disc, "delete-method", "count-down");
}

TEST_F(Messages, TheTypedSendReportsArgumentsThatDoNotFit)
{
    EXPECT_EQ(send(disc, "set-radius", 2.5), disc);
    std::string report = printed(2, [&] {
        EXPECT_FALSE(send(disc, "set-radius", 3));
        EXPECT_FALSE(send(disc, "set-radius"));
    });
    EXPECT_NE(report.find("takes (double), called with (word)"), std::string::npos);
    EXPECT_NE(report.find("takes (double), called with ()"), std::string::npos);
    EXPECT_EQ(disc->radius, 2.5);
    EXPECT_EQ(send(disc, "set-radius", 1.5, disc), disc); // which other classes may take
    EXPECT_EQ(disc->radius, 1.5);
}

} // namespace

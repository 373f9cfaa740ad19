// Sends: prefixes, forwarding, failures, and what the typed send refuses.
#include <gtest/gtest.h>

#include "kernel/class.hh"

using namespace zl;

namespace
{
struct CIRCLE {
    INSTANCE_FIELDS
    double radius;
};
} // namespace

ZL_CLASS(Circle, Root, CIRCLE);

extern "C" void *circle_set_radius(double radius)
{
    Self<CIRCLE> self(on_instance);
    if (!self) return self.refuse();
    self->radius = radius;
    return self.done();
}
ZL_METHOD(Circle, "set-radius", circle_set_radius, METHOD_UPDATES | METHOD_OUTDATES);

TEST(Messages, TypedSendReportsArgumentsThatDoNotFit)
{
    CIRCLE *circle = send(Circle, "new-instance", "unit");
    ASSERT_NE(circle, nullptr);
    EXPECT_EQ(send(circle, "set-radius", 2.5), circle);
    EXPECT_EQ(circle->radius, 2.5);

    testing::internal::CaptureStderr();
    EXPECT_FALSE(send(circle, "set-radius", 3));
    EXPECT_FALSE(send(circle, "set-radius"));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("takes (double), called with (word)"),
              std::string::npos);
    EXPECT_EQ(circle->radius, 2.5);
    send(circle, "delete");
    EXPECT_EQ(Circle->first_instance, nullptr);
}

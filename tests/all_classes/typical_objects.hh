// An object of every class that a user can look at or store, as he would have it. Tests that go
// through all classes take their objects from here; a new class gets a row in typical_objects.cc.
//
//     for (const auto &make : typical_row(Clock)->makers) send(make().get(), "display");
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "zolpa/kernel/object.h"

namespace zl::test
{

// The object ends with its last owner, and so does what it stands on, such as a client's data.
using Typical = std::shared_ptr<INSTANCE>;

struct TypicalRow {
    CLASS **isa;
    // Several where no single object has all that the class can show. None for a class that only
    // others are derived from.
    std::vector<std::function<Typical()>> makers;
};

// Of this class, or NULL.
const TypicalRow *typical_row(const CLASS *isa);

// Whether a manager can show objects of this class. Some pass "display" on to others.
bool is_displayed(CLASS *isa);

// What "new-instance" makes, and for a call-back mesh also one of a client without elements.
std::vector<Typical> empty_objects(CLASS *isa);

// All classes below this one with those of all built-in projects, which are in use from then on.
std::vector<CLASS *> classes_below(CLASS *isa);

} // namespace zl::test

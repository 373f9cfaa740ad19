// What buttons and tools change in a scene. A time series makes its states anew for every time, so
// that a change lasts only when it reaches the objects of the steps.
#pragma once

#include <unordered_set>

#include "scene/time/time_step.hh"

namespace zl::time
{

// What a scene's picture comes from: the source of a TimeScene, or else the scene's own object.
INSTANCE *&origin_of(SCENE *scene);

// The objects that are kept there: those of all steps, of the members of a chain, or itself.
std::vector<INSTANCE *> objects_at(INSTANCE *origin);

// Tells of any origin whether it has some of the same objects. Series may be members of several
// chains, and share objects with their copies.
class SharedObjects
{
public:
    explicit SharedObjects(INSTANCE *origin);
    bool are_at(INSTANCE *origin) const;

private:
    std::unordered_set<const INSTANCE *> ours;
};

// A scene may hold any step of its series. This is the first.
INSTANCE *whole_series(INSTANCE *origin);

// After objects of a source have changed: all scenes that show them get new states.
void renew_states(INSTANCE *source);

// Whether the objects of all steps can take the message, and fit together afterwards.
bool is_for_all_steps(INSTANCE *source, const char *message);
bool tell_all_steps(INSTANCE *source, const char *message);

// Tells whether an object has other points or elements than before.
size_t fingerprint(const INSTANCE *object);

} // namespace zl::time

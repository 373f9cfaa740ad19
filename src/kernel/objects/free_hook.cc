// Who wants to be told when an object is freed.
#include "kernel/objects/free_hook.hh"

#include <unordered_map>

using namespace zl;

namespace
{

struct Watcher {
    FreeCallback callback;
    void *data;
    bool operator==(const Watcher &) const = default;
};

using Watchers = std::unordered_multimap<const void *, Watcher>;

Watchers &watchers()
{
    static auto &all = *new Watchers;
    return all;
}

// Room for the next watcher. Callers have set their pointer already when they ask to be told: they
// must be, also when this was the last memory.
Watchers::node_type &next_watcher()
{
    static auto &next = *new Watchers::node_type;
    if (!next) next = watchers().extract(watchers().emplace(nullptr, Watcher{}));
    return next;
}

} // namespace

void zl::when_freed(const void *object, FreeCallback callback, void *data)
{
    if (!object) return;
    Watchers::node_type &next = next_watcher();
    next.key() = object;
    next.mapped() = {callback, data};
    watchers().insert(std::move(next));
    next_watcher();
}

void zl::forget(const void *object, FreeCallback callback, void *data)
{
    auto [first, last] = watchers().equal_range(object);
    while (first != last && first->second != Watcher{callback, data}) ++first;
    if (first != last) watchers().erase(first);
}

void zl::clear_pointer(INSTANCE *, void *place)
{
    *static_cast<void **>(place) = nullptr;
}

void zl::tell_watchers(INSTANCE *object)
{
    // One by one, since being told may end other watchers of the same object.
    while (!watchers().empty()) {
        auto found = watchers().find(object);
        if (found == watchers().end()) return;
        Watcher watcher = found->second;
        watchers().erase(found);
        watcher.callback(object, watcher.data);
    }
}

namespace
{

void owner_freed(INSTANCE *owner, void *part);

void part_freed(INSTANCE *part, void *owner)
{
    zl::forget(owner, owner_freed, part);
}

void owner_freed(INSTANCE *owner, void *part)
{
    zl::forget(part, part_freed, owner);
    zl::send(part, "delete");
}

} // namespace

void zl::ends_with(const void *owner, const void *part)
{
    when_freed(owner, owner_freed, const_cast<void *>(part));
    when_freed(part, part_freed, const_cast<void *>(owner));
}

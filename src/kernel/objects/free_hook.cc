// Who wants to be told when an object is freed.
#include "kernel/objects/free_hook.hh"

#include <new>
#include <optional>
#include <unordered_map>

using namespace zl;

namespace
{

struct Watcher {
    FreeCallback callback;
    void *data;
    bool operator==(const Watcher &) const = default;
};

// Callers have set their pointer already when they ask to be told, and destructors put pointers
// back: they must be told also without memory. So there is always room for some more.
class Watchers
{
public:
    void add(const void *object, const Watcher &watcher)
    {
        keep_spares();
        Node node = std::move(spares[--spare_count]);
        node.key() = object;
        node.mapped() = watcher;
        all.insert(std::move(node));
        keep_spares();
    }
    void remove(const void *object, const Watcher &watcher)
    {
        auto [first, last] = all.equal_range(object);
        while (first != last && first->second != watcher) ++first;
        if (first != last) take(first);
    }
    // Takes one of the object's watchers out.
    std::optional<Watcher> take_any(const void *object)
    {
        const auto found = all.find(object);
        if (found == all.end()) return std::nullopt;
        const Watcher watcher = found->second;
        take(found);
        return watcher;
    }

private:
    using Map = std::unordered_multimap<const void *, Watcher>;
    using Node = Map::node_type;
    static constexpr size_t most_spares = 8;

    // Throws only when the last one is gone.
    void keep_spares()
    try {
        if (all.size() + most_spares > all.bucket_count())
            all.reserve(2 * all.size() + most_spares);
        while (spare_count < most_spares) {
            spares[spare_count] = all.extract(all.emplace(nullptr, Watcher{}));
            spare_count++;
        }
    } catch (const std::bad_alloc &) {
        if (!spare_count) throw;
    }
    void take(Map::iterator place)
    {
        Node node = all.extract(place);
        if (spare_count < most_spares) spares[spare_count++] = std::move(node);
    }

    Map all;
    Node spares[most_spares];
    size_t spare_count = 0;
};

// They live as long as the process.
Watchers &watchers()
{
    alignas(Watchers) static char room[sizeof(Watchers)];
    static auto &all = *new (room) Watchers;
    return all;
}

} // namespace

void zl::when_freed(const void *object, FreeCallback callback, void *data)
{
    if (object) watchers().add(object, {callback, data});
}

void zl::forget(const void *object, FreeCallback callback, void *data)
{
    watchers().remove(object, {callback, data});
}

void zl::clear_pointer(INSTANCE *, void *place)
{
    *static_cast<void **>(place) = nullptr;
}

void zl::tell_watchers(INSTANCE *object)
{
    // One by one, since being told may end other watchers of the same object.
    while (const auto watcher = watchers().take_any(object))
        watcher->callback(object, watcher->data);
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

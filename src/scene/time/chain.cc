// Chain, a sequence of objects that belong together and are handled as one: a scene for each, with
// a flag. The scenes are its links, their objects its members.
#include <rpc/xdr.h>
#include <utility>
#include <vector>

#include "kernel/objects/sending.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"
#include "zolpa/scene/time_series.h"

using namespace zl;

/// A sequence of objects that are handled as one. Every object has a link, which is a scene.
ZL_CLASS(Chain, Scene, CHAIN);

namespace
{

// The links from one on, for a loop. There are none, with a report, when the chain leads back into
// itself or is a member of itself.
class Links
{
public:
    explicit Links(SCENE *first, const char *message = nullptr,
                   const char *function = __builtin_FUNCTION())
        : visit(first, message, function)
    {
        for (SCENE *link = visit ? first : nullptr; link; link = link->next_scene) {
            if (!all.empty() && link == all[all.size() / 2]) {
                error("a scene is part of itself");
                all.clear();
                break;
            }
            all.push_back(link);
        }
    }
    explicit operator bool() const { return !all.empty(); }
    auto begin() const { return all.begin(); }
    auto end() const { return all.end(); }

private:
    Visit visit;
    std::vector<SCENE *> all;
};

// The links of a result. They are used again from call to call, and made as they are needed.
class Result
{
public:
    Result(SCENE *first, const char *name) : first(first), name(name) {}

    SCENE *next_link()
    {
        if (!last) return last = first;
        if (!last->next_scene) last->next_scene = send(Chain, "new-instance", name);
        return last->next_scene ? last = last->next_scene : nullptr;
    }
    void cut_rest() { refer(last->next_scene, nullptr); }

private:
    SCENE *first, *last = nullptr;
    const char *name;
};

// Clients may hang plain scenes into a chain, which have no flags.
int *flags_of(SCENE *link)
{
    return g_has_superclass(link, Chain) ? &reinterpret_cast<CHAIN *>(link)->flags : nullptr;
}

SCENE *with_flags(SCENE *copy, SCENE *original)
{
    if (flags_of(copy) && flags_of(original)) *flags_of(copy) = *flags_of(original);
    return copy;
}

void *ask_member(int n, const char *message, double time, const char *no_link,
                 const char *no_member)
{
    ZL_RECEIVER(SCENE);
    const SCENE *link = send(self, "get-link", n);
    if (!link || !link->object) return self.fail(link ? no_member : no_link);
    return self.done(send(link->object, message, time));
}

void *for_members(const char *message, auto tell, const char *function = __builtin_FUNCTION())
{
    ZL_RECEIVER(SCENE);
    const Links links(self, message, function);
    for (SCENE *link : links)
        if (link->object) tell(link->object);
    return self.done_if(links);
}

void *set_active(bool active)
{
    ZL_RECEIVER(SCENE);
    const Links links(self);
    for (SCENE *link : links)
        if (int *flags = flags_of(link)) *flags = (*flags & ~1) | active;
    return self.done_if(links);
}

} // namespace

// ---- single links

/// Returns link n, counted from 0, or NULL when the chain is shorter.
extern "C" void *chain_get_link(int n)
{
    ZL_RECEIVER(SCENE);
    const SCENE *link = self;
    for (; link && n > 0; n--) link = link->next_scene;
    return self.done(link);
}
ZL_METHOD(Chain, "get-link", chain_get_link, METHOD_UPDATES);

/// Returns what the series in link n answers to "get-pre-obj".
extern "C" void *chain_get_link_pre_obj(int n, double time)
{
    return ask_member(n, "get-pre-obj", time, "chain_get_link_pre_obj: no link found for obj_index",
                      "chain_get_link_pre_obj: no chain[obj_index]->object");
}
ZL_METHOD(Chain, "get-link-pre_obj", chain_get_link_pre_obj, METHOD_UPDATES);

/// Returns what the series in link n answers to "get-post-obj".
extern "C" void *chain_get_link_post_obj(int n, double time)
{
    return ask_member(n, "get-post-obj", time,
                      "chain_get_link_post_obj: no link found for obj_index",
                      "chain_get_link_post_obj: no chain[obj_index]->object");
}
ZL_METHOD(Chain, "get-link-post_obj", chain_get_link_post_obj, METHOD_UPDATES);

/// Returns what the series in link n answers to "get-step".
extern "C" void *chain_get_link_step(int n, double time)
{
    const char *complaint = "chain_get_link_step: no chain[obj_index]->object";
    return ask_member(n, "get-step", time, complaint, complaint);
}
ZL_METHOD(Chain, "get-link-step", chain_get_link_step, METHOD_UPDATES);

// ---- states in time

namespace
{

void fetch_member(const SCENE *from, SCENE *to, double time)
{
    // What scenes and lists answer to messages that they only pass on is no object to keep.
    INSTANCE *state = nullptr;
    if (send(from->object, "find-method", "get-object"))
        state = send(from->object, "get-object", to->object, time);
    if (!state) refer(to->object, nullptr);
    to->object = state;
    // Those who move surfaces pin them with this count.
    constexpr int pinned = 9999999;
    if (state && state->refcount >= pinned && g_has_superclass(state, class_named("Geom2d")))
        state->refcount -= pinned;
    g_matrix44_assign(from->matrix, to->matrix);
    to->matrix_flag = from->matrix_flag;
    if (from->method || to->method) store_method(to->method, from->method);
    refer(to->suprop, from->suprop);
}

// The body of the interpolations: `blend` gets a member of the receiver and the two to be mixed.
void *blend_receiver(SCENE *first, const SCENE *second, const char *name, auto blend)
{
    ZL_RECEIVER(SCENE);
    if (!first) return self.done();
    const Links links(first, name);
    if (!links || (!second && !send(first, "softcopy", self))) return self.done(nullptr);
    Result result(self, name);
    for (const SCENE *link : links) {
        SCENE *to = result.next_link();
        if (!to) return self.done(nullptr);
        if (!second) continue; // it is copied already
        if (const INSTANCE *member = link->object) {
            // An object reads the fields of its own class in those that it mixes.
            if (to->object && !g_has_superclass(member, to->object->isa))
                refer(to->object, nullptr);
            if (!to->object) to->object = send(member->isa, "new-instance", name);
            const bool alike = g_has_superclass(second->object, member->isa);
            if (to->object) blend(to->object, member, alike ? second->object : nullptr);
        }
        if (!(second = second->next_scene)) break;
    }
    result.cut_rest();
    return self.done();
}

} // namespace

/// Fills the chain `target` with the members as they are at a time, and with the settings of their
/// links. For NULL a chain is made, which the caller owns. Returns the target.
extern "C" void *chain_get_object(SCENE *target, double time)
{
    ZL_RECEIVER(SCENE);
    if (target && (target == self || !g_has_superclass(target, Scene)))
        return self.fail("chain_get_object: the target must be another chain");
    const Links links(self);
    if (links && !target) target = send(Chain, "new-instance", "inter");
    if (!links || !target) return self.done(nullptr);
    Result result(target, "inter");
    for (const SCENE *link : links)
        if (SCENE *to = result.next_link(); to && link->object) fetch_member(link, to, time);
    result.cut_rest();
    return self.done(target);
}
ZL_METHOD(Chain, "get-object", chain_get_object, METHOD_UPDATES);

/// Makes the receiver the state between two chains, member by member; without `post`, a copy of
/// `pre`.
extern "C" void *chain_interpol(SCENE *pre, const SCENE *post, double factor)
{
    return blend_receiver(pre, post, "interpol", [=](INSTANCE *to, auto *a, auto *b) {
        send(to, "interpol", a, b, factor);
    });
}
ZL_METHOD(Chain, "interpol", chain_interpol, changes);

/// Makes the receiver the sum of two chains with these weights, member by member.
extern "C" void *chain_interpol_fac(SCENE *first, const SCENE *second, double first_weight,
                                    double second_weight)
{
    return blend_receiver(first, second, "interpol_fac", [=](INSTANCE *to, auto *a, auto *b) {
        send(to, "interpol-fac", a, b, first_weight, second_weight);
    });
}
ZL_METHOD(Chain, "interpol-fac", chain_interpol_fac, changes);

/// Adds a step at this time to the series of all links. Returns that of the first, or NULL.
extern "C" void *chain_insert_step(double time)
{
    ZL_RECEIVER(SCENE);
    TIMESTEP *first = nullptr;
    for (const SCENE *link : Links(self)) {
        if (!g_has_superclass(link->object, TimeStep)) return self.done(nullptr);
        TIMESTEP *step = send(link->object, "insert-step", time);
        if (!step) return self.done(nullptr);
        if (!first) first = step;
    }
    return self.done(first);
}
ZL_METHOD(Chain, "insert-step", chain_insert_step, changes);

// ---- merging and reflecting

namespace
{
constexpr int most_merges = 10000;
}

/// Merges the members of another chain into those of this one, link by link. What it has beyond
/// them is shared from now on.
extern "C" void *chain_merge(SCENE *other)
{
    ZL_RECEIVER(SCENE);
    if (!other) return self.fail("chain_merge: merge instance missing");
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    SCENE *link = self;
    for (int count = 1;; count++, link = link->next_scene) {
        if (!link->object)
            refer(link->object, other->object);
        else if (other->object && other->object->isa != link->object->isa)
            return self.fail("chain_merge: objects have different classes");
        else if (other->object && !send(link->object, "merge", other->object))
            return self.fail("chain_merge: object merge failed");
        if (count == most_merges)
            return self.fail("chain_merge: loop found, more than 10000 merges -> aborting");
        other = other->next_scene;
        if (!other || !link->next_scene) break;
    }
    if (other) refer(link->next_scene, other);
    return self.done();
}
ZL_METHOD(Chain, "merge", chain_merge, changes);

/// Merges all members into the first. One that does not fit stays in the chain, with all behind it.
extern "C" void *chain_merge_send()
{
    ZL_RECEIVER(SCENE);
    for (int count = 0; self->next_scene; count++) {
        if (count == most_merges || self->next_scene == self)
            return self.fail("chain_merge_send: loop found, more than 10000 merges -> aborting");
        SCENE *next = std::exchange(self->next_scene, nullptr);
        if (!send(self, "merge", next)) {
            self->next_scene = next;
            return self.done(nullptr);
        }
        send(next, "delete");
    }
    return self.done();
}
ZL_METHOD(Chain, "merge-send", chain_merge_send, changes);

/// Returns a new chain of the members' images under the matrix, or NULL. The caller owns it. Time
/// series are reflected in another way, and are refused.
extern "C" void *chain_reflect(const MATRIX44 matrix, int orientation)
{
    ZL_RECEIVER(SCENE);
    const Links links(self);
    if (!links) return self.done(nullptr);
    for (const SCENE *link : links)
        if (g_has_superclass(link->object, TimeStep))
            return self.fail("chain_reflect: can't reflect a time series with a matrix");
    SCENE *image = send(Chain, "new-instance", "reflect");
    if (!image) return self.fail("chain_reflect: can't create new chain instance");
    Result result(image, "reflect");
    for (SCENE *link : links) {
        SCENE *to = with_flags(result.next_link(), link);
        if (to && link->object) to->object = send(link->object, "reflect", matrix, orientation);
        if (to && (to->object || !link->object)) continue;
        send(image, "delete");
        return self.done(nullptr);
    }
    return self.done(image);
}
ZL_METHOD(Chain, "reflect", chain_reflect, METHOD_UPDATES);

/// Empties the first member, and drops all further links.
extern "C" void *chain_reset_send()
{
    ZL_RECEIVER(SCENE);
    if (self->object) send(self->object, "reset");
    refer(self->next_scene, nullptr);
    return self.done();
}
ZL_METHOD(Chain, "reset-send", chain_reset_send, changes);

// ---- messages for all members

/// Looks for the point of any member that is nearest to (x, y) on the screen, and nearer than
/// *min_dist. Returns its link, and stores that link's number, or NULL and -1.
extern "C" void *chain_find_pick_index(double *point, int *link_number, int *index, double x,
                                       double y, INSTANCE **found, double *min_dist)
{
    ZL_RECEIVER(SCENE);
    const SCENE *nearest = nullptr;
    *link_number = -1;
    int number = 0;
    for (const SCENE *link : Links(self)) {
        const double best = *min_dist;
        if (link->object)
            send(link->object, "find-pick-index", point, index, x, y, found, min_dist);
        if (*min_dist < best) nearest = link, *link_number = number;
        number++;
    }
    return self.done(nearest);
}
ZL_METHOD(Chain, "find-pick-index", chain_find_pick_index, METHOD_UPDATES);

/// Has every series improve its triangles at a time, by the named method.
extern "C" void *chain_equiangulate(double time, const char *method)
{
    return for_members(method,
                       [=](INSTANCE *member) { send(member, "equiangulate", time, method); });
}
ZL_METHOD(Chain, "equiangulate", chain_equiangulate, changes);

/// Refines every series at a time.
extern "C" void *chain_refine(double time)
{
    return for_members(nullptr, [=](INSTANCE *member) { send(member, "refine", time); });
}
ZL_METHOD(Chain, "refine", chain_refine, changes);

/// Coarsens every series at a time.
extern "C" void *chain_coarsen(double time)
{
    return for_members(nullptr, [=](INSTANCE *member) { send(member, "coarsen", time); });
}
ZL_METHOD(Chain, "coarsen", chain_coarsen, changes);

// Unlike in other scenes, the settings of the links do not hold for it.
extern "C" void *chain_universal(const char *message)
{
    return for_members(message, [=](INSTANCE *member) { send_stored(member, message); });
}
ZL_METHOD(Chain, "universal", chain_universal, changes);

/// Marks all links as active.
extern "C" void *chain_activate_send()
{
    return set_active(true);
}
ZL_METHOD(Chain, "activate-send", chain_activate_send, changes);

/// Marks all links as not active.
extern "C" void *chain_deactivate_send()
{
    return set_active(false);
}
ZL_METHOD(Chain, "deactivate-send", chain_deactivate_send, changes);

// ---- copies and files

/// Copies the chain as "softcopy" of Scene does, with the flags of its links.
extern "C" void *chain_softcopy(SCENE *target)
{
    ZL_RECEIVER(SCENE);
    SCENE *copy = send(self, "^softcopy", target);
    if (!copy) return self.fail("chain_softcopy: can't create new chain instance");
    return self.done(with_flags(copy, self));
}
ZL_METHOD(Chain, "softcopy", chain_softcopy, METHOD_UPDATES);

/// Returns a copy that shares nothing with the chain. The caller owns it.
extern "C" void *chain_hardcopy()
{
    ZL_RECEIVER(SCENE);
    SCENE *copy = send(self, "^hardcopy");
    if (!copy) return self.fail("chain_hardcopy: can't create new chain instance");
    return self.done(with_flags(copy, self));
}
ZL_METHOD(Chain, "hardcopy", chain_hardcopy, METHOD_UPDATES);

extern "C" void *chain_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CHAIN);
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                 xdr_int(xdrs, &self->flags);
    return self.done_if(coded);
}
ZL_METHOD(Chain, "xdr", chain_xdr, changes);

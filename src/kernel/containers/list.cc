// G_List: the list that passes a set of objects, or of any other pointers.
#include "zolpa/kernel/list.h"

#include <cstring>
#include <unordered_set>
#include <utility>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/entered.hh"
#include "kernel/system/text.hh"

using namespace zl;

/// A list of objects, or of any other pointers, which it does not own. Entries are added, removed
/// and visited with the functions g_list_* of `zolpa/kernel/list.h`.
ZL_CLASS(G_List, Root, G_LIST);

namespace
{

// ---- nodes

// All lists take their nodes from one pool, which grows by a thousand at a time.
constexpr int nodes_at_once = 1000;
G_LIST_NODE *freelist;

G_LIST_NODE *take_node()
{
    if (!freelist) {
        auto *nodes = static_cast<G_LIST_NODE *>(g_mem_alloc(nodes_at_once * sizeof(G_LIST_NODE)));
        if (!nodes) return nullptr;
        for (int i = 0; i < nodes_at_once; i++)
            nodes[i].next = i + 1 < nodes_at_once ? &nodes[i + 1] : nullptr;
        freelist = nodes;
    }
    return std::exchange(freelist, freelist->next);
}

void give_back(G_LIST_NODE *first, G_LIST_NODE *last)
{
    last->next = freelist;
    freelist = first;
}

// ---- reports

// Reports "g_list_add_head: no list given" in the name of the calling function. Answers 0.
int refuse(const char *reason, const char *function = __builtin_FUNCTION(),
           Place where = Place::here())
{
    return error(Report("%s: %s", function, reason), where);
}

bool given(const G_LIST *list, const char *function = __builtin_FUNCTION(),
           Place where = Place::here())
{
    return list || refuse("no list given", function, where);
}

// ---- entries

// Answers false when there is no memory for the entry.
bool link_behind(G_LIST *list, G_LIST_NODE *previous, const void *data)
{
    G_LIST_NODE *node = take_node();
    if (!node) return false;
    *node = {previous ? previous->next : list->head, previous, const_cast<void *>(data)};
    (node->next ? node->next->previous : list->tail) = node;
    (previous ? previous->next : list->head) = node;
    list->current = node;
    return true;
}

int add_behind(G_LIST *list, G_LIST_NODE *previous, const void *data,
               const char *function = __builtin_FUNCTION(), Place where = Place::here())
{
    if (!data) return refuse("no object given", function, where);
    return link_behind(list, previous, data) || refuse("no memory for new node", function, where);
}

// Positions that stood on the entry move on to the one behind it.
void *remove(G_LIST *list, G_LIST_NODE *node)
{
    if (!node) return nullptr;
    if (list->current == node) list->current = node->next;
    for (int i = 0; i < list->depth; i++)
        if (list->saved[i] == node) list->saved[i] = node->next;
    (node->previous ? node->previous->next : list->head) = node->next;
    (node->next ? node->next->previous : list->tail) = node->previous;
    give_back(node, node);
    return node->data;
}

G_LIST_NODE *find(const G_LIST *list, const void *data)
{
    G_LIST_NODE *node = list->head;
    while (node && node->data != data) node = node->next;
    return node;
}

void forget_positions(G_LIST *list)
{
    list->current = nullptr;
    if (list->saved) g_mem_free(list->saved, list->capacity * sizeof *list->saved);
    list->saved = nullptr;
    list->depth = list->capacity = 0;
}

void clear(G_LIST *list)
{
    if (list->head) give_back(list->head, list->tail);
    list->head = list->tail = nullptr;
    forget_positions(list);
}

// ---- positions

void *data_at(const G_LIST_NODE *position)
{
    return position ? position->data : nullptr;
}

// The number of a position counted from the oldest saved one, or -1 when there is none such.
int position_number(const G_LIST *list, int index)
{
    if (index < 0) index += list->depth + 1;
    return index >= 0 && index <= list->depth ? index : -1;
}

G_LIST_NODE **position(G_LIST *list, int index, const char *function = __builtin_FUNCTION(),
                       Place where = Place::here())
{
    if (!given(list, function, where)) return nullptr;
    int number = position_number(list, index);
    if (number >= 0) return number == list->depth ? &list->current : &list->saved[number];
    refuse("illegal index", function, where);
    return nullptr;
}

// Calls a function with every entry. The next entry waits in a saved position, so that the function
// may take entries out of the list.
template <class Function> void for_each(G_LIST *list, Function function)
{
    int waiting = g_list_push_iter(list) - 1;
    if (waiting < 0) return;
    list->saved[waiting] = list->head;
    while (waiting < list->depth && list->saved[waiting]) {
        void *data = list->saved[waiting]->data;
        list->saved[waiting] = list->saved[waiting]->next;
        function(data);
    }
    if (waiting < list->depth) list->depth = waiting;
}

} // namespace

int g_list_add_head(G_LIST *list, const void *data)
{
    return given(list) && add_behind(list, nullptr, data);
}

int g_list_add_tail(G_LIST *list, const void *data)
{
    return given(list) && add_behind(list, list->tail, data);
}

int g_list_add_pre(G_LIST *list, const void *data)
{
    if (!given(list)) return 0;
    return add_behind(list, list->current ? list->current->previous : nullptr, data);
}

int g_list_add_post(G_LIST *list, const void *data)
{
    if (!given(list)) return 0;
    return add_behind(list, list->current ? list->current : list->tail, data);
}

int g_list_insert(G_LIST *list, const void *data, const void *previous)
{
    if (!given(list)) return 0;
    if (!data) return refuse("no object given");
    if (!previous) return refuse("no prev object given");
    G_LIST_NODE *node = find(list, previous);
    return node ? add_behind(list, node, data) : refuse("prev object not in list");
}

void *g_list_rem_curr(G_LIST *list)
{
    return given(list) ? remove(list, list->current) : nullptr;
}

void *g_list_remove(G_LIST *list, const void *data)
{
    if (!given(list)) return nullptr;
    G_LIST_NODE *node = find(list, data);
    if (!node) refuse(list->head ? "object not in list" : "list empty");
    return remove(list, node);
}

void *g_list_rem_head(G_LIST *list)
{
    return given(list) ? remove(list, list->head) : nullptr;
}

void *g_list_rem_tail(G_LIST *list)
{
    return given(list) ? remove(list, list->tail) : nullptr;
}

void *g_list_first(G_LIST *list)
{
    return given(list) ? data_at(list->current = list->head) : nullptr;
}

void *g_list_last(G_LIST *list)
{
    return given(list) ? data_at(list->current = list->tail) : nullptr;
}

void *g_list_next(G_LIST *list)
{
    return given(list) ? g_list_next_for(list, -1) : nullptr;
}

void *g_list_previous(G_LIST *list)
{
    return given(list) ? g_list_previous_for(list, -1) : nullptr;
}

void *g_list_current(G_LIST *list)
{
    return given(list) ? data_at(list->current) : nullptr;
}

int g_list_set_current(G_LIST *list, const void *data)
{
    if (!given(list)) return 0;
    G_LIST_NODE *node = find(list, data);
    if (node) list->current = node;
    return node != nullptr;
}

int g_list_count_entries(G_LIST *list)
{
    if (!given(list)) return 0;
    int count = 0;
    for (G_LIST_NODE *node = list->head; node; node = node->next) count++;
    return count;
}

int g_list_push_iter(G_LIST *list)
{
    if (!given(list)) return 0;
    if (list->depth == list->capacity) {
        constexpr int step = 4;
        size_t old_size = list->capacity * sizeof *list->saved;
        void *grown = g_mem_realloc(list->saved, old_size, old_size + step * sizeof *list->saved);
        if (!grown) return 0;
        list->saved = static_cast<G_LIST_NODE **>(grown);
        list->capacity += step;
    }
    list->saved[list->depth] = list->current;
    return ++list->depth;
}

int g_list_dup_iter(G_LIST *list, int index)
{
    if (!given(list)) return 0;
    int number = position_number(list, index);
    if (number < 0) return refuse("illegal index to pop");
    if (!g_list_push_iter(list)) return 0;
    list->current = list->saved[number];
    return list->depth;
}

int g_list_xchg_iter(G_LIST *list, int index)
{
    if (!given(list)) return 0;
    int number = position_number(list, index);
    if (number < 0 || number == list->depth) return refuse("illegal index");
    std::swap(list->current, list->saved[number]);
    return 1;
}

int g_list_pop_iter(G_LIST *list, int index)
{
    if (!given(list)) return 0;
    int number = position_number(list, index);
    if (number == 0) number = list->depth; // the newest one
    if (number <= 0) return refuse("illegal index to pop");
    list->depth = number - 1;
    list->current = list->saved[list->depth];
    return 1;
}

int g_list_get_curr_iter(G_LIST *list)
{
    return given(list) ? list->depth : 0;
}

void *g_list_first_for(G_LIST *list, int index)
{
    G_LIST_NODE **place = position(list, index);
    return place ? data_at(*place = list->head) : nullptr;
}

void *g_list_last_for(G_LIST *list, int index)
{
    G_LIST_NODE **place = position(list, index);
    return place ? data_at(*place = list->tail) : nullptr;
}

void *g_list_current_for(G_LIST *list, int index)
{
    G_LIST_NODE **place = position(list, index);
    return place ? data_at(*place) : nullptr;
}

void *g_list_next_for(G_LIST *list, int index)
{
    G_LIST_NODE **place = position(list, index);
    return place && *place ? data_at(*place = (*place)->next) : nullptr;
}

void *g_list_previous_for(G_LIST *list, int index)
{
    G_LIST_NODE **place = position(list, index, "g_list_prev_for");
    return place && *place ? data_at(*place = (*place)->previous) : nullptr;
}

// ---- methods

/// Makes an empty list, which the caller owns.
extern "C" void *g_list_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    G_LIST *list = send(self, "^new-instance", name);
    if (!list) return self.fail("g_list_new_instance: can't allocate list instance");
    return self.done(list);
}
ZL_METHOD(G_List, "new-instance", g_list_new_instance, 0);

extern "C" void *g_list_free()
{
    ZL_RECEIVER(G_LIST);
    clear(self);
    self->type = g_strfree(self->type);
    return self.done(send(self, "^free"));
}
ZL_METHOD(G_List, "free", g_list_free, METHOD_UPDATES);

/// Names the type of the entries, for object files: "INSTANCE *" for objects, or another type of
/// g_xdr_add_type. Refused when the list has entries of another type.
extern "C" void *g_list_set_type(const char *name)
{
    ZL_RECEIVER(G_LIST);
    if (!name) return self.fail("g_list_set_type: type missing");
    if (self->type && self->head && strcmp(name, self->type) != 0)
        return self.fail("g_list_set_type: try to change type of non empty list");
    char *copy = g_krnl_strdup(name);
    if (!copy) return self.fail("g_list_set_type: can't copy type string");
    g_strfree(self->type);
    self->type = copy;
    return self.done();
}
ZL_METHOD(G_List, "set-type", g_list_set_type, changes);

/// Moves all entries of the other list to the end of this one.
extern "C" void *g_list_append(G_LIST *other)
{
    ZL_RECEIVER(G_LIST);
    if (!other) return self.fail("g_list_append: no list given");
    if (other == self) return self.fail("g_list_append: can't append self");
    if (!other->head) return self.done();
    other->head->previous = self->tail;
    (self->tail ? self->tail->next : self->head) = other->head;
    self->tail = other->tail;
    other->head = other->tail = nullptr;
    forget_positions(other);
    return self.done();
}
ZL_METHOD(G_List, "append", g_list_append, changes);

/// Empties the list. The objects live on.
extern "C" void *g_list_remove_all()
{
    ZL_RECEIVER(G_LIST);
    clear(self);
    return self.done();
}
ZL_METHOD(G_List, "remove-all", g_list_remove_all, changes);

/// Calls function(entry) for every entry. It may take entries out of the list.
extern "C" void *g_list_apply(void (*function)(void *entry))
{
    ZL_RECEIVER(G_LIST);
    if (!function) return self.fail("g_list_apply: no function given");
    for_each(self, function);
    return self.done();
}
ZL_METHOD(G_List, "apply", g_list_apply, changes);

/// Sends every entry this message, without arguments.
extern "C" void *g_list_apply_method(const char *name)
{
    ZL_RECEIVER(G_LIST);
    if (!name) return self.fail("g_list_apply_method: no method given");
    for_each(self, [name](void *entry) { send(entry, name); });
    return self.done();
}
ZL_METHOD(G_List, "apply-method", g_list_apply_method, changes);

/// Returns the receiver when it has no entries, and otherwise NULL.
extern "C" void *g_list_is_empty()
{
    ZL_RECEIVER(G_LIST);
    return self->head ? self.done(nullptr) : self.done();
}
ZL_METHOD(G_List, "is-empty", g_list_is_empty, METHOD_UPDATES);

/// Returns the receiver when the pointer is one of its entries, and otherwise NULL.
extern "C" void *g_list_contains(const void *data)
{
    ZL_RECEIVER(G_LIST);
    return self.done_if(data && find(self, data));
}
ZL_METHOD(G_List, "contains", g_list_contains, METHOD_UPDATES);

// ---- copies

namespace
{

// The entries that are objects. The others are texts or records, which have no reference count. The
// type of the list tells which it has; without one each entry may be either, and the objects are
// found among the instances of all classes.
std::unordered_set<const void *> objects_in(const G_LIST *list)
{
    std::unordered_set<const void *> all, objects;
    for (const G_LIST_NODE *node = list->head; node; node = node->next) all.insert(node->data);
    if (list->type) return strcmp(list->type, "INSTANCE *") == 0 ? all : objects;
    for (const CLASS *isa : class_and_subclasses(Root))
        for (const INSTANCE *object = isa->first_instance; object; object = object->next)
            if (all.contains(object)) objects.insert(object);
    return objects;
}

// Appends what copy_entry gives for every entry. Stops and answers false when that is NULL, or
// after the report when there is no memory.
template <class Function>
bool copy_entries(G_LIST *from, G_LIST *to, const char *no_memory, Function copy_entry)
{
    if (from->type && !send(to, "set-type", from->type)) return false;
    G_LIST_NODE *current = nullptr;
    for (G_LIST_NODE *node = from->head; node; node = node->next) {
        void *entry = copy_entry(node->data);
        if (!entry) return false;
        if (!link_behind(to, to->tail, entry)) return error(no_memory);
        if (node == from->current) current = to->tail;
    }
    to->current = current;
    return true;
}

} // namespace

/// Copies the list into `target`, or for NULL into a new one that the caller owns. The copy holds
/// the same objects, with a reference to each. Returns it.
extern "C" void *g_list_softcopy(G_LIST *target)
{
    ZL_RECEIVER(G_LIST);
    if (target == self) return self.fail("g_list_softcopy: can't copy to self");
    std::string name = copy_name("C:", self->name);
    G_LIST *copy = target;
    if (target) {
        send(target, "set-name", name.c_str());
        clear(target);
    } else {
        copy = send(self->isa, "new-instance", name.c_str());
        if (!copy) return self.fail("g_list_softcopy: error creating copy instance");
    }
    if (!copy_entries(self, copy, "g_list_softcopy: error copying node",
                      [](void *entry) { return entry; })) {
        if (!target) send(copy, "delete");
        return self.done(nullptr);
    }
    const auto objects = objects_in(self);
    for_each(copy, [&](void *entry) {
        if (objects.contains(entry)) static_cast<INSTANCE *>(entry)->refcount++;
    });
    return self.done(copy);
}
ZL_METHOD(G_List, "softcopy", g_list_softcopy, METHOD_UPDATES);

/// Returns a new list with deep copies of all objects. The caller owns both. Texts and records
/// can't be copied: in a list without a type they are shared, and one of such a type is refused.
extern "C" void *g_list_hardcopy()
{
    ZL_RECEIVER(G_LIST);
    Entered entered(self, "a list");
    if (!entered) return self.done(nullptr);
    G_LIST *copy = send(self->isa, "new-instance", copy_name("H:", self->name).c_str());
    if (!copy) return self.fail("g_list_hardcopy: error copying instance");
    const auto objects = objects_in(self);
    std::vector<const void *> twins;
    auto copy_entry = [&](void *entry) -> void * {
        const bool is_object = objects.contains(entry);
        if (!is_object && !self->type) return entry;
        void *twin = is_object ? send(entry, "hardcopy") : nullptr;
        if (!twin) return error("g_list_hardcopy: error copying node instance");
        twins.push_back(twin);
        return twin;
    };
    if (!copy_entries(self, copy, "g_list_hardcopy: error copying node", copy_entry)) {
        for (const void *twin : twins) send(twin, "delete");
        send(copy, "delete");
        return self.done(nullptr);
    }
    return self.done(copy);
}
ZL_METHOD(G_List, "hardcopy", g_list_hardcopy, METHOD_UPDATES);

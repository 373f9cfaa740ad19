// How a class finds a method: the tree of its methods by name, and the table by code that is made
// when the class is first sent to by code.
#include "kernel/objects/method_table.hh"

#include <cstring>
#include <new>

namespace
{

using Side = METHOD *METHOD::*;

int compare(const char *name, int length, const METHOD *method)
{
    if (length != method->name_length) return length - method->name_length;
    return memcmp(name, method->name, length);
}

// The trees are balanced: `balance` is the height on the left minus the height on the right.
// `weight` is 1 when the heavy side is the left one, and -1 otherwise.

// Mends a subtree whose heavy side is two levels higher. Answers whether it became lower.
bool rotate(METHOD *&root, Side heavy, Side light, int weight)
{
    METHOD *child = root->*heavy;
    if (child->balance != -weight) {
        bool stays_high = child->balance == 0;
        root->*heavy = child->*light;
        child->*light = root;
        root->balance = stays_high ? weight : 0;
        child->balance = stays_high ? -weight : 0;
        root = child;
        return !stays_high;
    }
    METHOD *middle = child->*light;
    child->*light = middle->*heavy;
    root->*heavy = middle->*light;
    middle->*heavy = child;
    middle->*light = root;
    root->balance = middle->balance == weight ? -weight : 0;
    child->balance = middle->balance == -weight ? weight : 0;
    middle->balance = 0;
    root = middle;
    return true;
}

// One side grew by a level. Answers whether the whole subtree did.
bool grown(METHOD *&root, Side side, Side other, int weight)
{
    if (root->balance == weight) return !rotate(root, side, other, weight);
    root->balance += weight;
    return root->balance != 0;
}

// One side lost a level. Answers whether the whole subtree did.
bool shrunk(METHOD *&root, Side side, Side other, int weight)
{
    if (root->balance == -weight) return rotate(root, other, side, -weight);
    root->balance -= weight;
    return root->balance == 0;
}

bool grown_left(METHOD *&root)
{
    return grown(root, &METHOD::left, &METHOD::right, 1);
}
bool grown_right(METHOD *&root)
{
    return grown(root, &METHOD::right, &METHOD::left, -1);
}
bool shrunk_left(METHOD *&root)
{
    return shrunk(root, &METHOD::left, &METHOD::right, 1);
}
bool shrunk_right(METHOD *&root)
{
    return shrunk(root, &METHOD::right, &METHOD::left, -1);
}

bool insert(METHOD *&root, METHOD *method, METHOD *&present)
{
    if (!root) {
        method->left = method->right = nullptr;
        method->balance = 0;
        root = method;
        return true;
    }
    int order = compare(method->name, method->name_length, root);
    if (order < 0) return insert(root->left, method, present) && grown_left(root);
    if (order > 0) return insert(root->right, method, present) && grown_right(root);
    present = root;
    return false;
}

bool take_first(METHOD *&root, METHOD *&first)
{
    if (root->left) return take_first(root->left, first) && shrunk_left(root);
    first = root;
    root = root->right;
    return true;
}

bool remove(METHOD *&root, METHOD *method)
{
    if (!root) return false;
    int order = compare(method->name, method->name_length, root);
    if (order < 0) return remove(root->left, method) && shrunk_left(root);
    if (order > 0) return remove(root->right, method) && shrunk_right(root);
    if (!root->left || !root->right) {
        root = root->left ? root->left : root->right;
        return true;
    }
    METHOD *successor;
    bool lower = take_first(root->right, successor);
    successor->left = root->left;
    successor->right = root->right;
    successor->balance = root->balance;
    root = successor;
    return lower && shrunk_right(root);
}

// Gives all names their codes, which may take memory. A table without some of the methods would
// hide them for good.
void give_codes(const METHOD *tree)
{
    if (!tree) return;
    zl::code_of(tree->name);
    give_codes(tree->left);
    give_codes(tree->right);
}

void enter_methods(METHOD *tree, CLASS *isa)
{
    if (!tree) return;
    enter_methods(tree->left, isa);
    g_method_insert_htable(tree, isa->method_table, isa->method_table_size);
    enter_methods(tree->right, isa);
}

void remember(CLASS *from, CLASS *end, const char *name, METHOD *method)
{
    for (; from != end; from = from->superclass) {
        from->cached_name = name;
        from->cached_method = method;
    }
}

} // namespace

METHOD *m_insert(METHOD **root, METHOD *method)
{
    METHOD *present = nullptr;
    insert(*root, method, present);
    return present;
}

int m_delete(METHOD **root, METHOD *method)
{
    if (!method) return -1;
    remove(*root, method);
    return 0;
}

METHOD *m_find(METHOD *root, const char *name, int length)
{
    while (root) {
        int order = compare(name, length, root);
        if (order == 0) return root;
        root = order < 0 ? root->left : root->right;
    }
    return nullptr;
}

void g_create_mhtable(CLASS *isa)
{
    if (isa->superclass && !isa->superclass->method_table) g_create_mhtable(isa->superclass);
    give_codes(isa->methods);
    int size = isa->superclass ? 128 : 1024;
    size_t bytes = size * sizeof(METHOD *);
    isa->method_table = static_cast<METHOD **>(g_mem_alloc(bytes));
    if (!isa->method_table) throw std::bad_alloc();
    memset(isa->method_table, 0, bytes);
    isa->method_table_size = size;
    enter_methods(isa->methods, isa);
}

void g_method_insert_htable(METHOD *method, METHOD **table, int size)
{
    method->code = zl::code_of(method->name);
    METHOD *&bucket = table[method->code & (size - 1)];
    method->next_in_bucket = bucket;
    bucket = method;
}

void g_method_remove_htable(METHOD *method, METHOD **table, int size)
{
    if (!method->code) return;
    METHOD **link = &table[method->code & (size - 1)];
    while (*link && *link != method) link = &(*link)->next_in_bucket;
    if (*link) *link = method->next_in_bucket;
    method->next_in_bucket = nullptr;
}

METHOD *zl::search_by_code(CLASS *start, int code, const char *name)
{
    if (!start->method_table) g_create_mhtable(start);
    for (CLASS *isa = start; isa; isa = isa->superclass) {
        if (!isa->method_table) continue;
        METHOD *method = isa->method_table[code & (isa->method_table_size - 1)];
        while (method && method->code != code) method = method->next_in_bucket;
        if (!method) continue;
        start->cached_name = name;
        start->cached_method = method;
        return method;
    }
    return nullptr;
}

METHOD *g_find_method(CLASS *start, const char *name)
{
    int length = strlen(name);
    for (CLASS *isa = start; isa; isa = isa->superclass) {
        METHOD *cached = isa->cached_method;
        if (isa->cached_name == name && cached && compare(name, length, cached) == 0) {
            remember(start, isa, name, cached);
            return cached;
        }
        if (METHOD *method = m_find(isa->methods, name, length)) {
            remember(start, isa->superclass, name, method);
            return method;
        }
    }
    return nullptr;
}

void g_clear_method_cache_by_methp(METHOD *method, CLASS *isa)
{
    if (isa->cached_method == method) {
        isa->cached_method = nullptr;
        isa->cached_name = nullptr;
    }
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        g_clear_method_cache_by_methp(method, below);
}

void g_clear_method_cache_by_name(const char *name, CLASS *isa)
{
    if (!isa->superclass) return;
    METHOD *method = _find_method(isa->superclass, isa->superclass, name);
    if (method) g_clear_method_cache_by_methp(method, isa);
}

// The tree of classes: linking the declared ones, making and deleting classes and methods at run
// time, and the tests of what an object is.
#include "kernel/objects/class_tree.hh"

#include <cctype>
#include <cstdio>
#include <cstring>
#include <string>

#include "kernel/objects/class.hh"
#include "kernel/objects/method_table.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

constexpr size_t longest_name = 255;

void enter_subclass(CLASS *isa)
{
    isa->next_sibling = isa->superclass->first_subclass;
    isa->superclass->first_subclass = isa;
}

void leave_superclass(CLASS *isa)
{
    if (!isa->superclass) return;
    CLASS **link = &isa->superclass->first_subclass;
    while (*link && *link != isa) link = &(*link)->next_sibling;
    if (*link) *link = isa->next_sibling;
}

// Answers whether the class had no method of that name yet.
bool enter_method(CLASS *isa, METHOD *method)
{
    if (isa->method_table) code_of(method->name); // may take memory, which comes first
    // The classes below may remember the method that this one now replaces.
    METHOD *replaced = isa->superclass ? g_find_method(isa->superclass, method->name) : nullptr;
    if (m_insert(&isa->methods, method)) return false;
    if (replaced) g_clear_method_cache_by_methp(replaced, isa);
    if (isa->method_table)
        g_method_insert_htable(method, isa->method_table, isa->method_table_size);
    return true;
}

void remove_method(CLASS *isa, METHOD *method)
{
    if (isa->method_table)
        g_method_remove_htable(method, isa->method_table, isa->method_table_size);
    g_clear_method_cache_by_methp(method, isa);
    m_delete(&isa->methods, method);
    if (method->flags & METHOD_STATIC) return;
    forget_running(method);
    g_strfree(const_cast<char *>(method->name));
    g_mem_free(method, sizeof *method);
}

// Reads the flag words behind a method name, such as "+o -u". Answers false after a report.
bool read_method_flags(const char *words, const char *whole_name, int &flags)
{
    do {
        while (isspace(static_cast<unsigned char>(*words))) words++;
        char sign = words[0];
        if (sign != '+' && sign != '-') {
            error(Report("root_add_method: illegal space found in method name '%s'", whole_name));
            return false;
        }
        int flag = words[1] == 'o' ? METHOD_OUTDATES : words[1] == 'u' ? METHOD_UPDATES : 0;
        if (!flag) {
            error(Report("root_add_method: unknown method flag '%c'", words[1]));
            return false;
        }
        flags = sign == '+' ? flags | flag : flags & ~flag;
        words += 2;
    } while (*words);
    return true;
}

void warn_once_about_name(const char *name, const CLASS *isa)
{
    static bool warned;
    if (warned || !name[strspn(name, "abcdefghijklmnopqrstuvwxyz0123456789-")]) return;
    warned = true;
    fprintf(stderr,
            "add-method: name \"%s\" for class \"%s\" is\n"
            "            incompatible with zpp convention. Further warnings are suppressed.\n",
            name, isa->name);
}

METHOD *new_method(CLASS *isa, const char *name, ZL_CODE function, int flags)
{
    auto *method = static_cast<METHOD *>(g_mem_alloc(sizeof(METHOD)));
    char *copy = g_strdup(name);
    if (!method || !copy) {
        printf("ADD-METHOD: Cannot allocate memory!\n");
        if (method) g_mem_free(method, sizeof *method);
        g_strfree(copy);
        return nullptr;
    }
    *method = {nullptr, nullptr, 0, copy,   isa, function, static_cast<int>(strlen(copy)),
               flags,   0,       0, nullptr};
    return method;
}

CLASS *new_class(CLASS *superclass, const char *name, int size)
{
    auto *isa = static_cast<CLASS *>(g_mem_alloc(sizeof(CLASS)));
    char *copy = g_strdup(name);
    if (!isa || !copy) {
        printf("NEW-CLASS: Cannot allocate memory !\n");
        if (isa) g_mem_free(isa, sizeof *isa);
        g_strfree(copy);
        return nullptr;
    }
    *isa = {};
    isa->isa = isa;
    isa->name = copy;
    isa->superclass = superclass;
    isa->instance_size = size;
    enter_subclass(isa);
    return isa;
}

} // namespace

void zl::link_declarations(CLASS *const *first_class, CLASS *const *last_class,
                           const MethodDeclaration *first_method,
                           const MethodDeclaration *last_method)
{
    for (auto isa = first_class; isa != last_class; isa++) enter_subclass(*isa);
    for (auto declared = first_method; declared != last_method; declared++)
        if (!enter_method(declared->isa, declared->method))
            fprintf(stderr, "ZOLPA: method \"%s\" of class \"%s\" is declared twice\n",
                    declared->method->name, declared->isa->name);
    g_flush_const_method_cache();
}

void zl::delete_class(CLASS *isa)
{
    if (isa->first_instance || isa->first_subclass) {
        fprintf(stderr, "DELETE: Class '%s' has %s!\nNo deletion performed!\n", isa->name,
                isa->first_instance ? "Instances" : "Subclasses");
        return;
    }
    g_delete_class_addons(isa);
    while (isa->methods) remove_method(isa, isa->methods);
    g_flush_const_method_cache();
    zolpa_stack_invalid_object(isa);
    leave_superclass(isa);
    if (isa->method_table) g_mem_free(isa->method_table, isa->method_table_size * sizeof(METHOD *));
    isa->method_table = nullptr;
    isa->cached_method = nullptr;
    if (isa->flags & CLASS_STATIC) return;
    g_strfree(const_cast<char *>(isa->name));
    g_mem_free(isa, sizeof *isa);
}

/// Makes a subclass whose instances have `size` bytes: a record that begins with the fields of the
/// superclass. Returns the class; others find it by "find-class". "delete" ends it.
extern "C" void *root_new_class(const char *name, int size)
{
    ZL_RECEIVER(CLASS, on_class);
    if (g_trace)
        printf("*** NEW-CLASS ***\nParameters: name: '%s'\n            size: %d\n"
               "*****************\n",
               name ? name : "NULL", size);
    if (!name) return self.fail("root_new_class: NULL name");
    if (!*name) return self.fail("root_new_class: empty name string");
    if (strchr(name, ':')) {
        fprintf(stderr,
                "NEW-CLASS: name '%s' for new subclass of '%s' contains reserved character.", name,
                self->name);
        return self.fail("root_new_class: invalid name string");
    }
    if (static_cast<unsigned>(size) < static_cast<unsigned>(self->instance_size))
        return self.fail("root_new_class: size < size of superclass");
    if (static_cast<unsigned>(size) >= 1u << 29)
        return self.fail("root_new_class: size >= 1 << 29");
    return self.done(new_class(self, name, size));
}
ZL_METHOD(Root, "new-class", root_new_class, 0);

/// Adds a method to the class, and returns its record. `function` begins with start_method and ends
/// with end_method. By default, the receiver is brought up to date before it runs, and what depends
/// on the receiver is outdated afterwards: "name -u" and "name -o" switch this off.
extern "C" void *root_add_method(const char *name, ZL_CODE function)
{
    ZL_RECEIVER(CLASS, on_class);
    if (g_trace)
        printf("Parameter: name   : %s\n           code   : %p\n", name ? name : "NULL",
               reinterpret_cast<void *>(function));
    if (!name) return self.fail("root_add_method: NULL name");
    if (!*name) return self.fail("root_add_method: empty name string");
    if (!function) return self.fail("root_add_method: NULL code ptr");

    std::string plain(name, strcspn(name, " "));
    if (plain.size() > longest_name) return self.fail("root_add_method: name too long");
    int flags = changes;
    if (name[plain.size()] && !read_method_flags(name + plain.size(), name, flags))
        return self.done(nullptr);
    if (plain == "delete")
        return self.fail("root_add_method: can't add method with reserved name \"delete\"");
    if (strchr("#=@^~", name[0])) {
        fprintf(stderr, "ADD-METHOD: name '%s' for class \"%s\" starts with reserved character.",
                name, self->name);
        return self.done(nullptr);
    }
    warn_once_about_name(plain.c_str(), self);

    METHOD *method = new_method(self, plain.c_str(), function, flags);
    if (method && !enter_method(self, method)) {
        printf("ADD-METHOD: Method '%s' already defined for class %s !\n"
               "Delete old method first !\n\n",
               plain.c_str(), self->name);
        g_strfree(const_cast<char *>(method->name));
        g_mem_free(method, sizeof *method);
        method = nullptr;
    }
    g_flush_const_method_cache();
    return self.done(method);
}
ZL_METHOD(Root, "add-method", root_add_method, 0);

/// Takes away a method that the class itself defines. Then the one that it inherits answers.
extern "C" void *root_delete_method(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!name) return self.fail("root_delete_method: NULL name");
    std::string plain(name, strcspn(name, " "));
    const char *flags = name + plain.size();
    if (*flags) {
        printf("DELETE-METHOD: Stripping method name\n");
        while (isspace(static_cast<unsigned char>(*flags))) flags++;
        if (*flags != '+' && *flags != '-') {
            printf("DELETE-METHOD: Illegal method name '%s'\n", name);
            return self.done(nullptr);
        }
    }
    if (g_trace) printf("Parameters: name: %s\n", plain.c_str());
    METHOD *method = m_find(self->methods, plain.c_str(), plain.size());
    if (!method) {
        printf("DELETE-METHOD: No method '%s' for class '%s'\n", plain.c_str(), self->name);
        return self.done(nullptr);
    }
    remove_method(self, method);
    g_flush_const_method_cache();
    return self.done();
}
ZL_METHOD(Root, "delete-method", root_delete_method, 0);

int g_is_subclass_of(const CLASS *isa, const CLASS *superclass)
{
    while (isa && isa != superclass) isa = isa->superclass;
    return isa && superclass;
}

int g_has_superclass(const void *object, const CLASS *isa)
{
    return object && g_is_subclass_of(static_cast<const INSTANCE *>(object)->isa, isa);
}

static void append_with_subclasses(CLASS *isa, std::vector<CLASS *> &all)
{
    all.push_back(isa);
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        append_with_subclasses(below, all);
}

std::vector<CLASS *> zl::class_and_subclasses(CLASS *isa)
{
    std::vector<CLASS *> all;
    append_with_subclasses(isa, all);
    return all;
}

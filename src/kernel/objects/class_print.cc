// Printouts of the class tree, for those who search for an error.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <string>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"

using namespace zl;

namespace
{

using Names = std::vector<std::string>;

constexpr size_t field = 35; // width of a column of method names
constexpr size_t line = 77;

std::string centred(const std::string &text, size_t width, char fill)
{
    std::string result(width, fill);
    size_t start = text.size() < width ? (width - text.size()) / 2 : 0;
    return result.replace(start, std::min(text.size(), width), text);
}

Names sorted_names(const CLASS *isa)
{
    Names names;
    for (const METHOD *method : own_methods(isa)) names.push_back(method->name);
    std::ranges::sort(names);
    return names;
}

// Two columns: the inherited methods that the class answers in its own way, and its own methods.
void print_methods(const CLASS *isa, const Names &own, const Names *inherited)
{
    std::string rule(field, '-');
    printf("%s\n", centred(std::string(" Class ") + isa->name + " ", line, '=').c_str());
    if (inherited) printf("| %s ", centred(isa->superclass->name, field, ' ').c_str());
    printf("| %s |\n", centred(isa->name, field, ' ').c_str());
    if (inherited) printf("+-%s-", rule.c_str());
    printf("+-%s-+\n", rule.c_str());
    for (const std::string &name : own) {
        bool overrides = inherited && std::ranges::binary_search(*inherited, name);
        if (inherited) printf("| %-35s ", overrides ? name.c_str() : "");
        printf("| %-35s |\n", name.c_str());
    }
    printf("%s\n\n", std::string(line, '=').c_str());
}

void print_vision_for(const CLASS *isa, const Names *inherited)
{
    Names own = sorted_names(isa), all;
    print_methods(isa, own, inherited);
    if (inherited)
        std::ranges::set_union(own, *inherited, std::back_inserter(all));
    else
        all = own;
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        print_vision_for(below, &all);
}

} // namespace

/// Prints the tree of all classes with their methods, and which of these override inherited ones.
extern "C" void *root_print_vision_send()
{
    ZL_RECEIVER(INSTANCE);
    print_vision_for(Root, nullptr);
    return self.done();
}
ZL_METHOD(Root, "print-vision-send", root_print_vision_send, 0);

/// Prints the methods that the receiver's class itself defines. Returns the class.
extern "C" void *root_print_methods_send()
{
    Self<INSTANCE> self(on_both);
    if (!self) return self.done(nullptr);
    printf("\nMethods on class '%s'\n", self->isa->name);
    size_t column = 0;
    for (const METHOD *method : own_methods(self->isa)) {
        size_t width = strlen(method->name) + 2;
        if (column + width > 79) {
            printf("\n");
            column = 0;
        }
        size_t next_column = (column + width + 25) / 26 * 26;
        printf("  %-*s", static_cast<int>(next_column - column - 2), method->name);
        column = next_column;
    }
    printf("\n");
    return self.done(self->isa);
}
ZL_METHOD(Root, "print-methods-send", root_print_methods_send, 0);

/// Prints the names of all instances of the receiver's class. Returns the class.
extern "C" void *root_print_instances_send()
{
    Self<INSTANCE> self(on_both);
    if (!self) return self.done(nullptr);
    printf("\nInstances of class '%s'\n", self->isa->name);
    for (INSTANCE *object = self->isa->first_instance; object; object = object->next)
        printf("  %s\n", object->name);
    return self.done(self->isa);
}
ZL_METHOD(Root, "print-instances-send", root_print_instances_send, 0);

/// Prints the names of the direct subclasses of the receiver's class. Returns the class.
extern "C" void *root_print_classes_send()
{
    Self<INSTANCE> self(on_both);
    if (!self) return self.done(nullptr);
    printf("\nSubclasses of class '%s'\n", self->isa->name);
    for (CLASS *below = self->isa->first_subclass; below; below = below->next_sibling)
        printf("  %s\n", below->name);
    return self.done(self->isa);
}
ZL_METHOD(Root, "print-classes-send", root_print_classes_send, 0);

/// Prints how much memory is allocated, and how much is kept free.
extern "C" void *root_print_memory_info_send()
{
    ZL_RECEIVER(INSTANCE);
    g_print_memory_manager_info();
    return self.done();
}
ZL_METHOD(Root, "print-memory-info-send", root_print_memory_info_send, 0);

// The project "objinfo": prints the instances of a class, and how many references one of them has.
#include "projects/project.hh"
#include "zolpa/widgets/input.h"

using namespace zl;

namespace
{

char class_name[256], instance_name[256];
std::string confirmed_class; // by its name, since classes can be deleted

} // namespace

/// Prints the object's class, name and reference count on the standard error stream.
extern "C" void *root_print_objinfo_send()
{
    ZL_RECEIVER(INSTANCE);
    fprintf(stderr, "%s %s:\nrefcount: %d\n", self->isa->name, self->name, self->refcount);
    return self.done();
}
ZL_PROJECT_METHOD("objinfo", Root, "print-objinfo-send", root_print_objinfo_send, 0);

extern "C" void *input_print_class_instances()
{
    ZL_RECEIVER(INPUT);
    confirmed_class = class_name;
    if (CLASS *isa = class_named(class_name))
        send(isa, "print-instances-send");
    else
        send(Root, "print-classes-send");
    return self.done();
}
ZL_PROJECT_METHOD("objinfo", Input, "print-class-instances", input_print_class_instances, 0);

extern "C" void *input_print_inst_objinfo()
{
    ZL_RECEIVER(INPUT);
    const CLASS *isa = class_named(confirmed_class.c_str());
    if (!isa) return self.done();
    fprintf(stderr, "\nInstances %s of %s\n", instance_name, isa->name);
    for (INSTANCE *each = isa->first_instance; each; each = each->next)
        if (strcmp(each->name, instance_name) == 0) send(each, "print-objinfo-send");
    return self.done();
}
ZL_PROJECT_METHOD("objinfo", Input, "print-inst-objinfo", input_print_inst_objinfo, 0);

ZL_PROJECT("objinfo", project_objinfo_setup, hidden)
{
    auto input = [](char *text, const char *name, const char *pattern,
                    const char *method) -> INPUT * {
        return new_item(Input, I_Var, text, dfString, sizeof class_name, I_RSizeX, 0.5, I_Name,
                        name, I_PrintFormat, pattern, I_Method, method, I_End);
    };
    project.item([&] {
        return new_item(Group, I_Label, "Objinfo", I_Size, 12.0, 2.25, I_Border, 3,               //
                        I_Item, input(class_name, "class", "class: %s", "print-class-instances"), //
                        I_Item, input(instance_name, "instance", "name: %s", "print-inst-objinfo"),
                        I_End);
    });
}

// How a class and its methods are declared, in the source file where they are written.
//
//     ZL_CLASS(Sphere, Root, SPHERE);
//
//     extern "C" void *sphere_set_radius(double radius)
//     {
//         ZL_RECEIVER(SPHERE);
//         if (radius < 0) return self.fail("sphere_set_radius: negative radius");
//         self->radius = radius;
//         return self.done();
//     }
//     ZL_METHOD(Sphere, "set-radius", sphere_set_radius, changes);
//
// A method of a class that lives elsewhere is declared in the same way. The linker gathers the
// declarations; there is no list of them to edit.
#pragma once

#include <string_view>

#include "kernel/objects/entry.hh"
#include "kernel/system/error.hh"
#include "zolpa/kernel/object.h"

namespace zl
{

// Whether an object is a class: its first field then points to itself.
inline bool is_class(const void *object)
{
    return static_cast<const INSTANCE *>(object)->isa == object;
}

// Classes of a higher subsystem are reached by their names; NULL when there is none.
inline CLASS *class_named(const char *name)
{
    return send(Root, "find-class", name);
}

enum ReceiverKind { on_class = 1, on_instance = 2, on_both = 3 };

// The first line of a method. `self` is the receiver; one of another kind is refused. Sent to an
// instance unless `on_class` or `on_both` stands behind the record.
#define ZL_RECEIVER(Record, ...)                                                                   \
    zl::Self<Record> self{__VA_ARGS__};                                                            \
    if (!self) return self.refuse()

// The receiver of the running method. Fetches it from the call frame and ends the method when the
// body returns, on every path.
template <class Record> class Self
{
public:
    explicit Self(ReceiverKind kinds = on_instance, Place where = Place::here())
        : record(static_cast<Record *>(begin(kinds))), where(where)
    {
    }
    ~Self() { end(); }
    Self(const Self &) = delete;
    Self &operator=(const Self &) = delete;

    Record *operator->() const { return record; }
    operator Record *() const { return record; }
    // When the method runs on a class: that class.
    CLASS *as_class() const { return reinterpret_cast<CLASS *>(record); }
    bool is_class() const { return record && zl::is_class(record); }

    // The ways to leave a method: return self.done ();
    void *done() { return done(record); }
    void *done(const void *value)
    {
        result = value;
        return const_cast<void *>(value);
    }
    // The receiver when the condition holds, and otherwise NULL without a report.
    template <class Condition> void *done_if(const Condition &condition)
    {
        return done(condition ? record : nullptr);
    }
    void *fail(const char *message, Place at = Place::here())
    {
        error(message, at);
        return done(nullptr);
    }
    void *refuse() { return fail("", where); } // the receiver is of the wrong kind

private:
    // What start_method and end_method do, without a call in the common case: nothing is traced and
    // the receiver has no dependency node. (A class has its next sibling in that field.)
    static void *begin(ReceiverKind kinds)
    {
        CALL_FRAME *frame = zolpa_stack;
        INSTANCE *receiver = frame->receiver;
        const void *isa = receiver ? receiver->isa : nullptr;
        if (frame->started || g_trace || !(kinds & (isa == receiver ? on_class : on_instance)))
            return start_method(kinds);
        frame->started = 1;
        return receiver;
    }
    void end()
    {
        CALL_FRAME *frame = zolpa_stack;
        INSTANCE *receiver = frame->receiver;
        if (g_trace || !frame->pooled || !receiver || receiver->inode)
            end_method(result);
        else
            zolpa_stack = frame - 1;
    }

    Record *record;
    const void *result = nullptr;
    Place where;
};

// Whether `function` is the C name of the method: G_List "set-type" is g_list_set_type. Modules
// that replace a method look it up by this name.
constexpr bool follows_naming_rule(std::string_view isa, std::string_view method,
                                   std::string_view function)
{
    auto c_letter = [](char c) { return c == '-' ? '_' : c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    if (function.size() != isa.size() + 1 + method.size()) return false;
    for (size_t i = 0; i < isa.size(); i++)
        if (function[i] != c_letter(isa[i])) return false;
    for (size_t i = 0; i < method.size(); i++)
        if (function[isa.size() + 1 + i] != c_letter(method[i])) return false;
    return function[isa.size()] == '_';
}

template <class... Arguments> constexpr unsigned signature_of(void *(*)(Arguments...))
{
    static_assert((!std::is_same_v<Arguments, float> && ...), "messages carry doubles, not floats");
    return signature_of<Arguments...>();
}

constexpr CLASS class_record(CLASS *self, const char *name, CLASS *superclass, int size)
{
    CLASS record = {};
    record.isa = self;
    record.name = name;
    record.superclass = superclass;
    record.flags = CLASS_STATIC;
    record.instance_size = size;
    return record;
}

// One method, with the class that it belongs to.
struct MethodDeclaration {
    METHOD *method;
    CLASS *isa;
};

// Links classes and methods into the class tree. The library does this for its own declarations
// before the first send; a module or a test program does it for itself with link_own_declarations.
void link_declarations(CLASS *const *first_class, CLASS *const *last_class,
                       const MethodDeclaration *first_method, const MethodDeclaration *last_method);

// The flags of a method that changes its receiver.
constexpr int changes = METHOD_UPDATES | METHOD_OUTDATES;

#define ZL_CLASS(Class, Superclass, Record)                                                        \
    extern "C" {                                                                                   \
    ZL_DECLARE_CLASS(Class)                                                                        \
    CLASS Class##_record =                                                                         \
        zl::class_record(&Class##_record, #Class, &Superclass##_record, sizeof(Record));           \
    CLASS *Class = &Class##_record;                                                                \
    }                                                                                              \
    [[gnu::section("zl_classes"), gnu::used]] static CLASS *const declaration_of_##Class =         \
        &Class##_record

// What is known of a method where it is declared.
#define ZL_METHOD_RECORD(method_name, defining_class, c_function, method_flags)                    \
    {                                                                                              \
        nullptr, nullptr, 0, method_name, defining_class, ZL_ENTRY(c_function),                    \
            sizeof method_name - 1, method_flags, 0, zl::signature_of(c_function), nullptr         \
    }

// flags: `changes`, METHOD_UPDATES for a method that only reads its receiver, METHOD_OUTDATES, or
// 0.
#define ZL_METHOD(Class, method_name, c_function, method_flags)                                    \
    static_assert(zl::follows_naming_rule(#Class, method_name, #c_function),                       \
                  #c_function " is not the C name of " #Class " " method_name);                    \
    static METHOD method_of_##c_function = ZL_METHOD_RECORD(                                       \
        method_name, &Class##_record, c_function, METHOD_STATIC | (method_flags));                 \
    [[gnu::section("zl_methods"),                                                                  \
      gnu::used]] static const zl::MethodDeclaration declaration_of_##c_function = {               \
        &method_of_##c_function, &Class##_record}

} // namespace zl

// The bounds of the declarations of this shared object or program, made by the linker.
extern "C" {
[[gnu::weak, gnu::visibility("hidden")]] extern CLASS *const __start_zl_classes[];
[[gnu::weak, gnu::visibility("hidden")]] extern CLASS *const __stop_zl_classes[];
[[gnu::weak, gnu::visibility("hidden")]] extern const zl::MethodDeclaration __start_zl_methods[];
[[gnu::weak, gnu::visibility("hidden")]] extern const zl::MethodDeclaration __stop_zl_methods[];
}

namespace zl
{
static inline void link_own_declarations()
{
    link_declarations(__start_zl_classes, __stop_zl_classes, __start_zl_methods, __stop_zl_methods);
}
} // namespace zl

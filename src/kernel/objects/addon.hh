// How an add-on is declared, in the source files where its parts are written:
//
//     ZL_ADDON(IconDescr, Item, ICONDESCR);                     // the data of every instance
//     ZL_ADDON_METHOD(IconDescr, "set-icon", icondescr_set_icon, METHOD_OUTDATES);
//     ZL_ADDON_USER(IconDescr, IconButton, ICONBUTTON, icon);   // the field that holds the data
//
// A public header declares the variable: extern ADDON *IconDescr. Subclasses of a using class
// inherit data and methods and are not declared. A module or a test program calls insert_own_addons
// for its own declarations.
#pragma once

#include "kernel/objects/class.hh"
#include "zolpa/kernel/addon.h"

namespace zl
{

struct AddonDeclaration {
    enum Kind { data, function, user } kind;
    ADDON **variable;
    CLASS *isa; // the owner, or the using class
    const char *name;
    int number; // the size of the data, or its offset
    const METHOD *method;
};

void insert_addons(const AddonDeclaration *const *first, const AddonDeclaration *const *last);

#define ZL_DECLARE_ADDON_PART(part, ...)                                                           \
    static const zl::AddonDeclaration part = {__VA_ARGS__};                                        \
    [[gnu::section("zl_addons"),                                                                   \
      gnu::used]] static const zl::AddonDeclaration *const part##_link = &part

#define ZL_ADDON(Name, Owner, Data)                                                                \
    extern "C" {                                                                                   \
    ZL_VARIABLE(ADDON *, Name);                                                                    \
    ADDON *Name;                                                                                   \
    }                                                                                              \
    ZL_DECLARE_ADDON_PART(addon_##Name, zl::AddonDeclaration::data, &Name, &Owner##_record, #Name, \
                          sizeof(Data), nullptr)

#define ZL_ADDON_METHOD(Name, method_name, c_function, method_flags)                               \
    static_assert(zl::follows_naming_rule(#Name, method_name, #c_function),                        \
                  #c_function " is not the C name of " #Name " " method_name);                     \
    static const METHOD method_of_##c_function =                                                   \
        ZL_METHOD_RECORD(method_name, nullptr, c_function, (method_flags));                        \
    ZL_DECLARE_ADDON_PART(addon_part_##c_function, zl::AddonDeclaration::function, &Name, nullptr, \
                          nullptr, 0, &method_of_##c_function)

#define ZL_ADDON_USER(Name, Class, Record, field)                                                  \
    ZL_DECLARE_ADDON_PART(addon_##Name##_of_##Class, zl::AddonDeclaration::user, &Name,            \
                          &Class##_record, nullptr, offsetof(Record, field), nullptr)

} // namespace zl

extern "C" {
[[gnu::weak,
  gnu::visibility("hidden")]] extern const zl::AddonDeclaration *const __start_zl_addons[];
[[gnu::weak,
  gnu::visibility("hidden")]] extern const zl::AddonDeclaration *const __stop_zl_addons[];
}

namespace zl
{
static inline void insert_own_addons()
{
    insert_addons(__start_zl_addons, __stop_zl_addons);
}
} // namespace zl

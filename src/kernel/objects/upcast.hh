// The record of a subclass begins with the fields of its superclass's, and is used as one. For the
// superclasses that are needed most there is a function that does so and takes no other records:
//
//     ZL_UPCAST(as_item, ITEM, user_level);
//
//     update(as_item(slider));
//
// It is declared once, with what else is shared by those who use the superclass. The field, the
// last one that is not in other records, too, tells which records begin like the superclass's.
#pragma once

#include "kernel/objects/class.hh"

namespace zl
{

template <class Record, class Base>
using ConstLike = std::conditional_t<std::is_const_v<Record>, const Base, Base>;

#define ZL_UPCAST(function, Base, field)                                                           \
    template <class Record> auto *function(Record *record)                                         \
    {                                                                                              \
        static_assert(offsetof(Record, field) == offsetof(Base, field) &&                          \
                          std::is_same_v<decltype(Record::field), decltype(Base::field)>,          \
                      "the record does not begin like " #Base);                                    \
        return reinterpret_cast<zl::ConstLike<Record, Base> *>(record);                            \
    }                                                                                              \
    template <class Record> Base *function(const zl::Self<Record> &self)                           \
    {                                                                                              \
        return function(static_cast<Record *>(self));                                              \
    }                                                                                              \
    static_assert(true)

ZL_UPCAST(as_instance, INSTANCE, refcount);

} // namespace zl

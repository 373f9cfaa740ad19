// Objects that are counted, and written to object files and read back.
#pragma once

#include <map>
#include <string>

#include "kernel/objects/class_tree.hh"
#include "zolpa/kernel/xdr.h"

namespace zl::test
{

inline int count(const CLASS *isa)
{
    int number = 0;
    for (const INSTANCE *object = isa->first_instance; object; object = object->next) number++;
    return number;
}

// How many objects of each class there are.
using Census = std::map<std::string, int>;

inline Census count_objects()
{
    Census census;
    for (const CLASS *isa : class_and_subclasses(Root))
        if (const int number = count(isa)) census[isa->name] += number;
    return census;
}

inline bool write_object(const std::string &path, void *object)
{
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    const bool written = file && g_xdr_instance(file, &object);
    return g_xdr_close_file(file) && written;
}

// `holder` is the address of a pointer: to the object that is read into, or NULL for a new one.
inline bool read_object(const std::string &path, void *holder)
{
    XDR *file = g_xdr_open_file(path.c_str(), omRead);
    const bool read = file && g_xdr_instance(file, holder);
    return g_xdr_close_file(file) && read;
}

} // namespace zl::test

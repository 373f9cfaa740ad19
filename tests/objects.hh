// Objects that are counted, and written to object files and read back.
#pragma once

#include <map>
#include <string>

#include "zolpa/kernel/object.h"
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

inline void count_objects(const CLASS *isa, Census &census)
{
    for (const INSTANCE *object = isa->first_instance; object; object = object->next)
        census[isa->name]++;
    for (const CLASS *sub = isa->first_subclass; sub; sub = sub->next_sibling)
        count_objects(sub, census);
}

inline Census count_objects()
{
    Census census;
    count_objects(Root, census);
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

// Reports of calls that ended because there was no memory. They take none themselves.
#include "kernel/objects/entry.hh"

#include <cstdio>
#include <dlfcn.h>

void zl::report_lack_of_memory(const char *function)
{
    char message[200];
    snprintf(message, sizeof message, "%s: not enough memory", function);
    error(message);
}

void zl::report_lack_of_memory(ZL_CODE method)
{
    Dl_info info;
    const bool is_known = dladdr(reinterpret_cast<void *>(method), &info) && info.dli_sname;
    report_lack_of_memory(is_known ? info.dli_sname : "a method");
}

// Which class of graphic device is used when the client program makes none itself.
#include <cstdlib>
#include <cstring>

#include "zolpa/devices/graphicdev.h"

const char *const g_output_envar = "ZolpaOutputX11DISPLAY";

namespace
{

CLASS *device_class(const char *name)
{
    CLASS *isa = GraphicDevice->first_subclass;
    while (isa && strcmp(isa->name, name)) isa = isa->next_sibling;
    return isa;
}

} // namespace

void g_default_graphicdevice(CLASS **isa, const char **name)
{
    *name = "ZolpaOutput";
    for (const char *candidate : {"GraphicOgl", "GraphicX11"}) {
        *isa = device_class(candidate);
        if (*isa && zl::send(*isa, "supported", getenv(g_output_envar))) return;
    }
    *isa = nullptr;
}

// The project "about": a box with the library's version and its device drivers.
#include <ctime>

#include "devices/common/device_state.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "projects/tools/device_classes.hh"
#include "zolpa/projects/module.h"

using namespace zl;

namespace
{

// One name a line, in the second column of the box.
std::string driver_list(CLASS *device_class)
{
    std::string text;
    for (const CLASS *driver : drivers_of(device_class))
        text += (text.empty() ? "" : "\n" + std::string(17, ' ')) + driver->name;
    return text;
}

} // namespace

extern "C" void *project_about_add()
{
    ZL_RECEIVER(PROJECT);
    char *description = nullptr;
    if (GRAPHICDEVICE *device = graphic_device()) send(device, "get-info-string", &description);
    const time_t built = G_HEADER_TIMESTAMP;
    const std::string text =
        format("version          " G_VERSION_ID "/ 438 internal\nmachine type     linuxGL\n"
               "built            %smagic code       %u\ngraphic drivers  %s\n"
               "control drivers  %s\ngraphic driver says:\n%s",
               ctime(&built), G_HEADER_CODE, driver_list(GraphicDevice).c_str(),
               driver_list(ControlDevice).c_str(), description ? description : "(nothing)");
    g_strfree(description);
    g_infobox("about zolpa", text.c_str());
    g_project_remove("about"); // so that it can be added again
    return self.done();
}

ZL_PROJECT("about", project_about_setup, offered)
{
    project.on_add("about-add", project_about_add);
}

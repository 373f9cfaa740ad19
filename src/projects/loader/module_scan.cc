// STAND-IN. The search for plug-in modules. There is no module loader yet.
#include "kernel/objects/startup.hh"

void g_scan_libs() {}

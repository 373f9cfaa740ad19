// STAND-IN. The built-in projects. There are none yet.
#include "kernel/objects/startup.hh"

int g_insert_projects()
{
    return 1;
}

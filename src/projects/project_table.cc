// The built-in projects. There are none yet.
#include "kernel/startup.hh"

int g_insert_projects()
{
    return 1;
}

// The kernel's start-up, which the first message of the process runs.
#include "kernel/objects/startup.hh"

#include <cstdlib>

#include "kernel/objects/class.hh"
#include "zolpa/kernel/packed_file.h"

void init_zolpa()
{
    if (getenv("ZOLPA_MEM_WARN")) g_mem_wait_for_mem = 1;
    g_init_machine();
    zl::link_own_declarations();
    g_launch_pipe_server();
    g_insert_addons();
    g_insert_projects();
    g_scan_libs();
}

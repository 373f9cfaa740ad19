/* A module whose faults and markers are chosen on the compiler's command line. */
#include <zolpa.h>

#ifndef VERSION
#    define VERSION 1
#endif
#ifdef FOREIGN
#    undef G_HEADER_CODE
#    define G_HEADER_CODE 1
#endif
#ifndef STARTS
#    define STARTS 1
#endif
#ifndef REPLACES
#    define REPLACES 1
#endif

G_DSO_MODULE(NAME, VERSION, 0)

#ifdef NEEDS
const char *g_DSO_depends_on[] = {NEEDS};
int g_DSO_dependency_count = sizeof g_DSO_depends_on / sizeof *g_DSO_depends_on;
#endif

CLASS *Counter;
static int count;
DSO_STRUCT_DESCR g_DSO_0_struct_replace = {sizeof count, &count};

void *counter_count(int *answer)
{
    INSTANCE *self = start_method(3);
    *answer = Counter ? count += VERSION : -1;
    end_method(self);
    return self;
}

void *project_probe_module_setup(void)
{
    PROJECT *self = start_method(2);
    ZOLPA(self, "setup")
    (PJ_CLASS, &Root, &Counter, "Counter", (int)sizeof(INSTANCE), PJ_METHOD, &Counter, "count",
     counter_count, PJ_END);
    end_method(self);
    return self;
}

#ifdef PROJECT_NAME
static const PROJECT_ENTRY projects[] = {
    {PROJECT_NAME, "probe-module-setup", (ZL_CODE)project_probe_module_setup, 0}, {0}};
#    ifdef FROM_TABLE
const PROJECT_ENTRY *g_DSO_project_decl = projects;
int g_DSO_autoinclude;
#    else
const char *g_DSO_projectname = PROJECT_NAME;
#    endif
int g_DSO_project, g_DSO_auto_replace_pj;
#endif

int g_lib_init(void)
{
#if defined PROJECT_NAME && !defined FROM_TABLE
    g_project_include(projects);
#endif
    return STARTS;
}

int g_lib_replace(void *old_handle, void *new_handle)
{
    return old_handle != new_handle && REPLACES;
}

/* A plug-in module to start from. Its project "twist" has a ruler and a button that twist the
 * triangle meshes on show about the z-axis. README.md tells how to build and use it. */
#include <math.h>
#include <zolpa.h>

#ifndef VERSION
#    define VERSION 1
#endif

G_DSO_MODULE("twist example", VERSION, 0)

/* What a newer version of the module takes over when it replaces this one. */
static struct {
    double radians_per_unit;
} state = {0.5};
DSO_STRUCT_DESCR g_DSO_struct_replace = {sizeof state, &state};

/* A method is exported under the name of its class and its own, by which a replacement finds it. */
void *triang2d_twist_send(void)
{
    TRIANG2D *self = start_method(2);
    for (int i = 0; self && self->z && i < self->number_of_points; i++) {
        double angle = state.radians_per_unit * self->z[i], x = self->x[i], y = self->y[i];
        self->x[i] = cos(angle) * x - sin(angle) * y;
        self->y[i] = sin(angle) * x + cos(angle) * y;
    }
    end_method(self);
    return self;
}

#define ANYWHERE                                                                                   \
    {                                                                                              \
        MENU_AUTO_POSITION, MENU_AUTO_POSITION                                                     \
    }
static RULER_DESCR rulers[] = {{&state.radians_per_unit, "twist by", ANYWHERE, NULL, dfDouble, -1},
                               {0}};
static BUTTON_DESCR buttons[] = {{"twist-send", NULL, "twist", {12, 1}, ANYWHERE, -1}, {0}};

void *project_twist_setup(void)
{
    PROJECT *self = start_method(2);
    ZOLPA(self, "setup")
    (PJ_METHOD, &Triang2d, "twist-send", triang2d_twist_send, PJ_RULER_DESCR, rulers,
     PJ_BUTTON_DESCR, buttons, PJ_VERSION, VERSION, 0, PJ_END);
    end_method(self);
    return self;
}

static const PROJECT_ENTRY projects[] = {{"twist", "twist-setup", (ZL_CODE)project_twist_setup, 0},
                                         {0}};
const PROJECT_ENTRY *g_DSO_project_decl = projects;

/* The module has projects, and a replacement rebinds their methods. */
int g_DSO_project, g_DSO_auto_replace_pj;

int g_lib_init(void)
{
    g_project_include(projects);
    return 1;
}

/* Without this function the user couldn't unload the module. */
void g_lib_exit(void) {}

int g_lib_replace(void *old_handle, void *new_handle)
{
    return old_handle != new_handle;
}

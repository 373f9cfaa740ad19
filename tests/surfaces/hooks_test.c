/* A client supplies Weierstrass data and an argument map by defining two functions. The test of the
 * installed library builds it, too. */
#include <stdlib.h>
#include <unistd.h>
#include <zolpa.h>

static double first_radius = 1;

static COMPLEX gauss_map(COMPLEX z)
{
    return z;
}

static COMPLEX factor(COMPLEX z)
{
    return g_cinv(g_csquare(z));
}

static COMPLEX ring(EXPLICIT *surface, int part, double u, double v)
{
    (void)surface, (void)part;
    return g_cpolar(first_radius + u, v);
}

void *dedevez_set_weier_f(void)
{
    DEDEVEZ *self = start_method(2); /* an instance */
    self->weier_g = gauss_map;
    self->weier_f = factor;
    end_method(self);
    return self;
}

void *explicit_set_compute_arg(void)
{
    EXPLICIT *self = start_method(2); /* an instance */
    self->compute_arg = ring;
    end_method(self);
    return self;
}

int main(void)
{
    char directory[] = "/tmp/zl_hooks_XXXXXX";
    if (!mkdtemp(directory) || chdir(directory)) return 1;
    FILE *file = fopen("own.am", "w");
    fputs("GEOMETRY; 0; 1; 0; 0;  1; 1;  0; 3; 3; 0; 0;  0; 0; 2; 1;  KARL;", file);
    fclose(file);
    g_batch_mode = 1;
    g_project_use("dedevez", 1);
    DEDEVEZ *own = ZOLPA(Dedevez, "new-instance")("own");
    const void *was_read = ZOLPA(own, "read-data")("");
    remove("own.am");
    rmdir(directory);
    if (!was_read || !ZOLPA(own, "compute-send")()) return 2;
    const GEOM2D *grid = ZOLPA(own->geometry->object, "get-frame-pre-obj")(0);
    if (fabs(grid->z[3] - 2 * log(2)) > 1e-6) return 3;

    first_radius = -0.5; /* the client's formula divides by zero in the middle of a path */
    ZOLPA(own, "reset-send")();
    if (ZOLPA(own, "compute-send")() || grid->number_of_points) return 4;
    ZOLPA(own, "delete")();
    return 0;
}

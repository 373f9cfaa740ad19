/* A class that reads its settings from the resource files. Write into ~/.zolparc or ./.zolparc:
 *
 *     Lamp = {
 *         colour = "green";
 *         watts = 40;
 *     }
 *
 * and this program prints what it got. */
#include <stdio.h>

#include <zolpa.h>

typedef struct LAMP {
    INSTANCE_FIELDS
    char *colour;
    double watts;
} LAMP;

/* The settings, as variables that take the values. */
static void *lamp_get_rclist(void)
{
    LAMP *self = start_method(2);
    G_LIST *list = g_rclist_add(NULL, "colour", &self->colour, RC_STRING);
    list = g_rclist_add(list, "watts", &self->watts, RC_DOUBLE);
    end_method(list);
    return list;
}

/* Gets every value of the section. */
static void *lamp_resource(RC_ITEM *item, G_LIST *list)
{
    LAMP *self = start_method(2);
    int error = 0;
    if (!g_resourcelist_find(list, item, &error)) {
        if (!error) g_resourcedev_not_found(self, item);
        self = NULL;
    }
    end_method(self);
    return self;
}

int main(void)
{
    CLASS *Lamp = ZOLPA(Root, "new-class")("Lamp", (int)sizeof(LAMP));
    ZOLPA(Lamp, "add-method")("get-rclist", lamp_get_rclist);
    ZOLPA(Lamp, "add-method")("resource", lamp_resource);
    LAMP *lamp = ZOLPA(Lamp, "new-instance")("desk");
    lamp->colour = g_strdup("white");
    lamp->watts = 60;

    g_resourcedev_parse(lamp, "/Lamp");
    printf("The lamp is %s and takes %g watts.\n", lamp->colour, lamp->watts);

    lamp->colour = g_strfree(lamp->colour);
    ZOLPA(lamp, "delete")();
    return 0;
}

/* How a group lays out its members, printed as a picture. What finds no room goes to a replacement
 * group, and comes back when there is some. */
#include <stdio.h>
#include <string.h>

#include <zolpa.h>

static ITEM *add_item(GROUP *group, const char *name, double width, double height, int fill_mode)
{
    ITEM *item = ZOLPA(Item, "new-instance")(name);
    ZOLPA(item, "set-pref-size")(width, height);
    ZOLPA(item, "set-fill-mode")(fill_mode);
    ZOLPA(group, "add-inter")(item);
    return item;
}

/* Every item is filled with the first letter of its name. */
static void print_group(const GROUP *group)
{
    enum { columns = 4, rows = 2 }; /* of characters for a unit */
    int width = (int)(columns * group->constr_size[0]),
        height = (int)(rows * group->constr_size[1]);
    char picture[40][80];
    memset(picture, '.', sizeof picture);
    printf("%s, %g x %g\n", group->name, group->constr_size[0], group->constr_size[1]);
    for (const ITEM *item = group->first_item; item; item = item->next_item) {
        GRECT place;
        if (!g_has_to_be_drawn(item)) continue;
        grect_assign_with_item(&place, item);
        printf("  %-8s x %4g to %4g   y %4g to %4g\n", item->name, place.x0, place.x1, place.y0,
               place.y1);
        for (int y = (int)(rows * place.y0); y < (int)(rows * place.y1); y++)
            for (int x = (int)(columns * place.x0); x < (int)(columns * place.x1); x++)
                picture[y][x] = item->name[0];
    }
    for (int y = 0; y < height; y++) printf("  %.*s\n", width, picture[y]);
}

int main(void)
{
    GROUP *panel = ZOLPA(Group, "new-instance")("panel");
    GROUP *spare = ZOLPA(Group, "new-instance")("spare");
    ZOLPA(panel, "set-constr-size")(12.0, 5.0);
    ZOLPA(spare, "set-constr-size")(12.0, 2.0);
    ZOLPA(panel, "add-replacement")(spare);

    add_item(panel, "first", 4, 2, mfNorthWest);
    add_item(panel, "corner", 5, 2, mfSouthEast);
    add_item(panel, "east", 3, 1, mfEastNorth);
    add_item(panel, "west", 4, 2, mfWestSouth);
    add_item(panel, "large", 12, 2, mfNorthWest);
    print_group(panel);
    print_group(spare);

    printf("\nThe panel grows.\n");
    ZOLPA(panel, "set-constr-size")(12.0, 7.0);
    print_group(panel);
    print_group(spare);

    ZOLPA(panel, "delete")();
    ZOLPA(spare, "delete")();
    return 0;
}

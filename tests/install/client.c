#include <stdio.h>
#include <zolpa.h>

int main(void)
{
    G_LIST *list = ZOLPA(G_List, "new-instance")("list");
    printf("the %s is installed\n", list->name);
    ZOLPA(list, "delete")();
    return 0;
}

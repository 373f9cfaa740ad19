#include <cstdio>
#include <zolpa.h>

int main()
{
    G_LIST *list = zl::send(G_List, "new-instance", "list");
    printf("the %s is installed\n", list->name);
    if (list != zl::send(list, "is-empty")) return 1;
    return zl::send(list, "delete") != nullptr;
}

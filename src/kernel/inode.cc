// Dependency nodes.
#include "zolpa/inode.h"

int g_do_outdate_instance(INSTANCE *)
{
    return 1;
}
int g_do_update_instance(INSTANCE *)
{
    return 1;
}

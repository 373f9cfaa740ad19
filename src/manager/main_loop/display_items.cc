// STAND-IN. Items that display methods register in every frame. There are none yet.
#include "zolpa/manager/manager.h"

int mgr_disp_item_reset(void)
{
    return 0;
}

int mgr_disp_item_clean(MANAGER *)
{
    return 0;
}

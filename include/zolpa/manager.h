/* The manager, the control window and the items in it. */
#ifndef ZOLPA_MANAGER_H
#define ZOLPA_MANAGER_H

#include "zolpa/manager/ctl_ps.h"
#include "zolpa/manager/ctldev.h"
#include "zolpa/manager/grect.h"
#include "zolpa/manager/hotkeys.h"
#include "zolpa/manager/icon_description.h"
#include "zolpa/manager/item.h"
#include "zolpa/manager/manager.h"

#endif

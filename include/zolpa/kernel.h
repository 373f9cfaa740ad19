/* The kernel: objects, messages, memory, lists, dependencies. */
#ifndef ZOLPA_KERNEL_H
#define ZOLPA_KERNEL_H

#include "zolpa/kernel/addon.h"
#include "zolpa/kernel/blocks.h"
#include "zolpa/kernel/device.h"
#include "zolpa/kernel/error.h"
#include "zolpa/kernel/import_export.h"
#include "zolpa/kernel/inode.h"
#include "zolpa/kernel/list.h"
#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/object.h"
#include "zolpa/kernel/packed_file.h"
#include "zolpa/kernel/rcdev.h"
#include "zolpa/kernel/textdev.h"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/kernel/types.h"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/kernel/xdr.h"

#endif

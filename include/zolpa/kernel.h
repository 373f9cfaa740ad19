/* The kernel: objects, messages, memory, lists, dependencies. */
#ifndef ZOLPA_KERNEL_H
#define ZOLPA_KERNEL_H

#include "zolpa/addon.h"
#include "zolpa/blocks.h"
#include "zolpa/device.h"
#include "zolpa/error.h"
#include "zolpa/inode.h"
#include "zolpa/list.h"
#include "zolpa/memory.h"
#include "zolpa/object.h"
#include "zolpa/packed_file.h"
#include "zolpa/rcdev.h"
#include "zolpa/textdev.h"
#include "zolpa/tree_object.h"
#include "zolpa/value_lists.h"
#include "zolpa/xdr.h"

#endif

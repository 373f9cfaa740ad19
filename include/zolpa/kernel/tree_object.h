/* TreeObject, the base of all objects that hang in the display tree. It adds no fields. */
#ifndef ZOLPA_TREE_OBJECT_H
#define ZOLPA_TREE_OBJECT_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

ZL_DECLARE_CLASS(TreeObject)

ZL_END_C
#endif

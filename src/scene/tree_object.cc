// TreeObject, the base of all objects that hang in the display tree.
#include "zolpa/tree_object.h"

#include "kernel/class.hh"

ZL_CLASS(TreeObject, Root, INSTANCE);

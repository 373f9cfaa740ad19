// Group, the item that contains other items.
#include "kernel/class.hh"
#include "manager/members.hh"

using namespace zl;

ZL_CLASS(Group, Interactive, GROUP);

void zl::forget_member(ITEM *) {}

// Add-ons: data and methods that classes share without a common superclass.
#include "kernel/class_tree.hh"
#include "kernel/startup.hh"

void g_insert_addons() {}
void g_delete_class_addons(CLASS *) {}

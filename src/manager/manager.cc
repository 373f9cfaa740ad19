// Manager: owns the control window and the graphic window.
#include "zolpa/manager.h"

#include "kernel/class.hh"
#include "manager/standard.hh"

using namespace zl;

ZL_CLASS(Manager, Root, MANAGER);

MANAGER *zl::standard_manager;
int g_batch_mode;

#include "record.h"

#include <zolpa/projects.h>

FIELD(PROJECT, object_placed)
FIELD(PROJECT_ENTRY, hidden)
FIELD(CLASS_DESCR, instance_size)
FIELD(METHOD_DESCR, function)

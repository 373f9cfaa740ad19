#include "record.h"

#include <zolpa.h>

FIELD(CAMERA, near)
FIELD(IMPORT_EXPORT, filename)
FIELD(METHLAYER, type)
FIELD(METHLIST, extras)

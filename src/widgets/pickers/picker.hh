// What the plane and the sphere have in common.
#pragma once

#include "kernel/objects/upcast.hh"
#include "zolpa/widgets/pickers.h"

namespace zl
{

struct PICKER {
    PICKER_FIELDS
};

ZL_UPCAST(as_picker, PICKER, part);

// Binds a new picker to its variables, with the plain evaluation.
void bind_picker(void *picker, void *x, void *y);

// Stores the evaluation methods, NULL for the plain ones, and reads the variables.
void set_evaluation(PICKER *picker, const char *eval, const char *inv_eval);

void release_evaluation(PICKER *picker);

} // namespace zl

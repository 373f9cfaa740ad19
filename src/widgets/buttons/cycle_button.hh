// What the drop-down list does with a button of several labels.
#pragma once

#include "zolpa/widgets/choices.h"

namespace zl
{

// Shows a label and tells the target. Answers false when that refuses it: then the label before is
// shown again.
bool choose_label(CYCLE_BUTTON *button, int index);

} // namespace zl

// The class of text fields, whose record widgets needn't know.
#pragma once

#include "zolpa/object.h"

namespace zl
{
inline CLASS *text_fields()
{
    return send(Root, "find-class", "Input");
}
} // namespace zl

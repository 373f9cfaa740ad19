// The integrators of zolpa/flow/traces.h for the library's own runs, which end as a whole when
// there is no memory.
#pragma once

#include "zolpa/flow/traces.h"

namespace zl::flow
{

void carry(HELEMENT2D *&element, MM_TRACE_INFO &info);
void carry(HELEMENT3D *&element, MM_TRACE_INFO &info);

} // namespace zl::flow

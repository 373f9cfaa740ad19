// Rules keep their grids a little away from branch points, which are corners of the surface. These
// corrections put the corners where the straight and planar curves that meet there say they are.
#pragma once

#include "zolpa/surfaces/dedevez.h"

namespace zl::minimal
{

void FsymSTsymP_correct(DEDEVEZ *surface), FsymSTsymL_correct(DEDEVEZ *surface);
void FSTsymL_correct(DEDEVEZ *surface), FSTsymL_cat_correct(DEDEVEZ *surface);
void riemann_correct(DEDEVEZ *surface), schwarz_correct(DEDEVEZ *surface);

} // namespace zl::minimal

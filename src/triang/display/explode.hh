// A surface that flies apart.
#pragma once

namespace zl::triang
{

// Sends "explode-disp" to a surface, whose explosion has then gone only this part of its way.
void display_exploding(void *surface, double part);

} // namespace zl::triang

// Drawing an item without touching the layers that cover it.
#pragma once

namespace zl
{
// Whether an item is being drawn by the refresh protocol at this moment.
bool is_refreshing();
} // namespace zl

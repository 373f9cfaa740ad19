// Projects that consist of one layer, of a class of their own, which is on show while they are
// used.
#pragma once

#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"
#include "projects/project.hh"

namespace zl
{

// For the init method. Answers false when the layer can't be made; in batch mode none is needed.
inline bool open_tool_layer(LAYER *&layer, CLASS *isa, const char *name)
{
    if (layer || g_batch_mode) return true;
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (manager) watch(layer, send(isa, "new-instance", name));
    if (layer) send(manager, "add-inter", layer);
    return layer;
}

// For the exit method. The layer can't stay, since its methods go with the project.
template <class Panel> void close_tool_layer(Panel *&layer)
{
    if (layer && standard_manager) send(standard_manager, "remove-inter", layer);
    Panel *closed = layer;
    watch(layer, nullptr);
    if (closed) send(closed, "delete");
}

} // namespace zl

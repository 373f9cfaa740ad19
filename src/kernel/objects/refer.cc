// Giving back references without nesting deeper than the stack allows.
#include "kernel/objects/refer.hh"

#include <vector>

namespace
{

constexpr int deepest = 100;
int depth;
std::vector<INSTANCE *> &postponed = *new std::vector<INSTANCE *>;

void delete_nested(INSTANCE *part)
{
    depth++;
    zl::send(part, "delete");
    depth--;
}

} // namespace

void zl::give_back_part(void *part)
{
    if (!part) return;
    auto *object = static_cast<INSTANCE *>(part);
    if (depth == deepest) return postponed.push_back(object);
    delete_nested(object);
    while (depth == 0 && !postponed.empty()) {
        object = postponed.back();
        postponed.pop_back();
        delete_nested(object);
    }
}

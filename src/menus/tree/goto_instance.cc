// Finding the way to an object in the tree, as the user would go it with the navigation cross.
#include <unordered_set>
#include <vector>

#include "manager/navigation.hh"
#include "menus/pages/pages.hh"

using namespace zl;

namespace
{

struct Step {
    INSTANCE *object;
    long from; // the step before, or -1 where a way begins
    char code;
    int pops; // how far back on the path the way begins
};

// A search by breadth. The objects of the path, the nearest first, join it one with each level, so
// that the way is a short one.
class Search
{
public:
    Search(const std::vector<INSTANCE *> &path, const INSTANCE *target) : target(target)
    {
        size_t done = 0;
        for (size_t level = 0; !found && (level < path.size() || done < steps.size()); level++) {
            const size_t end = steps.size();
            // The object at the start is looked for below the one before it.
            if (level < path.size() && (level > 0 || path[0] != target))
                visit({path[level], -1, ' ', int(level)});
            for (; !found && done < end; done++) go_on_from(long(done));
        }
    }

    // From the target back to the path; empty when there is none.
    std::vector<Step> way() const
    {
        std::vector<Step> result;
        for (long at = found ? long(steps.size()) - 1 : -1; at >= 0; at = steps[at].from)
            result.push_back(steps[at]);
        return result;
    }

private:
    void visit(const Step &step)
    {
        if (!seen.insert(step.object).second) return;
        steps.push_back(step);
        found = step.object == target;
    }
    void go_on_from(long index)
    {
        const Neighbours around(steps[index].object);
        for (int cell = 0; cell < Neighbours::cells && !found; cell++)
            if (around.leads_on(cell))
                visit({around.object[cell], index, around.code[cell], steps[index].pops});
    }

    const INSTANCE *target;
    std::vector<Step> steps;
    std::unordered_set<const INSTANCE *> seen;
    bool found = false;
};

} // namespace

bool zl::leads_to(INSTANCE *start, const INSTANCE *target)
{
    return !Search({start}, target).way().empty();
}

/// Makes an object of the tree the current one, on a way that the user could go with the navigation
/// cross. Returns NULL, and stays where it is, when there is no such way.
extern "C" void *manager_goto_instance(INSTANCE *target)
{
    ZL_RECEIVER(MANAGER);
    if (!target) return self.fail("manager_goto_instance: Can't go to NULL instance");
    std::vector<INSTANCE *> path;
    for (INSTANCE_NODE *node = self->instances; node; node = node->next)
        path.push_back(node->object);
    const std::vector<Step> way = Search(path, target).way();
    if (!way.empty()) {
        for (int i = 0; i < way.back().pops; i++) send(self, "pop-instance");
        for (auto step = way.rbegin() + 1; step != way.rend(); ++step)
            send(self, "push-instance", step->object, step->code);
    }
    send(self, "recalc-cross");
    return self.done_if(!way.empty());
}
ZL_METHOD(Manager, "goto-instance", manager_goto_instance, 0);

// The scene tree as text:
//
//       +-first (Scene)  ***
//       | \-mesh (Triang2d)
//       |
//       \-second (Scene)
#include <unordered_set>

#include "manager/navigation.hh"
#include "manager/standard.hh"
#include "projects/project.hh"

using namespace zl;

namespace
{

class Printout
{
public:
    explicit Printout(MANAGER *manager)
        : current(manager->current), marked(send(manager, "get-mark-instance"))
    {
    }

    void print(INSTANCE *root)
    {
        printf("\n");
        announce({root, 1, nullptr});
        while (!waiting.empty()) {
            const Line line = waiting.back();
            waiting.pop_back();
            const bool is_new = printed.insert(line.object).second;
            if (is_new) announce_children(line);
            print_line(line, is_new);
        }
    }

private:
    struct Line {
        INSTANCE *object;
        size_t level;
        const INSTANCE *from; // a chain of time steps does not turn back
    };

    void announce(const Line &line)
    {
        if (counts.size() < line.level + 2) counts.resize(line.level + 2);
        counts[line.level]++;
        waiting.push_back(line);
    }

    // The last one first.
    void announce_children(const Line &line)
    {
        const Neighbours around(line.object);
        for (int cell : {7, 1, 8, 5, 2})
            if (around.leads_on(cell) && around.object[cell] != line.from)
                announce({around.object[cell], line.level + cell % 3 - 1,
                          around.code[cell] == 'c' ? line.object : nullptr});
    }

    void print_line(const Line &line, bool is_new)
    {
        std::string bars;
        for (size_t level = 0; level < line.level; level++) bars += counts[level] ? "| " : "  ";
        const bool is_last = --counts[line.level] == 0;
        const INSTANCE *object = line.object;
        printf("%s%c-%s (%s)%s%s%s\n", bars.c_str(), is_last ? '\\' : '+', object->name,
               object->isa->name, object == current ? "  ***" : "", object == marked ? "  MRK" : "",
               is_new ? "" : "  DUP");
        if (is_last && counts[line.level + 1] == 0) printf("%s \n", bars.c_str());
    }

    const INSTANCE *current, *marked;
    std::vector<Line> waiting;
    std::vector<int> counts; // of the waiting lines, by their level
    std::unordered_set<const INSTANCE *> printed;
};

} // namespace

/// Prints all objects that the navigation cross reaches on the standard output. "***" marks the
/// current one, "MRK" the marked one, "DUP" one that was printed before.
extern "C" void *manager_print_scene_tree()
{
    ZL_RECEIVER(MANAGER);
    const INSTANCE_NODE *bottom = self->instances;
    if (!bottom) return self.fail("manager_print_scene_tree: no instance list");
    while (bottom->next) bottom = bottom->next;
    Printout(self).print(bottom->object);
    fflush(stdout);
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", Manager, "print-scene-tree", manager_print_scene_tree, 0);

/// Like "print-scene-tree" of the manager.
extern "C" void *treeobject_print_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("root_print_scene_tree_send: no mgr");
    return self.done_if(send(standard_manager, "print-scene-tree"));
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "print-scene-tree-send",
                  treeobject_print_scene_tree_send, 0);

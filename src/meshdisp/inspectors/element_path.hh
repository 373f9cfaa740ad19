// The element that an inspector has selected. It is kept as the way to it, and not as its record,
// so that it can neither outlive a mesh nor belong to another one.
#pragma once

#include <vector>

#include "mesh/core/walk.hh"

namespace zl::display
{

struct ElementPath {
    int macro = -1;            // its place in the order of next_macro; -1: nothing is selected
    std::vector<int> children; // their places among their siblings, from there downwards

    bool is_empty() const { return macro < 0; }
    int depth() const { return int(children.size()); }

    void go_to_macro(int place) { *this = {place, {}}; }
    void go_to_first_child()
    {
        if (depth() < HMESH3D_MAX_LEVEL) children.push_back(0);
    }
    void go_to_next_child()
    {
        if (depth() > 0) children.back()++;
    }

    template <class Element> struct Found : Located<Element> {
        bool has_wrapped = false;   // the count of the macro elements began again
        bool lacks_sibling = false; // the parent stands in for a child beyond the last one
    };

    // The element with its ancestors; none in an empty mesh. The path is cut where it leaves the
    // mesh.
    template <class Mesh> Found<ElementOf<Mesh>> follow(Mesh *mesh)
    {
        Found<ElementOf<Mesh>> found;
        if (is_empty() || !mesh->first_macro || !mesh->next_macro) return found;
        const int level =
            std::exchange(mesh->level_of_interest, std::min(depth(), mesh->max_level));
        auto *&element = found.element = mesh->first_macro(mesh, FILL_ALL);
        for (int i = 0; element && i < macro; i++)
            if (!(element = mesh->next_macro(element, FILL_ALL))) {
                element = mesh->first_macro(mesh, FILL_ALL);
                found.has_wrapped = true;
            }
        for (int reached = 0; element && reached < depth(); reached++) {
            auto child = first_child_of(element, FILL_ALL);
            for (int i = 0; child && i < children[reached]; i++) {
                child.move(mesh->next_child, FILL_ALL);
                found.lacks_sibling = !child;
            }
            if (child)
                element = child.take();
            else
                children.resize(reached);
        }
        mesh->level_of_interest = level;
        return found;
    }
};

} // namespace zl::display

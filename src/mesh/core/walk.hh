// The traversal of a call-back mesh for the library's own use: 2d and 3d, flat and hierarchical,
// with test and action inlined, and without an allocation or a send for each element.
//
//     for_each_leaf(mesh, FILL_COORD, [&](auto *element) { ... });
//
//     auto action = [&](HELEMENT2D *element, MESH_POINTS &shown) { ... };
//     traverse_projected<MESH_POINTS>(mesh, context, projection, test, action);
//
// An action that returns a bool ends the walk with false. All records are given back in any case,
// and the walk answers whether it ran to its end. Once a test has answered MESH_INTERRUPTED, the
// rest of the mesh is walked without descending any further.
#pragma once

#include <algorithm>
#include <vector>

#include "mesh/core/elements.hh"
#include "zolpa/mesh/projections.h"

namespace zl
{

// What the standard projections read.
constexpr int display_fill = FILL_COORD | FILL_VINH;

// Calls an action; whether the walk goes on.
template <class Action, class... Arguments> bool goes_on(Action &action, Arguments &&...arguments)
{
    if constexpr (std::is_same_v<decltype(action(arguments...)), bool>) {
        return action(arguments...);
    } else {
        action(arguments...);
        return true;
    }
}

// action(element) for every macro element.
template <class Record, class Action>
bool for_each_macro(Record *mesh, int fill_flags, Action &&action)
{
    const auto next = mesh->next_macro;
    if (!mesh->first_macro || !next) return true;
    for (OwnedElement element(mesh->first_macro(as_mesh(mesh), fill_flags)); element;
         element.move(next, fill_flags))
        if (!goes_on(action, element.get())) return false;
    return true;
}

// The first child in a record of its own; none for a leaf.
template <class Element> OwnedElement<Element> first_child_of(Element *element, int fill_flags)
{
    const auto *mesh = element->mesh;
    const bool is_hierarchy = mesh->first_child && mesh->next_child;
    return OwnedElement(is_hierarchy ? mesh->first_child(element, fill_flags) : nullptr);
}

// action(child) for every child of an element.
template <class Element, class Action>
bool for_each_child(Element *element, int fill_flags, Action &&action)
{
    const auto next = element->mesh->next_child;
    for (auto child = first_child_of(element, fill_flags); child; child.move(next, fill_flags))
        if (!goes_on(action, child.get())) return false;
    return true;
}

template <int order, class Element, class Test, class Action> struct Traversal {
    int max_depth;
    const int fill_flags;
    Test &test;
    Action &action;

    [[gnu::always_inline]] bool visit(Element *element, int depth)
    {
        const int answer = test(element, depth);
        if (answer == MESH_SKIP) return true;
        if (answer == MESH_INTERRUPTED) max_depth = 0;
        if (order == MESH_ELEMENT_FIRST && !goes_on(action, element, depth)) return false;
        if (answer == MESH_DESCEND && depth < max_depth) {
            if (auto child = first_child_of(element, fill_flags)) {
                if (!visit_siblings(child.take(), depth + 1)) return false;
                if (order == MESH_LEAVES) return true;
            }
        }
        return order == MESH_ELEMENT_FIRST || goes_on(action, element, depth);
    }

    bool visit_siblings(Element *first, int depth)
    {
        const auto next = first->mesh->next_child;
        for (OwnedElement child(first); child; child.move(next, fill_flags))
            if (!visit(child, depth)) return false;
        return true;
    }
};

// test(element, depth) answers MESH_SKIP, MESH_ACT or MESH_DESCEND; then comes action(element,
// depth), in the order MESH_LEAVES, MESH_CHILDREN_FIRST or MESH_ELEMENT_FIRST, never on an element
// that was skipped.
template <int order = MESH_LEAVES, class Record, class Test, class Action>
bool traverse(Record *mesh, int max_depth, int fill_flags, Test &&test, Action &&action)
{
    using Element = ElementOf<Record>;
    Traversal<order, Element, Test, Action> walk = {max_depth, fill_flags, test, action};
    return for_each_macro(mesh, fill_flags, [&](Element *macro) { return walk.visit(macro, 0); });
}

// action(element) for the elements of a level and the leaves above it.
template <class Record, class Action>
bool for_each_leaf(Record *mesh, int level, int fill_flags, Action &&action)
{
    using Element = ElementOf<Record>;
    return traverse(
        mesh, level, fill_flags, [](Element *, int) { return MESH_DESCEND; },
        [&](Element *element, int) { return goes_on(action, element); });
}

// The same at the level of interest.
template <class Record, class Action>
bool for_each_leaf(Record *mesh, int fill_flags, Action &&action)
{
    return for_each_leaf(mesh, mesh->level_of_interest, fill_flags, action);
}

// The level of interest, made fit to size an array.
template <class Record> int depth_of_interest(const Record *mesh)
{
    return std::clamp(mesh->level_of_interest, 0, HMESH3D_MAX_LEVEL - 1);
}

// The walk of a display, down to the level of interest with one Buffer for each depth:
// projection(element, context, buffer, parent's buffer or NULL), test(element, context, buffer),
// action(element, Buffer &). The first two are those of zolpa/mesh/projections.h, or lambdas.
template <class Buffer, int order = MESH_LEAVES, class Record, class Projection, class Test,
          class Action>
bool traverse_projected(Record *mesh, GENMESH_GENERAL *context, Projection &&projection,
                        Test &&test, Action &&action, int fill_flags = display_fill)
{
    using Element = ElementOf<Record>;
    const int max_depth = depth_of_interest(mesh);
    std::vector<Buffer> buffers(max_depth + 1);
    return traverse<order>(
        mesh, max_depth, fill_flags,
        [&](Element * element, int depth) __attribute__((always_inline)) {
            Buffer *buffer = &buffers[depth];
            projection(element, context, buffer, depth ? buffer - 1 : nullptr);
            return test(element, context, buffer);
        },
        [&](Element *element, int depth) { return goes_on(action, element, buffers[depth]); });
}

} // namespace zl

// The criteria by which displays decide whether to descend into an element, in both dimensions. The
// lens has its own in lens.hh.
#pragma once

#include "manager/standard.hh"
#include "mesh/core/lens.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/kernel/error.h"
#include "zolpa/mesh/traverse.h"

namespace zl
{

// Whether the user interrupts the drawing. The device, which may be NULL, is asked once a second,
// and only in a frame of the manager: in those that a client draws itself nobody can interrupt, and
// a device that is asked there answers that somebody has.
inline bool user_breaks(GRAPHICDEVICE *device)
{
    const bool can_break = device && standard_manager && standard_manager->drawing;
    if (!can_break || g_time == g_user_break_last_time) return false;
    g_user_break_last_time = g_time;
    return device->user_break();
}

// These two are false without an estimate.
template <class Element> bool is_fine_in_geometry(Element *element)
{
    const auto *mesh = element->mesh;
    return mesh->get_geometry_element_estimate &&
           mesh->get_geometry_element_estimate(element) < mesh->threshold;
}

inline bool is_fine_for_function(const GENMESH_FDATA *function, void *element)
{
    return function && function->get_element_estimate &&
           function->get_element_estimate(element, function->function_data) < function->threshold;
}

// What a display asks before it stops at an element, in place of its descendants.
enum Criteria { by_nothing = 0, by_geometry = 1, by_function = 2, by_lens = 4 };

// Those of most displays. Without a lens they never stop; a mesh that does not estimate its
// geometry is not asked about it.
template <class Mesh> int standard_criteria(const Mesh *mesh)
{
    return by_function | by_lens | (mesh->get_geometry_element_estimate ? by_geometry : by_nothing);
}

// Whether an element is fine enough by all of the criteria.
template <class Element>
bool is_fine(int criteria, Element *element, const GENMESH_GENERAL &context)
{
    return (!(criteria & by_geometry) || is_fine_in_geometry(element)) &&
           (!(criteria & by_function) || is_fine_for_function(context.f_data, element)) &&
           (!(criteria & by_lens) || is_fine_for_lens(context.lens, element));
}

// Whether any element could be: an estimate is missing for all elements alike.
template <class Element>
bool can_be_fine(int criteria, Element *element, const GENMESH_GENERAL &context)
{
    const auto *mesh = element->mesh;
    if (criteria & by_geometry && !mesh->get_geometry_element_estimate) return false;
    if (criteria & by_lens && !(mesh->get_lens_element_estimate && lens_for(context.lens, element)))
        return false;
    if (!(criteria & by_function)) return criteria != by_nothing;
    const GENMESH_FDATA *function = context.f_data;
    return function && function->get_element_estimate &&
           function->get_element_estimate(element, function->function_data) < GENMESH_UNBOUNDED;
}

// A test's answer, MESH_ACT or MESH_DESCEND, or MESH_SKIP for an element outside the set, which may
// be NULL.
inline int within_set(const GENMESH_FDATA *dat_set, void *element, int answer)
{
    if (!dat_set) return answer;
    Evaluator set(dat_set);
    const double value =
        answer == MESH_DESCEND ? set.bounds(element).max : *set.at_vertex(element, 0);
    return value < 0 ? MESH_SKIP : answer;
}

// The test of most displays. It descends towards the level of interest unless geometry (if the mesh
// has an estimate), function and lens are fine enough, skips what lies outside the context's set,
// and answers MESH_INTERRUPTED when the user breaks the drawing off.
template <class Element>
inline int test_if_proceed(Element *element, const GENMESH_GENERAL &context)
{
    if (user_breaks(context.device)) return MESH_INTERRUPTED;
    const bool descends = element->has_children &&
                          element->level < element->mesh->level_of_interest &&
                          !is_fine(standard_criteria(element->mesh), element, context);
    return within_set(context.dat_set, element, descends ? MESH_DESCEND : MESH_ACT);
}

} // namespace zl

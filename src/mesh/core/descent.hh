// The criteria by which displays decide whether to descend into an element, in both dimensions. The
// lens has its own in lens.hh.
#pragma once

#include "mesh/core/lens.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/kernel/error.h"
#include "zolpa/mesh/traverse.h"

namespace zl
{

// Whether the user interrupts the drawing. The device, which may be NULL, is asked once a second.
inline bool user_breaks(GRAPHICDEVICE *device)
{
    if (!device || g_time == g_user_break_last_time) return false;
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
    const auto *mesh = element->mesh;
    const auto is_fine = [&] {
        return (!mesh->get_geometry_element_estimate || is_fine_in_geometry(element)) &&
               is_fine_for_function(context.f_data, element) &&
               is_fine_for_lens(context.lens, element);
    };
    const bool descends =
        element->has_children && element->level < mesh->level_of_interest && !is_fine();
    return within_set(context.dat_set, element, descends ? MESH_DESCEND : MESH_ACT);
}

} // namespace zl

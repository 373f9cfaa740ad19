// What the inspector writes about an element on the error stream.
#pragma once

#include "zolpa/mesh/genmesh.h"

namespace zl::display
{

// The variables of check boxes.
struct ReportTopics {
    int coordinates = 0, function = 0, function_errors = 0, geometry_errors = 0, parent = 0,
        type = 0;
    int boundary = 0; // with the coordinates
};

// The vertex's number in the mesh, or in the element when the mesh has no such numbers.
inline int vertex_number(const HELEMENT3D *element, int vertex)
{
    return element->vindex ? element->vindex[vertex] : vertex;
}

// The function may be NULL.
void report_element(HELEMENT3D *element, const GENMESH_FDATA *function, const ReportTopics &topics);

} // namespace zl::display

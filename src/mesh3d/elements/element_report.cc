// The report on an element, one function for each topic.
#include "mesh3d/elements/element_report.hh"

#include <cstdarg>
#include <cstdio>

#include "mesh3d/faces.hh"

namespace zl::display
{

namespace
{

[[gnu::format(printf, 1, 2)]] void say(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vfprintf(stderr, format, arguments);
    va_end(arguments);
}

// Lists end with a backspace over their last comma.
void say_values(const double *values, int count)
{
    for (int i = 0; i < count; i++) say("%6f,", values[i]);
    say("\b)\n");
}

void say_face(const HELEMENT3D *element, Face face, int width)
{
    for (int vertex : face) say("%*d,", width, vertex_number(element, vertex));
    say("\b)");
}

void coordinates(HELEMENT3D *element, bool with_boundary)
{
    say("-----  Coordinates of vertices  (x,y,z)  -----\n");
    for (int i = 0; i < vertex_count(element); i++) {
        const double *p = element->vertex[i];
        say("V_%-6d    = (%6f,%6f,%6f)\n", vertex_number(element, i), p[0], p[1], p[2]);
    }
    if (!with_boundary || !element->descr->boundary) return;
    say("--------------  Boundary faces  --------------\n");
    for_each_boundary_face(element, [&](Face face, int) {
        say("Face          (");
        say_face(element, face, 6);
        say("\n");
    });
}

void values(HELEMENT3D *element, const GENMESH_FDATA *function)
{
    if (!function || !function->get_bounds) return;
    Evaluator f(function);
    say("----  Function value at vertices (x1...)  ----\n");
    say("Function %s is %scontinuous.\n", function->name, function->continuous_data ? "" : "dis");
    const auto [min, max] = f.bounds(element);
    say("Minimum value: %6f\nMaximum value: %6f\n", min, max);
    for (int i = 0; i < vertex_count(element); i++) {
        say("F(V_%-6d) = (", vertex_number(element, i));
        say_values(f.at_vertex(element, i), f.dimension());
    }
}

void function_errors(HELEMENT3D *element, const GENMESH_FDATA *function)
{
    if (!function || !function->get_element_estimate || !function->get_vertex_estimate) return;
    say("----  Function error estimator on element  ---\n");
    say("Eta         = %6f\n", function->get_element_estimate(element, function->function_data));
    say("---  Function error estimator on vertices  ---\n");
    double errors[MESH3D_MAX_VERTEX] = {};
    function->get_vertex_estimate(element, errors, function->function_data);
    for (int i = 0; i < vertex_count(element); i++)
        say("Eta_%-6d  = %6f\n", vertex_number(element, i), errors[i]);
}

void geometry_errors(HELEMENT3D *element)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    if (!type->boundary || !type->get_polygon_estimate || !type->get_polygon_vertex_estimate)
        return;
    say("-----  Geometry error estimator on faces -----\n");
    for_each_boundary_face(element, [&](Face face, int number) {
        say("Eta_geo_(");
        say_face(element, face, 4);
        say(" = %f\n", type->get_polygon_estimate(element, number));
    });
    say("---  Geometry error estimator on vertices  ---\n");
    for_each_boundary_face(element, [&](Face face, int number) {
        double errors[MESH3D_MAX_VERTEX] = {};
        type->get_polygon_vertex_estimate(element, errors, number);
        say("Eta_geo_v_(");
        say_face(element, face, 4);
        say(" = (");
        say_values(errors, int(face.size()));
    });
}

void parentage(const HELEMENT3D *element)
{
    if (!element->parent) return say("----------  Parent element: None    ----------\n");
    say("----------  Parent element: %-6d  ----------\n", element->parent->eindex);
    say("Current element was created using refinement rule %d.\n", element->refinement_rule);
    if (!element->vinh) return;
    say("Coordinate calculation with local indices:\n");
    for (int i = 0; i < vertex_count(element); i++) {
        const VINH &from = element->vinh[i];
        say("V_%-6d    =", i);
        for (int k = 0; k < from.np; k++) {
            if (k > 0 && k % 4 == 0) say("\n             ");
            say(" %1.4f*V_p_%02d +", from.pweight ? from.pweight[k] : 1, from.pindex[k]);
        }
        say("\b \n");
    }
}

void element_type(const ELEMENT3D_DESCRIPTION *type)
{
    say("-----------  Element type: %-6d  -----------\n", type->dindex);
    say("The parametric degree is %d.\nLocal cordinates of nodes:\n", type->parametric_degree);
    for (int i = 0; type->coord && i < type->number_of_vertices; i++) {
        say("V_loc_%-5d = (", i);
        say_values(type->coord[i], type->dimension_of_coord);
    }
    say("Faces of the element:\n");
    for (int i = 0; i < type->number_of_polygons; i++) {
        say("Face %3d      (", i);
        for (int vertex : face_of(type, i)) say("%4d,", vertex);
        say("\b)\n");
    }
}

} // namespace

void report_element(HELEMENT3D *element, const GENMESH_FDATA *function, const ReportTopics &topics)
{
    if (!(topics.coordinates || topics.function || topics.function_errors ||
          topics.geometry_errors || topics.parent || topics.type))
        return;
    say("\n=======  Inspected HElement3d: %-6d  =======\n", element->eindex);
    say("Element %d is on level %d.\n", element->eindex, element->level);
    if (topics.coordinates) coordinates(element, topics.boundary);
    if (topics.function) values(element, function);

    // A client's estimates may look no deeper than the level of interest.
    GENMESH3D *mesh = element->mesh;
    const int level = std::exchange(mesh->level_of_interest, mesh->max_level);
    if (topics.function_errors) function_errors(element, function);
    if (topics.geometry_errors) geometry_errors(element);
    mesh->level_of_interest = level;

    if (topics.parent) parentage(element);
    if (topics.type) element_type(element->descr);
}

} // namespace zl::display

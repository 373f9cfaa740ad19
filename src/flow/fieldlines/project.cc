// The project "magnet": the parameters of field lines, their panel and its instructions.
#include "projects/project.hh"
#include "flow/common/panels.hh"
#include "flow/fieldlines/fieldline.hh"
#include "zolpa/scene/time_series.h"

using namespace zl;
using namespace zl::flow;

constexpr MAGNET_LINE_INFO defaults = [] {
    MAGNET_LINE_INFO info = {};
    info.step_size = info.eps = 0.05;
    info.error_indicator = 0.0001;
    info.max_time = 7;
    info.scheme = G_SCHEME_FIRST;
    info.number_of_steps = 20;
    return info;
}();

MAGNET_LINE_INFO g_magnet_line_info = defaults;

namespace
{

// ---- texts

constexpr const char *first_instructions = " This project contains the display method \n"
                                           " 'magnet' on the class (TIME)SCENE for the \n"
                                           " visualization of fieldlines of a magnetic \n"
                                           " field, as well as an interactive method \n"
                                           " for picking a specific fieldline with the \n"
                                           " mouse. \n\n"
                                           " Note: These methods work only if the \n"
                                           "       object of the scene has class \n"
                                           "       (H)Mesh2d\n\n"
                                           " The display method will search the next-\n"
                                           " scene for an object and compute the field-\n"
                                           " lines that pass through the points of \n"
                                           " this object. If the next-scene is a \n"
                                           " timescene, then the actual interpolated \n"
                                           " object is taken so that an animation is \n"
                                           " possible (however very slowly).\n\n"
                                           " More information?";
constexpr const char *second_instructions = " The method will give the fieldlines \n"
                                            " different colors according to their type\n"
                                            " (only visible in GRID or TEXTURE-mode):\n\n"
                                            " red:     not closed \n"
                                            " green:   closed \n"
                                            " blue:    reaching the boundary \n\n"
                                            " Since the display can take a long time, \n"
                                            " there is a user-break-mechanism \n"
                                            " implemented which is activated by pressing \n"
                                            " the middle mouse button in the zolpaOutput \n"
                                            " window. \n\n"
                                            " In the OPTIONS-menu one can choose several \n"
                                            " parameters for the display. More informa-\n"
                                            " tion can be found there by using the \n"
                                            " ZOLPA-Online-Help (Press the middle mouse \n"
                                            " button on an item while holding down the \n"
                                            " control key).";

constexpr const char *magnet_help = "  Options menu as well for the \n"
                                    "  scene display method 'magnet' \n"
                                    "  as for the interactive picking \n"
                                    "  of fieldlines. \n\n"
                                    "  The fieldlines will have colors\n"
                                    "  according to their type: \n\n"
                                    "  red:   not closed \n"
                                    "  green: closed \n"
                                    "  blue:  reaching the boundary.";
constexpr const char *parameter_help = "  These parameters influence the \n"
                                       "  appearance of the fieldlines: \n"
                                       "  - maximal length \n"
                                       "  - type determination \n"
                                       "  - visualized steps";
constexpr const char *max_time_help = "  Maximal time of a particle travelling \n"
                                      "  along a magnetic field line; \n"
                                      "  this determines the maximal length \n"
                                      "  of the drawn field line.";
constexpr const char *eps_help = "  Maximal distance where a field line \n"
                                 "  will be considered as closed.";
constexpr const char *number_help = "  Maximal number of visualized steps. \n"
                                    "  Note: In the computation there are \n"
                                    "  usually used much more steps \n"
                                    "  (cf. integration step size).";
constexpr const char *picking_help = "  Interactive picking of a fieldline: \n"
                                     "  with the mouse buttons: \n\n"
                                     "  left   : pick a fieldline \n"
                                     "  middle : put the field line in the scene \n"
                                     "  right  : end of method \n\n"
                                     "  Warning: Putting fieldlines in the scene \n"
                                     "           may affect the scene display \n"
                                     "           method 'magnet' (computes the \n"
                                     "           fieldlines through the points \n"
                                     "           of the next scene object; in  \n"
                                     "           this case through the points of \n"
                                     "           the picked fieldline). So better \n"
                                     "           switch off the display 'magnet' \n"
                                     "           before picking fieldlines.";
constexpr SchemeHelp scheme_help = {.section = "  Here one can choose the integration scheme\n"
                                               "  applied to compute the fieldlines.",
                                    .first = "  First order Euler-method.",
                                    .second = "  Second order Runge-Kutta-method.",
                                    .adaptive = "  Adaptive time-step-choosing by \n"
                                                "  comparing a first-order with a \n"
                                                "  second-order scheme.",
                                    .step_size = "  Step size for the integration \n"
                                                 "  scheme (for time-adapt: initial \n"
                                                 "  step size).",
                                    .error_indicator = "  With this parameter one can \n"
                                                       "  set the sensibility of the adaptive \n"
                                                       "  time-step-choosing."};

// ---- the panel

void offer_instructions()
{
    constexpr const char *title = "Visualization of magnetic fieldlines    ";
    if (g_msgbox(title, "Do you need instructions?", mbfYes | mbfNo) == mbfYes &&
        g_msgbox(title, first_instructions, mbfYes | mbfNo) == mbfYes)
        g_infobox(title, second_instructions);
}

ITEM *panel()
{
    offer_instructions();
    MAGNET_LINE_INFO &info = g_magnet_line_info;
    ITEM *eps = ruler("eps (closure criterion)", info.eps, 0);
    send(eps, "set-step-size", 0.01);
    ITEM *parameters = section(
        "integration parameters", titled, 4,
        {with_help(ruler("max time", info.max_time, -1000, 5), max_time_help),
         with_help(eps, eps_help), with_help(steps_ruler(info.number_of_steps), number_help)});
    ITEM *pick = sized(button("pick field line", "magnet-line-send"), 1, 1);
    send(pick, "set-color-index", start_color);
    return filled(new_item(Group, I_Name, "magnetic field on meshes  ", I_Border, titled, I_Size,
                           12.0, 10.75, I_HelpText, magnet_help, I_End),
                  {with_help(without_redraw(parameters), parameter_help),
                   scheme_section(info.scheme, info.step_size, info.error_indicator, scheme_help),
                   with_help(section("interactive picking", bfBorder, 1.5, {pick}), picking_help)});
}

} // namespace

ZL_PROJECT("magnet", project_magnet_setup, offered)
{
    g_magnet_line_info = defaults;
    project.method(TimeScene, "magnet-line-send", method_entry<scene_magnet_line_send>);
    project.method(TimeScene, "magnet-disp", method_entry<scene_magnet_disp>, METHOD_UPDATES);
    project.method(HMesh2d, "magnet-line", method_entry<mesh2d_magnet_line>, METHOD_UPDATES);
    project.method(HMesh2d, "magnet-draw", method_entry<mesh2d_magnet_draw>, METHOD_UPDATES);
    project.item(panel, option_page);
}

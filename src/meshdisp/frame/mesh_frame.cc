// Functions and lens in the frame of a call-back mesh.
#include "meshdisp/frame/mesh_frame.hh"

#include "kernel/system/text.hh"

namespace zl::display
{

namespace
{

bool has_lens_estimates(const Frame &frame)
{
    if (g_has_superclass(frame.object, GenMesh2d))
        return reinterpret_cast<GENMESH2D *>(frame.object)->get_lens_element_estimate;
    return reinterpret_cast<GENMESH3D *>(frame.object)->get_lens_element_estimate;
}

} // namespace

bool with_lens(const Frame &frame)
{
    return frame.panel && frame.panel->lens_active && has_lens_estimates(frame);
}

Control lens_box(double width)
{
    Control control = {[](Frame &frame) {
                           return checkbox("Activate Lens", frame.panel->lens_active).make(frame);
                       },
                       width};
    control.refresh = [](ITEM *item, Frame &frame) {
        relabel(item, frame.panel->lens_active ? "Deactivate Lens" : "Activate Lens");
    };
    return std::move(control).active_when(has_lens_estimates);
}

GenMeshFrame::GenMeshFrame(void *(*display)(), const Complaint &no_receiver)
    : Frame(display, no_receiver)
{
    if (!*this) return;
    if (GENMESH_GENERAL *general = send(object, "general-alloc", 1)) {
        context = *general;
        send(object, "general-free", general);
    }
    context.device = dev;
}

GENMESH_FDATA *GenMeshFrame::use_vector_function(const char *title)
{
    GENMESH_FDATA *function = use_function("vector", "default");
    if (!function || function->dimension_of_value >= 2) return function;
    fprintf(stderr, "ZOLPA WARNING: %s: No vector field,dimension_of_value < 2\n", title);
    send(object, "function-graph-disp");
    fail();
    return nullptr;
}

void GenMeshFrame::show_with_lens(ControlPanel &shown)
{
    show(shown);
    if (has_lens()) use_lens(shown);
    // The user may have chosen it for all displays, too.
    if (context.lens && context.lens->show_lens) send(context.lens, "display");
}

void GenMeshFrame::use_lens(ControlPanel &shown)
{
    const bool is_2d = g_has_superclass(object, GenMesh2d);
    const std::string name = format("lens for %s", shown.name);
    LENS *lens =
        is_2d ? shared_lens<GENMESH2D>(name.c_str()) : shared_lens<GENMESH3D>(name.c_str());
    if (!lens || !prepare_lens(lens, reinterpret_cast<GENMESH *>(object))) {
        shown.lens_active = 0; // or the failure would be reported in every frame
        return;
    }
    context.lens = lens;
    show_shared(lens->control_group);
}

} // namespace zl::display

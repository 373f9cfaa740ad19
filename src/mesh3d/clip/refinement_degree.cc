// How fine the mesh is on the clip plane: each polygon has the colour of its element's volume.
#include "mesh3d/clip/clip_frame.hh"
#include "mesh3d/sections.hh"

using namespace zl;
using namespace zl::display;

namespace
{

double scal_color[2] = {-10.27, -0.18}; // the range of the volume's logarithm
int dnvert = 0;                         // the number of vertices turns the colours

// Of an element that is star-shaped from its vertex 0.
double volume(const HELEMENT3D *element)
{
    const auto at = [&](int vertex) {
        return Vec3(element->vertex[vertex]) - Vec3(element->vertex[0]);
    };
    double sum = 0;
    for (int i = 0; i < element->descr->number_of_polygons; i++) {
        const Face face = face_of(element->descr, i);
        if (std::ranges::count(face, 0)) continue;
        for (size_t k = 2; k < face.size(); k++)
            sum += std::abs(dot(at(face[0]), cross(at(face[k - 1]), at(face[k]))));
    }
    return sum / 6;
}

// From yellow for small elements over red to blue.
Vec3 color_of(const HELEMENT3D *element)
{
    const auto [low, high] = scal_color;
    const double x = std::max(low, std::min(std::log(volume(element)), high));
    const double t = (x - low) / (std::abs(high - low) + 1e-10);
    Vec3 color = t >= 0.5 ? Vec3(2 - 2 * t, 0, 2 * t - 1) : Vec3(1, 1 - 2 * t, 0);
    if (dnvert) std::rotate(color.v, color.v + vertex_count(element) % 3, color.v + 3);
    return color;
}

void draw_clipm_deg_fine(GRAPHICDEVICE *dev, CLIPM_SECTION &section)
{
    if (dev->grid_patch == G_GRID) scale_down(corners_of(section), 0.9, section.points);
    draw_in_color(dev, corners_of(section), color_of(section.element));
}

} // namespace

/// Colours the section with the clip plane by the logarithm of the elements' volumes.
extern "C" void *genmesh3d_clip_deg_fine_disp()
{
    static ControlPanel panel("m-clip-deg-fine-parm",
                              {checkbox("nvert", dnvert),
                               timed_ruler("deg-fine min", scal_color[0], -10.27),
                               timed_ruler("deg-fine max", scal_color[1], -0.18)});
    ClipFrame frame(genmesh3d_clip_deg_fine_disp, "clip-deg-fine-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.show(panel);
    frame.clip_unlit([&](CLIPM_SECTION &section) { draw_clipm_deg_fine(frame.dev, section); });
    return frame.done();
}
ZL_METHOD(GenMesh3d, "clip-deg-fine-disp", genmesh3d_clip_deg_fine_disp, METHOD_UPDATES);

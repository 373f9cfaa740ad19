// A chessboard in the plane, deformed by a displacement field on a 2d call-back mesh.
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/polygons.hh"

using namespace zl;
using namespace zl::display;

namespace
{

struct {
    double origin[2] = {-0.5, -0.5}, size[2] = {1, 1}, scale = 1;
    int fields[2] = {8, 8};
    int show_reference = 1;
} settings;

class Board
{
public:
    // A corner outside the mesh stays where it is.
    void displace(HELEMENT2D *element, Corners corners, Evaluator &function)
    {
        if (!element->descr->world_to_coord) return;
        local.resize(std::max(element->descr->dimension_of_coord, 4));
        const auto [left, right] = lines_near(corners, 0);
        const auto [bottom, top] = lines_near(corners, 1);
        for (int i = left; i <= right; i++)
            for (int j = bottom; j <= top; j++) {
                Vec3 corner = reference(i, j);
                if (element->descr->world_to_coord(element, corner, local.data()) == ELEMENT_INSIDE)
                    moved[{i, j}] =
                        corner + Vec3(function.at(element, local.data())) * settings.scale;
            }
    }

    void draw(GRAPHICDEVICE *dev) const
    {
        for (int i = 0; i < settings.fields[0]; i++)
            for (int j = 0; j < settings.fields[1]; j++) {
                VEC3 corners[4], colors[4];
                for (int k = 0; k < 4; k++) {
                    position(i + (k == 1 || k == 2), j + k / 2).copy_to(corners[k]);
                    std::ranges::fill(colors[k], (i + j) % 2 ? 0.8 : 0.0);
                }
                if (dev->grid_patch == G_GRID)
                    draw_outline(dev, corners);
                else
                    draw_colored_patch(dev, corners, colors);
            }
    }

private:
    static double spacing(int axis) { return settings.size[axis] / settings.fields[axis]; }

    static Vec3 reference(int i, int j)
    {
        return {settings.origin[0] + i * spacing(0), settings.origin[1] + j * spacing(1), 0};
    }

    Vec3 position(int i, int j) const
    {
        const auto found = moved.find({i, j});
        return found == moved.end() ? reference(i, j) : found->second;
    }

    // The first and the last line of the board that may meet a polygon.
    static std::pair<int, int> lines_near(Corners corners, int axis)
    {
        double low = INFINITY, high = -INFINITY;
        for (const VEC3 &corner : corners) {
            const double line = (corner[axis] - settings.origin[axis]) / spacing(axis);
            low = std::min(low, line);
            high = std::max(high, line);
        }
        low = std::max(std::ceil(low - 1e-6), 0.0);
        high = std::min(std::floor(high + 1e-6), double(settings.fields[axis]));
        return low <= high ? std::pair(int(low), int(high)) : std::pair(0, -1);
    }

    std::map<std::pair<int, int>, Vec3> moved;
    std::vector<double> local;
};

} // namespace

/// Draws a chessboard, with its corners moved by a vector function unless the panel asks for the
/// reference configuration.
extern "C" void *genmesh2d_chess_disp()
{
    constexpr Range length = {.step = 0.1}, count = {.min = 1, .max = 10000};
    static ControlPanel panel("genmesh2d-chess",
                              {ruler("height", settings.size[1], length),
                               ruler("width", settings.size[0], length),
                               ruler("origin x", settings.origin[0], length),
                               ruler("origin y", settings.origin[1], length),
                               ruler("number of fields x", settings.fields[0], count),
                               ruler("number of fields y", settings.fields[1], count),
                               ruler("scale", settings.scale, length),
                               checkbox("show reference configuration", settings.show_reference)});
    MeshFrame<GENMESH2D> frame(genmesh2d_chess_disp, {"genmesh2d-chessboard: No hmesh!", "hmesh"});
    if (!frame || !frame.use_vector_function("Genmesh2d-chess")) return frame.done();
    frame.show(panel);
    constexpr double most_fields = 1 << 22; // more than there are pixels
    if (double(settings.fields[0]) * settings.fields[1] > most_fields) return frame.done();
    frame.unlit();
    Board board;
    if (!settings.show_reference) {
        Evaluator function(frame.context.f_data);
        frame.walk<Positions<HELEMENT2D>>(
            by_function, [&](HELEMENT2D *element, MESH_POINTS &shown) {
                board.displace(element, first(shown.point, vertex_count(element)), function);
            });
    }
    board.draw(frame.dev);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "chess-disp", genmesh2d_chess_disp, METHOD_UPDATES);

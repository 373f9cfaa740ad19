// The function of an Fe3d on the boundary of its solid, and the sharp edges of that boundary.
#include <cstdio>
#include <optional>
#include <utility>

#include "fe/clip/tetrahedra.hh"
#include "fe/display/face_painter.hh"
#include "triang/improve/feature_edges.hh"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

extern "C" void *fe3d_bnd_isoline_disp();

namespace
{

int bnd_val = 0; // when it is negative, only the faces with this neighbour are shown

struct BoundaryFace {
    int element, face;
};

class Boundary
{
public:
    Boundary(const TRIANG3D *mesh, double hover) : mesh(mesh), hover(hover), orientations(mesh)
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int j = 0; j < 4; j++) {
                const int code = mesh->neighbour[e][j];
                if (code < 0 && (bnd_val >= 0 || code == bnd_val)) faces.push_back({e, j});
            }
    }

    void paint(FacePainter &painter)
    {
        for (const auto [e, j] : faces) {
            FacePainter::Corner corners[3];
            for (int i = 0; i < 3; i++) {
                const int k = i < j ? i : i + 1;
                corners[i] = {point_at(mesh, mesh->vertex[e][k]), corner_coords[k]};
            }
            painter.style.shift = hover * outward_normal({e, j});
            painter.isolines(e, corners[0], corners[1], corners[2]);
        }
    }

    // Draws none, and answers false, when the neighbours do not close round every edge. Among
    // patches an edge is drawn a little outside and a little inside.
    bool show_edges(GRAPHICDEVICE *dev)
    {
        std::vector<Edge> edges;
        if (!find_sharp_edges(edges)) return false;
        for (const auto &[from, to, outward] : edges) {
            auto line = [&, from = from, to = to](const Vec3 &shift) {
                dev->move(point_at(mesh, from) + shift);
                dev->draw(point_at(mesh, to) + shift);
            };
            if (dev->grid_patch == G_GRID)
                line({});
            else
                for (double side : {3, -3}) line(side * hover * outward);
        }
        return true;
    }

private:
    struct Edge {
        int from, to;
        Vec3 outward;
    };

    Vec3 outward_normal(BoundaryFace at)
    {
        const Tetrahedron p = corners_of(mesh, at.element);
        const auto [a, b, c] = tetrahedron_faces[at.face];
        const Vec3 normal = unit(cross(p[b] - p[a], p[c] - p[a]));
        return orientations.is_positive(at.element, p) ? normal : -normal;
    }

    bool find_sharp_edges(std::vector<Edge> &edges)
    {
        const double least_cosine = triang::cosine_of_degrees(g_edge_angle);
        for (const BoundaryFace &at : faces) {
            const auto &face = tetrahedron_faces[at.face];
            const Vec3 normal = outward_normal(at);
            for (int m = 0; m < 3; m++) {
                const int p = mesh->vertex[at.element][face[triang::next(m)]];
                const int q = mesh->vertex[at.element][face[triang::previous(m)]];
                const auto other = walk_round(p, q, {at.element, face[m]});
                if (!other) return false;
                if (std::pair(other->element, other->face) > std::pair(at.element, at.face))
                    continue;
                const Vec3 its_normal = outward_normal(*other);
                if (normal != Vec3() && its_normal != Vec3() &&
                    std::abs(dot(normal, its_normal)) < least_cosine)
                    edges.push_back({p, q, unit(normal + its_normal)});
            }
        }
        return true;
    }

    // Through the tetrahedra at the edge from p to q, until it leaves the solid.
    std::optional<BoundaryFace> walk_round(int p, int q, BoundaryFace exit) const
    {
        for (int steps = 0; steps < mesh->number_of_elements; steps++) {
            const int e = mesh->neighbour[exit.element][exit.face];
            if (e < 0) return exit;
            auto leads_on = [&](int k) {
                return mesh->vertex[e][k] != p && mesh->vertex[e][k] != q &&
                       mesh->neighbour[e][k] != exit.element;
            };
            int k = 0;
            while (k < 4 && !leads_on(k)) k++;
            if (k == 4) break;
            exit = {e, k};
        }
        return std::nullopt;
    }

    const TRIANG3D *mesh;
    const double hover;
    Orientations orientations;
    std::vector<BoundaryFace> faces;
};

void warn_of_neighbours()
{
    static bool first_warn = true;
    if (std::exchange(first_warn, false))
        printf("bnd-isoline(-select)-disp: neighbourhood-relations\n"
               "not correct. Can't show edges.\n");
}

// The two displays share their panel and their colour bar.
void *display_bnd_isolines(bool select, const char *refusal)
{
    static ControlPanel panel("fe3d-bnd-isoline",
                              {bar_button(),
                               ruler("bnd-value (for display)", bnd_val,
                                     {.min = -10000, .max = 0, .scale = 5, .offset = -5}),
                               degree_ruler(g_ref_degree)});
    FrameOf<FE3D> frame(fe3d_bnd_isoline_disp, refusal);
    if (!frame || !frame.use_colorbar("fe3d-bnd-isoline")) return frame.fail();
    panel.relabel(select ? "fe3d-bnd-iso-select" : "fe3d-bnd-isoline");
    frame.show(panel);
    if (!triang::is_linked(frame.mesh)) return frame.fail();
    if (!frame.mesh->f) return frame.fail("bnd-isoline(-select)-disp: no function");

    Boundary boundary(reinterpret_cast<TRIANG3D *>(frame.mesh), 0.001 * frame.hover_scale());
    if (bnd_val >= 0 && !boundary.show_edges(frame.dev)) warn_of_neighbours();
    const COLORBAR *bar = frame.colorbar;
    if (!select && !(bar->max > bar->min)) return frame.done();
    const double step = bar->line_distance > 0.0001 ? bar->line_distance : 0;
    FacePainter painter(frame, frame.mesh, {bar->min, bar->max, step, 0.1});
    if (select)
        painter.style.selected = selected_values(bar, [&](int, double value) {
            return frame.is_wire() ? ColorMap(bar)(value) : Vec3(1, 1, 1);
        });
    boundary.paint(painter);
    return frame.done();
}

} // namespace

/// Shows the function, or the length of its vector, on the boundary: in wire-frame mode by
/// isolines, and otherwise by colours. Edges that are sharper than `g_edge_angle` are drawn as
/// well.
extern "C" void *fe3d_bnd_isoline_disp()
{
    return display_bnd_isolines(false, "bnd-isoline-disp: can't manage classes");
}
ZL_METHOD(Fe3d, "bnd-isoline-disp", fe3d_bnd_isoline_disp, METHOD_UPDATES);

/// Like "bnd-isoline-disp", with the lines of the values that are selected in the colour bar.
extern "C" void *fe3d_bnd_iso_select_disp()
{
    return display_bnd_isolines(true, "bnd-iso-select-disp: can't manage classes");
}
ZL_METHOD(Fe3d, "bnd-iso-select-disp", fe3d_bnd_iso_select_disp, METHOD_UPDATES);

// A discrete surface as a data file for the Evolver, with the plane of each boundary curve as a
// constraint. The file counts everything from 1.
#include <map>
#include <utility>

#include "geom2d/core/parts.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "zolpa/geom2d/editing.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

using Ends = std::pair<int, int>;

// The edges in the order of the file. An inner one belongs to the first of its two triangles.
class Edges
{
public:
    struct Edge {
        Ends ends;
        bool is_boundary;
    };

    explicit Edges(const GEOM2D *geom) : geom(geom)
    {
        for (int e = 0; e < geom->number_of_elements; e++)
            for (int k = 0; k < 3; k++) {
                const int other = geom->neighbour[e][k];
                if (other >= 0 && other <= e) continue;
                all.push_back(
                    {{geom->vertex[e][next(k)], geom->vertex[e][previous(k)]}, other < 0});
                const auto [from, to] = all.back().ends;
                numbers.try_emplace({from, to}, int(all.size()));
                numbers.try_emplace({to, from}, -int(all.size()));
            }
    }

    int number_of(int triangle, int from, int to) const
    {
        const Ends ends = {geom->vertex[triangle][from], geom->vertex[triangle][to]};
        if (const auto found = numbers.find(ends); found != numbers.end()) return found->second;
        fprintf(stderr, "find_interior_edge: triangle %d, edge (%d, %d) not found\n", triangle,
                ends.first, ends.second);
        return 0;
    }

    std::vector<Edge> all;

private:
    const GEOM2D *geom;
    std::map<Ends, int> numbers;
};

bool refuse(const char *reason)
{
    return error(Report("geom2d_export_evolver_send: %s", reason));
}

class DataFile
{
public:
    DataFile(const GEOM2D *geom, FILE *file) : geom(geom), file(file), edges(geom) {}

    bool write()
    {
        DecimalPoint point;
        std::string name = geom->name ? geom->name : "";
        // What follows a line break would be read as data or commands.
        std::ranges::replace_if(
            name, [](unsigned char c) { return c < ' '; }, ' ');
        fprintf(file, "// Evolver data file created by ZOLPA\n// from %s instance \"%s\"\n\n",
                geom->isa->name, name.c_str());
        for (int c = 0; c < curve_count(geom); c++)
            if (is_active(curve_at(geom, c)) && !write_constraint(curve_at(geom, c), c + 1))
                return false;
        write_vertices();
        return write_edges() && write_faces();
    }

private:
    bool write_constraint(const BND_CURVE *curve, int number)
    {
        if (g_triang1d_linear(points_of(curve)) || !g_triang1d_planar(points_of(curve)))
            return refuse("found non-planar boundary");
        fprintf(file, "\nconstraint %d\nformula: ", number);
        for (int i = 0; i < curve->number_of_points; i++) {
            std::vector<int> &list = of_point[curve->vertex[i]];
            if (list.empty() || list.back() != number) list.push_back(number);
            if (i) of_edge.try_emplace(std::minmax(curve->vertex[i - 1], curve->vertex[i]), number);
        }
        return write_planar_constraint(file, curve) || refuse("error creating constraint");
    }

    void write_vertices() const
    {
        fprintf(file, "\nvertices\n");
        for (int i = 0; i < geom->number_of_points; i++) {
            fprintf(file, "%d\t%f %f %f", i + 1, geom->x[i], geom->y[i], geom->z[i]);
            const char *separator = "\tconstraints ";
            if (const auto found = of_point.find(i); found != of_point.end())
                for (int number : found->second)
                    fprintf(file, "%s%d", std::exchange(separator, ", "), number);
            fprintf(file, "\n");
        }
    }

    bool write_edges() const
    {
        fprintf(file, "\nedges\n");
        int number = 0;
        for (const auto &[ends, is_boundary] : edges.all) {
            fprintf(file, "%d\t%d %d", ++number, ends.first + 1, ends.second + 1);
            if (is_boundary) {
                const auto found = of_edge.find(std::minmax(ends.first, ends.second));
                if (found == of_edge.end()) return refuse("boundary for edge not found");
                fprintf(file, "\tconstraint %d", found->second);
            }
            fprintf(file, "\n");
        }
        return true;
    }

    bool write_faces() const
    {
        fprintf(file, "\nfaces\n");
        for (int e = 0; e < geom->number_of_elements; e++) {
            int sides[3];
            for (int k = 0; k < 3; k++)
                if (!(sides[k] = edges.number_of(e, k, next(k)))) return false;
            fprintf(file, "%d\t%d %d %d\n", e + 1, sides[0], sides[1], sides[2]);
        }
        return true;
    }

    const GEOM2D *geom;
    FILE *file;
    Edges edges;
    std::map<int, std::vector<int>> of_point; // the constraints
    std::map<Ends, int> of_edge;
};

bool has_curves(const GEOM2D *geom)
{
    if (!curve_count(geom)) return refuse("no boundary found");
    for (int c = 0; c < curve_count(geom); c++) {
        const BND_CURVE *curve = curve_at(geom, c);
        if (!curve) return refuse("boundary not found");
        if (is_active(curve) && !curve->number_of_points) return refuse("boundary without points");
    }
    return true;
}

// Through both ends and the middle. Where these lie on a line, as in a ring, through other points.
Vec3 normal_of(const BND_CURVE *curve)
{
    const int n = curve->number_of_points;
    const Vec3 start = point_at(curve, 0), half = point_at(curve, n / 2) - start;
    const Vec3 normal = cross(half, point_at(curve, n - 1) - start);
    if (length(normal) > 1e-3 * dot(half, half)) return unit(normal);
    return lies_on(curve, curve->geom) ? plane_normal(curve, curve->geom) : Vec3();
}

} // namespace

int write_planar_constraint(FILE *file, const BND_CURVE *curve)
{
    if (curve->number_of_points < 3)
        return error("write_planar_constraint: less than three points found");
    const Vec3 normal = normal_of(curve);
    if (!(length(normal) > 0)) return 0;
    DecimalPoint point;
    constexpr double rounding = 1e-15;
    bool is_first = true;
    for (int i = 0; i < 3; i++) {
        if (std::abs(normal[i]) < rounding) continue;
        if (normal[i] < 0 || !is_first) fputc(normal[i] < 0 ? '-' : '+', file);
        if (std::abs(normal[i]) != 1) fprintf(file, "%g*", std::abs(normal[i]));
        fputc("xyz"[i], file);
        is_first = false;
    }
    const double offset = dot(normal, point_at(curve, 0));
    fprintf(file, " = %g\n", std::abs(offset) < rounding ? 0 : offset);
    return 1;
}

int find_interior_edge(const GEOM2D *geom, int triangle, int pos_a, int pos_b)
try {
    if (!geom->neighbour || triangle < 0 || triangle >= geom->number_of_elements ||
        unsigned(pos_a) > 2 || unsigned(pos_b) > 2)
        return 0;
    return Edges(geom).number_of(triangle, pos_a, pos_b);
} catch (...) {
    return without_memory(__func__);
}

/// Writes the surface to "zolpa.fe" in the working directory. Its whole boundary must consist of
/// planar curves that are not straight. Returns the receiver, or NULL with an older file as it was.
extern "C" void *geom2d_export_evolver_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_curves(self) || !is_sound(self) || !has_neighbours(mesh_of(self)))
        return self.done(nullptr);
    ReplacedFile file("zolpa.fe");
    if (!file) return self.fail("geom2d_export_evolver_send: can't open file");
    return self.done_if(DataFile(self, file).write() &&
                        (file.finish() || refuse("can't write file")));
}
ZL_METHOD(Geom2d, "export-evolver-send", geom2d_export_evolver_send, METHOD_UPDATES);

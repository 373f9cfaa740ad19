// Surfaces as geometry files of FEMLAB, which fills them with tetrahedra.
#include <array>

#include "kernel/system/text.hh"
#include "triang/exchange/foreign_files.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Everything in the file counts from 1.
struct Edges {
    std::vector<std::array<int, 2>> ends;
    std::vector<std::array<int, 3>> of_triangle; // entry s leads from corner s to the next

    explicit Edges(const TRIANG2D *mesh) : of_triangle(mesh->number_of_elements)
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++) {
                const Link link = across(mesh, e, k);
                if (link.side >= 0 && link.element < e) {
                    of_triangle[e][next(k)] = of_triangle[link.element][next(link.side)];
                } else {
                    ends.push_back(
                        {mesh->vertex[e][next(k)] + 1, mesh->vertex[e][previous(k)] + 1});
                    of_triangle[e][next(k)] = ends.size();
                }
            }
    }
};

void write_geometry(FILE *file, const TRIANG2D *mesh, double fineness)
{
    auto write_point = [=](int i) {
        const Vec3 p = point_at(mesh, i);
        fprintf(file, "  %lf  %lf  %lf", p[0], p[1], p[2]);
    };
    fprintf(file, "\n          PROGRAM 3D \n\nPOINTS\n   %d\n", mesh->number_of_points);
    for (int i = 0; i < mesh->number_of_points; i++) {
        fprintf(file, "   %d", i + 1);
        write_point(i);
        fputs("\n", file);
    }
    fprintf(file, "\nMESH CONTROL\n   1\n   1   %lf  1.0  1.0\n", fineness);
    fputs("     1.0  0.0  0.0\n     0.0  1.0  0.0\n", file);

    const Edges edges(mesh);
    fprintf(file, "\nLINE SEGMENTS\n   %zu\n", edges.ends.size());
    int number = 0;
    for (const auto &[from, to] : edges.ends)
        fprintf(file, "   %d   2   0\n   %d   %d\n", ++number, from, to);
    fprintf(file, "\nBOUNDARIES\n   %d\n", mesh->number_of_elements);
    number = 0;
    for (const auto &[a, b, c] : edges.of_triangle)
        fprintf(file, "   %d   3\n   %d  %d  %d\n", ++number, a, b, c);

    for (int e = 0; e < mesh->number_of_elements; e++) {
        fprintf(file, "\nSURFACE\n   %d   -3   3   1   1\n   %d\n ", e + 1, e + 1);
        write_point(mesh->vertex[e][1]);
        write_point(mesh->vertex[e][2]);
        fputs("\n ", file);
        write_point(mesh->vertex[e][0]);
        fputs("\n", file);
    }
    fputs("\nEND OF FILE\n", file);
}

} // namespace

/// Asks on the terminal for a file name and for the fineness of the tetrahedra, and writes the
/// surface as a FEMLAB geometry. Returns the receiver, or NULL.
extern "C" void *triang2d_write_femlab()
{
    ZL_RECEIVER(TRIANG2D);
    if (!is_manifold<TRIANG2D>(self)) return self.done(nullptr);
    const std::string path = ask_for_word("write_femlab: Name des Outputfiles? (max. 20 Zeichen) ");
    const std::string answer = ask_for_word("\nwrite_femlab: Feinheit der Tetraeder? ");
    char *end;
    const double fineness = parse_number(answer.c_str(), &end);
    if (answer.empty() || *end) return self.fail("write_femlab: the fineness is not a number");
    if (!write_text_file(path, [&](FILE *file) { write_geometry(file, self, fineness); }))
        return self.fail("File kann nicht geoeffnet werden");
    printf("\nwrite_femlab: Outputfile geschrieben");
    return self.done();
}
ZL_METHOD(Triang2d, "write-femlab", triang2d_write_femlab, METHOD_UPDATES);

// Polygons and meshes as text on the standard output: tables, and C source that defines them.
#include <cstdio>
#include <string>

#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Unused elements may have any corners.
template <class Triang> Vec3 point(const Triang *t, int i)
{
    return i >= 0 && i < t->number_of_points ? point_at(t, i) : Vec3();
}

template <class Mesh> void print_corners(const Mesh *mesh, int e)
{
    printf("\nPoints:");
    for (int k = 0; k < corner_count<Mesh>; k++) {
        const int corner = mesh->vertex[e][k];
        const Vec3 p = point(mesh, corner);
        printf("\tNo. %3d, %10.3e %10.3e %10.3e", corner, p[0], p[1], p[2]);
        if (mesh->neighbour) printf(", Nhb %4d", mesh->neighbour[e][k]);
        printf("\n");
    }
}

template <class Mesh>
void print_element(const Mesh *mesh, int e, const char *kind, const char *kinds)
{
    if (!mesh || e >= mesh->max_number_of_elements) {
        printf("NIL Pointer (=%lx) or n (=%d) larger than max_number_%s(=%d)\n",
               reinterpret_cast<unsigned long>(mesh), e, kinds,
               mesh ? mesh->max_number_of_elements : 0);
        return;
    }
    printf("%s Number %4d", kind, e);
    if (e < 0) {
        printf(", Boundary\n");
        return;
    }
    print_corners(mesh, e);
    printf("\n");
}

// ---- C source

void print_head(const char *name)
{
    printf("C-source part for the definition of a %s instance\n", name);
}

void print_coordinates(char letter, const double *values, int number)
{
    printf("static double c_show_%c[] = {", letter);
    for (int i = 0; i < number; i++) {
        if (i % 10 == 0) printf("\n");
        printf("%c%6.3f", i ? ',' : ' ', values ? values[i] : 0);
    }
    printf("};\n");
}

void print_points(const TRIANG1D *t, bool with_z)
{
    print_coordinates('x', t->x, t->number_of_points);
    print_coordinates('y', t->y, t->number_of_points);
    if (with_z) print_coordinates('z', t->z, t->number_of_points);
}

template <class Element>
void print_table(const char *name, const Element *table, int number, int in_a_line, const char *end)
{
    constexpr int length = sizeof(Element) / sizeof(int);
    printf("static int c_show_%s[][%d] = {", name, length);
    for (int e = 0; e < number; e++) {
        if (e % in_a_line == 0) printf("\n");
        printf("%c", e ? ',' : ' ');
        for (int k = 0; k < length; k++) printf("%c%3d", k ? ',' : '{', table[e][k]);
        printf("}");
    }
    printf("%s", end);
}

template <class Mesh> void print_elements(const Mesh *mesh, int in_a_line)
{
    const int number = mesh->number_of_elements;
    print_table("vertex", mesh->vertex, number, in_a_line, "};\n");
    if (mesh->neighbour) print_table("neighbour", mesh->neighbour, number, in_a_line, "};\n\n");
}

void print_point_fields(const TRIANG1D *t)
{
    printf("mytr->max_number_of_points = \n  mytr->number_of_points = %d;\n", t->number_of_points);
}

template <class Mesh> void print_element_fields(const Mesh *mesh)
{
    printf("mytr->max_number_of_elements = \n  mytr->number_of_elements = %d;\n",
           mesh->number_of_elements);
}

void print_coordinate_fields(bool has_z)
{
    printf("mytr->x = c_show_x; mytr->y = c_show_y; mytr->z = %s;\n", has_z ? "c_show_z" : "0");
}

} // namespace

void tr2d_print(const TRIANG2D *mesh, int e)
{
    print_element(mesh, e, "Triangle", "triangles");
}

void tr3d_print(const TRIANG3D *mesh, int e)
{
    print_element(mesh, e, "Tetraeder", "tetras");
}

// ---- tables

/// Prints the points as a table on the standard output.
extern "C" void *triang1d_show_send()
{
    ZL_RECEIVER(TRIANG1D);
    if (!has_places(self)) return self.done(nullptr);
    printf("\n\n# TRIANG1D\n#points = %d\n#maxpoints = %d\n\n", self->number_of_points,
           self->max_number_of_points);
    printf("#     x            y            z\n");
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 p = point<TRIANG1D>(self, i);
        printf("%d # %e %e %e\n", i, p[0], p[1], p[2]);
    }
    return self.done();
}
ZL_METHOD(Triang1d, "show-send", triang1d_show_send, changes);

/// Prints the points, triangles and neighbours as tables on the standard output.
extern "C" void *triang2d_show_send()
{
    ZL_RECEIVER(TRIANG2D);
    if (!has_places(points_of<TRIANG2D>(self))) return self.done(nullptr);
    printf("\n\nTRIANG2D\n#points      = %d\n#maxpoints   = %d\n", self->number_of_points,
           self->max_number_of_points);
    printf("#elements    = %d\n#maxelements = %d\n\n\n", self->number_of_elements,
           self->max_number_of_elements);
    printf("[ind.]       x           y           z\n%s\n", std::string(47, '-').c_str());
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 p = point<TRIANG2D>(self, i);
        printf("[%3d]  %10.5f  %10.5f  %10.5f\n", i, p[0], p[1], p[2]);
    }
    printf("\n\n[ind.]  vertex       neighbour\n%s\n", std::string(45, '-').c_str());
    for (int e = 0; e < self->number_of_elements; e++) {
        const int *corner = self->vertex[e];
        printf("[%3d]  %3d %3d %3d *", e, corner[0], corner[1], corner[2]);
        if (self->neighbour)
            for (int across : self->neighbour[e]) printf(" %3d", across);
        printf("\n");
    }
    return self.done();
}
ZL_METHOD(Triang2d, "show-send", triang2d_show_send, METHOD_UPDATES);

/// Prints each tetrahedron with its points and neighbours on the standard output.
extern "C" void *triang3d_show_send()
{
    ZL_RECEIVER(TRIANG3D);
    const TRIANG3D *mesh = self;
    if (!has_places(points_of(mesh))) return self.done(nullptr);
    printf("Tetraedation: %s, Adress: %lx\n", self->name, reinterpret_cast<unsigned long>(mesh));
    printf("Number of Tetraeders %d (max: %d), Number of Points: %d (max: %d)\n",
           self->number_of_elements, self->max_number_of_elements, self->number_of_points,
           self->max_number_of_points);
    printf("Neighbour: %s.\n", self->neighbour ? "Yes" : "No");
    for (int e = 0; e < self->number_of_elements; e++) tr3d_print(self, e);
    return self.done();
}
ZL_METHOD(Triang3d, "show-send", triang3d_show_send, changes);

// ---- C source

/// Prints C source text that builds the polygon on the standard output.
extern "C" void *triang1d_c_show()
{
    ZL_RECEIVER(TRIANG1D);
    print_head("triang1d");
    print_points(self, true);
    print_head("triang1d");
    print_point_fields(self);
    print_coordinate_fields(true);
    return self.done();
}
ZL_METHOD(Triang1d, "c-show", triang1d_c_show, changes);

/// Prints C source text that builds the triangulation on the standard output.
extern "C" void *triang2d_c_show()
{
    ZL_RECEIVER(TRIANG2D);
    print_head("triang2d");
    print_points(points_of(self), self->z);
    print_elements<TRIANG2D>(self, 5);
    print_point_fields(points_of(self));
    print_element_fields<TRIANG2D>(self);
    print_coordinate_fields(self->z);
    printf("mytr->vertex=c_show_vertex; mytr->neighbour=%s;\n",
           self->neighbour ? "c_show_neighbour" : "0");
    return self.done();
}
ZL_METHOD(Triang2d, "c-show", triang2d_c_show, METHOD_UPDATES);

/// Prints C source text that builds the mesh on the standard output.
extern "C" void *triang3d_c_show()
{
    ZL_RECEIVER(TRIANG3D);
    print_head("triang3d");
    print_points(points_of(self), true);
    print_elements<TRIANG3D>(self, 4);
    print_head("triang3d");
    print_point_fields(points_of(self));
    print_element_fields<TRIANG3D>(self);
    print_coordinate_fields(true);
    printf("mytr->vertex = c_show_vertex; mytr->neighbour = %s;\n",
           self->neighbour ? "c_show_neighbour" : "0");
    return self.done();
}
ZL_METHOD(Triang3d, "c-show", triang3d_c_show, changes);

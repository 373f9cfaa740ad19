// Triangulations, structured grids and boundaries as call-back meshes, and generic data.
#include <filesystem>
#include <fstream>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"
#include "mesh/reference_mesh.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

extern "C" void *genmesh3d_convert_to_hmesh()
{
    Self<GENMESH3D> self(on_instance);
    return self.done();
}
ZL_METHOD(GenMesh3d, "convert-to-hmesh", genmesh3d_convert_to_hmesh, 0);

namespace
{

class Adaptors : public testing::Test
{
protected:
    Adaptors() { g_batch_mode = 1; }
    ~Adaptors() override { remove(path.c_str()); }

    // The function at a point, found by the walk through the neighbours.
    template <class Mesh> static double value_at(Mesh *mesh, const char *name, Vec3 point)
    {
        send(mesh, "select-function", "default", name);
        Evaluator function(slot_function(mesh, "default"));
        double coord[4];
        auto *element = mesh->first_macro(mesh, FILL_ALL);
        for (int side;
             element && (side = element->descr->world_to_coord(element, point, coord)) >= 0;) {
            if (std::is_same_v<Mesh, GENMESH2D>) side = (side + 1) % 3;
            element = element->descr->neighbour(element, side, 0, coord, point, FILL_ALL);
        }
        if (!element) return NAN;
        const double value = function.scalar_at(element, coord);
        mesh->free_element(element);
        return value;
    }

    const std::string path = testing::TempDir() + "adaptors" + std::to_string(getpid());
};

template <class Fe> void x_plus_2y(Fe *fe, int element, const double *coord, double *value)
{
    *value = 0;
    for (int k = 0; int point : fe->vertex[element])
        *value += coord[k++] * (fe->x[point] + 2 * fe->y[point]);
}

TEST_F(Adaptors, ATriangulationOfAnyScaleLivesAsLongAsItsMesh)
{
    const double lines[] = {0, 1e-7, 2e-7, 4e-7};
    FE3D *solid = send(Fe3d, "@Triang3d:make6", lines, lines, lines, 4, 4, 4, "solid");
    solid->dimension_of_value = solid->polynomial_order = 1;
    solid->f = x_plus_2y<FE3D>;
    GENMESH3D *mesh = send(solid, "convert-to-mesh");
    send(solid, "delete");
    EXPECT_NEAR(value_at(mesh, "data without name", {3e-7, 1.5e-7, 3.3e-7}), 6e-7, 1e-18);
    EXPECT_TRUE(std::isnan(value_at(mesh, "x", {5e-7, 1e-7, 1e-7})));
    send(mesh, "delete");
    EXPECT_EQ(count(Fe3d), 0);
}

TEST_F(Adaptors, APlainTriangulationTakesFurtherFunctions)
{
    TRIANG2D *square = send(Triang2d, "new-instance", "square");
    send(square, "list-alloc", 4, 2);
    for (int i = 0; i < 4; i++) square->x[i] = i % 2, square->y[i] = i / 2, square->z[i] = 0;
    std::ranges::copy(std::array{0, 1, 2, 1, 3, 2}, &square->vertex[0][0]);
    square->number_of_points = 4;
    square->number_of_elements = 2;
    send(square, "identify-nbs-send");

    const FUNCTINFO functions[] = {{"u", 1, 0, 1, x_plus_2y<FE2D>}, {}};
    GENMESH2D *mesh = send(square, "convert-to-mesh2d-with-fdata", functions);
    EXPECT_NEAR(value_at(mesh, "u", {0.9, 0.8, 0}), 2.5, 1e-12);
    EXPECT_TRUE(mesh->f_data->continuous_data);
    RecordingDevice device;
    send(mesh, "display");
    EXPECT_NEAR(device.area(), 1, 1e-12);
    send(mesh, "delete");
    send(square, "delete");
}

TEST_F(Adaptors, GridFilesAreReadCoarsenedWrittenAndRefusedWhenDamaged)
{
    std::ofstream text(path);
    text << "0 1 3 2  0 heat 1 wind  12 3 2\n";
    for (int i = 0; i < 12 * 3 * 2; i++) {
        const double y = i / 2 % 3, z = i % 2,
                     x = i / 6 * (1 + 0.1 * y * z); // no faces are parallel
        text << x << " " << y << " " << z << "  " << x + y << " 3 4\n";
    }
    text.close();
    GENMESH3D *first = send(Mesh3d, "read-ascii-fdiff", "cubes", path.c_str());
    ASSERT_TRUE(first && send(first, "write-binary-fdiff", path.c_str()));
    send(first, "delete");
    GENMESH3D *mesh = send(Mesh3d, "read-binary-fdiff", "cubes", path.c_str());
    ASSERT_TRUE(mesh);
    auto cells = [&] {
        int number = 0;
        for_each_leaf(mesh, FILL_COORD, [&](auto *) { number++; });
        return number;
    };
    EXPECT_EQ(cells(), 2);

    double resolution = 2;
    ITEM *slider = new_item(Slider, I_Var, &resolution, dfDouble, I_End);
    send(slider, "down-fdiff");
    send(slider, "delete");
    EXPECT_EQ(cells(), 22);
    EXPECT_NEAR(value_at(mesh, "heat", {7.3, 1.6, 0.9}), 8.9, 1e-9);
    EXPECT_NEAR(value_at(mesh, "wind", {1, 1, 1}), 5, 1e-12);

    auto refused = [&](const char *method) {
        return reported([&] { EXPECT_FALSE(send(Mesh3d, method, "bad", path.c_str())); });
    };
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
    EXPECT_EQ(refused("read-binary-fdiff"), "cube_read_geom: damaged file");
    for (const char *head :
         {"0 1 1 1 1 u 1 1 1 0 0 0 0", "0 1 1 1 0 u 65536 65536 2", "0 1 1 -1"}) {
        std::ofstream(path) << head;
        EXPECT_EQ(refused("read-ascii-fdiff"), "cube_read_geom: damaged file");
    }
    std::ofstream(path) << "0 1 1 1 0 u 1 1 1 0 0 0 0";
    EXPECT_EQ(refused("read-ascii-fdiff"), "different data types");
    EXPECT_EQ(cells(), 22);
    send(mesh, "delete");
}

TEST_F(Adaptors, TheBoundaryOfACubeIsClosedAndHasItsFunctions)
{
    for (Shape shape : {tetrahedra, mixed_3d}) {
        ReferenceMesh cube({.shape = shape, .levels = 2});
        cube.add_scalar("r2", [](const double *p) { return dot(p, p); });
        GENMESH2D *surface = send(BndMesh2d, "new-instance", "surface");
        send(surface, "assign-client", cube.mesh);
        send(surface, "select-function", "default", "r2");
        Evaluator function(slot_function(surface, "default"));
        for_each_leaf(surface, FILL_ALL, [&](HELEMENT2D *face) {
            ASSERT_EQ(face->level, 2);
            EXPECT_EQ(function.scalar_at_vertex(face, 1), dot(face->vertex[1], face->vertex[1]));
            Vec3 inherited;
            for (int k = 0; k < face->vinh[1].np; k++)
                inherited +=
                    Vec3(face->parent->vertex[face->vinh[1].pindex[k]]) * face->vinh[1].pweight[k];
            EXPECT_LT(length(inherited - Vec3(face->vertex[1])), 1e-12);
        });
        RecordingDevice device;
        send(surface, "display");
        EXPECT_NEAR(device.area(), 6, 1e-12);
        EXPECT_NEAR(device.volume(), 1, 1e-12);
        send(surface, "delete");
    }
}

TEST_F(Adaptors, TheBoundaryShowsTheClientsDataOfTheMoment)
{
    ReferenceMesh cube({.shape = hexahedra, .cells = 1});
    const void *later = cube.add_scalar("later", [](const double *) { return 2; })->function_data;
    GENMESH_FDATA *function = cube.add_scalar("now", [](const double *) { return 1; });
    GENMESH2D *surface = send(BndMesh2d, "new-instance", "surface");
    send(surface, "assign-client", cube.mesh);
    send(surface, "select-function", "default", "now");
    const auto value = [&] {
        double value = 0;
        for_each_leaf(surface, FILL_ALL, [&](HELEMENT2D *face) {
            value = Evaluator(slot_function(surface, "default")).scalar_at_vertex(face, 0);
        });
        return value;
    };
    EXPECT_EQ(value(), 1);
    function->function_data = const_cast<void *>(later);
    EXPECT_EQ(value(), 2);
    F_HDATA3D next = *reinterpret_cast<F_HDATA3D *>(function);
    next.name = const_cast<char *>("now");
    renew_functions(cube.mesh, [&] { send(cube.mesh, "add-function", &next); }); // a time step
    EXPECT_EQ(value(), 2);
    send(cube.mesh, "remove-function", "now");
    EXPECT_EQ(value(), 0);
    send(surface, "delete");
}

TEST_F(Adaptors, GenericDataAreReshapedInterpolatedAndStored)
{
    for (CLASS *isa : {FloatData, CharData}) {
        GENDATA *data = send(isa, "new-instance", "data"), *read = nullptr;
        send(data, "set-dim-of-value", 3);
        send(data, "list-alloc", 5);
        data->set_number_of_values(data, 2);
        for (int n = 0; n < 6; n++) data->set_nth_val(data, n, 2 * n);
        send(data, "set-dim-of-value", 2);
        ASSERT_TRUE(write_object(path, data) && read_object(path, &read));
        EXPECT_EQ(read->get_comp(read, 1, 1), 8);

        data->set_comp(data, 1, 1, isa == CharData ? 300.7 : 44);
        GENDATA *between = send(data, "softcopy", nullptr);
        send(between, "interpol", read, data, 0.25);
        EXPECT_EQ(between->get_nth_val(between, 3), 17);
        send(data, "list-alloc", 1);
        EXPECT_NE(
            reported([&] { send(between, "interpol", read, data, 0.5); }).find("do not match"),
            std::string::npos);
        for (GENDATA *each : {data, read, between}) send(each, "delete");
    }
}

TEST_F(Adaptors, CountedDataMayNotBeMissingInAFile)
{
    FLOATDATA *data = send(FloatData, "new-instance", "data"), *read = nullptr;
    send(data, "set-dim-of-value", 1);
    send(data, "list-alloc", 5);
    float *values = std::exchange(data->values, nullptr);
    ASSERT_TRUE(write_object(path, data));
    data->values = values;
    EXPECT_EQ(reported([&] { EXPECT_FALSE(read_object(path, &read)); }),
              "gendata_xdr: the values are missing");
    if (read) send(read, "delete");
    send(data, "delete");
}

} // namespace

// What the criteria mark, how that is shown, and curved boundaries.
#include "devices/recording_device.hh"
#include "triang/geometry.hh"
#include "zolpa/fe.h"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Criteria : public testing::Test
{
protected:
    Criteria()
    {
        g_batch_mode = 1;
        g_project_use("refine", 1);
        send(*Surface2d(make_sheet(4)), "softcopy", *mesh);
    }
    const TRIANG2D *triangles() const { return reinterpret_cast<const TRIANG2D *>(*mesh); }
    int marked() const
    {
        return std::count_if(mesh->refine, mesh->refine + mesh->number_of_elements,
                             [](const REFINE2D &record) { return record.flag == G_REFINE; });
    }
    const Owned<ADAPT2D> mesh = send(Adapt2d, "new-instance", "mesh");
};

TEST_F(Criteria, MarkByLengthAndCurvature)
{
    // The ball holds everything. Diagonals are 0.35 long, and at most twice that on the sphere.
    const std::tuple<const char *, double, int> cases[] = {
        {"set-ref-ball", 0.35, 32},  {"set-ref-ball", 0.36, 0}, {"set-ref-s3ball", 0.2, 32},
        {"set-ref-s3ball", 0.71, 0}, {"set-ref-bnd", 0.24, 24}, {"set-ref-bnd", 0.25, 0},
        {"set-ref-s3bnd", 0.46, 2}};
    for (auto [method, length, expected] : cases) {
        ASSERT_TRUE(send(*mesh, method, length, 1));
        EXPECT_EQ(marked(), expected) << method << " " << length;
    }
    // Near its origin the sphere is like Euclidean space.
    for (int i = 0; i < mesh->number_of_points; i++) mesh->x[i] *= 1e-3, mesh->y[i] *= 1e-3;
    for (const char *method : {"set-ref-curv", "set-ref-s3curv"}) {
        send(*mesh, method, 0.01);
        EXPECT_EQ(marked(), 0) << method;
    }
    for (int i = 0; i < mesh->number_of_points; i++) mesh->z[i] = 0.3 * std::abs(mesh->x[i] - 5e-4);
    for (const char *method : {"set-ref-curv", "set-ref-s3curv"}) {
        send(*mesh, method, 0.2);
        EXPECT_EQ(marked(), 16) << method;
    }
    send(*mesh, "refine-local");
    EXPECT_EQ(mesh->number_of_elements, 48);
    EXPECT_TRUE(is_conforming(triangles()));
}

TEST_F(Criteria, ADisplayShowsItsMarksAndInstallsItsCriterion)
{
    RecordingDevice device(G_GRID);
    ASSERT_TRUE(send(*mesh, "ref-bnd-disp"));
    auto lines = [&](Vec3 color) { return std::ranges::count(device.lines, color, &Line::color); };
    EXPECT_EQ(std::tuple(lines({1, 0, 0}), lines({0, 1, 0}), lines({1, 1, 0})),
              std::tuple(12, 44, 24));
    send(Adapt2d, "set-ref-bnd-length", 0.3);
    send(*mesh, "set-rfc-field-send");
    EXPECT_EQ(marked(), 0);
    send(Adapt2d, "set-ref-bnd-length", 0.2);
    send(*mesh, "set-rfc-field-send");
    EXPECT_EQ(marked(), 24);

    send(*mesh, "refine-local");
    device.forget();
    send(*mesh, "deg-fine-disp");
    EXPECT_EQ(std::pair(lines({1, 0, 0}), lines({1, 0.125, 0})), std::pair(3L * 8, 3L * 48));
}

TEST_F(Criteria, NewBoundaryPointsMoveToTheirCurve)
{
    send(*Surface2d(make_fan(6)), "softcopy", *mesh);
    BND_FUNCTION table[2] = {};
    table[1].f = [](double x, double y, double, void *, ADAPT2D *) { return x * x + y * y - 1; };
    mesh->bnd_function = table;
    mesh->max_nr_of_bnd_func = 2;
    for (int step = 0; step < 9; step++) send(*mesh, "refine-global-send");
    EXPECT_NEAR(measure(triangles()), std::numbers::pi, 0.005);
}

} // namespace

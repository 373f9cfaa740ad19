// The class of the minimal surfaces: its domain, its grids, its tasks, its files and its displays.
#include "devices/recording_device.hh"
#include "objects.hh"
#include "surfaces/minimal.hh"
#include "zolpa/kernel/textdev.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

namespace
{

const std::string head = "GEOMETRY; 0; 1; 0; 0;\n";
const std::string square_part = "0; 3; 3; 0; 0; 1; 0; 2; 1;\n";
const std::string one_part = "1; 1;\n" + square_part;

std::vector<int> points_of_line(const auto *line)
{
    return {line->vertex, line->vertex + line->number_of_points};
}

} // namespace

TEST(Domain, FollowsItsFormulasAndTheCurvesOfFiles)
{
    const ScratchDirectory directory;
    std::ofstream("enneper.am")
        << "GEOMETRY; 0; 3; 0; 0; 1; 2; 0; 3; 2; 0; 0; 0; 1; 2*t + 1; t; KARL;";
    std::ofstream("enneper_u_dstrbn_0.sp") << "3 3 1 1\n0 0 0\n1 3 6\n"; // 3 x^2
    const Minimal surface("enneper");
    printed(1, [&] { ASSERT_TRUE(send(surface, "read-data", directory.path.c_str())); });
    send(surface, "set-frame", 1);
    EXPECT_NEAR(*surface->domain_parm->u_max[0], 2, 1e-9);
    EXPECT_LT(modulus(get_argument(surface, 0, 1, 0) - polar(0.5, 1)), 1e-9);
    EXPECT_LT(modulus(get_argument(surface, 0, 2, 1) - polar(2, 0.5)), 1e-9) << "v runs backwards";
    EXPECT_NE(reported([&] { EXPECT_FALSE(is_finite(get_argument(surface, 1, 0, 0))); }), "");
    EXPECT_EQ(surface.grid()->max_number_of_points, 24);
    send(surface, "set-frame", 0);
}

TEST(Dedevez, RefusesWhatItCannotRead)
{
    const std::pair<std::string, const char *> cases[] = {
        {"SPHERE;", "unknown task"},
        {"GEOMETRY; 3; 2;", "unknown frame no."},
        {"GEOMETRY; 0; 1; 1; 0;", "error in time_parm"},
        {head + "3; 2;", "num_parts = 3, max_parts = 2"},
        {head + "1; 2000000000;", "no number of max parts"},
        {head + "1; 1; 11;", "flag[i] > 10\n                      during part = 0"},
        {head + "1; 1; 0; 1; 3;", "error reading num_u_lines"},
        {head + "1; 1; 0; 3; 3; 0; -1;", "error reading num_v_sub"},
        {head + "1; 1; 0; 2000000000; 3; 2000000000; 0;", "too many points"},
        {head + "2; 2;" + square_part + "0; 3; 3; 0; 0; 0; x;",
         "v_min_t\n                      during part = 1"},
        {head + one_part + "karl;", "unknown weierstrass type"},
        {"EXPLICIT; 0; 1; 0; 0;" + one_part + "x; a;", "error in reading y coord.function"}};
    const int rulers = count(Function_Ruler), formulas = count(T_Fun);
    for (const auto &[text, complaint] : cases) {
        Minimal surface("catenoid", text);
        EXPECT_FALSE(surface.was_read) << text;
        EXPECT_TRUE(surface.said(complaint)) << surface.output;
        EXPECT_FALSE(surface.compute());
    }
    EXPECT_EQ(count(Function_Ruler), rulers);
    EXPECT_EQ(count(T_Fun), formulas);
}

TEST(Dedevez, ReportsWhatItCannotComputeAndLeavesTheFrameEmpty)
{
    const std::string from_zero = "0; 2; 2; 0; 0; 0; 1; 1; 2;";
    const std::string around_zero = "1; 1; 0; 2; 2; 0; 0; -1; 0; 2; 1;";
    const std::tuple<const char *, std::string, const char *> cases[] = {
        {"dummy", head + one_part + "KARL;", "no Weierstrass data"},
        {"schwarz", head + one_part + "KARL;", "no Weierstrass data"},
        {"catenoid", head + one_part + "HERMANN;", "no Weierstrass data"},
        {"catenoid", head + "0; 0; KARL;", "no parameter domain"},
        {"k_noid", head + one_part + "KARL;", "k_noid needs 1 integer and 0 double parameters"},
        {"k_enn_planar", "GEOMETRY; 0; 1; 1; 0; 1;" + around_zero + "KARL;", "does not converge"},
        {"catenoid", head + "2; 2;" + square_part + "0; 2; 2; 0; 0; 5; 0; 6; 1; KARL;",
         "wrong sequence of parts"},
        {"cat4noid",
         "DOMAIN; 0; 1; 0; 4; .5; .5; .5; 1; 3; 3;" + from_zero + from_zero + from_zero + "KARL;",
         "get_arg (cat_4noid): error in part number"}};
    for (const auto &[name, text, complaint] : cases) {
        Minimal surface(name, text);
        ASSERT_TRUE(surface.was_read) << surface.output;
        EXPECT_FALSE(surface.compute()) << text;
        EXPECT_TRUE(surface.said(complaint)) << surface.output;
        for (const Family &family : families)
            EXPECT_EQ(surface.grid(family.chain)->number_of_points, 0);
    }
}

TEST(Dedevez, NumbersItsPointsColumnByColumn)
{
    Minimal surface("plane", "DOMAIN; 0; 1; 0; 0; 2; 3;\n 0; 3; 2; 1; 2; 0; 0; 4; 3;\n"
                             "1; 2; 3; 2; 0; 0; 0; -3; 2; KARL;");
    EXPECT_TRUE(surface.said("get-weier-f: unknown surface"));
    ASSERT_TRUE(surface.compute()) << surface.output;
    const GEOM2D *grid = surface.grid(&DEDEVEZ::domain);
    EXPECT_EQ(grid->number_of_points, 18 + 14);
    EXPECT_EQ(surface.grid()->number_of_points, 0);
    EXPECT_TRUE(is_consistent(grid));
    EXPECT_EQ(points_of_line(lines_of(grid->hor)[1]), (std::vector{5, 6, 7, 8}));
    EXPECT_EQ(points_of_line(lines_of(grid->ver)[1]), (std::vector{3, 9, 8, 16, 15}));
    EXPECT_TRUE(is_near(point_at(grid, 10), {1, 1.5, 0}, 1e-9)) << "the first centre";
    EXPECT_TRUE(is_near(point_at(curve_at(grid, 7), 1), {-2, 2, 0}, 1e-9));

    RecordingDevice device;
    send(surface, "display");
    for (const Patch &patch : device.patches) EXPECT_GT(patch.area_vector()[2], 0) << "the flag";
    device.forget();
    send(surface, "lines-disp");
    ASSERT_EQ(device.patches.size(), 4u);
    EXPECT_EQ(device.patches[0].vertices.size(), 10u);
    EXPECT_NEAR(device.area(), 12 + 6, 1e-8);
}

TEST(Dedevez, ComputesWhatItsTaskNeeds)
{
    const std::tuple<const char *, int, const char *> cases[] = {
        {"schwarz", G_TASK_GEOMETRY, "DNGSC"}, {"schwarz", G_TASK_GAUSS, "DNG--"},
        {"schwarz", G_TASK_NEWTON, "DN---"},   {"enneper", G_TASK_NEWTON, "D----"},
        {"enneper", G_TASK_GEOMETRY, "D-GSC"}, {"enneper", G_TASK_CONJUGATE, "-----"}};
    for (const auto &[name, task, expected] : cases) {
        Minimal surface(name);
        ASSERT_TRUE(send(surface, "set-task", task) && surface.compute());
        std::string filled = "DNGSC";
        for (size_t k = 0; k < filled.size(); k++) {
            const GEOM2D *grid = surface.grid(families[k].chain);
            EXPECT_TRUE(!grid->number_of_points || is_consistent(grid));
            if (!grid->number_of_points) filled[k] = '-';
        }
        EXPECT_EQ(filled, expected) << name << " " << task;
        EXPECT_EQ(surface->task, task);
        send(surface, "set-task", G_TASK_GEOMETRY); // which takes what is there
        ASSERT_TRUE(send(surface, "compute-send"));
        EXPECT_EQ(surface.grid()->number_of_points,
                  surface.grid(&DEDEVEZ::gauss)->number_of_points);
    }
    Minimal formulas("graph", "EXPLICIT; 0; 1; 0; 1; 3;" + one_part + "x; y; a*x;");
    ASSERT_TRUE(formulas.compute());
    EXPECT_TRUE(formulas.said("please use Explicit"));
    EXPECT_TRUE(is_near(point_at(formulas.grid(), 1), {1, 0.5, 3}, 1e-9));
}

TEST(Dedevez, TwoSurfacesAndCopiesKeepTheirOwnData)
{
    const int grids = count(Geom2d);
    {
        Minimal costa("costa"), tower("k_tower");
        ASSERT_TRUE(tower.compute());
        const Vec3 last = point_at(tower.grid(), 1000);
        Minimal copy = send(tower, "hardcopy");
        ASSERT_TRUE(costa.compute() && copy.compute() && tower.compute());
        EXPECT_TRUE(is_near(point_at(tower.grid(), 1000), last));
        EXPECT_TRUE(is_near(point_at(copy.grid(), 1000), last, 1e-8));
        EXPECT_NE(copy->node, tower->node);
    }
    EXPECT_EQ(count(Geom2d), grids);
}

TEST(Newton, StaysOnItsSheet)
{
    const CURVE_FUNCTION p = [](COMPLEX z, COMPLEX w) -> COMPLEX { return w * w - z; };
    const CURVE_FUNCTION pw = [](COMPLEX, COMPLEX w) -> COMPLEX { return 2 * w; };
    Minimal surface("schwarz");
    surface->weier_poly = p;
    surface->weier_dwpoly = pw;
    surface->weier_dzpoly = nullptr;
    for (auto [from, w, to, expected] : {std::tuple(1., 1., 4., 14. / 3), {1., -1., 0., 2. / 3}}) {
        WEIER_NODE previous = {}, node = {};
        previous.z = {from, 0}, previous.w = {w, 0}, node.z = {to, 0};
        ASSERT_TRUE(send(surface, "compute-newton", &previous, &node));
        EXPECT_NEAR(integrate2(get_newton, previous.z, node.z).re, expected, 1e-6);
        EXPECT_NEAR(integrate(get_newton, previous.z, node.z).re, expected, 1e-4);
    }
    EXPECT_EQ(reported([=] { cnewton(g_CZERO, g_CZERO, g_CE, p, pw, nullptr); }),
              "dedevez newton: division by zero, dwf=0");
}

TEST(Dedevez, ShowsItsGaussCurvatureBetweenFrames)
{
    Minimal surface("catenoid", "GEOMETRY; 0; 2; 0; 0; 1; 1; 0; 2; 2; 0; 0; t; 0; 2; 1; KARL;");
    RecordingDevice device;
    auto at_first_point = [&](double time) {
        send(surface, "set-time", time);
        device.forget();
        printed(1, [&] { EXPECT_TRUE(send(surface, "gausscurv-disp")); });
        EXPECT_FALSE(device.patches.empty());
        auto *shown = reinterpret_cast<FE2D *>(surface->object->object);
        double value, corner[3] = {};
        corner[corner_with(shown->vertex[0], 0)] = 1;
        shown->f(shown, 0, corner, &value);
        return value;
    };
    ASSERT_TRUE(send(surface, "compute-video-send"));
    const double waist = -0.25, further_out = waist / std::pow(std::cosh(1), 4);
    EXPECT_NEAR(at_first_point(1), further_out, 1e-9);
    EXPECT_NEAR(at_first_point(0.5), (waist + further_out) / 2, 1e-9);
    EXPECT_NEAR(at_first_point(0), waist, 1e-9);
}

TEST(Dedevez, ComesBackFromFiles)
{
    Minimal surface("schwarz");
    const ScratchDirectory directory;
    ASSERT_TRUE(send(surface, "set-task", G_TASK_NEWTON) && surface.compute());
    ASSERT_TRUE(write_object("schwarz.gso", surface));
    DEDEVEZ *stored = nullptr;
    ASSERT_TRUE(read_object("schwarz.gso", &stored));
    Minimal read = Reply(stored);
    EXPECT_EQ(read->weier_type, WEIER_HERMANN);
    EXPECT_EQ(read->model, read->newton);
    EXPECT_EQ(read.grid(&DEDEVEZ::model)->number_of_points, 1090);
    EXPECT_FALSE(read.compute()) << "it has no domain";

    auto with_file = [](CLASS *isa, void *receiver, const char *message) {
        TEXTDEVICE *device = send(isa, "new-instance", "record");
        send(device, "set-stddev");
        const Reply result = send(receiver, message);
        send(device, "delete");
        return result;
    };
    ASSERT_TRUE(with_file(OutputFile, surface, "write"));
    const Minimal record = with_file(InputFile, Dedevez, "read");
    EXPECT_STREQ(record->name, "schwarz");
    EXPECT_EQ(record->num_of_frames, 1);
}

TEST(Lines, ArePrintedThroughASceneWithAnyObject)
{
    Minimal surface("enneper");
    ASSERT_TRUE(surface.compute());
    const ScratchDirectory directory;
    RecordingDevice screen;
    send(Scene, "add-method", "lines-disp", reinterpret_cast<ZL_CODE>(scene_lines_disp));
    send(Root, "add-method", "print-send", reinterpret_cast<ZL_CODE>(filelist_print_send));
    SCENE *scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", surface);
    MANAGER *manager = send(Manager, "get-stdmgr");
    FILELIST *list =
        send(FileList, "new-instance", "print-send", Root, "list", "*.eps", FILELIST_WRITE);
    ASSERT_TRUE(list);
    list->result = strcpy(list->choice, "lines.eps");
    INSTANCE *before = std::exchange(manager->current, reinterpret_cast<INSTANCE *>(scene));
    EXPECT_EQ(reported([&] { EXPECT_TRUE(send(Root, "print-send", list)); }), "");
    manager->current = before;
    EXPECT_GT(std::filesystem::file_size("lines.eps"), 10000u);
    EXPECT_TRUE(screen.patches.empty());
    EXPECT_EQ(static_cast<GRAPHICDEVICE *>(send(GraphicDevice, "get-stddev")), screen.dev);
    send(list, "delete");
    send(scene, "delete");
}

TEST(Lines, OfOtherObjectsAreTheirUsualDisplay)
{
    Minimal surface("enneper");
    ASSERT_TRUE(surface.compute());
    send(Triang1d, "add-method", "lines-disp", reinterpret_cast<ZL_CODE>(instance_lines_disp));
    TRIANG1D *polygon = send(lines_of(surface.grid()->hor)[1], "get-triang", nullptr);
    MANAGER *manager = send(Manager, "get-stdmgr");
    RecordingDevice device;
    for (const char *method : {"display", "lines-disp"}) { // the latter would come back here
        device.forget();
        send(manager, "set-display-method", method);
        EXPECT_EQ(printed(1, [&] { EXPECT_TRUE(send(polygon, "lines-disp")); }),
                  "instance_lines_disp\n");
        EXPECT_FALSE(device.lines.empty() && device.patches.empty()) << method;
    }
    send(manager, "set-display-method", "display");
    send(polygon, "delete");
}

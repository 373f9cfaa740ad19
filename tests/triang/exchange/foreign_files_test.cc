// NASTRAN and FEMLAB files.
#include <filesystem>
#include <fstream>
#include <sstream>

#include "objects.hh"
#include "scratch_directory.hh"
#include "triang/geometry.hh"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

class ForeignFiles : public testing::Test
{
protected:
    // What the user types after the file name.
    void answer(const std::string &more)
    {
        std::ofstream(answers) << path << "\n" << more << "\n";
        ASSERT_TRUE(freopen(answers.c_str(), "r", stdin));
    }
    std::string written(TRIANG2D *mesh, const char *method, const char *more = "")
    {
        answer(more);
        printed(1, [&] { EXPECT_TRUE(send(mesh, method)); });
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }
    INSTANCE *read(const std::string &text, void *receiver = Triang3d,
                   const char *method = "read-nastran")
    {
        std::ofstream(path) << text;
        answer(std::string(300, 'n'));
        INSTANCE *result;
        output = printed(1, [&] { result = send(receiver, method); });
        return result;
    }

    ScratchDirectory directory;
    const std::string path = "mesh", answers = "typed";
    std::string output;
};

const std::string grids = "GRID        1000              0.      0.      0.\n"
                          "GRID           7       0   1.5+1      0.      0.\n"
                          "GRID    20000000                   2.E-1        \n"
                          "GRID          12        0.000000 0.00000 2.00000\n"
                          "GRID          13              0.      0.    -1.0\n";
const std::string first = "CTETRA         1       1    1000       7 20000000      12\n";
const std::string second = "CTETRA         2       1    1000 20000000       7      13\n";

TEST_F(ForeignFiles, GiveSolids)
{
    Solid solid = (TRIANG3D *)read(grids + first + second);
    ASSERT_TRUE(*solid) << output;
    EXPECT_EQ(strlen(solid->name), 300u);
    EXPECT_NEAR(measure(solid), 15 * 0.2 * 3 / 6, 1e-12);
    EXPECT_TRUE(is_conforming(*solid));

    Owned<SCENE> scene = send(Scene, "new-instance", "first");
    const void *added = read(grids, *scene, "read-nastran-send");
    ASSERT_EQ(added, scene->next_scene);
    EXPECT_EQ(((TRIANG3D *)scene->next_scene->object)->number_of_points, 5);
}

TEST_F(ForeignFiles, AreRefusedWhenDamaged)
{
    const std::pair<std::string, const char *> cases[] = {
        {"$ comment\n" + grids, "First character($) in line 1 is not nastran-format"},
        {"GRAV    1\n", "but in this case: RAV    \n"},
        {grids + "CTRIA3  1 1 7 12 13\n", "'C' must be followed by 'TETRA'"},
        {grids.substr(0, 90), "line 2 is cut off"},
        {grids + first.substr(0, 40), "line 6 is cut off"},
        {grids + first + second.substr(0, second.size() - 2), "line 7 is cut off"},
        {grids + "CTETRA  1 1 7 12 13 -1\n", "names a grid that is not defined"},
        {grids + "CTETRA  1 1 7 12 13 99999999999\n", "damaged number"},
        {grids + "CTETRA  1 1 7 12 13 1000 5 6\n", "too many fields"},
        {"GRID          -1              0.      0.      0.\n", "damaged number"},
        {"GRID           1              0.     nan      0.\n", "damaged number"},
        {"GRID           1       3      0.      0.      0.\n", "coordinate system"}};
    for (const auto &[text, complaint] : cases) {
        EXPECT_EQ(read(text), nullptr) << complaint;
        EXPECT_NE(output.find(complaint), output.npos) << output;
    }
    EXPECT_EQ(count(Triang3d), 0);
    std::filesystem::remove(path);
    answer("name");
    EXPECT_EQ(reported([] { EXPECT_FALSE(send(Triang3d, "read-nastran")); }),
              "file may not be opened");
}

TEST_F(ForeignFiles, HoldSurfacesInEightColumns)
{
    Surface2d mesh = make_surface(
        {{12.5, 0.5, -1}, {123456789, -2e7, -1.5e200}, {0.000383, -0.00092388, 1e-9}}, {{0, 1, 2}});
    EXPECT_EQ(written(mesh, "write-nastran-send"),
              "GRID           1        12.50000 0.50000 -1.0000\n"
              "GRID           2        1.235E+8 -2.0E+7 -1.E200\n"
              "GRID           3        0.000383 -9.24-4 1.000-9\n"
              "CTRIA3         1      16       1       2       3\n");
    answer("");
    {
        const Surface2d sheet = make_sheet(20);
        const FullDisk full(2000);
        expect_refusal(*sheet, "write-nastran-send");
        EXPECT_EQ(std::filesystem::file_size(path), 196u);
    }
    mesh->x[0] = INFINITY;
    expect_refusal(*mesh, "write-nastran-send");
}

TEST_F(ForeignFiles, NumberTheEdgesForFemlab)
{
    Surface2d square = make_square();
    EXPECT_EQ(
        written(square, "write-femlab", "0.5"),
        "\n          PROGRAM 3D \n\nPOINTS\n   4\n"
        "   1  0.000000  0.000000  0.000000\n   2  1.000000  0.000000  0.000000\n"
        "   3  0.000000  1.000000  0.000000\n   4  1.000000  1.000000  0.000000\n"
        "\nMESH CONTROL\n   1\n   1   0.500000  1.0  1.0\n     1.0  0.0  0.0\n     0.0  1.0  0.0\n"
        "\nLINE SEGMENTS\n   5\n   1   2   0\n   2   3\n   2   2   0\n   3   1\n"
        "   3   2   0\n   1   2\n   4   2   0\n   4   3\n   5   2   0\n   2   4\n"
        "\nBOUNDARIES\n   2\n   1   3\n   3  1  2\n   2   3\n   5  4  1\n"
        "\nSURFACE\n   1   -3   3   1   1\n   1\n"
        "   1.000000  0.000000  0.000000  0.000000  1.000000  0.000000\n"
        "   0.000000  0.000000  0.000000\n"
        "\nSURFACE\n   2   -3   3   1   1\n   2\n"
        "   1.000000  1.000000  0.000000  0.000000  1.000000  0.000000\n"
        "   1.000000  0.000000  0.000000\n"
        "\nEND OF FILE\n");
}

} // namespace

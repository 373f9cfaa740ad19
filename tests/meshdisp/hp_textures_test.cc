// The textures of polynomials, read back texel by texel.
#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "zolpa/colorbar.h"
#include "zolpa/meshdisp.h"

using namespace zl;
using namespace zl::test;

namespace
{

struct Texture {
    int size;
    std::vector<unsigned char> texels;
};
std::vector<Texture> textures;

class HpDisplay : public DisplayDesk
{
protected:
    HpDisplay()
    {
        picture()->add_texture = [](int dimension, int n, int rows, int, int, int, int, int, void *,
                                    int, const void *data) {
            const auto *texels = static_cast<const unsigned char *>(data);
            textures.push_back({n, {texels, texels + n * (dimension == 1 ? 1 : rows)}});
            return int(textures.size());
        };
    }

    void switch_on(void *mesh, int degree)
    {
        draw(mesh, "isoline-disp", G_TEXTURE);
        set_control("hp disp", 1);
        draw(mesh, "isoline-disp", G_TEXTURE);
        set_control("p-deg", degree);
    }

    // How far the texels are from a function at most, in a bar from 0 to 1. Where the function
    // is no number they do not count.
    double error_against(const std::function<double(const double *)> &function)
    {
        double worst = picture().patches.empty();
        for (const Patch &patch : picture().patches) {
            const auto &[n, texels] = textures.at(patch.texture - 1);
            for (int a = 0; a < n; a++)
                for (int b = 0; a + b < n; b++) {
                    const double weights[] = {n - 1. - a - b, double(a), double(b)};
                    Vec3 point, texel;
                    for (int i = 0; i < 3; i++) {
                        point += patch.vertices[i].position * (weights[i] / (n - 1));
                        texel += patch.vertices[i].texture_coord * (weights[i] / (n - 1) * n);
                    }
                    const double shown = (texels[int(texel[1]) * n + int(texel[0])] + 0.5) / 256;
                    worst = std::max(worst, std::abs(shown - function(point)));
                }
        }
        return worst;
    }
};

constexpr double one_class = 1.0 / 256;

TEST_F(HpDisplay, ShowsAPolynomialExactlyInItsDegreeAndNotBelow)
{
    for (int degree = 1; degree <= 4; degree++) {
        auto polynomial = [=](const double *p) {
            return 0.6 * pow(0.8 * p[0] + 0.2 * p[1], degree) + 0.4 * pow(1 - p[1], degree);
        };
        ReferenceMesh square({.shape = degree % 2 ? triangles : quadrilaterals, .cells = 1});
        square.add_scalar("p", polynomial, {.degree = degree});
        switch_on(square.mesh, degree);
        draw(square.mesh, "isoline-disp", G_TEXTURE);
        EXPECT_NEAR(picture().area(), 1, 1e-12);
        EXPECT_LT(error_against(polynomial), one_class) << degree;
        if (degree == 1) continue;
        set_control("p-deg", degree - 1);
        draw(square.mesh, "isoline-disp", G_TEXTURE);
        EXPECT_GT(error_against(polynomial), one_class) << degree;
    }
}

TEST_F(HpDisplay, AnHpMeshHasTheDegreesOfItsElementsAndEdges)
{
    ReferenceMesh square({.shape = quadrilaterals, .cells = 1, .hp = true});
    auto cubic = [](const double *p) { return 0.5 * pow(p[0], 3) + 0.5 * p[1] * p[1]; };
    auto *function = reinterpret_cast<F_HPDATA2D *>(square.add_scalar("p", cubic, {.degree = 3}));
    switch_on(square.mesh, 4);
    draw(square.mesh, "isoline-disp", G_TEXTURE);
    EXPECT_FALSE(control_named("subsampling level"));
    EXPECT_LT(error_against(cubic), one_class);

    function->get_edge_estimate = [](HELEMENT2D *, int edge, double *, void *) { return +!edge; };
    draw(square.mesh, "isoline-disp", G_TEXTURE);
    EXPECT_LT(error_against([](auto p) { return p[1] == 0 ? p[0] / 2 : NAN; }), one_class);
    EXPECT_LT(error_against([&](auto p) { return p[0] == p[1] ? cubic(p) : NAN; }), one_class);

    function->hp_data = [](HELEMENT2D *, double *, void *) { return 0; };
    draw(square.mesh, "isoline-disp", G_TEXTURE);
    EXPECT_LT(error_against([](auto p) { return (p[0] + p[1]) / 2; }), one_class);
}

TEST_F(HpDisplay, TheTextureFollowsTheSizeOnTheScreen)
{
    struct {
        double low, high, texels_per_pixel;
        int size;
    } const cases[] = {{0, 1, 0.1, 64}, {0, 0.01, 0.1, 2}, {-1, 1, 1, 256}, {-30, -20, 0.1, 0}};
    for (const auto &[low, high, texels_per_pixel, size] : cases) {
        ReferenceMesh square({.cells = 1, .low = low, .high = high});
        square.add_scalar("odd", [](const double *p) { return p[0] ? 1 / p[1] : NAN; });
        switch_on(square.mesh, 2);
        set_control("Texel per Pixel", texels_per_pixel);
        draw(square.mesh, "isoline-disp", G_TEXTURE);
        ASSERT_EQ(picture().patches.size(), size ? 2u : 0u);
        for (const Patch &patch : picture().patches)
            EXPECT_EQ(textures.at(patch.texture - 1).size, size);
    }
}

TEST(HpBasis, IsOneAtItsOwnNodeAndZeroAtTheOthers)
{
    for (const auto &[degree, functions] : {std::pair(1, 1), {2, 2}, {3, 3}, {4, 4}}) {
        const std::string report = printed(1, [degree = degree] { fe_func_test(degree); });
        const auto count = [&](const char *text) {
            int found = 0;
            for (size_t at = 0; (at = report.find(text, at)) != report.npos; at++) found++;
            return found;
        };
        EXPECT_EQ(count("): 1.000000\n"), functions);
        EXPECT_EQ(count(" is 0.000000\n") + count(" is -0.000000\n"),
                  functions * ((degree + 1) * (degree + 2) / 2 - 1));
    }
}

} // namespace

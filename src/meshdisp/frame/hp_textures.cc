// The textures of polynomials on triangles.
//
// A Lagrange basis function is a product of three factors, one for each barycentric coordinate. So
// only these are sampled, once for each degree and size of texture.
#include "meshdisp/frame/hp_textures.hh"

#include <cstdio>

#include "colorbar/color_map.hh"
#include "zolpa/devices/texture.h"
#include "zolpa/meshdisp.h"

namespace zl::display
{

double lagrange_factor(int degree, int k, double t)
{
    double product = 1;
    for (int i = 0; i < k; i++) product *= (degree * t - i) / (i + 1);
    return product;
}

double fe_func(int degree, int k, int j, double x, double y)
{
    return lagrange_factor(degree, k, x) * lagrange_factor(degree, j, y) *
           lagrange_factor(degree, degree - k - j, 1 - x - y);
}

// ---- controls

Control HpTextures::box(double width)
{
    return checkbox("hp disp", hp_mode, width).when(in_texture_mode);
}

Control HpTextures::degree_ruler()
{
    return ruler("p-deg", p_deg, {.min = 1, .max = NodeValues::highest_degree})
        .when([this](const Frame &frame) { return is_on(frame); });
}

Control HpTextures::texel_ruler()
{
    return ruler("Texel per Pixel", tex_per_pix, {.min = 0.1, .max = 1, .step = 0.05})
        .when([this](const Frame &frame) { return is_on(frame); });
}

// ---- what lasts from frame to frame

void HpTextures::extend(int wanted_degree, int wanted_level)
{
    if (wanted_degree <= sampled_degree && wanted_level <= sampled_level) return;
    sampled_degree = std::max(sampled_degree, wanted_degree);
    sampled_level = std::max(sampled_level, wanted_level);
    for (int degree = 1; degree <= sampled_degree; degree++)
        for (int level = 1; level <= sampled_level; level++) {
            std::vector<double> &samples = factors[degree][level];
            const int n = 1 << level;
            for (int i = int(samples.size()); i < (degree + 1) * n; i++)
                samples.push_back(lagrange_factor(degree, i / n, double(i % n) / (n - 1)));
        }
    texels.resize(size_t(1) << 2 * sampled_level);
    printf("extend hp-text.data: texture_size: %d   max-p-deg: %d\n", 1 << sampled_level,
           sampled_degree);
}

void HpTextures::remove()
{
    if (!sampled_degree) return;
    for (auto &levels : factors)
        for (std::vector<double> &samples : levels) samples = std::vector<double>();
    texels = std::vector<unsigned char>();
    sampled_degree = sampled_level = 0;
    printf("hp-texture-data removed\n");
}

void HpTextures::update_colors()
{
    const ColorMap colors(bar);
    const auto before = color_list;
    for (size_t i = 0; i < color_list.size(); i++) {
        const double fraction = (double(i) + 0.5) / double(color_list.size());
        colors.color(bar->min + (bar->max - bar->min) * fraction, color_list[i].data());
        color_list[i][3] = 1;
    }
    if (color_list != before) printf("colorlist updated:\n");
}

bool HpTextures::start(const Frame &frame, bool lit)
{
    if (!is_on(frame) || !frame.colorbar) {
        remove();
        return false;
    }
    dev = frame.dev;
    bar = frame.colorbar;
    is_lit = lit;
    get(dev, G_RESOLUTION, resolution);
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, matrix_pvm);
    extend(degree(), first_level);
    update_colors();
    return true;
}

// ---- one triangle

int HpTextures::calc_text_size(Corners triangle) const
{
    Vec3 seen[3];
    int behind_the_eye = 0;
    for (int i = 0; i < 3; i++) {
        const double w = dot(matrix_pvm[3], triangle[i]) + matrix_pvm[3][3];
        g_matrix44_mult_vec3_1(seen[i], matrix_pvm, triangle[i]);
        seen[i] = seen[i] / w;
        behind_the_eye += w <= 0;
    }
    if (behind_the_eye) return behind_the_eye == 3 ? 0 : finest_level;
    for (int axis : {0, 1})
        for (double side : {-1, 1})
            if (std::ranges::all_of(seen, [=](const Vec3 &p) { return side * p[axis] > 1; }))
                return 0;
    double pixels = 0;
    for (int i = 0; i < 3; i++) {
        const Vec3 edge = seen[i] - seen[(i + 1) % 3];
        const double length = std::hypot(resolution[0] * edge[0], resolution[1] * edge[1]) / 2;
        pixels = std::max(pixels, std::trunc(length));
    }
    int level = 1;
    while (level < 30 && (1 << level) < std::trunc(pixels * tex_per_pix)) level++;
    return level;
}

// Row p runs parallel to the side from corner 0 to corner 2, and ends on the side opposite corner
// 0.
void HpTextures::fill_texels(const NodeValues &nodes, int level)
{
    const int n = 1 << level, degree = nodes.degree;
    const double *factor = factors[degree][level].data();
    const double classes_per_value = double(color_list.size()) / (bar->max - bar->min);
    for (int p = 0; p < n; p++) {
        const int last = n - 1 - p;
        double values[1 << finest_level];
        std::fill_n(values, last + 1, 0);
        for (int a = 0; a <= degree; a++)
            for (int b = 0; a + b <= degree; b++) {
                const double weight = (nodes.value[a][b] - bar->min) * factor[a * n + p];
                const double *along = factor + b * n, *back = factor + (degree - a - b) * n + last;
                for (int q = 0; q <= last; q++) values[q] += weight * along[q] * back[-q];
            }
        unsigned char *row = &texels[size_t(p) * n];
        for (int q = 0; q <= last; q++) {
            const double index = values[q] * classes_per_value;
            row[q] = index > 0 ? (unsigned char)std::min(index, 255.0) : 0;
        }
        // The filter reads beyond the diagonal.
        std::fill(row + last + 1, row + n, row[last]);
    }
}

void HpTextures::draw_triangle(Corners corners, const NodeValues &nodes, const Vec3 &normal)
{
    int level = calc_text_size(corners);
    if (!level) return;
    if (level > finest_level) {
        printf("required texture-size %d not available: decrease tex/pix\n", 1 << level);
        level = finest_level;
    }
    extend(nodes.degree, level);
    fill_texels(nodes, level);

    const int n = 1 << level;
    const int texture = dev->add_texture(2, n, n, 1, 0, 4, G_COLOR_INDEX, G_TEXTURE_UNSIGNED_CHAR,
                                         this, TEXTURE_USES_LISTS, texels.data());
    if (texture <= 0) {
        const ColorMap colors(bar);
        VEC3 at_corners[3];
        for (int i = 0; i < 3; i++)
            colors.color(nodes.value[i == 1 ? nodes.degree : 0][i == 2 ? nodes.degree : 0],
                         at_corners[i]);
        return draw_colored_patch(dev, corners, at_corners);
    }
    dev->texture_colormap(texture, int(color_list.size()), G_TEXTURE_DOUBLE, color_list.data());
    g_texture_set_attribute(dev, G_TEXTURE_MODE, texture,
                            is_lit ? G_TEXTURE_MODULATE_MODE : G_TEXTURE_DECAL_MODE);
    for (int wrap : {G_TEXTURE_WRAP_X, G_TEXTURE_WRAP_Y})
        g_texture_set_attribute(dev, wrap, texture, G_TEXTURE_CLAMP);
    for (int filter : {G_TEXTURE_MIN_FILTER, G_TEXTURE_MAG_FILTER})
        g_texture_set_attribute(dev, filter, texture, G_TEXTURE_LINEAR_MODE);
    if (!dev->begin_texture(texture)) dev->set_texture_data(texture, texels.data());

    // The corners lie in the middle of their texels.
    const double near = 0.5 / n, far = 1 - near;
    const VEC3 coordinates[3] = {{near, near, 0}, {near, far, 0}, {far, near, 0}};
    dev->begin_patch();
    dev->patch_normal(is_lit ? normal : Vec3(0, 0, 1));
    for (int i = 0; i < 3; i++) {
        dev->texture_coord(coordinates[i]);
        dev->patch_vertex(corners[i]);
    }
    dev->end_patch();
    dev->end_texture();
    dev->remove_texture(texture);
}

} // namespace zl::display

// The nodes (k, j) stand for all: the others follow by exchanging corners of the triangle.
void fe_func_test(int degree)
{
    if (degree < 1 || degree > zl::display::NodeValues::highest_degree) return;
    for (const bool at_own_node : {true, false}) {
        at_own_node ? printf("fe-test deg %d in reference nodes:\n", degree)
                    : printf("fe-test in other nodes:\n");
        for (int j = 0; j <= degree / 3; j++)
            for (int k = j; 2 * k <= degree - j; k++)
                for (int a = 0; a <= degree; a++)
                    for (int b = 0; a + b <= degree; b++) {
                        if ((a == k && b == j) != at_own_node) continue;
                        const double value = zl::display::fe_func(degree, k, j, double(a) / degree,
                                                                  double(b) / degree);
                        printf("function (%d,%d)", k, j);
                        at_own_node ? printf(": %lf\n", value)
                                    : printf(" in (%d,%d) is %lf\n", a, b, value);
                    }
    }
}

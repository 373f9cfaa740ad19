// The vector functions in inner loops, against the same arithmetic written out by hand.
#include <cmath>
#include <vector>

#include "measure.hh"
#include "zolpa.h"

namespace
{

struct Point {
    VEC3 at;
};

template <class Work> double seconds_each(std::vector<Point> &points, Work work)
{
    const double all = least_seconds(300, [&] {
        for (Point &point : points) work(point.at);
    });
    return all / double(points.size());
}

void compare(const char *what, double ours, double by_hand)
{
    print_ratio(what, {ours, by_hand}, "by hand", {1.2, 2});
}

} // namespace

int main()
{
    std::vector<Point> points(10000);
    for (size_t i = 0; i < points.size(); i++)
        for (int k = 0; k < 3; k++) points[i].at[k] = std::sin(i + k) + 2;
    const VEC3 centre = {1, 2, 3};
    double sum = 0;
    const VEC3 axis[2] = {{0, 0, 0}, {1, 1, 1}};
    MATRIX44 m;
    g_line_rotate(axis, 0.1, m);

    compare("distance", seconds_each(points, [&](VEC3 p) { sum += g_vec3_dist(p, centre); }),
            seconds_each(points, [&](VEC3 p) {
                double x = p[0] - centre[0], y = p[1] - centre[1], z = p[2] - centre[2];
                sum += std::sqrt(x * x + y * y + z * z);
            }));
    compare("transform", seconds_each(points, [&](VEC3 p) { g_matrix44_mult_vec3_1(p, m, p); }),
            seconds_each(points, [&](VEC3 p) {
                double x = p[0], y = p[1], z = p[2];
                p[0] = m[0][0] * x + m[0][1] * y + m[0][2] * z + m[0][3];
                p[1] = m[1][0] * x + m[1][1] * y + m[1][2] * z + m[1][3];
                p[2] = m[2][0] * x + m[2][1] * y + m[2][2] * z + m[2][3];
            }));
    compare("project", seconds_each(points, [&](VEC3 p) { g_matrix44_mult_vec3(m, p); }),
            seconds_each(points, [&](VEC3 p) {
                double x = p[0], y = p[1], z = p[2];
                double w = m[3][0] * x + m[3][1] * y + m[3][2] * z + m[3][3];
                p[0] = (m[0][0] * x + m[0][1] * y + m[0][2] * z + m[0][3]) / w;
                p[1] = (m[1][0] * x + m[1][1] * y + m[1][2] * z + m[1][3]) / w;
                p[2] = (m[2][0] * x + m[2][1] * y + m[2][2] * z + m[2][3]) / w;
            }));
    compare("normalise", seconds_each(points, [&](VEC3 p) { g_vec3_normalize(p); }),
            seconds_each(points, [&](VEC3 p) {
                double length = std::sqrt(p[0] * p[0] + p[1] * p[1] + p[2] * p[2]);
                p[0] /= length;
                p[1] /= length;
                p[2] /= length;
            }));
    MATRIX44 a, b, by_hand;
    g_matrix44_assign(m, a);
    g_matrix44_assign(m, b);
    compare("product", seconds_each(points, [&](VEC3) { g_matrix44_mult(a, a, m); }),
            seconds_each(points, [&](VEC3) {
                for (int i = 0; i < 4; i++)
                    for (int j = 0; j < 4; j++) {
                        by_hand[i][j] = 0;
                        for (int k = 0; k < 4; k++) by_hand[i][j] += b[i][k] * m[k][j];
                    }
                g_matrix44_assign(by_hand, b);
            }));
    return sum + a[0][0] + b[0][0] > 0 ? 0 : 1;
}

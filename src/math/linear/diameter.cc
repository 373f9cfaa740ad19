// Each point looks for a farther one only in those boxes that reach beyond the largest distance so
// far, which is known nearly from the start.
#include "math/linear/diameter.hh"

#include <algorithm>

using namespace zl;

namespace
{

constexpr int points_of_leaf = 8;

double square(const Vec3 &v)
{
    return dot(v, v);
}

class PointBoxes
{
public:
    PointBoxes(std::vector<Vec3> &points, double slack)
        : points(points), margin((1 + slack) * (1 + slack))
    {
        add(0, int(points.size()));
    }

    // Raises `largest`, the square of a distance, when a point is farther away from this one.
    void raise(double &largest, const Vec3 &from, int index = 0) const
    {
        const Part &part = parts[index];
        Vec3 reach;
        for (int k = 0; k < 3; k++)
            reach[k] = std::max(part.box.max[k] - from[k], from[k] - part.box.min[k]);
        if (!(square(reach) > margin * largest)) return;
        if (part.second) {
            raise(largest, from, index + 1);
            return raise(largest, from, part.second);
        }
        for (int i = part.begin; i < part.end; i++)
            largest = std::max(largest, square(points[i] - from));
    }

private:
    struct Part {
        Box box;
        int begin, end;
        int second; // half; the first one follows its whole. 0 for a leaf
    };

    int add(int begin, int end)
    {
        const int index = int(parts.size());
        Part part = {{}, begin, end, 0};
        for (int i = begin; i < end; i++) part.box.add(points[i]);
        parts.push_back(part);
        if (end - begin <= points_of_leaf) return index;
        const Vec3 size = part.box.size();
        const int axis = int(std::max_element(size.v, size.v + 3) - size.v);
        const int middle = (begin + end) / 2;
        std::nth_element(points.begin() + begin, points.begin() + middle, points.begin() + end,
                         [=](const Vec3 &a, const Vec3 &b) { return a[axis] < b[axis]; });
        add(begin, middle);
        const int second = add(middle, end);
        parts[index].second = second;
        return index;
    }

    std::vector<Vec3> &points;
    const double margin;
    std::vector<Part> parts;
};

} // namespace

double zl::diameter_of(std::vector<Vec3> points, double slack)
{
    if (points.empty()) return 0;
    const PointBoxes boxes(points, slack);
    double largest = 0;
    for (const Vec3 &point : points) boxes.raise(largest, point);
    return std::sqrt(largest);
}

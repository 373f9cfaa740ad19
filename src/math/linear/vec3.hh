// Vec3: a VEC3 that can be copied, added and scaled, for geometry written in C++. It can be passed
// wherever a VEC3 is expected, and made from one.
//
//     Vec3 middle = (Vec3(a) + b) / 2;
//     dev->patch_vertex(middle);
#pragma once

#include <cmath>

#include "zolpa/kernel/types.h"

namespace zl
{

struct Vec3 {
    VEC3 v = {0, 0, 0};

    constexpr Vec3() = default;
    constexpr Vec3(double x, double y, double z) : v{x, y, z} {}
    constexpr Vec3(const double *from) : v{from[0], from[1], from[2]} {}

    constexpr void copy_to(VEC3 out) const
    {
        for (int i = 0; i < 3; i++) out[i] = v[i];
    }
    constexpr operator const double *() const { return v; }
    constexpr operator double *() { return v; }
    constexpr double operator[](int i) const { return v[i]; }
    constexpr double &operator[](int i) { return v[i]; }
    constexpr bool operator==(const Vec3 &) const = default;

    constexpr Vec3 operator-() const { return {-v[0], -v[1], -v[2]}; }
    constexpr Vec3 &operator+=(const Vec3 &b) { return *this = *this + b; }
    constexpr Vec3 &operator*=(double s) { return *this = *this * s; }
    friend constexpr Vec3 operator+(const Vec3 &a, const Vec3 &b)
    {
        return {a.v[0] + b.v[0], a.v[1] + b.v[1], a.v[2] + b.v[2]};
    }
    friend constexpr Vec3 operator-(const Vec3 &a, const Vec3 &b) { return a + -b; }
    // With these, a VEC3 can stand on one side.
    friend constexpr Vec3 operator+(const Vec3 &a, const double *b) { return a + Vec3(b); }
    friend constexpr Vec3 operator-(const Vec3 &a, const double *b) { return a - Vec3(b); }
    friend constexpr Vec3 operator-(const double *a, const Vec3 &b) { return Vec3(a) - b; }
    friend constexpr Vec3 operator*(const Vec3 &a, double s)
    {
        return {a.v[0] * s, a.v[1] * s, a.v[2] * s};
    }
    friend constexpr Vec3 operator*(double s, const Vec3 &a) { return a * s; }
    friend constexpr Vec3 operator/(const Vec3 &a, double s)
    {
        return {a.v[0] / s, a.v[1] / s, a.v[2] / s};
    }
};

constexpr double dot(const Vec3 &a, const Vec3 &b)
{
    return a.v[0] * b.v[0] + a.v[1] * b.v[1] + a.v[2] * b.v[2];
}
constexpr Vec3 cross(const Vec3 &a, const Vec3 &b)
{
    return {a.v[1] * b.v[2] - a.v[2] * b.v[1], a.v[2] * b.v[0] - a.v[0] * b.v[2],
            a.v[0] * b.v[1] - a.v[1] * b.v[0]};
}
inline double length(const Vec3 &a)
{
    return std::sqrt(dot(a, a));
}
// a scaled to length 1; the zero vector stays as it is.
inline Vec3 unit(const Vec3 &a)
{
    double l = length(a);
    return l > 0 ? a / l : a;
}

} // namespace zl

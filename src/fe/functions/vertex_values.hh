// Finite-element functions whose data are their values at the points: fe2d_function and
// fe3d_function. The library knows this layout, and carries such values along when points change.
#pragma once

#include <algorithm>
#include <climits>
#include <span>

#include "triang/storage/point_data.hh"
#include "triang/storage/storage.hh"
#include "zolpa/fe/functions.h"

namespace zl::fe
{

// Whether the function reads nothing but the object's data.
template <class Fe> bool reads_own_data(const Fe *function)
{
    const auto f = reinterpret_cast<ZL_CODE>(function->f);
    return f == reinterpret_cast<ZL_CODE>(fe2d_function) ||
           f == reinterpret_cast<ZL_CODE>(fe3d_function);
}

// The values of any record that begins as FE2D or FE3D. All operations do nothing when its function
// is another one.
template <class Fe> class VertexValues
{
public:
    explicit VertexValues(Fe *function) : VertexValues(function, function->number_of_points) {}
    // With values for so many of its points.
    VertexValues(Fe *function, int points) : function(function)
    {
        if (reads_own_data(function) && function->data && function->size_of_data >= bytes(points))
            dimension = std::max(function->dimension_of_value, 0);
    }
    explicit operator bool() const { return dimension > 0; }
    int components() const { return dimension; }

    double *at(int point) const
    {
        return static_cast<double *>(function->data) + long(point) * dimension;
    }

    // Makes room for as many points as the mesh has room for.
    bool grow()
    {
        const long size = bytes(function->max_number_of_points);
        if (!dimension || size <= function->size_of_data) return true;
        if (size > INT_MAX) return false;
        g_xdr_forget_array(function->data);
        void *larger = g_mem_realloc(function->data, function->size_of_data, size);
        if (!larger) return false;
        memset(static_cast<char *>(larger) + function->size_of_data, 0,
               size - function->size_of_data);
        function->data = larger;
        function->size_of_data = int(size);
        return true;
    }

    // The point lies at the fraction t of the way from a to b.
    void mix(int point, int a, int b, double t = 0.5) const
    {
        for (int i = 0; i < dimension; i++) at(point)[i] = (1 - t) * at(a)[i] + t * at(b)[i];
    }
    void set_sum(int point, std::span<const triang::Share> shares) const
    {
        for (int i = 0; i < dimension; i++) {
            double sum = 0;
            for (const auto &[other, weight] : shares) sum += weight * at(other)[i];
            at(point)[i] = sum;
        }
    }
    void move(int from, int to) const
    {
        if (dimension) std::copy_n(at(from), dimension, at(to));
    }

private:
    long bytes(int points) const
    {
        return std::min<long>(long(points) * function->dimension_of_value, INT_MAX) *
               long(sizeof(double));
    }

    Fe *function;
    int dimension = 0;
};

template <class Fe> void free_data(Fe *function)
{
    if (function->data && function->size_of_data) {
        g_xdr_forget_array(function->data);
        g_mem_free(function->data, function->size_of_data);
    }
    function->data = nullptr;
    function->size_of_data = 0;
}

} // namespace zl::fe

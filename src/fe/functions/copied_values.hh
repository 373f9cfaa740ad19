// How a function goes along with its mesh: into copies and files, and when the mesh changes.
//
// The functions of the library are linear between their values at the points. These lie in the data
// of the object, in an array of the client, or in other objects; a copy has them as data of its
// own. What the function of a client needs, only he knows.
#pragma once

#include <vector>

#include "fe/functions/vertex_values.hh"

namespace zl::fe
{

// The library's functions that ask others stand in files of their own: whether the object has one,
// and knows all that it asks.
bool mixes_known_functions(const FE2D *function);
bool mixes_known_functions(const FE3D *function);
bool sweeps_known_function(const FE3D *function);
bool reads_grid(const FE3D *function);

inline bool asks_known_functions(const FE2D *function)
{
    return mixes_known_functions(function);
}
inline bool asks_known_functions(const FE3D *function)
{
    return mixes_known_functions(function) || sweeps_known_function(function) ||
           reads_grid(function);
}

template <class Fe> bool is_known(const Fe *function)
{
    return reads_own_data(function) || asks_known_functions(function);
}

// Those of the function, point after point. Without data each point gets the value of the last
// element that it belongs to, or else 0.
template <class Fe> std::vector<double> values_at_points(Fe *function, int points)
{
    const int dimension = std::max(function->dimension_of_value, 0);
    if (const VertexValues own{function, points}; own) return {own.at(0), own.at(points)};
    std::vector<double> values(size_t(points) * dimension);
    if (values.empty() || !function->f || !triang::has_sound_corners(function)) return values;
    std::vector<bool> is_done(points);
    for (int e = function->number_of_elements - 1; e >= 0; e--)
        for (int corner = triang::corner_count<Fe> - 1; corner >= 0; corner--) {
            const int point = function->vertex[e][corner];
            if (point >= points || is_done[point]) continue;
            is_done[point] = true;
            VEC4 coordinates = {};
            coordinates[corner] = 1;
            function->f(function, e, coordinates, &values[size_t(point) * dimension]);
        }
    return values;
}
template <class Fe> std::vector<double> values_at_points(Fe *function)
{
    return values_at_points(function, function->number_of_points);
}

// These answer false when there is no memory.

template <class Fe> bool copy_data(const void *data, long size, Fe *to)
{
    free_data(to);
    if (!data || size < 1) return true;
    to->data = size <= INT_MAX ? g_mem_alloc(size) : nullptr;
    if (!to->data) return error("can't allocate memory for function data");
    to->size_of_data = int(size);
    memcpy(to->data, data, size);
    return true;
}

inline void read_own_data(FE2D *function)
{
    function->f = fe2d_function;
}
inline void read_own_data(FE3D *function)
{
    function->f = fe3d_function;
}

// Makes values at the points the data of the function.
template <class Fe> bool store_values(const std::vector<double> &values, Fe *function)
{
    read_own_data(function);
    return copy_data(values.data(), values.size() * sizeof(double), function);
}

// Gives a copy of the mesh, with its dimension set, the function and what belongs to it.
template <class Fe> bool copy_function(Fe *from, Fe *copy)
{
    if (asks_known_functions(from)) return store_values(values_at_points(from), copy);
    copy->f = from->f;
    return copy_data(from->data, from->size_of_data, copy);
}

// Before the mesh changes, or goes on without those whose functions are asked.
template <class Fe> bool own_values(Fe *function)
{
    return !asks_known_functions(function) || store_values(values_at_points(function), function);
}

// A file has the data and not the function. It is known when the data are values at the points, or
// at all those that there is room for.
template <class Fe> bool has_values_at_points(const Fe *function)
{
    auto is_for = [&](long points) {
        return function->size_of_data ==
               points * function->dimension_of_value * long(sizeof(double));
    };
    return function->data && function->dimension_of_value > 0 &&
           (is_for(function->number_of_points) || is_for(function->max_number_of_points));
}

} // namespace zl::fe

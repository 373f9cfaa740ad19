// The point arrays of polygons and meshes.
#include "triang/storage/storage.hh"

#include "kernel/system/text.hh"

using namespace zl;

bool zl::triang::resize_points(TRIANG1D *t, int maximum, bool planar, const char *complaint)
{
    const int number = t->number_of_points, old_maximum = t->max_number_of_points;
    if (maximum == old_maximum || maximum < number) return true;
    double **arrays[] = {&t->x, &t->y, &t->z};
    for (int i = 0; i < (planar ? 2 : 3); i++) {
        if (resize_array(*arrays[i], number, old_maximum, maximum)) continue;
        const Report message(complaint, "xyz"[i]);
        while (i-- > 0) resize_array(*arrays[i], number, maximum, old_maximum);
        return error(message);
    }
    // Who fills x and y alone gets a mesh in the plane.
    if (maximum > old_maximum)
        for (double *array : {t->x, t->y, t->z})
            if (array) std::fill(array + number, array + maximum, 0);
    t->max_number_of_points = maximum;
    return true;
}

void zl::triang::free_points(TRIANG1D *t)
{
    for (double **array : {&t->x, &t->y, &t->z}) free_array(*array, t->max_number_of_points);
    t->number_of_points = t->max_number_of_points = 0;
}

bool zl::triang::copy_points(const TRIANG1D *from, TRIANG1D *to)
{
    const int number = from->number_of_points, maximum = to->max_number_of_points;
    if (!has_places(from) || !has_places(to, number)) return false;
    if (!from->z) free_array(to->z, maximum);
    if (from->z && !to->z && !resize_array(to->z, 0, 0, maximum)) return false;
    to->number_of_points = number;
    std::copy_n(from->x, number, to->x);
    std::copy_n(from->y, number, to->y);
    if (from->z) std::copy_n(from->z, number, to->z);
    return true;
}

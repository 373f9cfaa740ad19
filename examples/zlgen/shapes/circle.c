/* Circles. */
#include "constants.h"
#include "zolpa.h"

double circle_area(double radius)
{
    return PI * radius * radius;
}

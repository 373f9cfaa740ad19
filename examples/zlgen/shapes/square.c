/* Squares. */
#include "zolpa.h"

double square_area(double side)
{
    return side * side;
}

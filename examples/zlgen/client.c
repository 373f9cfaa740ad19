/* A client of the small library: it knows only the global header. */
#include "zolpa.h"
#include <stdio.h>

int main(void)
{
    printf("version %s, %d classes: areas %.2f and %.2f\n", G_VERSION_ID, number_of_classes,
           circle_area(1), square_area(2));
    return 0;
}

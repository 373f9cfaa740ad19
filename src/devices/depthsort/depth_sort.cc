// STAND-IN. Drawing a recorded frame from back to front. Nothing is recorded yet: there is nothing
// to draw.
#include "devices/depthsort/depth_record.hh"

void g_patch_depthsort(int, int) {}

// Depth cueing for devices that draw lines by themselves.
#include <cstdio>

#include "devices/common/attribute_table.hh"

double g_calc_depthcue(double z, const DEPTHCUE_TYPE *cue)
{
    if (z > cue->far_bound) return 1;
    if (z < cue->near_bound) return cue->minimum;
    double share = (z - cue->near_bound) / (cue->far_bound - cue->near_bound);
    return cue->minimum + share * (1 - cue->minimum);
}

void zl::keep_in_range(const char *name, DEPTHCUE_TYPE &cue)
{
    if (cue.near_bound >= -1 && cue.far_bound <= 1 && cue.far_bound > cue.near_bound &&
        cue.minimum >= 0 && cue.minimum <= 1)
        return;
    fprintf(stderr, "%s: depthcue values out of range, using default\n", name);
    cue = {cue.type, -1.0, 1.0, 0.1};
}

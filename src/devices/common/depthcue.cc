// Depth cueing for devices that draw lines by themselves.
#include "zolpa/devices/graphicdev.h"

double g_calc_depthcue(double z, const DEPTHCUE_TYPE *cue)
{
    if (z > cue->far_bound) return 1;
    if (z < cue->near_bound) return cue->minimum;
    double share = (z - cue->near_bound) / (cue->far_bound - cue->near_bound);
    return cue->minimum + share * (1 - cue->minimum);
}

// What all clip displays of tetrahedra share: the user's planes, and the scales of what is drawn on
// them.
#pragma once

#include "meshdisp/frame/frame.hh"
#include "zolpa/fe/clip.h"

namespace zl::fe
{

extern CLIP_ISOLINE_SCALE scal_isoline;
extern CLIP_VECT_SCALE scal_vect;

// The surface that was shown last, for "fix-clip-send". There is none at first.
extern CLIP_FUNCTION current_funct;
extern void *current_parm;

// From now on the user can add planes to the list, and take them away.
void set_up_planes();

// The clipping mode, as the receiver of a display tells it.
int clipping_mode(const display::Frame &frame);

// The end of a display: cuts the receiver with the planes of that mode, and shows their rulers.
void *clip_with_planes(display::Frame &frame, CLIP_CALLBACK callback, void *data);

} // namespace zl::fe

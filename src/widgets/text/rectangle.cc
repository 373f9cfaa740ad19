// Rectangle, an item that shows a colour as a pressed-in field.
#include "widgets/face.hh"
#include "zolpa/widgets/texts.h"

using namespace zl;

ZL_CLASS(Rectangle, Item, ITEM);

extern "C" void *rectangle_draw()
{
    ZL_RECEIVER(ITEM);
    Face face(self);
    if (face) face.draw(Bevel::sunken);
    return self.done();
}
ZL_METHOD(Rectangle, "draw", rectangle_draw, 0);

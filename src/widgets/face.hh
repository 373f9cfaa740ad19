// What a widget draws itself with: its rectangle on the screen, the device, the size of a pixel and
// its colours. Only draw methods may make one.
//
//     Face face(as_item(self));
//     if (face) face.draw(face.active ? Bevel::raised : Bevel::flat, "label");
#pragma once

#include "manager/items/members.hh"

namespace zl
{

enum class Bevel { flat, raised, sunken };

struct Face {
    CONTROLDEVICE *device = nullptr; // NULL when there is nothing to draw
    double u = 0;                    // the size of a pixel
    double left = 0, bottom = 0, right = 0, top = 0;
    bool active = false; // neither the item nor a group around it is switched off
    int color = 0;
    int text_color = 0;
    int background = 0;

    explicit Face(ITEM *item);
    explicit operator bool() const { return device; }

    // The same face, smaller by some pixels on every side.
    Face inset(double pixels) const;

    // The bevelled face with a label in the middle.
    void draw(Bevel bevel, const char *label = nullptr) const;

    // Text in the item's colour; the alignments are those of g_print_label.
    void print(const char *text, int horizontal = 0, int vertical = 0) const;
};

} // namespace zl

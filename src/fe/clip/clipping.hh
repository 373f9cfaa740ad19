// A running "clip" of a tetrahedral mesh, as the callbacks that draw its sections see it.
#pragma once

#include <memory>

#include "fe/clip/tetrahedra.hh"
#include "meshdisp/frame/frame.hh"

namespace zl::fe
{

class Clipping : public display::FrameOf<TRIANG3D>
{
public:
    explicit Clipping(COLORBAR *bar);
    ~Clipping();

    static inline Clipping *running;

    // Callbacks are called for one section at a time. What they prepare for all of them, such as
    // the state of the device, is a painter: it is made of (clipping, first section, arguments),
    // and is sent draw(section). Outside "clip" there is nothing to draw.
    template <class Painter> static int paint(CLIP_SECTION *section, const auto &...arguments)
    {
        static const char kind = 0;
        if (!running) return 0;
        for (const auto &[its_kind, painter] : running->painters)
            if (its_kind == &kind) return static_cast<Painter *>(painter.get())->draw(*section);
        const auto painter = std::make_shared<Painter>(*running, *section, arguments...);
        running->painters.emplace_back(&kind, painter);
        return painter->draw(*section);
    }

    // The receiver, if it has a function with at least so many components.
    FE3D *function(int components) const;

    // Of length 1, towards the side that is kept; 0 where the surface has no normal.
    Vec3 normal_at(const CLIP_SECTION &section, const VEC3 point);

private:
    Clipping *const outer;
    std::vector<std::pair<const void *, std::shared_ptr<void>>> painters;
};

inline display::Corners polygon_of(const CLIP_SECTION &section)
{
    return display::first(section.point + 1, section.n);
}

// Moves the points towards their centre: `factor` of their distance is left.
void shrink_section(CLIP_SECTION &section, double factor);

// The section in one colour, for a device that is not lit: as an outline a little inside it, which
// changes the line colour, or as a patch.
void outline_section(GRAPHICDEVICE *dev, CLIP_SECTION &section, const Vec3 &color);
void fill_polygon(GRAPHICDEVICE *dev, display::Corners corners, const Vec3 &color);

} // namespace zl::fe

// The refinement flags of the tetrahedra of an Adapt3d, where the clip planes cut them: their
// colours, and the mouse that changes them.
#include "fe/adapt/records.hh"
#include "fe/clip/clipping.hh"
#include "fe/clip/planes.hh"
#include "manager/standard.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/picking/point_choice.hh"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

namespace
{

constexpr const char *flag_names = "refine<NOTcoarse< - <NOTrefine<coarse";
constexpr const char *color_names = "red    yellow   white   cyan   blue";
constexpr int scale[] = {G_REFINE, G_NO_COARSEN, 0, G_NO_REFINE, G_COARSEN};

Vec3 color_of(int flag)
{
    switch (flag) {
    case G_REFINE:
    case G_REFINE | G_NO_COARSEN:
        return {1, 0, 0};
    case G_NO_COARSEN:
        return {1, 1, 0};
    case G_NO_REFINE:
    case G_NO_REFINE | G_COARSEN:
        return {0, 1, 1};
    case G_COARSEN:
        return {0, 0, 1};
    }
    return {1, 1, 1};
}

// One step along the scale. What is not on it starts again in the middle.
int stepped(int flag, int step)
{
    const long place = std::ranges::find(scale, flag) - scale, last = std::size(scale) - 1;
    return place > last ? 0 : scale[std::clamp(place + step, 0L, last)];
}

class FlagPainter
{
public:
    FlagPainter(Clipping &clipping, const CLIP_SECTION &)
        : clipping(clipping), mesh(reinterpret_cast<ADAPT3D *>(clipping.mesh)),
          has_flags(adapt::has_records(mesh))
    {
        clipping.unlit();
        clipping.keep_line_color();
    }

    int draw(CLIP_SECTION &section) const
    {
        const Vec3 color = color_of(has_flags ? mesh->refine[section.element].flag : 0);
        if (clipping.is_wire())
            outline_section(clipping.dev, section, color);
        else
            fill_polygon(clipping.dev, polygon_of(section), color);
        return 1;
    }

private:
    Clipping &clipping;
    ADAPT3D *mesh;
    const bool has_flags;
};

struct PickedSection {
    ForemostHit hit;
    int element = -1;
};

int compare_with_foremost(CLIP_SECTION *section, COLORBAR *)
{
    auto &picked = *static_cast<PickedSection *>(section->data);
    for (int i = 2; i < section->n; i++)
        if (picked.hit.improves(section->point[1], section->point[i], section->point[i + 1]))
            picked.element = section->element;
    return 1;
}

int draw_refine(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<FlagPainter>(section);
}

} // namespace

/// Colours each section by the flag of its tetrahedron: red is to be refined, yellow not to be
/// coarsened, cyan not to be refined, blue to be coarsened.
extern "C" void *adapt3d_clip_refine_disp()
{
    Frame frame(adapt3d_clip_refine_disp, "clip-deg-fine-disp : can't manage classes");
    if (!frame) return frame.done();
    if (standard_manager) {
        send(standard_manager, "push-message", flag_names, color_names, "");
        frame.at_end([] { send(standard_manager, "pop-message"); });
    }
    return clip_with_planes(frame, draw_refine, nullptr);
}
ZL_METHOD(Adapt3d, "clip-refine-disp", adapt3d_clip_refine_disp, METHOD_UPDATES);

/// Lets the user click on the sections of tetrahedra, as the clipping mode shows them. The left
/// button moves a flag one step towards refinement, the middle one towards coarsening; the right
/// one ends.
extern "C" void *adapt3d_mark_refine_send()
{
    FrameOf<ADAPT3D> frame(adapt3d_mark_refine_send, "mark-refine-send");
    if (!frame) return frame.done();
    ADAPT3D *mesh = frame.mesh;
    if (!adapt::has_records(mesh)) return frame.fail("mark-refine-send: no structure refine");
    triang::PickLoop picks(mesh, flag_names, color_names, "Left: < Middle: > Right: Quit");
    auto draw = [&] {
        send(mesh, "clip-planes-rulers", clipping_mode(frame), draw_refine, nullptr, nullptr);
    };
    for (picks.show(draw); picks.next(); picks.show(draw)) {
        if (picks.key != G_PICK_LEFT && picks.key != G_PICK_MIDDLE) continue;
        PickedSection picked = {ForemostHit(picks.x, picks.y)};
        if (picked.hit)
            send(mesh, "clip-planes-rulers", clipping_mode(frame), compare_with_foremost, &picked,
                 nullptr);
        const int e = picked.element;
        if (e < 0) continue;
        mesh->refine[e].flag = stepped(mesh->refine[e].flag, picks.key == G_PICK_LEFT ? -1 : 1);
    }
    return frame.done();
}
ZL_METHOD(Adapt3d, "mark-refine-send", adapt3d_mark_refine_send, changes);

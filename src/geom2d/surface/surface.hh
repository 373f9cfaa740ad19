// The families of a Surface, for its own files and for subclasses that add one. A family is a chain
// whose links hold time series of Geom2d; those of a surface have their steps at the same times.
#pragma once

#include <array>
#include <vector>

#include "geom2d/core/parts.hh"
#include "scene/animation/time_object.hh"
#include "scene/time/time_step.hh"
#include "zolpa/geom2d/surface.h"
#include "zolpa/math.h"

namespace zl::surface
{

using animation::as_animation;
ZL_UPCAST(as_surface, SURFACE, reflection);

// The families that are derived from the geometry. Each may be NULL.
inline constexpr std::array derived_families = {&SURFACE::domain, &SURFACE::gauss,
                                                &SURFACE::conjugate};

// ---- walks; all of them accept NULL

// The first step of the series in a link, or NULL.
inline TIMESTEP *series_in(const CHAIN *link)
{
    INSTANCE *member = link ? link->object : nullptr;
    return g_has_superclass(member, TimeStep) ? reinterpret_cast<TIMESTEP *>(member) : nullptr;
}

std::vector<CHAIN *> links_of(CHAIN *family);
std::vector<TIMESTEP *> steps_in(const CHAIN *link);

// The grids of a step, each once: none, one, or the earlier and the later one.
std::vector<GEOM2D *> grids_of(const TIMESTEP *step);

// The earlier grid of the first step, or NULL.
inline GEOM2D *first_grid(const CHAIN *link)
{
    return series_in(link) ? geom2d::as_geom2d(series_in(link)->pre_object) : nullptr;
}

// The step of the first series at a time, or the one before that time. NULL without a series.
inline TIMESTEP *step_at(const CHAIN *family, double time)
{
    return series_in(family) ? send(series_in(family), "get-step", time) : nullptr;
}

// ---- what is done to each family

struct FamilyLayout {
    const char *name, *step_name, *grid_name;
    bool has_normals;
};

// A family with an empty grid for each frame; unless `points` is 0 they have room for so many
// points and boundary curves. NULL when there is no memory.
CHAIN *new_family(const FamilyLayout &layout, int frames, int points, int curves);

// Makes the parameter lines of the model, if the surface's class knows any. The second one does so
// when there are none: reflected and merged grids have only those that were there before. The last
// one makes those only that the model is to show.
void make_lines(const SURFACE *surface);
void make_missing_lines(const SURFACE *surface);
void provide_lines(const SURFACE *surface);

// Makes a task the current one and a family, which may be NULL, the model. Tells the panels.
void set_model(SURFACE *surface, int task, CHAIN *family);

// These three do nothing for NULL.
void merge_family(CHAIN *family);
void close_family(SURFACE *surface, CHAIN *family); // merges the surface first, if need be
void display_family(SURFACE *surface, const CHAIN *family);

// The body of "get-extension": the pattern, if the receiver is of exactly this class.
void *answer_extension(const CLASS *isa, const char *pattern);

// The body of a project's init or exit method: "add-button" or "remove-button" for the display
// methods with these names before their "-disp".
void *change_display_buttons(const char *message, const std::vector<const char *> &names);

// ---- reflection

// Takes the settings from the buttons.
void init_reflection(REFLECTION_CONTROL *reflection);

// After the first so many series of the geometry were computed anew: the copies show what was there
// before.
void drop_reflected_copies(SURFACE *surface, int computed);

// Gives all links of `object` the mark REFLECT_SELECTED or REFLECT_UNSELECTED.
void mark_links(SURFACE *surface, int mark);

} // namespace zl::surface

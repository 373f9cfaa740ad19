// Surfaces over time for tests.
#pragma once

#include "geom2d/surface/surface.hh"
#include "geom2d/surfaces.hh"

namespace zl::test
{

// Owns a Surface.
class Film
{
public:
    Film(Reply reply)
        : film(static_cast<SURFACE *>(reply), [](SURFACE *old) { old &&send(old, "delete"); })
    {
    }
    // Its geometry and its domain are copies of these grids, one for each frame.
    explicit Film(std::initializer_list<Geom> grids) : Film(send(Surface, "new-instance", "film"))
    {
        use_without_panels("surface");
        film->num_of_frames = int(grids.size());
        film->task = G_TASK_GEOMETRY;
        EXPECT_TRUE(send(film.get(), "list-alloc", 0, 0));
        for (size_t frame = 0; frame < grids.size(); frame++)
            for (CHAIN *family : {film->geometry, film->domain})
                send(grids.begin()[frame], "softcopy", grid(family, frame));
        send(film.get(), "update");
    }
    SURFACE *operator->() const { return film.get(); }
    operator SURFACE *() const { return film.get(); }

    static TIMESTEP *step(CHAIN *family, size_t frame, size_t link = 0)
    {
        return surface::steps_in(surface::links_of(family).at(link)).at(frame);
    }
    static GEOM2D *grid(CHAIN *family, size_t frame = 0, size_t link = 0)
    {
        return as_geom2d(step(family, frame, link)->pre_object);
    }
    GEOM2D *grid(int frame = 0, size_t link = 0) const { return grid(film->model, frame, link); }

private:
    std::shared_ptr<SURFACE> film;
};

// The unit square at a height.
inline Geom sheet(double height, int side = 3)
{
    return patch(side, side, [=](const Vec3 &p) { return p + Vec3(0, 0, height); });
}

inline std::vector<Vec3> points_in(const GEOM2D *grid)
{
    std::vector<Vec3> all;
    for (int i = 0; i < grid->number_of_points; i++) all.push_back(point_at(grid, i));
    return all;
}

} // namespace zl::test

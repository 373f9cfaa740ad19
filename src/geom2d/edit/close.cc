// Tidying the boundary of a surface that was put together from pieces: seams are sewn, holes that
// have become points are closed, and curves that continue each other become one.
#include "geom2d/core/upkeep.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "zolpa/triang/triang_queries.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::geom2d;

namespace
{

double max_dist = 0.01; // between equal points, as a part of the shorter curve's length
int shrink_small;
int print_debug;

template <class... Values> void trace(const char *pattern, Values... values)
{
    if (print_debug) fputs(format(pattern, values...).c_str(), stderr);
}

class Closing
{
public:
    explicit Closing(GEOM2D *geom) : geom(geom), count(curve_count(geom)), lengths(count)
    {
        for (int i = 0; i < count; i++)
            if (const BND_CURVE *curve = usable(i))
                lengths[i] = std::min(g_triang1d_get_length(triang::points_of(curve)), 1.0);
    }

    void sew_seams()
    {
        trace("%s\n", "removing interior boundaries");
        for (int j = 0; j < count; j++) {
            double tolerance = max_dist;
            for (int i = j + 1; i < count && usable(j); i++)
                if (usable(i)) try_seam(j, i, tolerance);
        }
    }

    void close_holes()
    {
        trace("%s\n", "removing small boundaries");
        for (int k = 0; k < count; k++) {
            if (!usable(k) || bndtst(usable(k), max_dist) != 1) continue;
            bnd_shrink(usable(k));
            trace("\tremoved %d\n", k);
        }
    }

    void paste_curves()
    {
        trace("%s\n", "pasting boundaries");
        for (int k = 0; k < count; k++)
            for (int l = 0; l < k && usable(k); l++) {
                BND_CURVE *curve = usable(k), *other = usable(l);
                if (!other || !(shorter(k, l) > 0)) continue; // a point has no direction
                const int ends = bnd_cmp_paste(curve, other, max_dist * shorter(k, l));
                if (!ends) continue;
                trace("\tpasted %d and %d\n", k, l);
                if (bnd_paste(curve, other, ends)) other->flags &= ~BND_ACTIVE;
            }
    }

private:
    // NULL for one that is not active, or has not been filled.
    BND_CURVE *usable(int index) const
    {
        BND_CURVE *curve = curve_at(geom, index);
        return is_active(curve) && curve->number_of_points ? curve : nullptr;
    }

    double shorter(int a, int b) const { return std::min(lengths[a], lengths[b]); }

    static std::pair<int, int> ends_of(const BND_CURVE *curve)
    {
        return {curve->vertex[0], curve->vertex[curve->number_of_points - 1]};
    }

    // A third curve from an end of one to the matching end of the other, or -1. The two are then
    // the sides of a narrow strip, and no seam.
    int bridge_between(int j, int i, int direction) const
    {
        const auto [start, end] = ends_of(usable(j));
        auto [a, b] = ends_of(usable(i));
        if (direction < 0) std::swap(a, b);
        for (int f = 0; f < count; f++) {
            const BND_CURVE *curve = curve_at(geom, f);
            if (f == j || f == i || !curve || !curve->vertex || !curve->number_of_points) continue;
            const auto [from, to] = ends_of(curve);
            if (std::minmax(from, to) == std::minmax(start, a) ||
                std::minmax(from, to) == std::minmax(end, b))
                return f;
        }
        return -1;
    }

    void try_seam(int j, int i, double &tolerance)
    {
        const int direction = bndcmp(usable(j), usable(i), tolerance * shorter(i, j));
        if (!direction) return;
        const int bridge = bridge_between(j, i, direction);
        if (bridge < 0) {
            trace("\tidentified %d and %d\n", j, i);
            return bnd_id(usable(j), usable(i), direction);
        }
        trace("\tskipp identification of %d and %d, connected by %d\n", j, i, bridge);
        if (lengths[bridge] < 2 * tolerance) tolerance = lengths[bridge] / 2;
        trace("\tmax_dist = %f, mdist = %f\n", max_dist, tolerance);
    }

    GEOM2D *geom;
    int count;
    std::vector<double> lengths; // at most 1
};

} // namespace

/// Sews the surface together where two boundary curves coincide, and joins curves that continue
/// each other. The curves that go become inactive. "close-config-send" has the settings.
extern "C" void *geom2d_close_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!self->number_of_points) return self.done();
    if (!self->bnd_curve || !self->bnd_curve->entries) {
        error("no boundary in geom");
        return self.done();
    }
    if (!is_sound(self)) return self.done(nullptr);
    const size_t before = active_curves_of(self).size();
    Closing closing(self);
    closing.sew_seams();
    if (shrink_small) closing.close_holes();
    send(self, "assign-bnd-send");
    closing.paste_curves();
    send(self, "assign-bnd-send");
    close_lines(self);
    if (const int removed = int(before - active_curves_of(self).size())) {
        printf("geom2d-close-send: %d boundaries removed\n", removed);
        forget_refinement(self);
    }
    return self.done();
}
ZL_METHOD(Geom2d, "close-send", geom2d_close_send, changes);

/// To the class: shows the layer with the settings of "close-send".
extern "C" void *geom2d_close_config_send()
{
    ZL_RECEIVER(CLASS, on_class);
    static ITEM *config;
    if (config) return self.done_if(send(config, "show"));
    watch(config, new_item(Layer, I_Name, "close config", I_Size, 12.0, 4.25, I_Pos, 6.0, 2.0,
                           I_FillMode, mfMouseRelative, I_End));
    if (!config) return self.fail("geom2d_close_config_send: can't create config layer");
    auto check_box = [](const char *label, int *variable) -> ITEM * {
        return new_item(Checkbox, I_Name, label, I_Var, variable, I_SizeY, 1.0, I_RSizeX, 0.5,
                        I_Redraw, 0, I_End);
    };
    const std::pair<ITEM *, const char *> items[] = {
        {new_item(Ruler, I_Var, &max_dist, dfDouble, I_Name, "max dist of boundaries", I_FillMode,
                  2, I_Redraw, 0, I_RSizeX, 1.0, I_MinMax, 0.0, 0.1, I_Scale, 0.1, I_StepSize,
                  0.005, I_Offset, 0.0, I_End),
         "config layer"},
        {check_box("remove small", &shrink_small), "shrink checkbox"},
        {check_box("print debug", &print_debug), "print checkbox"},
        {new_item(Button, I_Name, "close", I_RSizeX, 1.0, I_Redraw, 0, I_Instance, config, I_Method,
                  "hide", I_End),
         "close button"}};
    const char *missing = nullptr;
    for (const auto &[item, name] : items)
        if (item)
            send(config, "add-inter", item);
        else if (!missing)
            missing = name;
    if (!missing) return self.done_if(send(config, "show"));
    send(config, "delete");
    return self.fail(Report("geom2d_close_config_send: can't create %s", missing));
}
ZL_METHOD(Geom2d, "close-config-send", geom2d_close_config_send, 0);

// The catalogue as a whole, and the formulas and rules that several families use.
#include "surfaces/catalogue/catalogue.hh"

#include "kernel/objects/class_tree.hh"

namespace zl::minimal
{

const std::vector<const Member *> &catalogue()
{
    static const std::vector<const Member *> all = [] {
        std::vector<const Member *> members;
        for (Members family : {classical_members(), noids(), saddle_towers(), fences(), tori()})
            for (const Member &member : family) members.push_back(&member);
        return members;
    }();
    return all;
}

const Member *member_named(std::string_view name)
{
    name = original_name(name); // copies have their data, too
    for (const Member *member : catalogue())
        if (name == member->name || (member->other_name && name == member->other_name))
            return member;
    return nullptr;
}

bool Member::finds_parameters(const DEDEVEZ *surface) const
{
    return (surface->time_parm->n_int >= wholes && surface->time_parm->n_double >= reals) ||
           error(Report("dedevez: %s needs %d integer and %d double parameters", name, wholes,
                        reals));
}

COMPLEX id(COMPLEX z)
{
    return z;
}

COMPLEX const1(COMPLEX)
{
    return g_CE;
}

COMPLEX const0(COMPLEX)
{
    return g_CZERO;
}

COMPLEX power_k_less_1(COMPLEX z)
{
    return power(z, k() - 1L);
}

COMPLEX derivative_of_power_k_less_1(COMPLEX z)
{
    return (k() - 1.0) * power(z, k() - 2L);
}

Complex polar_grid(Spot spot)
{
    return polar(spot.u, spot.v);
}

Complex conformal_grid(Spot spot)
{
    return cexp({spot.u, spot.v});
}

Complex band_grid(Spot spot, double a, double b)
{
    const double log_a = std::log(a), innermost = std::log((a - b) / (1 + a * b)), u = spot.u;
    const double radii[] = {log_a - 2 * (innermost + log_a) * (u - 0.5), 2 * log_a * u,
                            2 * log_a * u, innermost - 2 * (1 + u) * (log_a + innermost)};
    const Complex w = ends_to_unit_circle(cexp({spot.part < 4 ? radii[spot.part] : u, spot.v}));
    return root(((1 + a) * w + a - 1) / ((1 - a) * w + 1 + a));
}

} // namespace zl::minimal

// The Weierstrass data of a surface: where they come from, the integrands that they give, and the
// arguments at which they are taken.
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "surfaces/catalogue/catalogue.hh"

using namespace zl;
using namespace zl::minimal;
using namespace zl::parametric;

// ---- the active surface and its integrands

namespace
{

COMPLEX_FUNCTION karl_g, karl_f;
CURVE_FUNCTION hermann_g, hermann_dh;

Values<3> karl(Complex z)
{
    const Complex g = karl_g(z), f = karl_f(z), fg = f * g;
    return {f - fg * g, I * (f + fg * g), 2 * fg};
}

Values<3> hermann(Complex z)
{
    const Complex w = get_newton(z), g = hermann_g(z, w), dh = hermann_dh(z, w);
    return {(1 / g - g) * dh, I * (1 / g + g) * dh, 2 * dh};
}

template <Values<3> all(Complex), int k> COMPLEX component(COMPLEX z)
{
    return all(z)[k];
}

using Integrands = std::array<COMPLEX_FUNCTION, 3>;
constexpr Integrands ckarl = {component<karl, 0>, component<karl, 1>, component<karl, 2>};
constexpr Integrands chermann = {component<hermann, 0>, component<hermann, 1>,
                                 component<hermann, 2>};

// Copies have the functions of their original, and another name.
const Member *member_with_data_of(const DEDEVEZ *surface)
{
    for (const Member *member : catalogue())
        if (member->has_data() && member->stored_f() == surface->weier_f &&
            member->stored_g() == surface->weier_g)
            return member;
    return nullptr;
}

} // namespace

void minimal::activate(DEDEVEZ *surface)
{
    watch(active, surface);
    hermann_g = on_curve(karl_g = surface->weier_g);
    hermann_dh = on_curve(karl_f = surface->weier_f);
    newton_init(surface);
}

bool minimal::has_data(const DEDEVEZ *surface)
{
    const bool is_hermann = surface->weier_type == WEIER_HERMANN;
    if (!surface->weier_g || !surface->weier_f || !surface->coord_x || !surface->coord_y ||
        !surface->coord_z || (is_hermann && !surface->weier_newton_init) ||
        (surface->weier_newton_init && !(surface->weier_poly && surface->weier_dwpoly)))
        return error("dedevez_compute_send: no Weierstrass data");
    const Member *member = member_with_data_of(surface);
    return !member || member->finds_parameters(surface);
}

// The library's own three integrands share g and f, and its own integrators differ only in the
// singularities that they can take.
std::optional<Values<3>> minimal::integrate_coordinates(const DEDEVEZ *surface, Complex from,
                                                        Complex to)
{
    const Integrands f = {surface->coord_x, surface->coord_y, surface->coord_z};
    static const COMPLEX_INTEGRATOR known[] = {integrate, integrate1, integrate2, integrate3};
    if (std::ranges::count(known, INTEGRATE) == 0)
        return Values<3>{INTEGRATE(f[0], from, to), INTEGRATE(f[1], from, to),
                         INTEGRATE(f[2], from, to)};
    const auto all = f == ckarl ? karl : f == chermann ? hermann : nullptr;
    auto integrand = [&](Complex z, double position) {
        ROM_POSITION = position;
        return all ? all(z) : Values<3>{f[0](z), f[1](z), f[2](z)};
    };
    return integral<3>(integrand, from, to);
}

// ---- choosing the data

namespace
{

void set_integrands(DEDEVEZ *surface, const Integrands &integrands)
{
    surface->coord_x = integrands[0];
    surface->coord_y = integrands[1];
    surface->coord_z = integrands[2];
}

void take_data(DEDEVEZ *surface, const Member &member)
{
    const Curve curve = member.curve ? *member.curve : Curve();
    surface->weier_g = member.stored_g();
    surface->weier_f = member.stored_f();
    surface->weier_dg = member.dg;
    surface->weier_poly = curve.poly;
    surface->weier_dwpoly = curve.dwpoly;
    surface->weier_dzpoly = curve.dzpoly;
    surface->weier_newton_init = curve.first_root;
    surface->weier_correct = member.correct;
}

} // namespace

/// Gives the surface the functions of the member of the catalogue that has its name. For any other
/// name it is sent "set-weier-f". Returns NULL when the member is not of the kind `weier_type`.
extern "C" void *dedevez_get_weier_f()
{
    ZL_RECEIVER(DEDEVEZ);
    set_integrands(self, {});
    take_data(self, {});
    if (std::string_view(self->name) == "dummy")
        return self.fail("get-weier-f: \"dummy\" is a dummy surface only");
    const int kind = self->weier_type;
    if (const Member *member = member_named(self->name); member && member->has_data()) {
        if (kind == (member->curve ? WEIER_KARL : WEIER_HERMANN))
            return self.fail(Report("get-weier-f: %s has data of the type %s", self->name,
                                    member->curve ? "HERMANN" : "KARL"));
        take_data(self, *member);
    } else {
        send(self, "set-weier-f");
    }
    if (!self->weier_g || !self->weier_f) {
        self->weier_g = const1;
        self->weier_f = const0;
        error("get-weier-f: unknown surface");
    }
    if (kind == WEIER_KARL) set_integrands(self, ckarl);
    if (kind == WEIER_HERMANN) set_integrands(self, chermann);
    activate(self);
    return self.done();
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "get-weier-f", dedevez_get_weier_f, changes);

// ---- arguments

Arguments::Arguments(EXPLICIT *surface) : surface(surface)
{
    if (!g_has_superclass(surface, Dedevez)) return;
    DEDEVEZ *minimal = reinterpret_cast<DEDEVEZ *>(surface);
    activate(minimal);
    if (surface->isa != Dedevez) return;
    member = member_named(surface->name);
    if (!member) member = member_with_data_of(minimal);
    if (member && member->prepare) member->prepare();
}

Complex Arguments::at(int part, int i, int j, double u, double v) const
{
    INTEGRATE = integrate;
    Complex z;
    if (!member || !member->argument) {
        if (!survives([&] { z = mapped_argument(surface, part, u, v); })) return no_number;
    } else if (member->parts && part >= member->parts) {
        error(Report("%s: error in part number",
                     member->title ? member->title : format("get_arg (%s)", member->name).c_str()));
        return no_number;
    } else {
        const bool is_top_left = i == 0 && j == Shape(surface->domain_parm, part).v.points() - 1;
        z = member->argument({part, u, v, is_top_left});
    }
    if (is_finite(z)) return z;
    error(Report("get_arg (%s): no argument for u = %g, v = %g in part %d; a parameter is missing "
                 "or out of its range",
                 surface->name, u, v, part));
    return no_number;
}

COMPLEX get_argument(void *object, int part, int i, int j)
try {
    auto *surface = static_cast<EXPLICIT *>(object);
    const DOMAIN_PARM *domain =
        g_has_superclass(surface, Explicit) ? surface->domain_parm : nullptr;
    if (!is_usable(domain) || part < 0 || part >= domain->num_parts) {
        error("get_argument: the domain has no such part");
        return no_number;
    }
    const Arguments arguments(surface); // may move the ranges
    return arguments.at(part, i, j, u_at(domain, part, i), v_at(domain, part, j));
} catch (...) {
    without_memory(__func__);
    return {};
}

COMPLEX get_circle(COMPLEX c, double r, double phi)
{
    return c + polar(r, phi);
}

// Discrete surfaces between two others. They have the triangles of the first; points, function,
// normals, colours, curves and lines are mixed.
#include "fe/adapt/boundary_functions.hh"
#include "fe/adapt/records.hh"
#include "fe/functions/vertex_values.hh"
#include "geom2d/core/parts.hh"
#include "kernel/objects/refer.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

bool is_negligible(double weight)
{
    return std::abs(weight) < 1e-10;
}

// Without `b` it is `a` as it is.
struct Mixture {
    const GEOM2D *a, *b;
    double weight_a, weight_b;

    // One of the two alone, where the other has no weight.
    Mixture simplified() const
    {
        if (!b || is_negligible(weight_b)) return {a, nullptr, 1, 0};
        return is_negligible(weight_a) ? Mixture{b, nullptr, 1, 0} : *this;
    }

    void apply(double *to, const double *from_a, const double *from_b, long count) const
    {
        for (long i = 0; i < count; i++)
            to[i] = from_b ? weight_a * from_a[i] + weight_b * from_b[i] : from_a[i];
    }
};

bool is_empty(const GEOM2D *geom)
{
    return !geom->number_of_points || !geom->number_of_elements;
}

bool make_room(GEOM2D *geom, const GEOM2D *a)
{
    forget_borrowed(mesh_of(geom));
    if (geom->max_number_of_points < a->number_of_points ||
        geom->max_number_of_elements < a->number_of_elements || !geom->x || !geom->y || !geom->z) {
        send(geom, "list-free");
        if (!send(geom, "list-alloc", a->number_of_points, a->number_of_elements)) return false;
    }
    // Marks and history of other triangles would mislead a refinement.
    if (geom->number_of_elements != a->number_of_elements) adapt::free_records(geom);
    return true;
}

void mix_points(GEOM2D *geom, const Mixture &mixture)
{
    const int number = geom->number_of_points = mixture.a->number_of_points;
    const std::vector<double> flat(number); // where a surface without z lies
    for (auto axis : {&GEOM2D::x, &GEOM2D::y, &GEOM2D::z}) {
        auto values_of = [&](const GEOM2D *from) {
            return from->*axis ? from->*axis : flat.data();
        };
        mixture.apply(geom->*axis, values_of(mixture.a), mixture.b ? values_of(mixture.b) : nullptr,
                      number);
    }
}

long size_of_values(const GEOM2D *geom)
{
    const long values = long(geom->dimension_of_value) * geom->number_of_points;
    return geom->data && geom->size_of_data ? values * long(sizeof(double)) : 0;
}

bool have_like_functions(const GEOM2D *a, const GEOM2D *b)
{
    // Known data may have room for further points.
    const bool have_known_data = fe::VertexValues(a) && fe::VertexValues(b);
    return a->dimension_of_value == b->dimension_of_value &&
           a->polynomial_order == b->polynomial_order && a->f == b->f && !a->data == !b->data &&
           (a->f || a->data) &&
           (have_known_data ||
            (a->size_of_data == b->size_of_data && a->size_of_data == size_of_values(a)));
}

// Functions that cannot be mixed leave none.
bool mix_function(GEOM2D *geom, const Mixture &mixture)
{
    static const GEOM2D none = {};
    const bool fits = !mixture.b || have_like_functions(mixture.a, mixture.b);
    const GEOM2D *from = fits ? mixture.a : &none;
    const int size = mixture.b ? int(size_of_values(from)) : from->data ? from->size_of_data : 0;
    if (geom->size_of_data != size || !geom->data) {
        fe::free_data(geom);
        geom->data = size ? g_mem_alloc(size) : nullptr;
        geom->size_of_data = geom->data ? size : 0;
    }
    if (size && !geom->data) from = &none;
    geom->dimension_of_value = from->dimension_of_value;
    geom->polynomial_order = from->polynomial_order;
    geom->f = from->f;
    if (geom->data && !mixture.b)
        memcpy(geom->data, from->data, size);
    else if (geom->data)
        mixture.apply(static_cast<double *>(geom->data), static_cast<double *>(from->data),
                      static_cast<double *>(mixture.b->data), size / sizeof(double));
    return geom->size_of_data == size;
}

bool mix_vectors(GEOM2D *geom, Mixture mixture, VEC3 *GEOM2D::*array, int GEOM2D::*number, int room)
{
    const GEOM2D *a = mixture.a, *b = mixture.b;
    if (!resize_vectors(geom->*array, a->*array ? room : 0)) return false;
    if (!(a->*array)) return true;
    if (b && (!(b->*array) || b->*number < a->*number)) mixture.b = nullptr;
    mixture = mixture.simplified();
    const VEC3 *first = mixture.a->*array, *second = mixture.b ? mixture.b->*array : nullptr;
    mixture.apply(*(geom->*array), *first, second ? *second : nullptr, 3L * a->*number);
    if (array != &GEOM2D::normal || !second) return true;
    for (int i = 0; i < a->*number; i++) {
        const Vec3 sum = geom->normal[i];
        (length(sum) > 1e-8 ? unit(sum) : Vec3(first[i])).copy_to(geom->normal[i]);
    }
    return true;
}

// Where a surface turns much, the mean of its normals stands askew on it.
bool are_normals_upright(const Mixture &mixture)
{
    const auto [a, b, weight_a, weight_b] = mixture.simplified();
    for (const GEOM2D *each : {a, b})
        if (each && !(each->normal && each->flag & GEOM2D_NORMALS_VALID)) return false;
    for (int i = 0; b && i < a->number_of_points; i++)
        if (dot(Vec3(a->normal[i]), Vec3(b->normal[i])) < 0.95) return false;
    return true;
}

bool mix_normals_and_colors(GEOM2D *geom, const Mixture &mixture)
{
    geom->flag = mixture.a->flag;
    const GEOM2D *a = mixture.a;
    if (!a->normal || !are_normals_upright(mixture)) geom->flag &= ~GEOM2D_NORMALS_VALID;
    const int points = geom->max_number_of_points, elements = geom->max_number_of_elements;
    // With no normals to mix, the array stays for the display, which needs it in every picture.
    if (a->normal &&
        !mix_vectors(geom, mixture, &GEOM2D::normal, &GEOM2D::number_of_points, points))
        return false;
    return mix_vectors(geom, mixture, &GEOM2D::color_vertex, &GEOM2D::number_of_points, points) &&
           mix_vectors(geom, mixture, &GEOM2D::color_patch, &GEOM2D::number_of_elements, elements);
}

// Curves and lines are mixed by their own classes.
template <class Part, class... Factors>
void mix_part(Part *&part, const Part *a, const Part *b, CLASS *isa, const char *name, Name message,
              Factors... factors)
{
    if (a && !part) part = send(isa, "new-instance", name);
    if (a && part) send(part, message, a, b, (b ? factors : 0.0)...);
}

// What both surfaces have need not hold between them.
void follow_restrictions(GEOM2D *geom, const Mixture &mixture)
{
    for (int c = 0; mixture.b && c < curve_count(geom); c++)
        if (is_active(curve_at(geom, c)) && keeps_restriction(curve_at(mixture.a, c)))
            refit_restriction(curve_at(geom, c));
    adapt::copy_boundary_functions(reinterpret_cast<const ADAPT2D *>(mixture.a),
                                   reinterpret_cast<ADAPT2D *>(geom));
}

template <class... Factors>
bool mix(GEOM2D *geom, const Mixture &mixture, const Mixture &of_points, Name message,
         Factors... factors)
{
    static const GEOM2D none = {};
    const GEOM2D *a = mixture.a, *b = mixture.b ? mixture.b : &none;
    if (geom == a || geom == b)
        return error("geom2d_interpol: a surface can't be mixed into itself");
    if (!make_room(geom, a)) return false;
    mix_points(geom, of_points);
    if (!mix_function(geom, of_points) || !copy_elements(mesh_of(a), mesh_of(geom)) ||
        !mix_normals_and_colors(geom, mixture))
        return error("geom2d_interpol: can't alloc memory");
    if (!a->bnd_curve) refer(geom->bnd_curve, nullptr);
    mix_part(geom->bnd_curve, a->bnd_curve, b->bnd_curve, List_Of_Inst, "bnd", message, factors...);
    mix_part(geom->hor, a->hor, b->hor, Chain, "hor", message, factors...);
    mix_part(geom->ver, a->ver, b->ver, Chain, "ver", message, factors...);
    attach_curves(geom);
    attach_lines(geom);
    follow_restrictions(geom, of_points);
    return true;
}

const GEOM2D *if_alike(GEOM2D *b, const GEOM2D *a)
{
    return as_geom2d(b) && b->number_of_points == a->number_of_points ? b : nullptr;
}

} // namespace

/// Makes the receiver the surface between `pre` (t = 0) and `post` (t = 1). It becomes `pre` when
/// `post` is NULL or has another number of points. Returns the receiver, or NULL.
extern "C" void *geom2d_interpol(GEOM2D *pre, GEOM2D *post, double t)
{
    ZL_RECEIVER(GEOM2D);
    if (!as_geom2d(pre)) return self.fail("geom2d_interpol: no surface to interpolate");
    if (is_empty(pre)) return self.done(send(self, "reset"));
    const Mixture mixture = {pre, if_alike(post, pre), 1 - t, t};
    if (!pre->hor) refer(self->hor, nullptr);
    if (!pre->ver) refer(self->ver, nullptr);
    return self.done_if(mix(self, mixture, mixture.simplified(), "interpol", t));
}
ZL_METHOD(Geom2d, "interpol", geom2d_interpol, changes);

/// Makes the receiver the sum of `a` and `b` with these weights, point by point; a copy of `a` when
/// `b` is NULL or has another number of points. Returns the receiver, or NULL.
extern "C" void *geom2d_interpol_fac(GEOM2D *a, GEOM2D *b, double weight_a, double weight_b)
{
    ZL_RECEIVER(GEOM2D);
    if (!as_geom2d(a)) return self.fail("geom2d_interpol_fac: no surface to interpolate");
    if (is_empty(a)) return self.done();
    const Mixture mixture = {a, if_alike(b, a), weight_a, weight_b};
    return self.done_if(mix(self, mixture, mixture, "interpol-fac", weight_a, weight_b));
}
ZL_METHOD(Geom2d, "interpol-fac", geom2d_interpol_fac, changes);

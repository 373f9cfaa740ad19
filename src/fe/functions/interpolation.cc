// The state between two finite-element functions: the mesh borrows from both, and the values are
// those of both, mixed when somebody asks for them.
#include "fe/functions/copied_values.hh"

using namespace zl;

namespace
{

// An element that a function has no more, since its mesh has changed, has the value 0.
template <class Fe>
void evaluate(INSTANCE *object, int element, const double *coord, double *values, int dimension)
{
    auto *function = reinterpret_cast<Fe *>(object);
    if (function->f && element < function->number_of_elements &&
        function->dimension_of_value == dimension)
        function->f(function, element, coord, values);
    else
        std::fill_n(values, dimension, 0);
}

template <class Fe> void mix(Fe *self, int element, const double *coord, double *values)
{
    const int dimension = std::max(self->dimension_of_value, 0);
    triang::Loan *loan = triang::loan_of(self);
    if (!loan || !loan->before) return;
    evaluate<Fe>(loan->before, element, coord, values, dimension);
    if (!loan->after) return;
    std::vector<double> &later = loan->values;
    later.resize(dimension);
    evaluate<Fe>(loan->after, element, coord, later.data(), dimension);
    for (int i = 0; i < dimension; i++)
        values[i] = (1 - loan->factor) * values[i] + loan->factor * later[i];
}

template <class Fe> bool is_known_mixture(const Fe *function)
{
    const triang::Loan *loan = function->f == mix<Fe> ? triang::loan_of(function) : nullptr;
    auto is_known = [](const INSTANCE *lender) {
        return fe::is_known(reinterpret_cast<const Fe *>(lender));
    };
    return loan && loan->before && is_known(loan->before) &&
           (!loan->after || is_known(loan->after));
}

template <class Fe>
void *interpolate(Name superclass, const char *refusal, const char *failure, const Fe *before,
                  const Fe *after, double factor)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    if (before && after && before->isa != after->isa)
        return self.fail("interpol : objects of different classes");
    if (before && after && before->dimension_of_value != after->dimension_of_value)
        return self.fail("interpol : different dimension of FEM function");
    if (!send(self, superclass, before, after, factor)) return self.fail(failure);
    self->dimension_of_value = before->dimension_of_value;
    self->polynomial_order = before->polynomial_order;
    fe::free_data<Fe>(self);
    self->f = mix<Fe>;
    return self.done();
}

} // namespace

bool fe::mixes_known_functions(const FE2D *function)
{
    return is_known_mixture(function);
}
bool fe::mixes_known_functions(const FE3D *function)
{
    return is_known_mixture(function);
}

/// Makes the receiver the state between two functions on one mesh, `before` (factor 0) and `after`
/// (factor 1, or NULL). It borrows the mesh and asks both for their values, so that they live on as
/// long. Returns the receiver, or NULL when the two do not fit together.
extern "C" void *fe2d_interpol(const FE2D *before, const FE2D *after, double factor)
{
    return interpolate("^smart-interpol", "interpol : neither class nor instance found",
                       "interpol : can't interpol triang2d part of fe2d", before, after, factor);
}
ZL_METHOD(Fe2d, "interpol", fe2d_interpol, changes);

/// As for Fe2d.
extern "C" void *fe3d_interpol(const FE3D *before, const FE3D *after, double factor)
{
    return interpolate("^interpol", "interpol : neither class nor instance found\a",
                       "interpol : can't interpol triang3d part of fe3d", before, after, factor);
}
ZL_METHOD(Fe3d, "interpol", fe3d_interpol, changes);

// The state between two meshes, made of borrowed arrays: "smart-interpol" of Triang2d and
// "interpol" of Triang3d.
#include "triang/algorithms/loans.hh"

#include <string>
#include <unordered_map>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/upcast.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

using Loans = std::unordered_map<const void *, Loan>;
Loans &loans = *new Loans;

// ---- the end of a loan

template <class Mesh> bool has_valid_arrays(const INSTANCE *borrower)
{
    auto *mesh = reinterpret_cast<const Mesh *>(borrower);
    const Loan &loan = loans[borrower];
    if (!mesh->borrowed || !loan.before) return true;
    auto *lender = reinterpret_cast<const Mesh *>(loan.before);
    auto is_there = [&](int k, double *Mesh::*axis) {
        return !borrows_points(mesh) || mesh->*axis == lender->*axis ||
               mesh->*axis == loan.coordinates[k].data();
    };
    return mesh->vertex == lender->vertex && mesh->neighbour == lender->neighbour &&
           is_there(0, &Mesh::x) && is_there(1, &Mesh::y) && is_there(2, &Mesh::z);
}

template <class Mesh> void copy_borrowed(INSTANCE *borrower)
{
    auto *mesh = reinterpret_cast<Mesh *>(borrower);
    if (!has_valid_arrays<Mesh>(borrower) || !own_arrays(mesh)) forget_borrowed(mesh);
}

void borrower_freed(INSTANCE *borrower, void *)
{
    Loan loan = std::move(loans[borrower]);
    loans.erase(borrower);
    refer(loan.before, nullptr);
    refer(loan.after, nullptr);
}

// ---- borrowing

template <class Mesh> Loan &open_loan(Mesh *mesh, const Mesh *before, const Mesh *after)
{
    auto [entry, is_new] = loans.try_emplace(mesh);
    if (is_new) when_freed(mesh, borrower_freed, nullptr);
    Loan &loan = entry->second;
    loan.copy = copy_borrowed<Mesh>;
    loan.is_valid = has_valid_arrays<Mesh>;
    loan.arrays.clear(); // the old lenders may go now
    refer(loan.before, as_instance(const_cast<Mesh *>(before)));
    refer(loan.after, as_instance(const_cast<Mesh *>(after)));
    return loan;
}

// A coordinate of all points: that of the lenders when they share it. It is 0 where one has none.
double *mix(std::vector<double> &own, double *before, const double *after, int number,
            double factor)
{
    if (after == before) return before;
    if (own.size() < size_t(number)) {
        call_in(own.data());
        own.resize(number);
    }
    for (int i = 0; i < number; i++)
        own[i] = (1 - factor) * (before ? before[i] : 0) + factor * (after ? after[i] : 0);
    return own.data();
}

template <class Mesh> const char *why_not(const Mesh *mesh, const Mesh *before, const Mesh *after)
{
    if (!before || mesh == before || mesh == after) return "no other object to interpolate";
    if (!after) return nullptr;
    if (after->isa != before->isa) return "objects of different classes";
    const bool may_be_flat = corner_count<Mesh> == 3;
    const bool fit = before->number_of_points == after->number_of_points &&
                     before->number_of_elements == after->number_of_elements &&
                     (may_be_flat || !before->z == !after->z);
    return fit ? nullptr : "objects of different discretization";
}

template <class Mesh> void borrow(Mesh *mesh, const Mesh *before, const Mesh *after, double factor)
{
    if (!mesh->borrowed) send(mesh, "list-free");
    Loan &loan = open_loan(mesh, before, after);
    const int number = before->number_of_points;
    auto mixed = [&](int k, double *Mesh::*axis) {
        return mix(loan.coordinates[k], before->*axis, (after ? after : before)->*axis, number,
                   factor);
    };
    loan.factor = factor;
    mesh->borrowed = 1;
    mesh->number_of_points = mesh->max_number_of_points = number;
    mesh->number_of_elements = mesh->max_number_of_elements = before->number_of_elements;
    mesh->vertex = before->vertex;
    mesh->neighbour = before->neighbour;
    mesh->x = mixed(0, &Mesh::x);
    mesh->y = mixed(1, &Mesh::y);
    mesh->z = mixed(2, &Mesh::z);
    loan.arrays = {mesh->vertex, mesh->neighbour, mesh->x, mesh->y, mesh->z};
}

template <class Mesh>
void *interpolate_receiver(const char *method, const Mesh *before, const Mesh *after, double factor)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail((method + std::string(" : can't handle classes")).c_str());
    if (const char *problem = why_not<Mesh>(self, before, after))
        return self.fail((method + std::string(" : ") + problem).c_str());
    if (!has_places(points_of(before)) || (after && !has_places(points_of(after))))
        return self.done(nullptr);
    borrow<Mesh>(self, before, after, factor);
    return self.done();
}

} // namespace

void zl::triang::borrow_elements(TRIANG2D *mesh, const TRIANG2D *lender)
{
    const int number = std::min(mesh->number_of_elements, lender->max_number_of_elements);
    forget_borrowed(mesh);
    free_elements(mesh);
    Loan &loan = open_loan<TRIANG2D>(mesh, lender, nullptr);
    mesh->borrowed = 2;
    mesh->number_of_elements = number;
    mesh->max_number_of_elements = lender->max_number_of_elements;
    mesh->vertex = lender->vertex;
    mesh->neighbour = lender->neighbour;
    loan.arrays = {mesh->vertex, mesh->neighbour};
}

Loan *zl::triang::loan_of(const void *borrower)
{
    auto entry = loans.find(borrower);
    return entry == loans.end() ? nullptr : &entry->second;
}

bool zl::triang::check_loan(void *borrower)
{
    auto *mesh = static_cast<INSTANCE *>(borrower);
    const Loan *loan = loan_of(mesh);
    if (!loan || loan->is_valid(mesh)) return true;
    end_loan(mesh);
    return false;
}

void zl::triang::end_loan(INSTANCE *borrower)
{
    Loan *loan = loan_of(borrower);
    if (!loan) return;
    loan->arrays.clear();
    loan->copy(borrower);
    send(borrower, "own-values");
}

void zl::triang::call_in(const void *array)
{
    if (!array) return;
    for (auto &[borrower, loan] : loans) {
        if (std::find(loan.arrays.begin(), loan.arrays.end(), array) == loan.arrays.end()) continue;
        end_loan(static_cast<INSTANCE *>(const_cast<void *>(borrower)));
    }
}

/// Like "interpol", but the receiver borrows the arrays that it need not change from `before` or
/// `after` instead of copying them.
extern "C" void *triang2d_smart_interpol(const TRIANG2D *before, const TRIANG2D *after,
                                         double factor)
{
    return interpolate_receiver("smart-interpol", before, after, factor);
}
ZL_METHOD(Triang2d, "smart-interpol", triang2d_smart_interpol, changes);

/// Makes the receiver the state between `before` (factor 0) and `after` (factor 1), or `before`
/// itself when `after` is NULL. It borrows the tetrahedra of `before`, which lives on as long.
/// Returns the receiver, or NULL when the two do not fit together.
extern "C" void *triang3d_interpol(const TRIANG3D *before, const TRIANG3D *after, double factor)
{
    return interpolate_receiver("interpol", before, after, factor);
}
ZL_METHOD(Triang3d, "interpol", triang3d_interpol, changes);

// Meshes that borrow arrays from others while they show a state between them.
//
// A time series is played without copying a mesh for every frame: the mesh between two steps has
// the elements of the earlier one, and points of its own only where the two differ. The lenders
// stay alive as long as it does. Before an array of theirs is freed or moves, it gets a copy.
#pragma once

#include <vector>

#include "zolpa/triang/triang.h"

namespace zl::triang
{

struct Loan {
    INSTANCE *before = nullptr; // the lenders; the borrower has a reference to each
    INSTANCE *after = nullptr;  // or NULL
    double factor = 0;          // 0 is before, 1 is after
    std::vector<const void *> arrays;
    std::vector<double> coordinates[3]; // the borrower's own, where the lenders differ
    std::vector<double> values;         // room for those who mix functions
    void (*copy)(INSTANCE *borrower) = nullptr;
    bool (*is_valid)(const INSTANCE *borrower) = nullptr;
};

// The mesh gives up its triangles and shares the arrays of the lender's. It keeps its points, and
// as many triangles in use as fit.
void borrow_elements(TRIANG2D *mesh, const TRIANG2D *lender);

// NULL for a mesh that never borrowed anything.
Loan *loan_of(const void *borrower);

// Clients may replace the arrays of a lender without a message. Then the borrower becomes empty,
// and the answer is false.
bool check_loan(void *borrower);

// The borrower gets copies, and does not change with the lenders any more. It becomes empty when
// their arrays are gone.
void end_loan(INSTANCE *borrower);

// The array is about to go away.
void call_in(const void *array);

} // namespace zl::triang

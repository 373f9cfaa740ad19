// Translates the text of a formula into the code of a small stack machine.
#pragma once

#include <cstddef>

#include "zolpa/math/formula.h"

namespace zl
{

// Why a text was not accepted, and at which of its characters.
struct FormulaError {
    const char *reason = nullptr;
    size_t position = 0;
};

// Both fill the fields of an object without a formula. What they have made of it when they fail is
// the caller's to release.
bool read_variables(T_FUN *self, const char *names, FormulaError &error);
bool compile_formula(T_FUN *self, const char *formula, FormulaError &error);

} // namespace zl

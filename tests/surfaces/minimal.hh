// Minimal surfaces for tests.
#pragma once

#include "surfaces/computed.hh"
#include "surfaces/weierstrass/dedevez.hh"

namespace zl::test
{

using namespace zl::minimal;

inline constexpr TaskKind weierstrass_data = {"dedevez", &Dedevez, ".am"};
using Minimal = Computed<DEDEVEZ, weierstrass_data>;

} // namespace zl::test

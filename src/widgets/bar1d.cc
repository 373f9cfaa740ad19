// Bar1d, the base of all value bars: the variable and the mark. How the bar shares its room between
// its members stands in bar1d_layout.cc, the panel with its settings in bar1d_config.cc.
#include "zolpa/bars.h"

#include "kernel/class.hh"

using namespace zl;

ZL_CLASS(Bar1d, Group, BAR1D);

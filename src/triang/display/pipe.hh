// The profiles of pipes around polygonal lines, for display methods that send "pipe". A profile is
// a curve: it stores its point at t.
//
// A cross-section runs clockwise while t goes from 0 to 2 pi, in units of the radius. An end runs
// from the pipe to the tip while t goes from 0 to 1: a is the way outwards and b the distance from
// the middle.
#pragma once

namespace zl::pipe
{

using Profile = void (*)(double t, double *a, double *b);

// Points that are nearer to the one before than exp(log_epsilon) are left out.
inline double log_epsilon = -15;

void ellipse(double t, double *a, double *b); // as wide as the settings say
void ball(double t, double *a, double *b);
void arrow(double t, double *a, double *b);

} // namespace zl::pipe

#pragma once

#include "VekKnotVector.h"
#include "VekMathInterval.h"

// Calls visit(first, last, answer) for runs that cover the numbers from `first` to `last` in turn; 0 is the least.
// judge(first, last) answers for a whole run. Where it returns 0 the run is halved, down to single numbers.
template <class Judge, class Visit>
void VekVisitRuns(int first, int last, const Judge& judge, const Visit& visit) {
  if (first > last) return;
  const int answer = judge(first, last);
  if (answer != 0 || first == last) return visit(first, last, answer);
  int middle = last;  // the one between them that the most powers of 2 divide: there kept images are divided, too
  while ((middle & (middle - 1)) > first) middle &= middle - 1;
  VekVisitRuns(first, middle - 1, judge, visit);
  VekVisitRuns(middle, last, judge, visit);
}

// The parameters of a run of arcs, counted from 0, less what rounding could give to their neighbours.
inline VekMathInterval VekGetStretchOfArcs(const VekKnotVector& knots, int first, int last) {
  constexpr double kInside = 1e-10;  // of an arc
  const double *const from = knots.GetKnots() + first, *const to = knots.GetKnots() + last;
  return VekMathInterval(from[0] + kInside * (from[1] - from[0]), to[1] - kInside * (to[1] - to[0]));
}

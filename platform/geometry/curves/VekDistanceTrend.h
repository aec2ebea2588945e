#pragma once

#include "PelmoraExport.h"
#include "VekMathPoint.h"
#include "VekVisitRuns.h"

class VekCrvLimits;
class VekCurve;
class VekMathFunctionX;

// How the distance of a point from a curve changes along it.
class PELMORA_EXPORT VekDistanceTrend {
 public:
  VekDistanceTrend(const VekCurve& curve, const VekMathPoint& point);

  // Calls visit(first, last, sense) for stretches that cover the arcs between the limits in turn. Along a stretch the
  // distance clearly grows (sense 1) or shrinks (-1), so that it holds no foot of the point; with sense 0 it is one arc
  // that may have some. The cost follows the feet and not how many arcs there are.
  template <class Visit>
  void VisitArcs(const VekCrvLimits& limits, const Visit& visit) const {
    const Arcs arcs = FindArcs(limits);
    VekVisitRuns(
        arcs.first, arcs.last, [&](int first, int last) { return GetSense(arcs, first, last); },
        [&](int first, int last, int sense) { visit(arcs.start + first, arcs.start + last, sense); });
  }

 private:
  struct Arcs {                 // from 0 on
    int start;                  // number of the curve's first arc
    int first, last;            // between the limits
    int firstKnown, lastKnown;  // for which the curve's functions give bounds
  };
  Arcs FindArcs(const VekCrvLimits& limits) const;
  int GetSense(const Arcs& arcs, int first, int last) const;

  const VekCurve& curve_;
  const VekMathPoint point_;
  const VekMathFunctionX* c_[3];
};

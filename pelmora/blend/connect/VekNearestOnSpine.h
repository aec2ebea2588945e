#pragma once

#include <vector>

#include "VekBlendSide.h"
#include "VekBoxTree.h"
#include "VekMathInterval.h"
#include "VekMathMarch.h"

class VekCrvLimits;

// Finds the places of a spine that are nearest to points. A search for sections asks for thousands of them: so the
// spine is measured once, as arcs of degree three, and only the last steps are made on the spine itself.
class VekNearestOnSpine {
 public:
  // `limits`: of the curve's own parameter.
  VekNearestOnSpine(const VekBlendSide& spine, const VekCrvLimits& limits);
  double Find(const VekMathVector& point) const;  // the spine's unknown
  bool IsWithin(const VekCrvLimits& limits) const;

 private:
  struct Piece {
    VekMathInterval range;
    VekMathInterval smooth;  // between the corners around it
    VekMathArc arc;
  };
  void Add(double from, double to, int halvings);
  void FindCorners();

  const VekBlendSide spine_;
  const double low_, high_;
  std::vector<Piece> pieces_;
  VekBoxTree boxes_;
};

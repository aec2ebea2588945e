#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekSurParam.h"

class VekCrvParam;
class VekPCurve;
class VekSurface;

// Where closed loops of p-curves leave one side of the parameter plane, to go on at the opposite one: no curves need to
// lead along the seam there. Fed with all curves, in any order. Their sense counts only where it must: for a single
// loop that goes round the surface, and on surfaces that are closed in both directions, the inside is on the left.
class VekLoopsAtSeam {
 public:
  void Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end);
  void Find();
  bool IsInside(double v) const;               // whether the line of this v ends inside the loops, where u is greatest
  bool RunRound() const { return runRound_; }  // the surface: the inside then reaches beyond their box

 private:
  struct End {
    VekSurParam param;
    VekMathPoint place;
    int sense;  // 1 where its curve ends, -1 where it starts
  };

  const VekSurface* surface_ = nullptr;
  std::vector<End> ends_;
  std::vector<double> leaps_;  // the values of v at which loops leave the side of the greatest u
  bool isInsideBeyond_ = false, runRound_ = false;
};

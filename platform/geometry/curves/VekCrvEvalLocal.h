#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"

// Result of one evaluation in space: point, then first, second and third derivative. Only the requested parts are set.
struct VekCrvEvalLocal {
  void GetPoint(VekMathPoint& point) const { point.SetCoord(values[0], values[1], values[2]); }
  void GetFirstDeriv(VekMathVector& d) const { d.SetCoord(values[3], values[4], values[5]); }
  void GetSecondDeriv(VekMathVector& d) const { d.SetCoord(values[6], values[7], values[8]); }
  void GetThirdDeriv(VekMathVector& d) const { d.SetCoord(values[9], values[10], values[11]); }

  double values[12];
};

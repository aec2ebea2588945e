#pragma once

#include "PelmoraExport.h"

class VekMathPoint;
class VekMathVector;

// Result of one evaluation of a surface. Plain storage; only what the command asked for is written. Derivatives are
// plain partial derivatives with respect to the parameters.
struct PELMORA_EXPORT VekSurEvalLocal {
  void GetPoint(VekMathPoint& point) const;
  void GetFirstDeriv(VekMathVector& Su, VekMathVector& Sv) const;
  void GetSecondDeriv(VekMathVector& Suu, VekMathVector& Suv, VekMathVector& Svv) const;
  void GetThirdDeriv(VekMathVector& Suuu, VekMathVector& Suuv, VekMathVector& Suvv, VekMathVector& Svvv) const;
  int GetNormal(VekMathVector& unitNormal) const;  // 1, or 0 with the argument unchanged where no normal exists

  double values[30];  // point, Su, Sv, Suu, Suv, Svv, Suuu, Suuv, Suvv, Svvv
  double normal[3];
  int hasNormal = 0;
};

#pragma once

#include "VekOzmVirtual.h"

class VekMathPoint;
class VekMathVector;

// A curve in space given by its user.
class PELMORA_EXPORT VekMathCurveFunction : public VekOzmVirtual {
 public:
  virtual void Eval(const double& t, VekMathPoint* point, VekMathVector* d1, VekMathVector* d2) const = 0;
};

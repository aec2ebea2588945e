#pragma once

#include "VekMathCleverInterpol.h"

class VekProjectionPair;

// Turns a marched track of a projection into arcs. Errors are those of the foot on the surface.
class VekProjectionInterpol : public VekMathCleverInterpol {
 public:
  VekProjectionInterpol(const VekProjectionPair& pair, const VekMathIntervalND& domain, double tolerance);

 protected:
  using VekMathCleverInterpol::GetSquare3DDistance;
  using VekMathCleverInterpol::Quality;
  double Quality(const double* X) override { return GetSquareSpaceError(X); }
  void Get3DPosition(const double* X, VekMathPoint& point) override;
  double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                             unsigned char keep2) override;

 private:
  const VekProjectionPair& pair_;
};

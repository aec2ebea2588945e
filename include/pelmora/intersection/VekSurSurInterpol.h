#pragma once

#include "VekMathCleverInterpol.h"

class VekFunctionIntersectionSurSur;
class VekMathFunctionXY;

// Turns a marched track of an intersection into arcs. An arc is good when its images on both surfaces lie on each other
// and on the true curve.
class PELMORA_EXPORT VekSurSurInterpol : public VekMathCleverInterpol {
 public:
  VekSurSurInterpol(int dimension, VekSoftwareConfiguration* configuration, VekFunctionIntersectionSurSur* system,
                    const VekMathIntervalND& domain, double squareTol, double squareMaxDeviation,
                    const VekTolerance& tolerance);
  // For a curve that satisfies another system on the same surfaces.
  VekSurSurInterpol(VekSoftwareConfiguration* configuration, VekMathImplicitSystem* system,
                    const VekMathFunctionXY* const equations[6], const VekMathIntervalND& domain, double squareTol,
                    double squareMaxDeviation, const VekTolerance& tolerance);

 protected:
  using VekMathCleverInterpol::GetSquare3DDistance;
  using VekMathCleverInterpol::Quality;
  double Quality(const double* X) override;
  void Get3DPosition(const double* X, VekMathPoint& point) override;
  double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                             unsigned char keep2) override;

 private:
  const VekMathFunctionXY* equations_[6];
};

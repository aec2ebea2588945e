#include "VekProjectionInterpol.h"

#include "VekProjectionPair.h"
#include "VekTolerance.h"

VekProjectionInterpol::VekProjectionInterpol(const VekProjectionPair& pair, const VekMathIntervalND& domain,
                                             double tolerance)
    : VekMathCleverInterpol(pair.configuration.Get(), 3, pair.system.get(), domain, tolerance * tolerance,
                            pair.resolution * pair.resolution, pair.tolerance),
      pair_(pair) {}

void VekProjectionInterpol::Get3DPosition(const double* X, VekMathPoint& point) { point = pair_.EvalFoot(X); }

double VekProjectionInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*&, double*&, unsigned char,
                                                  unsigned char) {
  return pair_.EvalFoot(x1).SquareDistanceTo(pair_.EvalFoot(x2));
}

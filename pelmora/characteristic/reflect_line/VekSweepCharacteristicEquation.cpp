#include "VekSweepCharacteristicEquation.h"

#include "VekMathFunctionXY.h"
#include "VekMathNxNFullMatrix.h"

VekSweepCharacteristicEquation::VekSweepCharacteristicEquation(VekSoftwareConfiguration* configuration,
                                                               const VekMathFunctionXY* const xyz[3],
                                                               const VekMathVector& velocity, const VekMathVector& turn,
                                                               const double domain[4], const VekTolerance& tolerance,
                                                               const VekMathAttrList* attributes)
    : VekMathImplicitSystem(configuration, 2, tolerance, attributes),
      xyz_{xyz[0], xyz[1], xyz[2]},
      normal_(xyz[0], xyz[1], xyz[2], 0.5 * (domain[0] + domain[1]), 0.5 * (domain[2] + domain[3]), &tolerance,
              configuration),
      velocity_(velocity),
      turn_(turn) {}

void VekSweepCharacteristicEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekMathVector S, s[2];
  for (int c = 0; c < 3; ++c)
    xyz_[c]->Eval(x[0], x[1], VekEvalUpToFirst, &S[c], &s[0][c], &s[1][c], nullptr, nullptr, nullptr);
  double n[3][3];
  if (J)
    normal_.EvalNormalAndDeriv(n[0], n[1], n[2], x[0], x[1]);
  else
    normal_.EvalNormal(n[0], x[0], x[1]);
  const VekMathVector W = velocity_ + (turn_ ^ S), N(n[0][0], n[0][1], n[0][2]);
  const double speed = W.Norm(), across = speed > 0 ? N * W / speed : 0;  // what stands still moves along anything
  if (f) *f = across;
  for (int k = 0; J && k < 2; ++k) {
    const VekMathVector growth = turn_ ^ s[k], bend(n[k + 1][0], n[k + 1][1], n[k + 1][2]);
    J->SetCoef(0, k, speed > 0 ? (bend * W + N * growth - across * (W * growth) / speed) / speed : 0);
  }
}

#include "VekSweepCharacteristicEquation.h"

#include <algorithm>
#include <cmath>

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
      turn_(turn) {
  constexpr double kPlaces[][2] = {{0.47, 0.53}, {0.13, 0.71}, {0.83, 0.29}};  // hardly all on the axis
  for (const double* place : kPlaces) {
    const double u = std::lerp(domain[0], domain[1], place[0]), v = std::lerp(domain[2], domain[3], place[1]);
    VekMathVector S;
    for (int c = 0; c < 3; ++c) S[c] = xyz_[c]->Eval(u, v);
    speed_ = std::max(speed_, (velocity_ + (turn_ ^ S)).Norm());
  }
  if (!(speed_ > 0)) speed_ = 1;
}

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
  if (f) *f = N * W / speed_;
  for (int k = 0; J && k < 2; ++k) {
    const VekMathVector bend(n[k + 1][0], n[k + 1][1], n[k + 1][2]);
    J->SetCoef(0, k, (bend * W + N * (turn_ ^ s[k])) / speed_);
  }
}

/*
 * Evaluates an equation that vanishes where the motion of a surface point has the wanted angle to
 * the normal, and its slopes in both unknowns. The constructor fixes the scales least_ and speed_,
 * by which Eval divides, so that values do not depend on the units of the surface or the motion.
 */
#include "VekSweepCharacteristicEquation.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathJets.h"
#include "VekMathNxNFullMatrix.h"

static constexpr double kFold = 1e-3;  // of the area

VekSweepCharacteristicEquation::VekSweepCharacteristicEquation(VekSoftwareConfiguration* configuration,
                                                               const VekMathFunctionXY* const xyz[3],
                                                               const VekSurfaceMotion& motion, double angle,
                                                               const double domain[4], double area,
                                                               const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 2, tolerance),
      xyz_{xyz[0], xyz[1], xyz[2]},
      motion_(motion),
      cosine_(std::cos(angle)),
      least_(kFold * area) {
  constexpr double kPlaces[][2] = {{0.47, 0.53}, {0.13, 0.71}, {0.83, 0.29}};  // hardly all on the axis
  for (const double* place : kPlaces) {
    const double u = std::lerp(domain[0], domain[1], place[0]), v = std::lerp(domain[2], domain[3], place[1]);
    VekMathVector S;
    for (int c = 0; c < 3; ++c) S[c] = xyz_[c]->Eval(u, v);
    speed_ = std::max(speed_, motion_.At(S).Norm());
  }
  // Eval would divide by zero if the motion were null at all three places.
  if (!(speed_ > 0)) speed_ = 1;
}

void VekSweepCharacteristicEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double jet[18];
  // Without J only the first 9 numbers are asked for, so the second derivatives from jet + 9 on
  // must not be read before the return.
  VekMathJet::Of(xyz_, x[0], x[1], J ? 2 : 1, jet);
  const VekMathVector s[2] = {VekMathVector(jet + 3), VekMathVector(jet + 6)}, n = s[0] ^ s[1],
                      W = motion_.At(VekMathVector(jet));
  // Away from folds the value is nearly the difference of the cosines times speed / speed_. Where
  // area falls to 0, least_ keeps size above 0.
  const double area = n.Norm(), speed = W.Norm(), size = std::hypot(area, least_) * speed_,
               value = (n * W - cosine_ * area * speed) / size;
  if (f) *f = value;
  if (!J) return;
  const VekMathVector uu(jet + 9), uv(jet + 12), vv(jet + 15),
      bends[2] = {(uu ^ s[1]) + (s[0] ^ uv), (uv ^ s[1]) + (s[0] ^ vv)};
  for (int k = 0; k < 2; ++k) {
    // At is a constant plus a linear part, so the difference is the slope of W.
    const VekMathVector change = motion_.At(s[k]) - motion_.velocity;
    const double growth = n * bends[k];
    double slope = bends[k] * W + n * change;
    // A length has no slope where it is 0, so its term is left out.
    if (cosine_ != 0 && area > 0) slope -= cosine_ * growth / area * speed;
    if (cosine_ != 0 && speed > 0) slope -= cosine_ * area * (W * change) / speed;
    // By the quotient rule; growth is area times its own slope.
    J->SetCoef(0, k, slope / size - value * growth / (area * area + least_ * least_));
  }
}

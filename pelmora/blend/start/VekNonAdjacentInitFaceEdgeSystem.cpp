/*
 * Gives two equations for three unknowns, so their solutions form a curve along which the ball can
 * change its size.
 */
#include "VekNonAdjacentInitFaceEdgeSystem.h"

#include <cmath>

#include "VekTolerance.h"

VekNonAdjacentInitFaceEdgeSystem::VekNonAdjacentInitFaceEdgeSystem(VekSoftwareConfiguration* configuration,
                                                                   const VekBlendSide& side, const VekMathVector& place,
                                                                   const VekMathVector& tangent, bool isChordal,
                                                                   const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 3, tolerance),
      side_(side),
      place_(place),
      tangent_(tangent / tangent.Norm()),
      isChordal_(isChordal) {}

void VekNonAdjacentInitFaceEdgeSystem::Eval(const double* x, double* f) {
  const VekBlendContact contact = side_.Eval(x, false);
  const VekMathVector chord = contact.P - place_;
  double radius = x[2];
  const double height = std::fabs(contact.N * chord);
  // A ball through both points has chord² = 2 * radius * height. With the unknown equal to the
  // chord, a chord of 2 and a height of 1 give 2 * 2 / (2 * 1) = 2. A height near zero would make
  // the quotient explode.
  if (isChordal_ && height > tolerance_->Epsg()) radius *= chord.Norm() / (2 * height);
  const VekMathVector toCentre = chord + contact.N * (side_.GetSide() * radius);
  f[0] = toCentre * tangent_;
  f[1] = toCentre.SquareNorm() - radius * radius;
}

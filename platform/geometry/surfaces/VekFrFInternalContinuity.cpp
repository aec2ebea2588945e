/*
 * Compares a NURBS surface on the two sides of one knot line. Run finds the inner knot, walks
 * along it through the arcs of the other direction and evaluates both neighbouring patches at the
 * same parameters. The largest distance and angle stay in the fields until the next Run.
 */
#include "VekFrFInternalContinuity.h"

#include <algorithm>

#include "VekFrFNurbsBipar.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekMathVector.h"
#include "VekNurbsPatches.h"
#include "VekSurfaceJet.h"

VekFrFInternalContinuity::VekFrFInternalContinuity(const VekFrFNurbsBipar* surface, int samplesU, int samplesV,
                                                   double tolerance, const double angles[2], const double gaps[2])
    : surface_(surface),
      samples_{std::clamp(samplesU, 3, 100), std::clamp(samplesV, 3, 100)},
      tolerance_(tolerance),
      angles_{angles[0], angles[1]},
      gaps_{gaps[0], gaps[1]} {
  if (!surface) VekGeometricObjectsInputError::Raise("A continuity check is given no surface");
}

int VekFrFInternalContinuity::Run(int direction, double knot) {
  maxAngle_ = maxGap_ = 0;
  const VekKnotVector &own = direction == 1 ? *surface_->GetKnotVectorU() : *surface_->GetKnotVectorV(),
                      &along = direction == 1 ? *surface_->GetKnotVectorV() : *surface_->GetKnotVectorU();
  const double range = own.GetKnots()[own.GetNumberOfArcs()] - own.GetKnots()[0];
  const double epsilon = std::max(tolerance_, 1e-12 * range);
  const double* const knots = own.GetKnots();
  // The arc that ends at the knot.
  const int arc =
      static_cast<int>(std::upper_bound(knots + 1, knots + own.GetNumberOfArcs(), knot + epsilon) - knots) - 1;
  // Just inner knots are searched, so the ends of the domain give 2 as well. With knots 0, 1, 2, 3
  // a value of 2 finds arc 2; a value of 3 also stops at arc 2, but fails the second test.
  if (arc == 0 || knots[arc] < knot - epsilon) return 2;
  const VekNurbsPatches& patches = surface_->GetPatches();
  const int samples = samples_[direction == 1 ? 1 : 0];
  for (int k = 0; k < along.GetNumberOfArcs(); ++k)
    for (int s = 0; s <= samples; ++s) {
      const double t = along.GetKnots()[k] + (along.GetKnots()[k + 1] - along.GetKnots()[k]) * s / samples;
      VekMathVector normals[2], points[2];
      bool hasNormals = true;
      for (int side = 0; side < 2; ++side) {
        // Side 0 is the patch that ends at the knot, side 1 the one that starts there.
        const int patch = own.GetFirstArc() + arc - 1 + side, other = along.GetFirstArc() + k;
        double jet[9];
        patches.EvalJet(direction == 1 ? patch : other, direction == 1 ? other : patch,
                        direction == 1 ? own.GetKnots()[arc] : t, direction == 1 ? t : own.GetKnots()[arc], 1, jet);
        const VekMathVector Su(jet + 3), Sv(jet + 6);
        points[side] = VekMathVector(jet);
        normals[side] = Su ^ Sv;
        // Measured against the derivatives, so that the scale of the surface does not matter.
        // Where one of them vanishes, as at a pole, there are no normals to compare, but the gap
        // still counts.
        hasNormals = hasNormals && normals[side].Norm() > 1e-8 * std::max(Su.SquareNorm(), Sv.SquareNorm());
      }
      maxGap_ = std::max(maxGap_, (points[1] - points[0]).Norm());
      if (hasNormals) maxAngle_ = std::max(maxAngle_, normals[0].GetAngleTo(normals[1]));
    }
  return maxAngle_ > angles_[direction - 1] || maxGap_ > gaps_[direction - 1];
}

// Whether the arcs of an intersection curve fold back on themselves.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPSpline.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

// Only a curve that turns back somewhere needs the detailed check.
bool VekSurSurResultCurve::IsValidAdvanced() {
  ComputeConstructionData();
  if (!data_[0]) return true;
  if (!data_[1] || !data_[2]) {
    VekOzmnull();
    return false;
  }
  // Of the three sets, the first holds the curve parameter of each point, the second its four
  // surface parameters and the third their derivatives. Without the first there is nothing to
  // judge and the curve passes, but a first set without the other two fails.
  const VekMathSetOfPointsND& tangents = *data_[2];
  for (int i = 1; i < tangents.GetNumberOfPoints(); ++i) {
    const double *a = tangents[i - 1], *b = tangents[i];
    // A negative product means a turn of more than 90 degrees in the space of the four parameters:
    // (1, 0, 1, 0) followed by (-1, 0, 0.5, 0) gives -0.5. The first such pair settles the answer,
    // because both detailed tests look at the whole curve and not just at this place.
    if (a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3] < 0) return !PassesOwnEnds() && !HasCusp();
  }
  return true;
}

// Whether an end of an open curve lies on another place of it, too. Also true when there is no p-curve.
bool VekSurSurResultCurve::PassesOwnEnds() {
  for (int side = 0; side < 2; ++side) {
    const VekPCurve* const on = GetPCurve(side, 0);
    if (!on) return true;
    const VekCrvParam ends[2] = {on->GetStartLimit(), on->GetEndLimit()};
    // Where the ends meet on this surface, each end would be found at the other one as well and a
    // sound closed curve would fail. The other side is still tested, since a curve may close on
    // one surface and not on the other.
    if (on->EvalPoint(ends[0]).DistanceTo(on->EvalPoint(ends[1])) <= pair_->resolution) continue;
    for (const VekCrvParam& end : ends) {
      VekSurParam place;
      on->GetSurParam(end, place);
      const std::unique_ptr<VekInclusionPtPCrv> inclusion(VekCreateInclusion(
          pair_->factory, pair_->configuration.Get(), place, on, pair_->resolution, on->GetLimits(), VekSkillRunNow));
      // The end itself is one of the solutions, so only a second one shows that the curve comes by
      // again. If no inclusion could be made, this end counts as passed.
      if (inclusion && inclusion->GetNumberOfPoints() > 1) return true;
    }
  }
  return false;
}

// Returns whether the curve turns sharply on a tiny length, by the differences of its tangents in space.
bool VekSurSurResultCurve::HasCusp() const {
  const int level = GetOzmLevel(pair_->configuration.Get(), "VekSurSurResultCurve::IsValidAdvanced");
  if (level < VekOzmVersionLevel_SurSurResultCurve_Check3DCurvature) return false;
  constexpr double kLeastRadius = 0.01;  // in resolutions
  const double scale = pair_->tolerance.Scale(), least = kLeastRadius * pair_->resolution;
  for (int side = 0; side < 2; ++side) {
    VekMathVector former;
    for (int i = 0; i < data_[0]->GetNumberOfPoints(); ++i) {
      const double* d = (*data_[2])[i];
      VekMathVector su, sv;
      pair_->surface[side]->EvalFirstDeriv(pair_->CreateParam(side, (*data_[1])[i]), su, sv);
      // By the chain rule the tangent in space is su * du + sv * dv. Side 0 takes values 0 and 1
      // of the derivative, side 1 takes 2 and 3.
      const VekMathVector tangent = su * d[2 * side] + sv * d[2 * side + 1];
      if (i > 0) {
        VekMathVector change = tangent - former;
        const double step = (*data_[0])[i][0] - (*data_[0])[i - 1][0];
        // Divided by the step, the difference stands for the second derivative. A step too small
        // to divide by counts as a cusp from the later level on; below that level the plain
        // difference is used.
        if (step > pair_->tolerance.Epsg())
          change /= step;
        else if (level >= VekOzmVersionLevel_SurSurResultCurve_Check3DCurvature_1)
          return true;
        const double cross = (tangent ^ change).Norm(), cube = std::pow(tangent.Norm(), 3);
        // Radius of curvature, |T|^3 / |T x T'|: a tangent of length 2 with a change of 4 across
        // it gives 8 / 8 = 1. For a nearly vanishing cross product the cube alone is used, which
        // avoids the division and still gets small where the curve almost stops.
        const double radius = cross > pair_->tolerance.RelativeEpsilon() / scale ? cube / cross : cube;
        // Two tiny tangents in a row say nothing about a turn and are passed over. One that drops
        // to zero after a longer one gives radius 0 and counts.
        if (radius < least && std::max(former.Norm(), tangent.Norm()) > pair_->resolution / scale) return true;
      }
      former = tangent;
    }
  }
  return false;
}

// True doesn't promise an entry in `pairs`: a curve that runs back on itself returns before
// anything is added.
bool VekSurSurResultCurve::HasSelfIntersection_PSpline(short side, VekMathSetOfPointsND& pairs) {
  const VekPCurve* const on = GetPCurve(side, 0);
  if (!on || !on->IsATypeOf(VekPSpline::kType)) return false;
  const int coords[2] = {2 * side, 2 * side + 1};
  if (data_[1]) {
    const VekMathSetOfPointsND& points = *data_[1];
    // A curve that keeps going one way can't cross itself, so the costly search is saved.
    // Coordinates are passed here counted from 1, but to IsLinear from 0: for side 1 that is 3 and
    // 4 against 2 and 3.
    if (points.IsMonotonousAlong(coords[0] + 1, coords[1] + 1)) return false;
    // The curve runs back the same way.
    if (GetOzmLevel(pair_->configuration.Get(), "VekSurSurResultCurve::HasSelfIntersection_PSpline") >=
            VekOzmVersionLevel_IntersectionSurSur_AdmissibleInclTol &&
        pair_->IsSamePoint(points[0], points[points.GetNumberOfPoints() - 1]) &&
        points.IsLinear(2, coords, pair_->resolution, pair_->tolerance))
      return true;
  }
  const std::unique_ptr<VekAutoIntersectionPCrv> crossings(
      VekCreateAutoIntersectionPCrv(pair_->factory, pair_->configuration.Get(), on, on->GetLimits()));
  if (!crossings) return false;
  // One crossing is enough for the answer, and the limit has to be set before the run.
  crossings->SetMaximumNumSolutions(1);
  crossings->Run();
  for (crossings->BeginningSelfIntersection(); crossings->NextSelfIntersection();) {
    double params[2];
    crossings->GetSelfIntersection(params);
    pairs.AddPoint(params);
  }
  return crossings->GetNumberOfSelfIntersection() > 0;
}

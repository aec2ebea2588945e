#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtSurImp.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

constexpr double kAlong = 1e-3;  // sine of the angle between a direction and the surface along which it runs
constexpr double kBeside = 5;    // resolutions: an image so close to the curve all along is that of the curve itself

}  // namespace

// Where the direction runs along the surface, no branch can be followed: images fill a region, or two branches are one.
// A curve that lies on the surface is its own nearest image.
void VekProjectionCrvSurGen::AddOwnImage() {
  const double resolution = GetModelTolerance().Resolution();
  const auto runsAlong = [&](const VekSurParam& place) {
    VekMathVector normal;
    surface_->EvalNormal(place, normal);
    return std::fabs(normal * *direction_) <= kAlong * normal.Norm();
  };
  const auto isThere = [&](double share) {
    const VekMathPoint point =
        curve_->EvalPoint(curve_->CreateParam(std::lerp(onCurve_.GetLowParam(), onCurve_.GetHighParam(), share)));
    VekInclusionPtSurImp inclusion(GetFactory(), configuration_.Get(), point, surface_, resolution);
    inclusion.SetLimits(onSurface_);
    inclusion.SetBorderSolutionMode(true);
    inclusion.Run();
    inclusion.BeginningPoint();
    return inclusion.NextPoint() && runsAlong(inclusion.GetSurParam());
  };
  if (!isThere(0.31) && !isThere(0.5) && !isThere(0.83)) return;
  VekProjectionCrvSurGen nearest(GetFactory(), configuration_.Get(), surface_, onSurface_, curve_, onCurve_, nullptr);
  nearest.options_ = options_;
  nearest.options_.closest = true;
  nearest.SetMaxDistance(resolution);
  nearest.RunOperator();
  for (Curve& own : nearest.curves_) {
    double middle[3];
    own->GetMiddle(middle);
    const VekCrvLimits range = own->GetLimitsOnCurve();
    const auto isAlong = [&](double share) {
      const double w = std::lerp(range.GetLowParam(), range.GetHighParam(), share);
      const VekMathVector tangent = curve_->EvalFirstDeriv(curve_->CreateParam(w));
      return (tangent ^ *direction_).Norm() <= kAlong * tangent.Norm();
    };
    if (own->GetDistance() > resolution || !runsAlong(surface_->CreateParam(middle[0], middle[1])) ||
        (isAlong(0.5) && isAlong(0.31)))  // a circle is parallel to the direction at two places only
      continue;
    // Where the direction is nearly tangent, the march may have found the whole of it, or parts.
    const double slack = kBeside * resolution / own->GetPair().speed[2];
    const auto isPart = [&](const Curve& known) {
      const VekCrvLimits part = known->GetLimitsOnCurve();
      return part.GetLowParam() >= range.GetLowParam() - slack && part.GetHighParam() <= range.GetHighParam() + slack &&
             known->GetDistance() <= kBeside * resolution;
    };
    const bool isKnown = std::any_of(curves_.begin(), curves_.end(), [&](const Curve& known) {
      const VekCrvLimits part = known->GetLimitsOnCurve();
      return part.GetLowParam() <= range.GetLowParam() + slack && part.GetHighParam() >= range.GetHighParam() - slack &&
             known->GetDistance() <= kBeside * resolution;
    });
    if (isKnown) continue;
    std::erase_if(curves_, isPart);
    const auto next = std::find_if(curves_.begin(), curves_.end(), [&](const Curve& known) {
      return known->GetLimitsOnCurve().GetLowParam() > own->GetLimitsOnCurve().GetLowParam();
    });
    curves_.insert(next, std::move(own));
  }
}

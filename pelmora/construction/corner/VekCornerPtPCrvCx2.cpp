/*
 * Finds the circles of a given radius that pass through a point and touch a curve on one side, and
 * cuts each down to the arc between the contact and the point. A run stores just the curve
 * parameter of each solution in the corner list. The getters work out the point or the arc from
 * the current corner when asked, using the side that the last run settled. Limits therefore have
 * to be set before the run, and a corner has to be made current before a point or circle is
 * requested.
 */
#include "VekCornerPtPCrvCx2.h"

#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPEllipse.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSearchedPart.h"
#include "VekSurface.h"
#include "VekTangentCircles.h"
#include "VekTangentLineTools.h"
#include "pelmora/framework/VekRequireFinite.h"

// Coordinates and tag are copied, so the operator does not need the point object after its
// construction. The point must not be null.
VekCornerPtPCrvCx2::Place::Place(const VekPointOnSurface* point) : tag(point->GetPersistentTag()) {
  const VekSurParam at = point->GetSurParam();
  uv.SetCoord(at.GetParamU(), at.GetParamV());
}

VekCornerPtPCrvCx2::VekCornerPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPointOnSurface* point, const VekPCurve* curve,
                                       const VekPointOnSurface* indication, int side, double radius)
    : VekTimedOperator(configuration, factory), curve_(curve), point_(point), givenSide_(side), radius_(radius) {
  if (indication) indication_.emplace(indication);
}

VekCornerPtPCrvCx2::~VekCornerPtPCrvCx2() = default;

// Limits for a curve other than the operator's own are ignored without a report.
void VekCornerPtPCrvCx2::SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) {
  if (curve == curve_) limits_ = limits;
}

// Ordinary limits are cut to the range of the curve: [8, 12] on a range of [0, 10] gives [8, 10].
// On a closed conic this cut would lose the part of an arc that runs past the start, so there the
// limits are taken as one turn instead.
VekCrvLimits VekCornerPtPCrvCx2::GetLimits() const {
  // A closed conic goes on over its start.
  if (limits_ && (curve_->IsATypeOf(VekPCircle::kType) || curve_->IsATypeOf(VekPEllipse::kType)))
    return VekGetOneTurn(*curve_.Get(), *limits_);
  VekCrvLimits limits = curve_->GetMaxLimits();
  if (limits_) limits.SetToIntersection(*limits_);
  return limits;
}

int VekCornerPtPCrvCx2::RunOperator() {
  corners_.Clear(), smooth_.Clear();
  if (VekReportIf(!GetFactory() || (givenSide_ == 0 && !indication_))) return 1;
  VekRequireFinite(*this, "Radius", radius_);
  VekRequireFinite(*this, "VekPointOnSurface", point_.uv[0], point_.uv[1]);
  if (indication_) VekRequireFinite(*this, "VekPointOnSurface", indication_->uv[0], indication_->uv[1]);
  if (limits_) VekRequireFinite(*this, "VekCrvLimits", *limits_);
  const VekCrvLimits limits = GetLimits();
  // An empty range or a radius that is not positive counts as a valid run without corners, not as
  // a failure.
  if (limits.IsEmpty() || !(radius_ > 0)) return 0;
  // A given side wins over the indication, and only its sign counts: 5 becomes 1 and -3 becomes
  // -1. With 0 the indication is sure to exist, because the check at the start of the run refused
  // the other case.
  side_ = givenSide_ != 0 ? (givenSide_ > 0 ? 1 : -1)
                          : VekFindCornerSide(GetFactory(), configuration_.Get(), curve_, limits, indication_->uv);
  if (side_ == 0) return 1;  // the place is beyond any model
  // The three conditions are to touch the curve, to pass through the point and to have the radius.
  // The curve has to stay at index 0, where its contact is read from the results.
  std::vector<VekCircleContact> contacts(3);
  contacts[0].curve = curve_, contacts[0].limits = limits, contacts[0].side = side_;
  contacts[1].point = point_.uv;
  contacts[2].radius = radius_;
  const VekTangentCircles found = VekFindTangentCircles(GetFactory(), configuration_.Get(), contacts);
  hasConfusion_ = hasConfusion_ || found.hasContinuum;
  // A corner has room for two parameters but there is one curve, so the same value fills both. The
  // getters read number 1.
  for (const VekTangentCircle& circle : found.circles) corners_.Add(circle.contacts[0].param, circle.contacts[0].param);
  return found.gaveUp ? 1 : 0;
}

VekPointOnCurve* VekCornerPtPCrvCx2::GetPointOnPCurve(const VekPCurve* curve) {
  const VekCornerResult& corner = corners_.Require("GetPointOnPCurve");
  if (curve != curve_) return nullptr;
  VekCrvParam param;
  corner.GetParam(param, 1);
  return GetFactory()->CreatePointOnCurve(param, const_cast<VekPCurve*>(curve));
}

// GetCircle sets this flag on the corner, so the answer is meaningful after GetCircle was called
// for it.
bool VekCornerPtPCrvCx2::IsCircleTooShort() const {
  if (!corners_.GetCurrent()) VekOzmnull();
  return corners_.GetCurrent() && corners_.GetCurrent()->IsCircleTooShort();
}

VekCornerArc VekCornerPtPCrvCx2::GetArc(const VekCornerResult& corner) {
  VekCrvParam param;
  corner.GetParam(param, 1);
  const VekCornerContact contact(smooth_.Get(curve_), param);
  return VekCornerArc(contact.GetCentre(radius_, side_), radius_, contact.point, point_.uv,
                      indication_ ? &indication_->uv : nullptr, contact.tangent, VekGetResolutionUV(curve_));
}

VekPCurve* VekCornerPtPCrvCx2::GetCircle() {
  VekCornerResult& corner = corners_.Require("GetCircle");
  VekCornerArc arc = GetArc(corner);
  // The contact and the point nearly coincide here. Below the unified level the result is a full
  // turn and the corner is flagged; from that level on it is null, unless the caller asked to keep
  // such circles.
  if (arc.GetLength() < VekGetResolutionUV(curve_)) {
    if (GetOzmLevel(configuration_.Get(), " ") < VekOzmVersionLevel_Corner_Unified_Algorithm) {
      arc.start = 0, arc.end = Vek2PI;
      corner.SetCircleTooShort(true);
    } else if (keepsTooShort_) {
      // The angle grows by one radian, which lengthens the arc by one radius: with radius 5 it
      // becomes at least 5 long.
      arc.end += 1;
    } else {
      return nullptr;
    }
  }
  if (arc.isHalfCircle) corner.SetHalfCircle();
  return arc.Create(GetFactory(), curve_->GetSurface());
}

/*
 * Holds the corners of a run as a list sorted by their first parameter, and supplies the plane
 * geometry that turns a corner into an arc. A contact gives a point and a unit tangent, from these
 * comes the centre, and the centre with two end points gives the start and end angles. Two further
 * helpers find the side of a place and turn a flat arc into a space curve.
 */
#include "VekCorners.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekPCircle.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

// The current corner is reset as well, since it would otherwise point to a deleted one.
void VekCorners::Clear() {
  while (head_) {
    VekCornerResult* const next = head_->GetNext();
    delete head_;
    head_ = next;
  }
  last_ = current_ = nullptr;
  count_ = 0;
}

// Keeping the tail avoids a walk for corners that come in order. After 1 and 4, a 2 goes through
// InsertSorted; it lands before the 4, so last_ remains the tail.
void VekCorners::Add(const VekCrvParam& first, const VekCrvParam& second) {
  ++count_;
  VekCrvParam last;
  if (last_) last_->GetParam(last, 1);
  if (last_ && first < last) {
    head_ = VekCornerResult::InsertSorted(head_, first, second);
    return;
  }
  auto* const made = new VekCornerResult(first, second);  // most come in order
  last_ ? last_->SetNext(made) : static_cast<void>(head_ = made);
  last_ = made;
}

VekCornerResult& VekCorners::Require(const char* getter, std::source_location position) const {
  if (!current_) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextCorner", getter, nullptr, position);
  return *current_;
}

VekCornerContact::VekCornerContact(const VekPCurve* curve, const VekCrvParam& param) {
  VekSurParam at;
  curve->EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
  point.SetCoord(at.GetParamU(), at.GetParamV());
  // A zero tangent is left as it is, and GetCentre then returns the contact point itself.
  if (tangent.SquareNorm() > 0) tangent.Normalize();
}

VekMathPoint2D VekCornerContact::GetCentre(double radius, int side) const {
  // The tangent is turned a quarter counter-clockwise, so side 1 is its left. From (0, 0) with
  // tangent (1, 0) and radius 2, side 1 gives (0, 2) and side -1 gives (0, -2).
  return point + VekMathVector2D(-tangent[1], tangent[0]) * (side * radius);
}

VekCornerArc::VekCornerArc(const VekMathPoint2D& c, double r, const VekMathPoint2D& first, const VekMathPoint2D& second,
                           const VekMathPoint2D* hint, const VekMathVector2D& direction, double resolution)
    : centre(c), radius(r) {
  const VekMathVector2D a = first - centre, b = second - centre;
  const double angles[2] = {std::atan2(a[1], a[0]), std::atan2(b[1], b[0])};
  start = std::min(angles[0], angles[1]), end = std::max(angles[0], angles[1]);
  // Multiplying by the radius turns the difference in angle into a length that can be compared
  // with the resolution.
  isHalfCircle = std::fabs(end - start - VekPI) * radius < resolution;
  const double middle = 0.5 * (start + end);
  const VekMathVector2D towards = hint ? *hint - centre : direction;
  // For a half circle, a negative product means that the middle of the arc points away from the
  // hint. Otherwise the longer way is refused: angles -3 and 3 span 6, so they become 3 and about
  // 3.28.
  const bool isOtherWay = isHalfCircle ? std::cos(middle) * towards[0] + std::sin(middle) * towards[1] < 0  //
                                       : end - start > VekPI;
  if (!isOtherWay) return;
  std::swap(start, end);
  end += Vek2PI;
}

VekPCurve* VekCornerArc::Create(VekGeoFactory* factory, VekSurface* surface) const {
  return factory->CreatePCircle(radius, surface->CreateParam(centre[0], centre[1]), start, end, surface);
}

// Returns 0 if no point of the curve is found, which RunOperator treats as a failure.
int VekFindCornerSide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                      const VekCrvLimits& limits, const VekMathPoint2D& place) {
  // No two places of a model are so far from each other.
  const double everywhere = 4 * VekToleranceOf(factory).ModelSize();
  std::unique_ptr<VekInclusionPtPCrv> inclusion(VekCreateInclusion(factory, configuration,
                                                                   curve->GetSurface()->CreateParam(place[0], place[1]),
                                                                   curve, everywhere, limits, VekSkillRunNow));
  inclusion->BeginningPoint();
  return inclusion->NextPoint() ? inclusion->GetSide() : 0;  // the nearest comes first
}

// Takes over the circle. After a conversion it is removed, so the caller must go on with the
// returned curve only.
VekCurve* VekConvertCornerCircle(VekGeoFactory* factory, VekPCurve* circle) {
  if (VekReportIf(!circle)) return nullptr;
  VekCurve* const converted = circle->Create3DCurve(factory);
  if (!converted) return circle;
  factory->Remove(circle);
  return converted;
}

/*
 * Keeps the data of one piece, a segment or an arc, and creates its curve in the factory on the
 * first successful GetCurve. Setting the data creates no geometry.
 */
#include "pelmora/curve_tools/VekBendResult.h"

#include "VekCircle.h"
#include "VekGeoFactory.h"
#include "VekLine.h"

VekBendResult::VekBendResult(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : factory_(factory), configuration_(configuration) {}

void VekBendResult::SetLineData(const VekMathPoint& start, const VekMathPoint& end) {
  kind_ = Kind::Segment;
  start_ = start, end_ = end;
}

void VekBendResult::SetCircleData(double radius, double startAngle, double endAngle, const VekMathPlane& plane) {
  kind_ = Kind::Arc;
  radius_ = radius, startAngle_ = startAngle, endAngle_ = endAngle;
  plane_ = plane;
}

VekCurve* VekBendResult::GetCurve() {
  // An existing curve is returned as it is, even if other data was set after it was made.
  if (curve_ || !factory_) return curve_;
  if (kind_ == Kind::Segment) curve_ = factory_->CreateLine(start_, end_);
  if (kind_ == Kind::Arc) curve_ = factory_->CreateCircle(radius_, *plane_, startAngle_, endAngle_);
  // Taken once, when the curve is made, so GetCurve has to come before the limits are of use.
  if (curve_) limits_ = curve_->GetLimits();
  return curve_;
}

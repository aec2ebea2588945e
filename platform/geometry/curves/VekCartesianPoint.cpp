/*
 * Holds a position whose coordinates pass one check: the constructor and Set both store through
 * SetCoord.
 */
#include "VekCartesianPoint.h"

#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekOzmnull.h"

VekCartesianPoint::VekCartesianPoint(VekGeoFactory* holder, const VekMathPoint& point) : VekPoint(holder) {
  SetCoord(point);
}

void VekCartesianPoint::SetCoord(const VekMathPoint& point) {
  // One infinite or NaN coordinate makes the sum not finite, also when opposite infinities meet,
  // so a single test covers all three. It comes before the assignment.
  if (!std::isfinite(point.GetX() + point.GetY() + point.GetZ()))
    VekGeometricObjectsInputError::Raise("The coordinates of a point are not finite");
  point_ = point;
  MarkChanged();
}

void VekCartesianPoint::Set(const VekPoint* other) {
  if (!other) return VekOzmnull();
  SetCoord(other->GetMathPoint());
}

void VekCartesianPoint::Write(VekGeometryWriter& out) const { out.Point(point_); }

static VekGeometry* Read(VekGeometryReader& in) { return in.Make<VekCartesianPoint>(in.Point()); }
static const VekGeometryKind kind(VekCartesianPoint::kType, "VekCartesianPoint", &Read);

/*
 * Keeps a list of coinciding points and answers for them as one: the first gives the place, and a
 * surface parameter comes from whichever point can supply it. The list is not empty once
 * constructed, which GetCoord and GetNextPoint rely on when they take the front.
 */
#include "VekMacroPoint.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekPCurve.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReferenceVisitor.h"
#include "VekSurParam.h"

namespace {
// A point on a curve counts as on the surface when its curve has a parameter curve there.
bool IsOn(const VekPoint* point, const VekSurface* surface) {
  if (const auto* onSurface = dynamic_cast<const VekPointOnSurface*>(point)) return onSurface->GetSurface() == surface;
  const auto* onCurve = dynamic_cast<const VekPointOnCurve*>(point);
  return onCurve && onCurve->GetCurve()->GetPCurve(surface);
}
}  // namespace

VekMacroPoint::VekMacroPoint(VekGeoFactory* holder, VekPoint* const* points, int count) : VekPoint(holder) {
  for (int i = 0; i < count; ++i) AddPoint(points[i]);
  // Catches a count of zero, for which the loop adds nothing.
  if (points_.empty()) VekGeometricObjectsInputError::Raise("A point that stands for others needs one");
}

VekPoint* VekMacroPoint::GetNextPoint(const VekPoint* previous) const {
  if (!previous) return points_.front();
  const auto found =
      std::find_if(points_.begin(), points_.end(), [&](const auto& point) { return point.Get() == previous; });
  // Null both after the last point and for a point that is not in the list.
  return found == points_.end() || found + 1 == points_.end() ? nullptr : found[1].Get();
}

void VekMacroPoint::AddPoint(VekPoint* point) {
  if (!point) VekGeometricObjectsInputError::Raise("A point is missing");
  points_.emplace_back(point);
  MarkChanged();
}

void VekMacroPoint::GetCoord(VekMathPoint& point) const { points_.front()->GetCoord(point); }

// Makes two rounds: first over the points that IsOn finds on the surface, then over the others.
// The first success ends the search, and 0 means that no point had a parameter.
int VekMacroPoint::GetSurParam(const VekSurface* surface, VekSurParam& param) const {
  // The point made on that surface has its exact parameter; it comes last, after those that have to search for it.
  for (int found = 1; found >= 0; --found)
    for (const auto& point : points_)
      if (IsOn(point, surface) == (found == 1) && point->GetSurParam(surface, param)) return 1;
  return 0;
}

void VekMacroPoint::VisitReferences(VekReferenceVisitor& visitor) const {
  for (const auto& point : points_) visitor.Part(point);
}

void VekMacroPoint::Write(VekGeometryWriter& out) const {
  out.Int(static_cast<int>(points_.size()));
  for (const auto& point : points_) out.Reference(point);
}

static VekGeometry* Read(VekGeometryReader& in) {
  std::vector<VekPoint*> points(in.Count(1, 4));
  // The order must stay as written, since the first point fixes the place.
  for (VekPoint*& point : points) point = in.Reference<VekPoint>();
  return in.Make<VekMacroPoint>(points.data(), static_cast<int>(points.size()));
}
static const VekGeometryKind kind(VekMacroPoint::kType, "VekMacroPoint", &Read);

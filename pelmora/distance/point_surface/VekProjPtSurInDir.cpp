/*
 * Projects a point onto a surface along a fixed direction, by meeting the surface with the line
 * through the point. A plane is solved by formula, while other surfaces go through a general
 * intersection with the part of the line near their box. Both ways store the squared distance from
 * the point and its side of the surface. Unless interior solutions are asked for, a line that
 * narrowly misses gets a second chance at the border of a plane or at the corners of another
 * surface.
 */
#include "VekProjPtSurInDir.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGetReachAlong.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPtSurRecord.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

VekProjPtSurInDir::VekProjPtSurInDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, const VekSurface* surface,
                                     const VekMathDirection& direction)
    : VekPtSur(factory, configuration, point, surface, true), direction_(direction) {
  tellsVersions_ = true;
}

const VekString* VekProjPtSurInDir::GetOperatorId() { return VekIdOf<"VekProjPtSurInDir">(); }

// Solutions belong to the direction they were found with, so they are dropped before it changes.
void VekProjPtSurInDir::SetDirection(const VekMathDirection& direction) {
  ResetSolutions();
  initMode_ = false;
  direction_ = direction;
}

int VekProjPtSurInDir::RunOperator() {
  ResetSolutions();
  if (!GetFactory() || !VekIsGiven(surface_) || !basicSurface_)
    VekOzmnull();
  else if (basicSurface_->IsATypeOf(VekPlane::kType))
    RunOnPlane();
  else
    RunGeneral();
  return 0;
}

// RunOperator has checked the type of the basic surface, which the cast depends on.
void VekProjPtSurInDir::RunOnPlane() {
  const auto* basic = static_cast<const VekPlane*>(basicSurface_);
  VekMathPlane plane;
  basic->GetPlane(plane);
  const VekMathVector normal = plane.GetNormal();
  // The slope is the cosine between the normal and the direction, and the height is the signed
  // distance of the point from the plane.
  const double slope = normal * direction_, height = (point_ - plane.GetOrigin()) * normal;
  // Must come before the division by the slope below.
  if (std::fabs(slope) <= tolerance_->RelativeEpsilon()) {
    // The line runs along the plane: all of it lies on the plane, or nothing.
    if (std::fabs(height) < tolerance_->Epsg())
      AddCurve(GetFactory()->CreateLine(point_, direction_), height * height, 0);
    return;
  }
  // With a height of 3 and a slope of -0.5 the way is -6, so the foot lies 6 ahead along the
  // direction. As the direction has unit length, the square of the way, 36, is the squared
  // distance.
  const double way = height / slope;
  const VekMathPoint foot = point_ - way * direction_;
  VekSurParam place;
  // A result of 0 means that the foot is outside the limits. The line may still pass close to the
  // border.
  if (basic->InvertPoint(foot, limits_, place) == 0) {
    if (!InteriorSol && FindBorderPlace(*basic, foot, place))
      AddSolution(place, GetSquareDistanceAt(place), GetSideAt(place));
    return;
  }
  // A place can be found although the foot is a little outside; an interior solution has to be at
  // the foot itself.
  if (InteriorSol && foot.SquareDistanceTo(basic->EvalPoint(place)) > tolerance_->SquareEpsg()) return;
  AddSolution(place, way * way, height > 0 ? 1 : height < 0 ? -1 : 0);
}

// An oblique line can pass the border of a plane much more closely than it meets the plane, at `foot`. Finds the place
// of the border that is nearest to the line; false when it is not within the resolution.
bool VekProjPtSurInDir::FindBorderPlace(const VekPlane& plane, const VekMathPoint& foot, VekSurParam& place) const {
  if (limits_.IsEmpty()) return false;
  VekMathPoint origin;
  VekMathVector axes[2];
  plane.GetAxis(origin, axes[0], axes[1]);
  double low[2], high[2], at[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  // Parameters become lengths in the plane, measured from the foot, which the line passes through.
  // A map may reverse the order, so the ends are sorted; the clamp below needs them ascending.
  for (int k = 0; k < 2; ++k) {  // seen from the foot
    at[k] = (foot - origin) * axes[k];
    const double ends[2] = {plane.GetMap(k + 1).ToNatural(low[k]) - at[k],
                            plane.GetMap(k + 1).ToNatural(high[k]) - at[k]};
    low[k] = std::min(ends[0], ends[1]), high[k] = std::max(ends[0], ends[1]);
  }
  // Starting at the resolution makes every accepted place closer than that, and leaves the value
  // unchanged when there is none.
  double nearest = resolution_;
  for (int k = 0; k < 2; ++k)
    for (const double border : {low[k], high[k]}) {
      const int j = 1 - k;
      // The place on the border line that is nearest to the oblique line, where the derivative of
      // the squared distance is zero. For a border at 3 with across and along both 0.5, x is 3 *
      // 0.25 / 0.75 = 1. If the line runs along the border, all places are equally near and x is
      // 0.
      const double across = direction_ * axes[k], along = direction_ * axes[j], square = 1 - along * along;
      const double x = std::clamp(square > 0 ? border * across * along / square : 0, low[j], high[j]);
      const VekMathVector way = border * axes[k] + x * axes[j];
      // Taking away the part along the direction leaves the distance from the line.
      const double distance = (way - (way * direction_) * direction_).Norm();
      if (distance >= nearest) continue;
      nearest = distance;
      double uv[2];
      // The coordinate k is fixed by the border and j varies along it, so the two are filled in by
      // index to get u and v in their places.
      uv[k] = plane.GetMap(k + 1).ToParameter(at[k] + border), uv[j] = plane.GetMap(j + 1).ToParameter(at[j] + x);
      place = surface_->CreateParam(uv[0], uv[1]);
    }
  return nearest < resolution_;
}

int VekProjPtSurInDir::GetSideAt(const VekSurParam& place) const {
  // Has a value before the call, so that the product below is defined even where the surface gives
  // no normal.
  VekMathVector normal(1, 0, 0);
  surface_->EvalNormal(place, normal);
  return GetSide((point_ - surface_->EvalPoint(place)) * normal, tolerance_->Epsg());
}

void VekProjPtSurInDir::RunGeneral() {
  // The part of the line that can meet the surface.
  VekMathBox box = box_;
  // A box that was given is used as it is; only otherwise is one computed for the limits.
  if (!boxMode_) surface_->GetBoundingBox(limits_, box);
  if (box.IsEmpty()) return;
  double low, high;
  // The line is cut to what crosses the box, with a margin of ten resolutions so that a contact at
  // its edge is not lost.
  VekGetReachAlong(box, point_, direction_, 10 * resolution_, low, high);
  const VekTemporary<VekLine> line(GetFactory()->CreateLine(point_ + low * direction_, point_ + high * direction_));
  if (!line) return VekOzmnull();
  const VekMathLine all(point_, direction_);
  const std::unique_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(GetFactory(), configuration_.Get(), line.get(), surface_, VekSkillUnrun));
  // The intersection is created without running, so the limits can still be set before it starts.
  meeting->SetSurfaceLimits(limits_);
  meeting->Run();
  while (meeting->NextPoint()) {
    const VekSurParam place = meeting->GetSurfaceParam();
    const VekMathPoint at = surface_->EvalPoint(place);
    if (InteriorSol && all.SquareDistanceTo(at) > tolerance_->SquareEpsg()) continue;  // a border beside the line
    AddSolution(place, at.SquareDistanceTo(point_), GetSideAt(place));
  }
  // Where the line runs within the surface, the solution is a whole curve, and its distance is
  // that of its point nearest to the given one.
  while (meeting->NextCurve()) {
    VekPCurve* const stretch = meeting->GetPCurve();
    if (!stretch) continue;
    VekDistanceMinPtCrvCx2 nearest(GetFactory(), configuration_.Get(), point_, stretch);
    nearest.Run();
    const double distance = nearest.GetDistance();
    int side = 0;
    // A point on the curve is on neither side, so the side stays 0.
    if (distance > resolution_) {
      VekSurParam end = stretch->GetSurParam(nearest.GetParam());
      side = GetSideAt(end);
    }
    AddCurve(stretch, distance * distance, side);
  }
  // The last resort: with any solution at hand, corners are not tried.
  if (!InteriorSol && GetNumberOfPoints() + GetNumberOfCurves() == 0) AddCorner(all);
}

// A line that passes a corner at a small angle to the surface may not come near anything else of it.
void VekProjPtSurInDir::AddCorner(const VekMathLine& line) {
  double u[2], v[2], nearest = resolution_;
  limits_.GetExtremities(u[0], v[0], u[1], v[1]);
  VekSurParam place;
  for (int i = 0; i < 4; ++i) {
    // The corners in order are (u0, v0), (u0, v1), (u1, v0) and (u1, v1).
    const VekSurParam corner = surface_->CreateParam(u[i / 2], v[i % 2]);
    const double distance = std::sqrt(line.SquareDistanceTo(surface_->EvalPoint(corner)));
    if (distance < nearest) nearest = distance, place = corner;
  }
  // The distance from the line only chooses the corner; the one stored is measured from the point.
  if (nearest < resolution_) AddSolution(place, GetSquareDistanceAt(place), GetSideAt(place));
}

VekPtSur* VekCreateProjPtSurInDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, const VekSurface* surface,
                                  const VekMathDirection& direction) {
  return new VekProjPtSurInDir(factory, configuration, point, VekGivenOrNull(surface), direction);
}

// --- Record

void VekProjPtSurInDir::Dump(VekOzmOutput& out) {
  VekPtSur::Dump(out);
  out << "Projection in Direction : " << direction_[0] << " " << direction_[1] << " " << direction_[2] << "\n";
}

// ReadInput reads in this same order, the common input first and then the direction, so both must
// change together.
void VekProjPtSurInDir::WriteInput(VekOzmStream& stream) {
  VekPtSur::WriteInput(stream);
  stream.WriteVector(direction_);
}

void VekProjPtSurInDir::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  VekPtSur::ReadInput(stream, version, scale);
  VekMathVector read;
  stream.ReadVector(read);
  // A zero vector cannot be normalized, so the default direction takes its place.
  direction_ = read.SquareNorm() > 0 ? VekMathDirection(read) : VekMathDirection();
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjPtSurInDir(VekOzmStream& stream, short, short version) {
  // The default direction only satisfies the constructor; ReadInput sets the one from the stream.
  return VekLoadPtSurSolver(stream, version, [](const VekPtSur::CommonInput& input) {
    return new VekProjPtSurInDir(input.Factory, input.Configuration, input.Point, input.Surface, VekMathDirection());
  });
}
static const VekReplayLoader loader("VekProjPtSurInDir", &VekLoadVekProjPtSurInDir);

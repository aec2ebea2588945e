/*
 * Builds the track round a cylinder in closed form: the centre of the ball runs on a circle about
 * the axis, and the contacts follow from it. IsPossible decides by the types and the slope; it
 * must have held before ComputeTrack, which casts the support that is not the plane without a
 * check. ComputeTrack finds the circle, tests whether it reaches the limits of both supports, and
 * samples it. It returns null if there is no such circle or a support is missed.
 */
#include "VekConnectCanonicalPlnCylCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekPlane.h"
#include "VekPlaneSide.h"
#include "VekTolerance.h"

// Exact points around the cylinder.
constexpr int kSteps = 12;

static bool IsPlane(const VekSurface* basic) { return basic && basic->IsATypeOf(VekPlane::kType); }
static bool IsCylinder(const VekSurface* basic) { return basic && basic->IsATypeOf(VekCylinder::kType); }

bool VekConnectCanonicalPlnCylCx2::IsPossible(const VekSurface& first, const VekSurface& second, bool anySlope) {
  const VekSurface *plane = first.GetBasicSurface(), *cylinder = second.GetBasicSurface();
  // Brings the plane to the front, so the order of the supports does not matter. Two cylinders
  // fail at the next test.
  if (IsCylinder(plane)) std::swap(plane, cylinder);
  if (!IsPlane(plane) || !IsCylinder(cylinder)) return false;
  VekMathPlane mathPlane;
  VekMathAxis axis;
  static_cast<const VekPlane*>(plane)->GetPlane(mathPlane);
  static_cast<const VekCylinder*>(cylinder)->GetAxis(axis);
  const VekMathVector normal = mathPlane.GetNormal(), direction = axis.GetThirdDirection();
  // An axis that lies in the plane is refused at any slope: the height in ComputeTrack divides by
  // the product of axis and normal, which would be zero.
  return normal.IsParallel(direction) || (anySlope && !normal.IsOrthogonal(direction));
}

std::unique_ptr<VekConnectCanonicalSurSurCx2::Track> VekConnectCanonicalPlnCylCx2::ComputeTrack() const {
  const int onPlane = IsPlane(supports_[0].surface->GetBasicSurface()) ? 0 : 1, onCylinder = 1 - onPlane;
  const VekPlaneSide plane{VekBlendSide(supports_[onPlane])};
  const auto& cylinder = static_cast<const VekCylinder&>(*supports_[onCylinder].surface->GetBasicSurface());
  const VekTolerance& tolerance = GetModelTolerance();
  const VekMathAxis frame = cylinder.GetAxis();
  const VekMathVector X = frame.GetFirstDirection(), Y = frame.GetSecondDirection(), Z = frame.GetThirdDirection(),
                      origin = frame.GetOrigin() - VekMathPoint();
  // A reversed orientation or a left-handed cylinder swaps outside and inside; both together
  // cancel out.
  const bool isOutside = (supports_[onCylinder].orientation > 0) != (cylinder.IsLeftHanded() != 0);
  const std::array<double, 2> heights = FindHeights(0);
  const double radius = cylinder.GetRadius();

  // The ball's centre goes round the axis in a plane above the support.
  double around = radius + (isOutside ? heights[size_t(onCylinder)] : -heights[size_t(onCylinder)]);
  const bool isUpright = plane.normal.IsParallel(Z);
  // A ball that just fills the hole turns on the spot: a radius of 5 less a height of 5 gives 0.
  // Rounding must not make that negative, as a ball too wide for the hole is (5 - 6 = -1).
  if (std::fabs(around) <= tolerance.Epsg()) around = 0;
  if (around < 0 || (!isUpright && around > 0)) return nullptr;
  // Solves for the place on the axis whose distance from the plane, along its normal, is the
  // wanted height.
  const double height = ((plane.origin - origin) * plane.normal + heights[size_t(onPlane)]) / (Z * plane.normal);
  const VekMathVector middle = origin + Z * height;

  // Whether the contacts lie on the supports.
  double low[2], high[2], centre[2], least = 0, most = 0;
  supports_[onPlane].GetSurLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  plane.Locate(middle, centre);
  const double units[2] = {plane.du.Norm(), plane.dv.Norm()};
  // Finds the nearest and the farthest distance of the limits from the middle. With sides from -1
  // to 3 and from 2 to 4 these are 2 and 5, so circles with radii between them meet the rectangle.
  for (int k = 0; k < 2; ++k) {
    const double a = (low[k] - centre[k]) * units[k], b = (high[k] - centre[k]) * units[k];
    const double outside = std::max({a, -b, 0.0}), reach = std::max(std::fabs(a), std::fabs(b));
    least += outside * outside, most += reach * reach;
  }
  const double v = cylinder.GetMap(2).ToParameter(height), slack = tolerance.Epsg();
  supports_[onCylinder].GetSurLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  if (std::sqrt(least) > around + slack || std::sqrt(most) < around - slack || v < low[1] - slack ||
      v > high[1] + slack)
    return nullptr;

  // The track begins opposite to the middle of the angles. For a whole cylinder that is its seam.
  double from, to;
  cylinder.GetAngles(from, to);
  const double start = (from + to) / 2 - VekPI, unit = cylinder.GetParamUnit(1);
  auto track = std::make_unique<Track>(4);
  // The last point closes the circle, but its angle is a full turn larger, so the parameter on the
  // cylinder runs on and does not jump back.
  for (int i = 0; i <= kSteps; ++i) {
    const double angle = start + Vek2PI * i / kSteps;
    double x[4], tangent[4];
    plane.Locate(middle + (X * std::cos(angle) + Y * std::sin(angle)) * around, x + 2 * onPlane);
    plane.Project((Y * std::cos(angle) - X * std::sin(angle)) * around, tangent + 2 * onPlane);
    x[2 * onCylinder] = cylinder.GetMap(1).ToParameter(angle), x[2 * onCylinder + 1] = v;
    // Derivatives by the angle, as those on the plane are. This part is not zero even when the
    // circle shrinks to a point, so the tangent can be normalised.
    tangent[2 * onCylinder] = unit, tangent[2 * onCylinder + 1] = 0;
    double length = 0;
    for (const double t : tangent) length += t * t;
    for (double& t : tangent) t /= std::sqrt(length);
    track->AddPointWithVector(x, tangent);
  }
  return track;
}

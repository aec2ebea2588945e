#include "VekCuttingSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCylinder.h"
#include "VekPlane.h"
#include "VekSphere.h"

VekCuttingSurface::VekCuttingSurface(Kind kind, const VekSurface& surface, double radius)
    : kind_(kind), radius_(radius) {
  const VekMathAxis& axis = static_cast<const VekCanonicalSurface&>(surface).GetAxis();
  frame_ = {{axis.GetOrigin(), axis.GetFirstDirection()}, {axis.GetOrigin(), axis.GetSecondDirection()}};
  if (kind != Cylinder) frame_.emplace_back(axis.GetOrigin(), axis.GetThirdDirection());
}

std::optional<VekCuttingSurface> VekCuttingSurface::Make(const VekSurface& surface) {
  const VekSurface& basic = *surface.GetBasicSurface();
  if (basic.IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane&>(basic).GetPlane(plane);
    return plane;
  }
  if (basic.IsATypeOf(VekSphere::kType))
    return VekCuttingSurface(Ball, basic, static_cast<const VekSphere&>(basic).GetRadius());
  if (basic.IsATypeOf(VekCylinder::kType))
    return VekCuttingSurface(Cylinder, basic, static_cast<const VekCylinder&>(basic).GetRadius());
  return std::nullopt;
}

double VekCuttingSurface::GetDistance(const VekMathPoint& place) const {
  const VekMathVector way = place - frame_[0].GetOrigin();
  if (kind_ == Flat) return way * frame_[0].GetNormal();
  double square = 0;
  for (const VekMathPlane& plane : frame_) square += (way * plane.GetNormal()) * (way * plane.GetNormal());
  return std::sqrt(square) - radius_;
}

VekMathVector VekCuttingSurface::GetNormal(const VekMathPoint& place) const {
  if (kind_ == Flat) return frame_[0].GetNormal();
  VekMathVector out;
  for (const VekMathPlane& plane : frame_) out += plane.GetNormal() * ((place - plane.GetOrigin()) * plane.GetNormal());
  const double length = out.Norm();
  return length > 0 ? out * (1 / length) : frame_[0].GetNormal();
}

VekCuttingSurface::Range VekCuttingSurface::GetBounds(const Range* heights) const {
  if (kind_ == Flat) return heights[0];
  double nearest = 0, farthest = 0;
  for (size_t k = 0; k < frame_.size(); ++k) {
    const auto [low, high] = heights[k];
    const double near = std::max({low, -high, 0.}), far = std::max(-low, high);
    nearest += near * near, farthest += far * far;
  }
  return {std::sqrt(nearest) - radius_, std::sqrt(farthest) - radius_};
}

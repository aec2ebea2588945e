/*
 * Measures how far places, boxes and grids of points are from a simple surface, to tell early what
 * it can't cut. All of it rests on heights above the planes of a frame: one for a plane, three for
 * curved shapes. KeepTo adds the range that the cutting part covers above each plane, and from
 * then on MayBeNear, IsFarFrom and IsSmallBeside can rule out more. Without these ranges the
 * surface counts as whole, and the last two answer false.
 */
#include "VekCuttingSurface.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterval.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"

VekCuttingSurface::VekCuttingSurface(const VekSimpleShape& shape, bool isRounded)
    : kind_(shape.kind),
      isRounded_(isRounded),
      radius_(shape.radius),
      majorRadius_(shape.majorRadius),
      sine_(shape.sine),
      cosine_(shape.cosine) {
  if (kind_ == Flat)
    frame_.emplace_back(shape.origin, shape.directions[0], shape.directions[1]);
  else
    for (const VekMathVector& direction : shape.directions) frame_.emplace_back(shape.origin, direction);
}

std::optional<VekCuttingSurface> VekCuttingSurface::Make(const VekSurface& surface) {
  const std::optional<VekExactShape> shape = VekExactShape::Find(surface);
  return shape ? std::optional(VekCuttingSurface(*shape, false)) : std::nullopt;
}

// Call this once, as it appends to the lists, and after TakeOtherHalf: the ranges are measured
// along the normals as they are now.
void VekCuttingSurface::KeepTo(const VekSurface& surface, const VekSurLimits& part) {
  const VekSurface& basic = *surface.GetBasicSurface();
  std::vector<VekSmoothCell> cells = {{1, 1, {}, {}}};
  if (isRounded_)
    cells = VekFindSmoothCells(basic, part);
  else
    part.GetExtremities(cells[0].low[0], cells[0].low[1], cells[0].high[0], cells[0].high[1]);
  // A plane needs two more directions to bound its part sideways. The first one stays its normal,
  // on which the distances rely.
  if (kind_ == Flat) {
    VekMathVector x, y;
    frame_[0].GetDirections(x, y);
    frame_.emplace_back(frame_[0].GetOrigin(), x), frame_.emplace_back(frame_[0].GetOrigin(), y);
  }
  for (const VekMathPlane& plane : frame_) {
    const VekMathVector normal = plane.GetNormal();
    const double origin = (plane.GetOrigin() - VekMathPoint()) * normal;
    // Starts inverted, so that the first cell sets both ends. With no cells at all, Reaches would
    // find nothing near.
    Range reach{HUGE_VAL, -HUGE_VAL};
    for (const VekSmoothCell& cell : cells) {
      VekMathInterval extent;
      basic.ComputeExtents({cell.i, cell.j, cell.low[0], cell.low[1], cell.high[0], cell.high[1]}, 1, &normal, &extent);
      reach = {std::min(reach[0], extent.GetMin() - origin), std::max(reach[1], extent.GetMax() - origin)};
    }
    reach_.push_back(reach);
  }
}

// Sooner than std::hypot, which keeps to numbers that no model has.
static double GetLength(double x, double y) { return std::sqrt(x * x + y * y); }

double VekCuttingSurface::GetDistance(const VekMathPoint& place) const {
  const VekMathVector way = place - frame_[0].GetOrigin();
  const double x = way * frame_[0].GetNormal();
  if (kind_ == Flat) return x;
  const double away = GetLength(x, way * frame_[1].GetNormal());
  if (kind_ == Cylinder) return away - radius_;
  const double along = way * frame_[2].GetNormal();
  // The sum is the way along the ruling, counted from the tip. With sine 0.6 and cosine 0.8, a
  // place 5 from the axis at height 0 has 3 here and the distance 4; one 3 from the axis at height
  // 4 lies on the cone.
  if (kind_ == Cone && away * sine_ + along * cosine_ < 0) return way.Norm();  // the tip is nearest
  return kind_ == Cone ? away * cosine_ - along * sine_ : GetLength(away - majorRadius_, along) - radius_;
}

double VekCuttingSurface::GetSmoothDistance(const VekMathPoint& place) const {
  const VekMathVector way = place - frame_[0].GetOrigin();
  if (kind_ == Flat) return way * frame_[0].GetNormal();
  if (kind_ == Cone) return (way.Norm() * cosine_ - way * frame_[2].GetNormal()) / sine_;
  // The same as (s² - r²) / 2r, with s = distance + r, which needs no root: for r = 2 and s = 3
  // both give 1.25.
  const double distance = GetDistance(place), square = distance + distance * distance / (2 * radius_);
  if (kind_ != Ring) return square;
  const double reach = way * way + majorRadius_ * majorRadius_ - radius_ * radius_;  // 2 R times that from the axis
  // A ring still has the root in its distance from the axis. This factor multiplies by the
  // conjugate, which leaves (reach² - 4 R² away²) / (4 r reach), where only the square of that
  // distance is left.
  return square * (1 - radius_ * square / reach);
}

double VekCuttingSurface::GetWeight(const VekMathPoint& place) const {
  const VekMathVector way = place - frame_[0].GetOrigin();
  // The product is a difference of squares, and this is its factor with the plus sign. With sine
  // 0.6 and cosine 0.8, a place 5 from the axis at height 0 has the weight 4, the distance 4 and
  // the product 16.
  return std::hypot(way * frame_[0].GetNormal(), way * frame_[1].GetNormal()) * cosine_ +
         std::abs(way * frame_[2].GetNormal()) * sine_;
}

double VekCuttingSurface::GetProduct(const VekMathPoint& place) const {
  const VekMathVector way = place - frame_[0].GetOrigin();
  const double x = way * frame_[0].GetNormal(), y = way * frame_[1].GetNormal(), z = way * frame_[2].GetNormal();
  return (x * x + y * y) * cosine_ * cosine_ - z * z * sine_ * sine_;
}

VekMathVector VekCuttingSurface::GetNormal(const VekMathPoint& place) const {
  if (kind_ == Flat) return frame_[0].GetNormal();
  const VekMathVector way = place - frame_[0].GetOrigin(), x = frame_[0].GetNormal(), y = frame_[1].GetNormal();
  VekMathVector out = x * (way * x) + y * (way * y);
  const double away = out.Norm();
  // On the axis no direction is nearest, so the first one of the frame stands in and the result
  // keeps its unit length.
  out = away > 0 ? out * (1 / away) : x;
  if (kind_ == Cylinder) return out;
  const VekMathVector z = frame_[2].GetNormal();
  // The sign follows the half beside which the place lies, unlike GetDistance, which measures from
  // one half only.
  if (kind_ == Cone) return out * cosine_ - z * std::copysign(sine_, way * z);
  const VekMathVector normal = out * (away - majorRadius_) + z * (way * z);
  const double length = normal.Norm();
  return length > 0 ? normal * (1 / length) : out;
}

VekMathVector VekCuttingSurface::GetNormalInPole(const VekMathPoint& at, VekMathVector way,
                                                 const VekMathVector& other) const {
  if (kind_ != Cone) return GetNormal(at);
  constexpr int kSteps = 3;  // each squares the error
  for (int i = 0; i < kSteps; ++i) {
    // The line keeps to both surfaces, so it runs at right angles to both normals. The better way
    // gives a better ruling of the cone, and so a better normal. Sense and length of the way are
    // kept, which holds the next place off the tip. The two normals must not be parallel.
    const VekMathVector along = other ^ GetNormal(at + way);
    way = along * ((along * way < 0 ? -1 : 1) * way.Norm() / along.Norm());
  }
  return GetNormal(at + way);
}

VekCuttingSurface::Range VekCuttingSurface::GetBounds(const Range* heights) const {
  // For [3, 4] and [-1, 3] this is [3, 5]: the second range holds 0, so it adds nothing to the
  // nearest place, and the farthest one is at (4, 3).
  const auto measure = [](const Range& a, const Range& b) {  // how far both lead away from 0 together
    const auto getNearest = [](const Range& x) { return std::max({x[0], -x[1], 0.}); };
    const auto getFarthest = [](const Range& x) { return std::max(-x[0], x[1]); };
    return Range{std::hypot(getNearest(a), getNearest(b)), std::hypot(getFarthest(a), getFarthest(b))};
  };
  if (kind_ == Flat) return heights[0];
  const Range away = measure(heights[0], heights[1]);
  if (kind_ == Cylinder) return {away[0] - radius_, away[1] - radius_};
  // Height along the axis lowers the distance, so the least away goes with the greatest height,
  // and the other way round.
  if (kind_ == Cone) return {away[0] * cosine_ - heights[2][1] * sine_, away[1] * cosine_ - heights[2][0] * sine_};
  const Range whole = measure({away[0] - majorRadius_, away[1] - majorRadius_}, heights[2]);
  return {whole[0] - radius_, whole[1] - radius_};
}

bool VekCuttingSurface::MayBeNear(const Range* heights, double distance) const {
  for (size_t k = 0; k < reach_.size(); ++k)
    if (!Reaches(k, heights[k], distance)) return false;
  // A yes may be mistaken, as the bounds treat the heights as independent; a no is certain.
  const auto [low, high] = GetBounds(heights);
  return low <= distance && high >= -distance;
}

bool VekCuttingSurface::MayBeNear(const VekMathPoint& place, double distance) const {
  Range heights[3];
  // A whole plane fills only the first range, and then no other is read.
  for (size_t k = 0; k < frame_.size(); ++k) heights[k].fill((place - frame_[k].GetOrigin()) * frame_[k].GetNormal());
  return MayBeNear(heights, distance);
}

bool VekCuttingSurface::IsFarFrom(const std::vector<double>& points, const Poles& poles, int rows, double more) const {
  // Half the widest range, plus the margin, is the gap that all points must exceed.
  double least = 0;
  for (const auto& [low, high] : reach_) least = std::max(least, 0.5 * (high - low) + more);
  const auto getPoint = [&](int i, int j) { return &points[3 * static_cast<size_t>(i * rows + j)]; };
  // The side is that of one of them.
  const double* const end = getPoint(poles.last[0], poles.last[1]);
  // The last pole picks the plane and side beyond which it lies farthest; the others are then
  // tested against that one alone. With a widest range of -1 to 1 and 0.5 more, the gap is 1.5: a
  // pole at height 4 is 3 beyond the range, and all must lie above 2.5. Another plane might still
  // part them when this one fails.
  double farthest = least, normal[3] = {}, level = 0;
  for (size_t k = 0; k < reach_.size(); ++k) {
    const VekMathVector way = frame_[k].GetNormal();
    const double origin = (frame_[k].GetOrigin() - VekMathPoint()) * way,
                 height = end[0] * way[0] + end[1] * way[1] + end[2] * way[2] - origin;
    for (const double side : {-1., 1.}) {
      const double reach = side > 0 ? reach_[k][1] : -reach_[k][0];
      if (side * height - reach <= farthest) continue;
      farthest = side * height - reach, level = side * origin + reach + least;
      for (int c = 0; c < 3; ++c) normal[c] = side * way[c];
    }
  }
  if (farthest <= least) return false;
  for (int i = poles.first[0]; i <= poles.last[0]; ++i) {
    const double* at = getPoint(i, poles.first[1]);
    for (int j = poles.first[1]; j <= poles.last[1]; ++j, at += 3)
      if (at[0] * normal[0] + at[1] * normal[1] + at[2] * normal[2] <= level) return false;
  }
  return true;
}

bool VekCuttingSurface::IsSmallBeside(const Range* heights, double resolution) const {
  constexpr double kMuch = 4;
  // Across a flat part its range is about 0, beside which nearly all would look large, so the
  // first plane is left out. One direction is enough: 3 beside 0.5 counts, as it exceeds 4 times
  // 0.5.
  for (size_t k = kind_ == Flat ? 1 : 0; k < reach_.size(); ++k)
    if (heights[k][1] - heights[k][0] > kMuch * std::max(reach_[k][1] - reach_[k][0], resolution)) return true;
  return false;
}

/*
 * Keeps boxes parallel to the axes as a low and a high limit for each axis, with a flag for the
 * empty box, and answers which of them meet, contain or lie near something. Tests and distances
 * settle empty boxes by the flag before they look at limits. Lines and segments share one clipping
 * routine, while planes and boxes moved along a direction compare the way between centres with
 * projected half extents.
 */
#include "VekMathBox.h"

#include <algorithm>

#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekNoiseOfCoordinates.h"

VekMathBox::VekMathBox(const VekMathPoint& a, const VekMathPoint& b) : empty_(0) {
  for (int i = 0; i < 3; ++i) {
    // Both functions return their first argument when a comparison fails, so a NaN of `a` ends in
    // the low limit and one of `b` in the high limit.
    low_[i] = std::min(a[i], b[i]);
    high_[i] = std::max(b[i], a[i]);  // in this order, one of both keeps what is no number
  }
}

// The limits are stored as given, without sorting: each low one must not exceed its high one.
void VekMathBox::SetExtremities(double xl, double xh, double yl, double yh, double zl, double zh) {
  low_[0] = xl, high_[0] = xh, low_[1] = yl, high_[1] = yh, low_[2] = zl, high_[2] = zh;
  empty_ = 0;
}

VekMathPoint VekMathBox::GetBoxCenter() const {
  return {0.5 * (low_[0] + high_[0]), 0.5 * (low_[1] + high_[1]), 0.5 * (low_[2] + high_[2])};
}

double VekMathBox::Volume() const { return (high_[0] - low_[0]) * (high_[1] - low_[1]) * (high_[2] - low_[2]); }

void VekMathBox::Inflate(double length) {
  if (empty_) return;
  for (int i = 0; i < 3; ++i) {
    // Taken before the limits move, for a negative length that shrinks the side past nothing: 2 to
    // 4 with -3 would become 5 to 1 and collapses to 3.
    const double middle = 0.5 * (low_[i] + high_[i]);
    low_[i] -= length;
    high_[i] += length;
    if (low_[i] > high_[i]) low_[i] = high_[i] = middle;
  }
}

void VekMathBox::AddInside(const VekMathPoint& p) { AddInside(VekMathBox(p, p)); }

void VekMathBox::AddInside(const VekMathBox& other) {
  if (other.empty_) return;
  // The limits of an empty box must not enter the minima and maxima, so the first box is copied
  // whole.
  if (empty_) {
    *this = other;
    return;
  }
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::min(low_[i], other.low_[i]);
    high_[i] = std::max(high_[i], other.high_[i]);
  }
}

int VekMathBox::SetToIntersection(const VekMathBox& other) {
  // Without this test separate boxes would get crossed limits: 0 to 1 and 2 to 3 would give 2 to
  // 1.
  if (!IsIntersecting(other)) {
    SetEmpty();
    return 0;
  }
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::max(low_[i], other.low_[i]);
    high_[i] = std::min(high_[i], other.high_[i]);
  }
  return 1;
}

// The comparisons are negated, so a coordinate that is no number counts as outside.
int VekMathBox::IsContaining(const VekMathPoint& p, double tol) const {
  if (empty_) return 0;
  for (int i = 0; i < 3; ++i)
    if (!(p[i] >= low_[i] - tol && p[i] <= high_[i] + tol)) return 0;
  return 1;
}

int VekMathBox::IsContaining(const VekMathBox& other, double tol) const {
  // Asked first, since an empty box is inside any other, even an empty one.
  if (other.empty_) return 1;
  if (empty_) return 0;
  for (int i = 0; i < 3; ++i)
    if (!(other.low_[i] >= low_[i] - tol && other.high_[i] <= high_[i] + tol)) return 0;
  return 1;
}

int VekMathBox::IsIntersecting(const VekMathBox& other, double tol) const {
  if (empty_ || other.empty_) return 0;
  for (int i = 0; i < 3; ++i)
    if (other.low_[i] > high_[i] + tol || low_[i] > other.high_[i] + tol) return 0;
  return 1;
}

namespace {

// Whether start + t * step, t in [from, to], meets the box. Its faces move out by the rounding error that coordinates
// of this size carry, so that a form that touches is never missed; `largest` is the size of others it was made from.
bool MeetsRange(const double* low, const double* high, const VekMathPoint& start, const VekMathVector& step,
                double from, double to, double largest) {
  for (int i = 0; i < 3; ++i)
    largest = std::max({largest, std::fabs(low[i]), std::fabs(high[i]), std::fabs(start[i]),
                        std::isfinite(to) ? std::fabs(start[i] + step[i]) : 0});
  const double noise = kVekNoiseOfCoordinates * largest;
  for (int i = 0; i < 3; ++i) {
    const double below = low[i] - noise - start[i], above = high[i] + noise - start[i];
    // Parallel to these two faces, the form is between them everywhere or nowhere, and a division
    // by 0 could give no number.
    if (step[i] == 0) {
      if (below > 0 || above < 0) return false;
      continue;
    }
    // The values of t at both faces; a negative step swaps them. Each axis narrows the common
    // range: 0.2 to 0.4 from one and 0.5 to 0.9 from another leave 0.5 to 0.4, which is a miss.
    const double a = below / step[i], b = above / step[i];
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
  }
  return from <= to;
}

}  // namespace

int VekMathBox::IsIntersecting(const VekMathLine& line) const {
  if (empty_) return 0;
  // From the point nearest to the box, where its coordinates are as small as they can be.
  const VekMathPoint start = line.Project(GetBoxCenter()), origin = line.GetOrigin();
  // The projected start still carries the rounding of the origin it came from, so a far origin
  // must widen the noise even when the start is close to the box.
  const double largest = std::max({std::fabs(origin[0]), std::fabs(origin[1]), std::fabs(origin[2])});
  return MeetsRange(low_, high_, start, line.GetDirection(), -HUGE_VAL, HUGE_VAL, largest);
}

int VekMathBox::IsIntersecting(const VekMathPoint& a, const VekMathPoint& b) const {
  // No other size is needed here, as both ends are measured inside. If they coincide, every step
  // is 0 and this tests a point.
  return !empty_ && MeetsRange(low_, high_, a, b - a, 0, 1, 0);
}

int VekMathBox::IsIntersecting(const VekMathPlane& plane) const {
  if (empty_) return 0;
  const VekMathVector normal = plane.GetNormal();
  const VekMathPoint origin = plane.GetOrigin();
  double reach = 0, largest = 0;
  for (int i = 0; i < 3; ++i) {
    // Adds up to the way from the centre to the farthest corner along the normal: a cube of side 2
    // and the normal (0.6, 0.8, 0) give 1.4.
    reach += 0.5 * (high_[i] - low_[i]) * std::fabs(normal[i]);
    largest = std::max({largest, std::fabs(low_[i]), std::fabs(high_[i]), std::fabs(origin[i])});
  }
  return plane.DistanceTo(GetBoxCenter()) <= reach + kVekNoiseOfCoordinates * largest;
}

// Whether one box would meet the other when moved along `dir`, either way and however far. A null
// direction leaves the plain test.
int VekMathBox::IsIntersectingAlongDir(const VekMathBox& a, const VekMathBox& b, const VekMathVector& dir, double tol) {
  if (a.empty_ || b.empty_) return 0;
  if (dir.Norm() == 0) return a.IsIntersecting(b, tol);
  VekMathVector unit = dir;
  unit.Normalize();
  const VekMathVector between = b.GetBoxCenter() - a.GetBoxCenter();
  VekMathVector half;  // the half extents of both together
  double largest = 0;
  for (int i = 0; i < 3; ++i) {
    // With both extents added, one box can be treated as a point, its centre.
    half[i] = 0.5 * ((a.high_[i] - a.low_[i]) + (b.high_[i] - b.low_[i]));
    largest =
        std::max({largest, std::fabs(a.low_[i]), std::fabs(a.high_[i]), std::fabs(b.low_[i]), std::fabs(b.high_[i])});
  }
  // The shadows on the plane across dir are polygons whose edges are shadows of the boxes' edges.
  for (const VekMathVector& edge : {VekMathI, VekMathJ, VekMathK}) {
    // Perpendicular to `dir`, so moving along it changes nothing measured on this axis. For `dir`
    // along x, the axes left are z and y.
    VekMathVector axis = unit ^ edge;
    const double length = axis.Norm();
    // This edge runs along `dir` and casts no shadow; the other two still decide.
    if (length == 0) continue;
    axis /= length;
    const double reach = half[0] * std::fabs(axis[0]) + half[1] * std::fabs(axis[1]) + half[2] * std::fabs(axis[2]);
    if (std::fabs(between * axis) > reach + tol + kVekNoiseOfCoordinates * largest) return 0;
  }
  return 1;
}

double VekMathBox::SquareDistanceTo(const VekMathBox& other) const {
  if (empty_ || other.empty_) return VekMathInfinite;
  double sum = 0;
  for (int i = 0; i < 3; ++i) {
    // At most one difference is positive for proper boxes, and overlap gives 0. Gaps of 3, 4 and 0
    // add up to 25.
    const double gap = std::max({0.0, other.low_[i] - high_[i], low_[i] - other.high_[i]});
    sum += gap * gap;
  }
  return sum;
}

// No content of the box can be nearer than this, so VekBoxTree::VisitNear may drop a whole branch
// by it.
double VekMathBox::SquareDistanceTo(const VekMathPoint& p) const {
  if (empty_) return VekMathInfinite;
  double sum = 0;
  for (int i = 0; i < 3; ++i) {
    const double gap = std::max({0.0, p[i] - high_[i], low_[i] - p[i]});
    sum += gap * gap;
  }
  return sum;
}

double VekMathBox::SquareDistanceToFarthest(const VekMathPoint& p) const {
  if (empty_) return 0;
  double sum = 0;
  for (int i = 0; i < 3; ++i) {
    // The farther limit on each axis leads to the farthest corner, so this bounds the distance of
    // all contents from above.
    const double way = std::max(std::fabs(p[i] - low_[i]), std::fabs(p[i] - high_[i]));
    sum += way * way;
  }
  return sum;
}

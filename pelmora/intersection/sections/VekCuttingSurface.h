#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekMathPlane.h"

class VekSurface;

// A whole plane, ball or cylinder that cuts another surface. The signed distance from it is positive above the plane,
// and outside of the others.
class VekCuttingSurface {
 public:
  enum Kind { Flat, Ball, Cylinder };
  using Range = std::array<double, 2>;

  VekCuttingSurface(const VekMathPlane& plane) : kind_(Flat), frame_{plane} {}
  static std::optional<VekCuttingSurface> Make(const VekSurface& surface);  // none of other kinds

  Kind GetKind() const { return kind_; }
  double GetRadius() const { return radius_; }
  // The heights of a place above these planes tell its distance. Of curved ones they meet at right angles in the center
  // or the axis.
  const std::vector<VekMathPlane>& GetFrame() const { return frame_; }
  double GetDistance(const VekMathPoint& place) const;
  VekMathVector GetNormal(const VekMathPoint& place) const;  // a unit vector; the distance grows along it
  // Bounds of the distance, given those of all heights.
  Range GetBounds(const Range* heights) const;

 private:
  VekCuttingSurface(Kind kind, const VekSurface& surface, double radius);

  Kind kind_;
  std::vector<VekMathPlane> frame_;
  double radius_ = 0;
};

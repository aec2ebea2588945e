#pragma once

#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "VekMathPlane.h"

class VekCanonicalSurface;
class VekSurface;
class VekSurLimits;

// A whole plane, ball, cylinder, cone or ring that cuts another surface. The signed distance from it is positive above
// the plane, and outside of the others. Cylinders and cones cut only as far along their axis as they reach, and some
// way more.
class VekCuttingSurface {
 public:
  enum Kind { Flat, Ball, Cylinder, Cone, Ring };
  using Range = std::array<double, 2>;

  VekCuttingSurface(const VekMathPlane& plane) : kind_(Flat), frame_{plane} {}
  // None of other kinds, nor of a ring that crosses itself. Without limits it is endless.
  static std::optional<VekCuttingSurface> Make(const VekSurface& surface, const VekSurLimits* limits = nullptr);

  Kind GetKind() const { return kind_; }
  double GetRadius() const { return radius_; }            // of the pipe of a ring, too
  double GetMajorRadius() const { return majorRadius_; }  // of a ring
  double GetSine() const { return sine_; }                // of the angle between the axis of a cone and its rulings
  double GetCosine() const { return cosine_; }
  // The heights of a place above these planes tell its distance. Those of curved surfaces meet at right angles in the
  // center, the tip or the axis; the third one looks along the axis, into the cone.
  const std::vector<VekMathPlane>& GetFrame() const { return frame_; }
  double GetDistance(const VekMathPoint& place) const;
  VekMathVector GetNormal(const VekMathPoint& place) const;  // a unit vector; the distance grows along it
  // Bounds of the distance, given those of all heights.
  Range GetBounds(const Range* heights) const;
  // Whether a place with such heights may lie within this distance.
  bool MayBeNear(const Range* heights, double distance) const;

 private:
  VekCuttingSurface(Kind kind, const VekMathPoint& origin, const VekCanonicalSurface& surface, double radius);
  void Limit(const VekCanonicalSurface& surface, const VekSurLimits& limits);

  Kind kind_;
  std::vector<VekMathPlane> frame_;
  double radius_ = 0, majorRadius_ = 0, sine_ = 0, cosine_ = 1;
  Range reach_{-HUGE_VAL, HUGE_VAL};  // along the axis
};

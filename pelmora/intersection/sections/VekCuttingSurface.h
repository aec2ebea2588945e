#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekMathPlane.h"
#include "VekSimpleShape.h"

class VekSurface;
class VekSurLimits;

// A whole plane, ball, cylinder, cone or ring that cuts another surface. The signed distance from it is positive above
// the plane, and outside of the others.
class VekCuttingSurface {
 public:
  using Kind = VekSimpleShape::Kind;
  using enum VekSimpleShape::Kind;
  using Range = std::array<double, 2>;

  VekCuttingSurface(const VekMathPlane& plane) : kind_(Flat), frame_{plane} {}
  // `isRounded`: it was found in control points that may have been typed.
  explicit VekCuttingSurface(const VekSimpleShape& shape, bool isRounded = true);
  static std::optional<VekCuttingSurface> Make(const VekSurface& surface);  // that is exactly one of these
  // Only a part of the surface cuts: what lies beside the box around it is never near.
  void KeepTo(const VekSurface& surface, const VekSurLimits& part);
  bool IsPart() const { return !reach_.empty(); }
  bool IsRounded() const { return isRounded_; }

  void TakeOtherHalf() { frame_[2] = VekMathPlane(frame_[2].GetOrigin(), -frame_[2].GetNormal()); }  // of a cone
  Kind GetKind() const { return kind_; }
  double GetRadius() const { return radius_; }            // of the pipe of a ring, too
  double GetMajorRadius() const { return majorRadius_; }  // of a ring
  double GetSine() const { return sine_; }                // of the angle between the axis of a cone and its rulings
  double GetCosine() const { return cosine_; }
  // The heights of a place above these planes tell its distance. Those of curved surfaces meet at right angles in the
  // center, the tip or the axis; the third one looks along the axis, into the cone.
  const std::vector<VekMathPlane>& GetFrame() const { return frame_; }
  double GetDistance(const VekMathPoint& place) const;
  // The same but for parts of second order. Inside of the surface it is smooth, too, but for the tip of a cone.
  double GetSmoothDistance(const VekMathPoint& place) const;
  // Of a place beside a cone, by which its distance from both halves is multiplied in (x² + y²) cos² - z² sin². On the
  // cone this is 2 z sin.
  double GetWeight(const VekMathPoint& place) const;
  // (x² + y²) cos² - z² sin²: 0 on both halves of a cone, and smooth in its tip.
  double GetProduct(const VekMathPoint& place) const;
  bool IsBehindTip(const VekMathPoint& place) const {  // of a cone, beside its other half
    return kind_ == Cone && (place - frame_[2].GetOrigin()) * frame_[2].GetNormal() < 0;
  }
  VekMathVector GetNormal(const VekMathPoint& place) const;  // a unit vector; the distance grows along it
  // That in a pole which a line leaves by a way, known roughly. In the tip of a cone it depends on this way, which also
  // keeps to the other surface, whose normal is given.
  VekMathVector GetNormalInPole(const VekMathPoint& at, VekMathVector way, const VekMathVector& other) const;
  // Bounds of the distance, given those of all heights.
  Range GetBounds(const Range* heights) const;
  // Whether the part that cuts comes so near to such heights above one of the planes.
  bool Reaches(size_t plane, const Range& heights, double distance) const {
    return reach_.empty() || (heights[0] <= reach_[plane][1] + distance && heights[1] >= reach_[plane][0] - distance);
  }
  // Whether a place with such heights may lie within this distance of the part that cuts.
  bool MayBeNear(const Range* heights, double distance) const;
  bool MayBeNear(const VekMathPoint& place, double distance) const;
  struct Poles {  // of a grid, up to the last one
    int first[2], last[2];
  };
  // Whether these points all lie on one side of the part that cuts, farther from it than half its length and more.
  bool IsFarFrom(const std::vector<double>& points, const Poles& poles, int rows, double more) const;
  // Whether that part is much smaller than another surface with such heights, of which most is far from it then. What
  // is slimmer than the resolution counts as that wide: around it, nothing smaller is far.
  bool IsSmallBeside(const Range* heights, double resolution) const;

 private:
  Kind kind_;
  bool isRounded_ = false;
  std::vector<VekMathPlane> frame_;
  std::vector<Range> reach_;  // of the part that cuts, above the planes of the frame; none: of all of it
  double radius_ = 0, majorRadius_ = 0, sine_ = 0, cosine_ = 1;
};

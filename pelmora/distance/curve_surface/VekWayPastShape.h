#pragma once

#include <optional>

#include "VekMathAxis.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekCurve;
class VekCurvePieces;
class VekSurface;

// A curve that passes a plane, cylinder, cone, sphere or torus. Tells quickly which parts of it are far away, as far as
// the limits of the surface do not matter.
class VekWayPastShape {
 public:
  // Borrows the pieces of the curve.
  static std::optional<VekWayPastShape> Create(const VekCurve& curve, const VekSurface& surface,
                                               VekCurvePieces& pieces);
  // No place of the surface is nearer to that of the curve.
  double GetLeastDistance(double w) const;
  // Whether all places between two are as near as that. Known of lines and circles only.
  bool IsLevel(double from, double to, double distance) const;
  // Where the first stretch of a given length begins that may come as near as `distance`. `to` where there is none, and
  // nothing when that is not clear after some steps.
  std::optional<double> FindNear(double from, double to, double distance, double length) const;

 private:
  VekWayPastShape(const VekCurve& curve, VekCurvePieces& pieces) : curve_(&curve), pieces_(&pieces) {}
  // The distance of a point from the whole shape, with a sign for its side.
  struct Height {
    double value;
    VekMathVector slope;
    double reach;  // to where the distance has no slope: 1 / reach bounds its second derivatives
  };
  Height GetHeight(const VekMathPoint& point) const;
  // Whether a stretch may be as near: its middle, the way from there to its ends, and how far it strays from that way.
  bool MayBeNear(const VekMathPoint& middle, const VekMathVector& way, double astray, double distance) const;
  std::optional<double> FindNearPiece(double from, double to, double distance, double length) const;

  const VekCurve* curve_;
  VekCurvePieces* pieces_;
  std::optional<double> bend_;  // of a line or circle: 1 / radius
  VekMathAxis axis_;
  // In a half plane through the axis, the profile is a circle about (major_, 0), or a line through that point.
  double major_ = 0, minor_ = 0;
  double normal_[2] = {0, 0};  // of the line
  bool isPlane_ = false;
};

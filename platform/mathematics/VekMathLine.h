#pragma once

#include "VekMathCurve.h"

// An unlimited line: P(t) = origin + t * scale * direction, the direction of unit length. By default the scale is 1,
// and t a length; SetScale changes that. The X axis by default.
class PELMORA_EXPORT VekMathLine : public VekMathCurve {
 public:
  VekMathLine() : direction_(1, 0, 0) {}
  VekMathLine(const VekMathPoint& origin, const VekMathVector& direction);
  VekMathLine(const VekMathPoint& from, const VekMathPoint& to);
  void Set(const VekMathPoint& origin, const VekMathVector& direction);  // scale 1 again

  VekMathLine* Clone() const override;
  int IsATypeOf(unsigned type) const override;
  VekMathPoint EvalPoint(double t) const override { return origin_ + direction_ * (t * scale_); }

  VekMathPoint GetOrigin() const { return origin_; }
  VekMathVector GetDirection() const { return direction_; }
  double GetScale() const { return scale_; }
  void SetScale(double scale) { scale_ = scale; }

  VekMathPoint Project(const VekMathPoint& p) const { return origin_ + direction_ * ((p - origin_) * direction_); }
  void Project(const VekMathPoint& p, double& t) const { t = (p - origin_) * direction_ / scale_; }
  double DistanceTo(const VekMathPoint& p) const { return ((p - origin_) ^ direction_).Norm(); }
  double SquareDistanceTo(const VekMathPoint& p) const { return ((p - origin_) ^ direction_).SquareNorm(); }

  // 1 when the point lies within `tolerance` of the line, with its parameter in [low, high] widened by the tolerance; t
  // is then clamped into the range. Otherwise returns 0, and t does not change.
  int GetParam(const VekMathPoint& p, double* t, double tolerance, double low, double high) const;
  // Not 0 when the lines come within `tolerance` of each other at parameters inside both ranges, widened and clamped as
  // for GetParam. Parallel lines return 0. So do lines at a tiny angle that stay within the tolerance of each other
  // wherever both ranges run, or whose distance changes by less than it over the longer range; where they part by more,
  // they cross. Range and result of the argument come first.
  int Intersect(const VekMathLine& other, double otherLow, double otherHigh, double low, double high, double tolerance,
                double& tOther, double& t) const;
  // The distance and the parameters of a closest pair, the argument's first. Diagnostic: 0 parallel and distinct, 1 one
  // closest pair, 2 the same line; for 0 and 2 the pair is the one at the argument's origin.
  double DistanceTo(const VekMathLine& other, double& tOther, double& t, int& diagnostic) const;

 private:
  VekMathPoint origin_;
  VekMathVector direction_;
  double scale_ = 1;
};

inline VekMathPoint Projection(const VekMathPoint& p, const VekMathLine& line) { return line.Project(p); }

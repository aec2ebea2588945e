#pragma once

#include "VekMathCurve.h"

class VekMathLine;
class VekMathPlane;
class VekTolerance;

// A full circle: P(t) = centre + radius * (cos a * first + sin a * second) with the angle a = t * scale + shift. The
// math form of a circle made by a factory has scale 1 / radius: its parameter is an arc length.
class PELMORA_EXPORT VekMathCircle : public VekMathCurve {
 public:
  VekMathCircle(const VekMathPoint& centre, const VekMathVector& first, const VekMathVector& second, double radius,
                double scale = 1.0, double shift = 0.0);

  VekMathCircle* Clone() const override;
  int IsATypeOf(unsigned type) const override;
  VekMathPoint EvalPoint(double t) const override;

  VekMathPoint GetCenter() const { return center_; }
  double GetRadius() const { return radius_; }
  double GetScale() const { return scale_; }
  double GetShift() const { return shift_; }
  void GetDirections(VekMathVector& first, VekMathVector& second) const { first = first_, second = second_; }
  VekMathPlane GetPlane() const;  // centre and directions of the circle
  double ConvertParamToAngle(double t) const { return t * scale_ + shift_; }
  double ConvertAngleToParam(double angle) const { return (angle - shift_) / scale_; }
  double GetPeriod() const;  // of t

  // Gives the nearest point's parameter in [0, period). Returns 0 when p lies on the axis within `tolerance`.
  int Project(const VekMathPoint& p, double& t, double tolerance = 0.0) const;
  // Gives all parameters in [low, high], widened by the tolerance, at which the circle passes through p, in increasing
  // order. There are two when the range is a full turn and p is the seam, so `t` must have room for two.
  int GetParam(const VekMathPoint& p, double low, double high, double tolerance, const VekTolerance&, double* t) const;
  // The common points inside both ranges, ascending along the line, with their parameters on the line and here (two
  // values each). A line that is tangent within `tolerance` gives one point. An end of a range that comes as close to
  // the other curve is a common point too, also when the unlimited curves are nearest elsewhere.
  int Intersect(const VekMathLine& line, double lineLow, double lineHigh, double low, double high, double tolerance,
                const VekTolerance&, double* tLine, double* t) const;
  // Same as the function below, with the range and the results of the argument first.
  int Intersect(const VekMathCircle& other, double otherLow, double otherHigh, double low, double high,
                double tolerance, double* tOther, double* t) const;

 private:
  // The parameters of a point of the circle, given by any of them, in the range widened by the tolerance: ascending, at
  // most two, clamped into the range.
  int LocateInRange(double any, double low, double high, double tolerance, double* t) const;
  // The parameter in the range whose point is nearest to p.
  double NearestInRange(const VekMathPoint& p, double low, double high, double tolerance) const;
  friend int Intersect(const VekMathCircle&, const VekMathCircle&, double, double, double, double, double, double*,
                       double*);

  VekMathPoint center_;
  VekMathVector first_, second_;
  double radius_, scale_, shift_;
};

// The common points (0 to 2) inside both ranges, ascending along the first circle. Circles that are tangent within
// `tolerance` give one point, coincident ones none.
PELMORA_EXPORT int Intersect(const VekMathCircle&, const VekMathCircle&, double low1, double high1, double low2,
                             double high2, double tolerance, double* t1, double* t2);

#pragma once

#include <memory>

class VekCrvLimits;
class VekCrvParamReference;
class VekCurve;
class VekMathFunctionX;
class VekMathInterval;
class VekTolerance;

// The plane coordinates of a conic over its natural variable x:
//   ellipse (a cos x, b sin x), hyperbola (a cosh x, b sinh x), parabola (x^2 / 2a, x).
// A curve counts `unit` parameters for one x, so that its parameter is a length: the radius of a circle, sqrt(a^2 +
// b^2) for ellipse and hyperbola, 1 for a parabola. Shared by conics in space and in parameter planes.
class VekConicShape {
 public:
  enum Kind { kCircle, kEllipse, kHyperbola, kParabola };
  VekConicShape(Kind kind, double a, double b);  // raises VekGeometricObjectsInputError unless both are above 0

  Kind GetKind() const { return kind_; }
  double GetA() const { return a_; }
  double GetB() const { return b_; }
  double GetUnit() const { return unit_; }
  bool IsPeriodic() const { return kind_ <= kEllipse; }
  double GetPeriod() const;  // of the parameter; 0 for open conics

  // Two coordinates and their derivatives to order 5 by the curve's parameter t = unit * x: value k of order n at
  // rows[k][n].
  void Eval(double t, double rows[2][6]) const;
  // The parameter whose point is nearest to a point of the plane; for circles the closed form, else by iteration.
  double Project(double first, double second) const;
  // Range of c + a * first + b * second, derived `order` times, over [low, high] in t.
  VekMathInterval GetImage(double c, double a, double b, int order, double low, double high) const;
  // The same for three coordinates and all wanted orders at once: coordinate k of order n at images[3 * n + k].
  void GetImages(const double c[3], const double a[3], const double b[3], int orders, double low, double high,
                 VekMathInterval* images) const;
  // c + a * first + b * second as a function of t.
  std::unique_ptr<VekMathFunctionX> CreateFunction(double c, double a, double b, const VekTolerance& tolerance) const;
  VekCrvLimits MakeLimits(double start, double end, const VekCrvParamReference* reference) const;  // natural values
  // Limits for a curve of this shape: on closed ones, they begin on the same turn as the maximal limits.
  VekCrvLimits TakeTurnsOff(const VekCurve& curve, const VekCrvLimits& limits) const;

 private:
  Kind kind_;
  double a_, b_, unit_;
};

/*
 * Computes a function of a curve's parameter, g^2 + h^2, with two derivatives, or as one Bernstein
 * polynomial over an interval. Eval and GetBernstein both start from the three coordinate
 * functions, but reach |W|^2 in different ways, so a change of the formula has to be made in both.
 * Both divide by the radius, which must not be zero.
 */
#include "VekFunctionIntersectionCirCrv2.h"

#include "VekMathBernstein.h"

VekFunctionIntersectionCirCrv2::VekFunctionIntersectionCirCrv2(VekSoftwareConfiguration* configuration,
                                                               const VekMathFunctionX* const* xyz,
                                                               const VekMathPoint& centre, const VekMathVector& normal,
                                                               double radius, const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance, 2, 1),
      c_(3, xyz),
      centre_(centre),
      normal_(normal),
      radius_(radius),
      configuration_(configuration) {}

void VekFunctionIntersectionCirCrv2::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  // The bits ask for value, first and second derivative. A derivative also needs the lower orders,
  // so 7 brings all three.
  const int orders = options & VekEvalSecond ? 7 : options & VekEvalFirst ? 3 : 1;
  double p[3], p1[3] = {}, p2[3] = {};
  for (int i = 0; i < 3; ++i) c_[i].Eval(t, orders, &p[i], &p1[i], &p2[i]);
  const VekMathVector v = VekMathPoint(p) - centre_, v1(p1[0], p1[1], p1[2]), v2(p2[0], p2[1], p2[2]);
  // For a unit normal, w is the part of v in the plane, turned by a right angle; its length is the
  // distance from the axis.
  const VekMathVector w = v ^ normal_, w1 = v1 ^ normal_, w2 = v2 ^ normal_;
  // For radius 2 and |w| = 3, g is (9 - 4) / 4 = 1.25.
  const double g = (w * w - radius_ * radius_) / (2 * radius_), g1 = w * w1 / radius_,
               g2 = (w * w2 + w1 * w1) / radius_;
  const double h = normal_ * v, h1 = normal_ * v1, h2 = normal_ * v2;
  if (options & VekEvalValue && f) *f = g * g + h * h;
  if (options & VekEvalFirst && df) *df = 2 * (g * g1 + h * h1);
  if (options & VekEvalSecond && d2f) *d2f = 2 * (g * g2 + g1 * g1 + h * h2 + h1 * h1);
}

bool VekFunctionIntersectionCirCrv2::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein square, height;
  height.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    if (!c_[i].GetBernstein(interval, part)) return false;
    part.AddConstant(-centre_[i]);
    // The height needs the part itself, so it is added before Square overwrites it.
    if (!height.Add(part, normal_[i]) || !part.Square()) return false;
    if (i == 0)
      square = part;
    else if (!square.Add(part))
      return false;
  }
  if (!height.Square() || !square.Add(height, -1)) return false;  // |W|^2 = |V|^2 - h^2
  square.AddConstant(-radius_ * radius_);
  square.Scale(1 / (2 * radius_));
  if (!square.Square()) return false;
  out = square;
  return out.Add(height);
}

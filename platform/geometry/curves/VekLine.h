/*
 * Declares a curve given by a point, a unit vector and a speed, and fits it into the VekCurve
 * interface. The evaluation, box and equation overrides are protected, so outside callers reach
 * them through VekCurve. Every form of the line rests on the same three fields, so a setter
 * changes what all of them describe.
 */
#pragma once

#include "VekCurve.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

// A straight line: P(t) = origin + t * scale * direction, direction of unit length. The maximal limits reach to the
// ends of the model space.
class PELMORA_EXPORT VekLine : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3500003;
  // Tests its own code first and then asks the base, so a test for an ancestor's kind succeeds
  // too.
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekLine"; }
  VekLine(VekGeoFactory* holder, const VekMathPoint& origin, const VekMathVector& direction, double low, double high,
          double scale = 1.0);

  void GetOrigin(VekMathPoint& origin) const { origin = origin_; }
  // The first derivative of the line is this vector times GetScale().
  void GetDirection(VekMathVector& direction) const { direction = direction_; }
  double GetScale() const { return scale_; }
  void SetOrigin(const VekMathPoint& origin);
  void SetDirection(const VekMathVector& direction);  // normalised

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  int HasMathCurve() const override { return 1; }
  VekMathCurve* CreateMathCurve() const override;
  using VekCurve::InvertPoint;
  int InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeBox(int arc, double low, double high, VekMathBox& box) const override;
  std::unique_ptr<VekCurveEquations> CreateEquations() const override;

 private:
  VekMathPoint origin_;
  VekMathVector direction_;
  // Length covered per unit of parameter: with scale 2, parameter 3 lies 6 away from origin_.
  double scale_;
};

#pragma once

#include "VekConicShape.h"
#include "VekCurve.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

// Base of the four conics: a centre (for a parabola its vertex) and two orthogonal unit directions. Creation takes the
// natural variable, an angle in radians for circles and ellipses; the curve returns a length.
class PELMORA_EXPORT VekConic : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3300003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }

  void GetCenter(VekMathPoint& center) const { center = center_; }
  void GetPlane(VekMathPlane& plane) const;
  void GetDirections(VekMathVector& first, VekMathVector& second) const { first = first_, second = second_; }
  void GetNormal(VekMathVector& normal) const { normal = first_ ^ second_; }  // of unit length
  const VekConicShape& GetShape() const { return shape_; }
  double GetPeriod() const;  // of the parameter; 0 for open conics

  // Closed conics: one full turn from the start angle, so that an arc can become longer at its end only. Open ones: the
  // range given at creation.
  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  // A closed conic also takes limits that lie whole turns away, and shifts them onto its own turn.
  void SetLimits(const VekCrvLimits& limits) override;
  using VekCurve::InvertPoint;
  int InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  // Two orthogonal unit directions, taken as they are; start and end in the natural variable: the current limits.
  VekConic(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first, const VekMathVector& second,
           const VekConicShape& shape, double start, double end);
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeBox(int arc, double low, double high, VekMathBox& box) const override;
  std::unique_ptr<VekCurveEquations> CreateEquations() const override;

  VekMathPoint center_;
  VekMathVector first_, second_;
  VekConicShape shape_;
  double start_, end_;  // natural range of the definition

 private:
  VekCrvLimits RangeToLimits(double end) const;  // from the start to a natural value
};

#pragma once

#include "VekConicShape.h"
#include "VekPCurve.h"

class VekMathAxis2D;

// What the conics in a parameter plane share: a centre and two orthogonal unit directions there. Sizes are in parameter
// units, angles count from the first direction.
class PELMORA_EXPORT VekPConic : public VekPCurve {
 public:
  void GetCenter(VekSurParam& center) const;
  void GetDirections(VekMathVector2D& first, VekMathVector2D& second) const;
  double GetPeriod() const;  // of the parameter; 0 for open conics

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  void SetLimits(const VekCrvLimits& limits) override;  // closed conics take whole turns off
  int InvertSurParam(const VekSurParam& p, VekCrvParam& param) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  VekPConic(VekGeoFactory* holder, VekSurface* surface, const VekMathAxis2D& axis, const VekConicShape& shape,
            double start, double end);
  void EvalLocalUV(int arc, double local, int orders, double* rows) const override;
  void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const override;
  std::unique_ptr<VekCurveEquations> CreateEquationsUV() const override;
  // The axis carried over by a transformation that keeps right angles; 0 when it does not. The scale is its stretch.
  int TransformAxis(const VekMathTransformation2D& transformation, VekMathAxis2D& axis, double& scale) const;

  double center_[2], first_[2], second_[2];
  VekConicShape shape_;
  double start_, end_;  // natural range of the definition
};

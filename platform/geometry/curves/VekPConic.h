#pragma once

#include "VekConicShape.h"
#include "VekPCurve.h"

class VekMathAxis2D;

// Centre and two orthogonal unit directions in a parameter plane, taken as they are.
struct PELMORA_EXPORT VekPConicFrame {
  VekPConicFrame() = default;
  VekPConicFrame(const VekMathAxis2D& axis);  // implicit: either serves
  static VekPConicFrame Read(VekGeometryReader& in);
  double center[2] = {0, 0}, first[2] = {1, 0}, second[2] = {0, 1};
};

// The common part of conics in a parameter plane: a centre and two orthogonal unit directions there. Sizes are in
// parameter units, angles count from the first direction.
class PELMORA_EXPORT VekPConic : public VekPCurve {
 public:
  void GetCenter(VekSurParam& center) const;
  void GetDirections(VekMathVector2D& first, VekMathVector2D& second) const;
  const VekConicShape& GetShape() const { return shape_; }
  const VekPConicFrame& GetFrame() const { return frame_; }
  double GetPeriod() const;  // of the parameter; 0 for open conics

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  void SetLimits(const VekCrvLimits& limits) override;  // closed conics take whole turns off
  int InvertSurParam(const VekSurParam& p, VekCrvParam& param) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  VekPConic(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, const VekConicShape& shape,
            double start, double end);
  void EvalLocalUV(int arc, double local, int orders, double* rows) const override;
  void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const override;
  std::unique_ptr<VekCurveEquations> CreateEquationsUV() const override;
  std::unique_ptr<VekCurveEquations> CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                       const VekMathVector& b) const override;
  // The two directions after a transformation, each times the size that the conic has along it; they may be oblique.
  void Transform(const VekMathTransformation2D& transformation, double sizeFirst, double sizeSecond,
                 VekPConicFrame& out) const;

  VekPConicFrame frame_;
  VekConicShape shape_;
  double start_, end_;  // natural range of the definition

 private:
  using VekPCurve::kType;  // that of all p-curves: conics have no number in common

  VekCrvLimits RangeToLimits(double end) const;  // from the start to a natural value
};

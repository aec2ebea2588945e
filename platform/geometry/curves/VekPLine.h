#pragma once

#include "VekMathLinearX.h"
#include "VekPCurve.h"
#include "VekSurParam.h"

// A straight line in the parameter plane of a surface, at unit speed there. Its parameter is the coordinate along the
// line, t = (u, v) * d with d the unit vector from start to end: on a line of constant u that runs upwards, t = v.
//
// The current limits are the given segment; the maximal limits reach as far as the support's own, never less than the
// segment. Lines of constant u or v keep that value exactly, and both ends are exact. One arc, whatever patches it
// crosses. It covers the maximal limits, which on a plane begin at -1,000,000, and its local values are the global
// ones: 0 is neither the start of the segment nor that of the arc.
class PELMORA_EXPORT VekPLine : public VekPCurve {
 public:
  static constexpr unsigned kType = 0x3740004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPLine"; }
  // Two equal ends raise VekGeometricObjectsInputError.
  VekPLine(VekGeoFactory* holder, const VekSurParam& start, const VekSurParam& end, VekSurface* surface);

  VekIsoParameter GetIsoParameter() const;                          // 1 u constant, 2 v constant, 0 oblique
  void GetStartPoint(VekSurParam& start) const { start = start_; }  // of the definition
  void GetEndPoint(VekSurParam& end) const { end = end_; }
  // Sets another segment in the same object; functions of the line that callers have then belong to the new segment.
  // Returns 0, and changes nothing, when the ends are equal.
  int Set(const VekSurParam& start, const VekSurParam& end, VekSurface* surface);

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  void GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const override;
  void GetArcEquationUV(int arc, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const override;
  int InvertSurParam(const VekSurParam& p, VekCrvParam& param) const override;
  VekCurve* Create3DCurve(VekGeoFactory* factory) const override;
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
  VekMathCurve* CreateMathCurve() const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocalUV(int arc, double local, int orders, double* rows) const override;
  void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const override;
  std::unique_ptr<VekCurveEquations> CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                       const VekMathVector& b) const override;

 private:
  int Define(const VekSurParam& start, const VekSurParam& end);
  VekSurParam start_, end_;
  double du_ = 1, dv_ = 0;  // unit direction, exactly parallel to an axis for lines of constant u or v
  double u0_ = 0, v0_ = 0;  // the point at t = 0
  double low_ = 0, high_ = 0;
  VekMathLinearX u_, v_;
};

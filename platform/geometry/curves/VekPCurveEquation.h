/*
 * Declares the p-curve whose u and v are free functions of one parameter. The functions and the
 * definition range are set at construction, and the evaluators, the equations and the
 * transformation draw on them.
 */
#pragma once

#include "VekPCurve.h"

// A p-curve given by two functions of one variable. It owns copies of them.
class PELMORA_EXPORT VekPCurveEquation : public VekPCurve {
 public:
  static constexpr unsigned kType = 0x3720004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPCurveEquation"; }
  // Current limits [start, end] inside the definition [low, high].
  VekPCurveEquation(VekGeoFactory* holder, VekSurface* surface, const VekMathFunctionX* u, const VekMathFunctionX* v,
                    double start, double end, double low, double high);
  // Defined in the source file, where VekMathFunctionX is complete, as deletion through unique_ptr
  // requires.
  ~VekPCurveEquation() override;

  using VekCurve::GetMaxLimits;
  // Gives the definition range, not the current limits.
  void GetMaxLimits(VekCrvLimits& limits) const override;
  void GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const override;
  void GetArcEquationUV(int arc, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const override;
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocalUV(int arc, double local, int orders, double* rows) const override;
  void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const override;

 private:
  // Deep duplicates, not null once the constructor has succeeded; GetEquationUV lends them out
  // without giving up ownership.
  std::unique_ptr<VekMathFunctionX> u_, v_;
  // Finite, with low_ < high_, and wide enough to hold the start and end given at construction.
  double low_, high_;
};

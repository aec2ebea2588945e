#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathParts.h"

// The squared distance between point x of one curve and point y of another: the sum of (f[i](x) - g[i](y))^2.
//
// Minimize with "LimitValue" = tolerance^2 is the general intersection of two arcs: every crossing and touching, each
// once. Where the arcs coincide over a stretch its two ends are given.
class PELMORA_EXPORT VekMathSquareDistXYs : public VekMathAnalyticFunctionXY {
 public:
  VekMathSquareDistXYs(int n, const VekMathFunctionX* const* f, const VekMathFunctionX* const* g,
                       VekSoftwareConfiguration*);
  const char* IsA() const override { return "VekMathSquareDistXYs"; }
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;  // all f, then all g
  void Stream(VekMathStream&, const char* label = "") const override;
  int GetNumberOfCoordinates() const { return f_.Size(); }
  const VekMathFunctionX* GetFirst(int i) const { return f_.Data()[i]; }
  const VekMathFunctionX* GetSecond(int i) const { return g_.Data()[i]; }

  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  using VekMathAnalyticFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathDiagnostic Minimize(const VekMathInterval2D&, VekMathSetOfPointsND& minima, const VekMathAttrList* = nullptr,
                             VekSoftwareConfiguration* = nullptr) const override;
  VekMathFunctionXY* Duplicate() const override;
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override;
  const VekTolerance& GetTolerance() const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  VekMathParts<VekMathFunctionX> f_, g_;
};

/*
 * Declares the squared distance between a point and a surface as a function of the surface's two
 * parameters. The point is changed through SetPoint, which affects all later evaluations, so one
 * object cannot serve different points at the same time.
 */
#pragma once

#include "VekMathBasisFunctionXY.h"
#include "VekMathJetFunctionXY.h"

class VekMathPoint;

// The squared distance from a point to the point (x, y) of a surface. Reused for many points through SetPoint.
class PELMORA_EXPORT VekEquationDistancePtSur
    : public VekMathJetFunctionXY<VekEquationDistancePtSur, VekMathBasisFunctionXY> {
 public:
  VekEquationDistancePtSur(VekSoftwareConfiguration*, const double P[3], const VekMathFunctionXY* X,
                           const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekTolerance&);
  VekEquationDistancePtSur(VekSoftwareConfiguration*, const VekMathPoint& P, const VekMathFunctionXY* X,
                           const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekTolerance&);
  void SetPoint(const double P[3]);
  void SetPoint(const VekMathPoint& P);
  const char* IsA() const override { return "VekEquationDistancePtSur"; }
  // True if no requested bit is missing from native_: with native_ = 3, options 3 passes and 7
  // does not, because 4 is left over.
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;

  void EvalJet(double x, double y, int order, double* jet) const;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
               VekMathInterval* jet) const;
  using VekMathBasisFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;

 private:
  // Not deleted by this class, and Duplicate copies just the pointers, so the functions must
  // outlive every copy.
  const VekMathFunctionXY* S_[3];
  double P_[3];
  // Options that all three coordinates share, fixed at construction.
  int native_;
};

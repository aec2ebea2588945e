#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathDirection.h"
#include "VekMathParts.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The squared distance |D x (C(t) - O)|^2 from the point C(t) of a curve to the line through O along D. The direction
// must have length 1. The coordinate functions are borrowed.
class PELMORA_EXPORT VekFunctionSquareDistLnCrv : public VekMathCombinedFunctionX {
 public:
  VekFunctionSquareDistLnCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionX* const* xyz,
                             const VekMathPoint& origin, const VekMathDirection& direction,
                             const VekTolerance& tolerance);
  VekFunctionSquareDistLnCrv(const VekFunctionSquareDistLnCrv&) = default;
  VekFunctionSquareDistLnCrv& operator=(const VekFunctionSquareDistLnCrv&) = delete;

  const char* IsA() const override { return "VekFunctionSquareDistLnCrv"; }
  bool IsOption(int options) const override;

  using VekMathCombinedFunctionX::Eval;
  using VekMathCombinedFunctionX::EvalFirstDeriv;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override;

 private:
  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  double o_[3], d_[3];
  VekConfigurationRef configuration_;
};

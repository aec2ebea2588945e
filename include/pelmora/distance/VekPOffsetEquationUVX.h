#pragma once

#include "VekMathCombinedFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

// One coordinate of the offset of a plane curve (X, Y) at the distance d: X + d Y' / |(X', Y')|. The other coordinate
// is the same function of (Y, X, -d). X and Y are borrowed; a deep copy owns its own.
class PELMORA_EXPORT VekPOffsetEquationUVX : public VekMathCombinedFunctionX {
 public:
  VekPOffsetEquationUVX(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x, const VekMathFunctionX* y,
                        double d, const VekTolerance& tolerance);
  VekPOffsetEquationUVX& operator=(const VekPOffsetEquationUVX&) = delete;

  const char* IsA() const override { return "VekPOffsetEquationUVX"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;

  using VekMathCombinedFunctionX::Eval;
  using VekMathCombinedFunctionX::EvalFirstDeriv;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;

  VekMathFunctionX* Duplicate() const override { return new VekPOffsetEquationUVX(*this); }
  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override;

  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream& stream, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 19

 private:
  VekPOffsetEquationUVX(const VekPOffsetEquationUVX&) = default;
  VekMathParts<VekMathFunctionX> c_;  // X, Y
  double d_;
  VekConfigurationRef configuration_;
};

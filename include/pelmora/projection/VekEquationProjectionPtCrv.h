#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekMathPoint;

// (P - C(t)) * C'(t): null where the perpendicular from the point P meets the curve C. The coordinate functions are
// borrowed unless this is a deep copy.
class PELMORA_EXPORT VekEquationProjectionPtCrv : public VekMathBasisFunctionX {
 public:
  VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const double point[3], const VekMathFunctionX* x,
                             const VekMathFunctionX* y, const VekMathFunctionX* z, const VekTolerance& tolerance);
  VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                             const VekTolerance& tolerance);
  VekEquationProjectionPtCrv& operator=(const VekEquationProjectionPtCrv&) = delete;

  const char* IsA() const override { return "VekEquationProjectionPtCrv"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & 0x77) == 0x77; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream& stream, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 15

  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;

  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override;

 private:
  VekEquationProjectionPtCrv(const VekEquationProjectionPtCrv&) = default;
  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  double p_[3];
  VekConfigurationRef configuration_;
  bool isComplete_;  // whether all three functions were given
};

#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathPoint;

// The squared distance from a point to the point C(t) of a curve given by its coordinate functions, which are borrowed
// unless this is a deep copy. Reused for many points through SetPoint.
class PELMORA_EXPORT VekEquationDistancePtCrv : public VekMathBasisFunctionX {
 public:
  VekEquationDistancePtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                           const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                           const VekTolerance& tolerance);
  VekEquationDistancePtCrv& operator=(const VekEquationDistancePtCrv&) = delete;
  void SetPoint(const VekMathPoint& point);

  const char* IsA() const override { return "VekEquationDistancePtCrv"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream& stream, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 17

  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  using VekMathBasisFunctionX::EvalThirdDeriv;
  double EvalThirdDeriv(const double& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;

  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override;

 private:
  VekEquationDistancePtCrv(const VekEquationDistancePtCrv&) = default;
  VekMathParts<VekMathFunctionX> c_;  // x, y, z
  double p_[3];
  VekConfigurationRef configuration_;
  bool isComplete_;  // whether all three functions were given
};

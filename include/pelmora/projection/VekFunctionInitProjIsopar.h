#pragma once

#include <memory>

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathFunctionXY;
class VekMathNormal;

// The function |(P - S) x N|^2 along a line of constant u or v of a surface S. It vanishes where the line through the
// point P, along the surface normal or along a fixed direction, meets that line. Projections start from its roots.
class PELMORA_EXPORT VekFunctionInitProjIsopar : public VekMathBasisFunctionX {
 public:
  // The arrays are borrowed. A null direction stands for the normal. `runningParameter`: with 1, t is u and v =
  // `fixed`; otherwise t is v and u = `fixed`.
  VekFunctionInitProjIsopar(VekSoftwareConfiguration* configuration, VekMathFunctionXY* const surface[3],
                            const double point[3], const double* direction, double fixed, int runningParameter,
                            const VekTolerance& tolerance);
  ~VekFunctionInitProjIsopar() override;
  VekFunctionInitProjIsopar(const VekFunctionInitProjIsopar&) = delete;
  VekFunctionInitProjIsopar& operator=(const VekFunctionInitProjIsopar&) = delete;

  const char* IsA() const override { return "VekFunctionInitProjIsopar"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream& stream, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 18

  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;

  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance* tolerance) const override;

 private:
  struct Owned;  // what a deep copy or a function that was read owns
  static VekMathFunctionX* Adopt(std::unique_ptr<Owned> owned, VekSoftwareConfiguration* configuration,
                                 const double point[3], double fixed, int runningParameter,
                                 const VekTolerance& tolerance);
  bool IsComplete() const;

  std::unique_ptr<Owned> owned_;  // null when everything is borrowed
  const double* direction_;       // null: the normal
  double p_[3];
  VekMathFunctionXY* const* s_;  // x, y, z
  double fixed_;
  int running_;
  std::unique_ptr<VekMathNormal> normal_;
  VekConfigurationRef configuration_;
  short level_;
};

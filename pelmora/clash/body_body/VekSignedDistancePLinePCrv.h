#pragma once

#include <vector>

#include "VekMathBasisFunctionX.h"
#include "VekMathDiagnostic.h"
#include "VekMathVector2D.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathAttrList;

// (C(t) - P) x D for a curve C of a plane and the line through P along D: the distance from the line when D has length
// 1, positive on its right. The coordinate functions are borrowed.
class VekSignedDistancePLinePCrv : public VekMathBasisFunctionX {
 public:
  struct Root {
    double t, abscissa;  // of the curve; along the line, from P
  };

  VekSignedDistancePLinePCrv(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : VekMathBasisFunctionX(tolerance), configuration_(configuration) {}
  void SetLine(const double point[2], const double direction[2]);
  void SetCurve(const VekMathFunctionX* x, const VekMathFunctionX* y) { x_ = x, y_ = y; }

  // The places on the line whose abscissa lies in `range`, in the order of the solver. Empty unless the answer is 0.
  VekMathDiagnostic FindRootsInRange(const VekMathInterval& t, const VekMathInterval& range, std::vector<Root>& roots,
                                     const VekMathAttrList* attributes = nullptr) const;
  // The one nearest to P; `root` stays as it is when there is none.
  VekMathDiagnostic FindClosestRoot(const VekMathInterval& t, const VekMathInterval& range, bool& isFound, Root& root,
                                    const VekMathAttrList* attributes = nullptr) const;

  const char* IsA() const override { return "VekSignedDistancePLinePCrv"; }
  bool IsOption(int options) const override { return (options & VekEvalUpToThird) == 15; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  using VekMathBasisFunctionX::EvalThirdDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  double EvalThirdDeriv(const double& t) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override;  // with a direction of length 1

 private:
  VekConfigurationRef configuration_;
  double point_[2] = {0, 0};
  VekMathVector2D direction_{1, 0};
  const VekMathFunctionX *x_ = nullptr, *y_ = nullptr;
};

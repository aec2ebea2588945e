#pragma once

#include <memory>

#include "VekMathImplicitSystem.h"

class VekConnectEquation;
class VekPCurve;
class VekSurface;

// The equations of a chamfer that is held by a curve on a face, for hosts that march it themselves. The unknowns are
// the parameter of the curve, and u and v of the surface on which the chamfer ends. Both equations are lengths. A march
// ends where the surfaces become tangent to each other, or where the curve passes through the surface.
//
// Use one of the derived classes. The geometry is borrowed.
class PELMORA_EXPORT VekHoldCurveChamferEquation : public VekMathImplicitSystem {
 public:
  ~VekHoldCurveChamferEquation() override;
  using VekMathImplicitSystem::EvalConstraint;
  using VekMathImplicitSystem::IsNull;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  void EvalConstraint(const double* x, double& g) override;
  int IsSingularPoint(const double* x) override;
  virtual int CheckSignature(int, const double*, const double*) const { return 1; }  // tracks may run either way

 protected:
  enum class Kind { kAngle, kDistance, kOffset };
  // Without the curve or the surface it has no solution. `side`: 1 where the chamfer lies on the side of the normal, -1
  // on the other.
  VekHoldCurveChamferEquation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                              VekSurface* surface, int side, Kind kind, double value,
                              const VekMathAttrList* attributes);
  VekMathDiagnostic Run(const VekMathIntervalND& domain, const double* start, const double* direction,
                        VekMathSetOfPointsND& track) override;

 private:
  const std::unique_ptr<VekConnectEquation> equation_;  // null without the curve or the surface
};

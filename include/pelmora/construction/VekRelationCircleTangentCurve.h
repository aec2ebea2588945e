/*
 * Expresses contact between a circle and a bounded piece of a p-curve as residuals over the
 * circle's unknowns and the contact's own parameter, which is solved for together with them.
 */
#pragma once

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "pelmora/construction/VekRelationCircle.h"

class VekPCurve;

// The circle touches a curve between limits. The parameter of the contact is an exterior unknown.
class PELMORA_EXPORT VekRelationCircleTangentCurve : public VekRelationCircle {
 public:
  VekRelationCircleTangentCurve(const VekPCurve* curve, const VekCrvLimits& limits);
  ~VekRelationCircleTangentCurve() override;
  VekRelationCircleTangentCurve(const VekRelationCircleTangentCurve&) = delete;
  VekRelationCircleTangentCurve& operator=(const VekRelationCircleTangentCurve&) = delete;

  // Curve and limits change together because the limits are parameters on that curve.
  void SetPCurve(const VekPCurve* curve, const VekCrvLimits& limits);
  const VekPCurve* GetPCurve() const { return curve_; }
  const VekCrvLimits& GetLimits() const { return limits_; }

  const char* IsA() const override;
  // Three such relations on one circle give 3 shared interior unknowns plus 3 contact parameters,
  // 6 in all.
  int GetExteriorDimension() const override { return 1; }
  VekMathInterval GetExteriorDomain(int i) const override;
  using VekRelationCircle::Eval;
  void Eval(const double* interior, const double* exterior, double* residuals) const override;
  void EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const override;

 private:
  VekLocked<const VekPCurve> curve_;
  VekCrvLimits limits_;
};

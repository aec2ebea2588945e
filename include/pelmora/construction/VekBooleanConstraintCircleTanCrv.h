#pragma once

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "pelmora/construction/VekBooleanConstraintCircle.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;

// Accepts the circles whose centre lies on one side of a curve, seen at the contact. The exterior unknown is the
// parameter of the contact on the curve.
class PELMORA_EXPORT VekBooleanConstraintCircleTanCrv : public VekBooleanConstraintCircle {
 public:
  VekBooleanConstraintCircleTanCrv(VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                                   const VekCrvLimits& limits, int side);
  ~VekBooleanConstraintCircleTanCrv() override;
  VekBooleanConstraintCircleTanCrv(const VekBooleanConstraintCircleTanCrv&) = delete;
  VekBooleanConstraintCircleTanCrv& operator=(const VekBooleanConstraintCircleTanCrv&) = delete;

  void SetPCurve(const VekPCurve* curve, const VekCrvLimits& limits, int side);
  void SetSide(int side) { side_ = side; }
  const VekPCurve* GetPCurve() const { return curve_; }

  const char* IsA() const override;
  int GetExteriorDimension() const override { return 1; }
  VekMathInterval GetExteriorDomain(int i) const override;
  bool IsSatisfied(const double* interior, const double* exterior) const override;

 private:
  VekLocked<const VekPCurve> curve_;
  VekCrvLimits limits_;
  int side_ = 0;
  VekConfigurationRef configuration_;
};

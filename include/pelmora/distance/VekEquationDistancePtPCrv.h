#pragma once

#include "pelmora/distance/VekEquationDistancePtCrv.h"

// The squared distance from a place (u, v) to the points of a p-curve, measured in the parameter plane. The two
// coordinate functions are borrowed.
class PELMORA_EXPORT VekEquationDistancePtPCrv : public VekEquationDistancePtCrv {
 public:
  VekEquationDistancePtPCrv(VekSoftwareConfiguration* configuration, const double& u, const double& v,
                            const VekMathFunctionX* fx, const VekMathFunctionX* fy, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistancePtPCrv"; }
  VekMathFunctionX* Duplicate() const override { return new VekEquationDistancePtPCrv(*this); }
};

// The caller deletes the function.
PELMORA_EXPORT VekMathFunctionX* VekCreateEquationDistancePtPCrv(VekSoftwareConfiguration* configuration,
                                                                 const double& u, const double& v,
                                                                 const VekMathFunctionX* fx, const VekMathFunctionX* fy,
                                                                 const VekTolerance& tolerance);

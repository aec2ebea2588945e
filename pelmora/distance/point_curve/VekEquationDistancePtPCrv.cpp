/*
 * Turns the distance from a point to a curve in the (u, v) plane into the spatial case, so that
 * the inherited equation does all the work. With the point (1, 2) and a curve place (4, 6) it
 * gives 9 + 16 + 0 = 25.
 */
#include "pelmora/distance/VekEquationDistancePtPCrv.h"

#include "VekMathParts.h"
#include "VekMathPoint.h"

// The plane is treated as a space with z = 0.
static const VekMathFunctionX* GetZero() {
  const VekMathFunctionX* zero = nullptr;
  VekMathGetNeutralPart(zero);
  return zero;
}

VekEquationDistancePtPCrv::VekEquationDistancePtPCrv(VekSoftwareConfiguration* configuration, const double& u,
                                                     const double& v, const VekMathFunctionX* fx,
                                                     const VekMathFunctionX* fy, const VekTolerance& tolerance)
    : VekEquationDistancePtCrv(configuration, VekMathPoint(u, v, 0), fx, fy, GetZero(), tolerance) {}

// Only the third function is filled in, so a null fx or fy still leaves the equation incomplete.
// The caller owns the result.
VekMathFunctionX* VekCreateEquationDistancePtPCrv(VekSoftwareConfiguration* configuration, const double& u,
                                                  const double& v, const VekMathFunctionX* fx,
                                                  const VekMathFunctionX* fy, const VekTolerance& tolerance) {
  return new VekEquationDistancePtPCrv(configuration, u, v, fx, fy, tolerance);
}

#include "pelmora/curve_tools/VekComputeDu2Dv2.h"

#include "VekMathFunctionXY.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekTolerance.h"

void VekComputeDu2Dv2(VekSoftwareConfiguration*, const VekSurface* surface, const VekSurParam* param,
                      VekMathVector& result, int, int) {
  result = VekMathVector(0, 0, 0);
  if (!surface) return VekOzmnull();
  // Straight in one direction, and at most linear across it: zero everywhere, whatever the parameter.
  for (const unsigned type : {VekPlaneType, VekTabulatedCylinderType, VekCylinderType, VekConeType})
    if (surface->IsATypeOf(type)) return;
  if (!param) return VekOzmnull();
  double jet[3 * 15];
  surface->EvalJet(param->GetPatchU(), param->GetPatchV(), param->GetParamU(), param->GetParamV(), 4, jet);
  const double* const c = jet + 3 * 12;  // of du^2 dv^2, without the factor 2! 2!
  result = VekMathVector(4 * c[0], 4 * c[1], 4 * c[2]);
}

void VekComputeDu2Dv2(const VekSurface* surface, const VekSurParam* param, VekMathVector& result, int a, int b) {
  VekComputeDu2Dv2(nullptr, surface, param, result, a, b);
}

void VekComputeGenDu2Dv2(VekSoftwareConfiguration*, const VekMathFunctionXY* function, const double* x, const double* y,
                         double& result, int a, int b, const VekTolerance& tolerance) {
  result = 0;
  if (!function || !x || !y) return VekOzmnull();
  const double h = 1e-4 * tolerance.Scale(), atX = *x + a * h, atY = *y + b * h;
  // Only across y: differences of differences would divide the rounding of the values by h^4, and drown the result.
  result = (function->EvalSecondDerivX2(atX, atY + h) + function->EvalSecondDerivX2(atX, atY - h) -
            2 * function->EvalSecondDerivX2(atX, atY)) /
           (h * h);
}

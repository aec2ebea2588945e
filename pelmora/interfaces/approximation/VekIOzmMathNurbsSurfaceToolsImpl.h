/*
 * Forwards the equation and the C2 conversion of a NURBS surface to the wrapped
 * VekMathNurbsSurfaceTools, keeping no state here.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmMathNurbsSurfaceTools.h"
#include "VekIOzmVirtualImpl.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"

class VekIOzmMathNurbsSurfaceToolsImpl
    : public VekForwarding<VekIOzmMathNurbsSurfaceToolsImpl, VekIOzmMathNurbsSurfaceTools,
                           IID_VekIOzmMathNurbsSurfaceTools, VekMathNurbsSurfaceTools, VekIOzmVirtualImpl> {
 public:
  using VekForwarding::VekForwarding;

  void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) override {
    To(&Op::GetGlobalEquation, x, y, z);
  }
  /* The order of alongU and alongV counts, as they have the same type; the int is a separate
     answer, passed back as it is. */
  int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                               int& alongV) override {
    return To(&Op::ConvertToC2NurbsSurfaces, factory, surfaces, alongU, alongV);
  }
};

/*
 * Offers a NURBS surface as three coordinate functions of two variables, or converted to surfaces
 * with continuous second derivatives.
 */
#pragma once

#include "VekIOzmVirtual.h"
#include "VekLists.h"

class VekGeoFactory;
class VekMathFunctionXY;

// The public interface of VekMathNurbsSurfaceTools, whose header describes each operation.
class PELMORA_EXPORT VekIOzmMathNurbsSurfaceTools : public VekIOzmVirtual {
 public:
  virtual void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) = 0;
  // A flat list does not show a layout in two directions, so alongU and alongV are returned beside
  // it.
  virtual int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                                       int& alongV) = 0;
};

inline constexpr GUID IID_VekIOzmMathNurbsSurfaceTools = VekMakeInterfaceId("VekIOzmMathNurbsSurfaceTools");

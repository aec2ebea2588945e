/*
 * Offers a NURBS curve as three coordinate functions, or converted to pieces with continuous
 * second derivatives, returned in lists.
 */
#pragma once

#include "VekIOzmVirtual.h"
#include "VekLists.h"

class VekGeoFactory;
class VekMathFunctionX;
class VekSurface;

// The public interface of VekMathNurbsCurveTools, whose header describes each operation.
class PELMORA_EXPORT VekIOzmMathNurbsCurveTools : public VekIOzmVirtual {
 public:
  virtual void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) = 0;
  virtual void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) = 0;
  // The support is needed because a p-curve is defined in the parameter plane of a surface, not in
  // space.
  virtual void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) = 0;
};

inline constexpr GUID IID_VekIOzmMathNurbsCurveTools = VekMakeInterfaceId("VekIOzmMathNurbsCurveTools");

#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekMathFunctionX;
class VekSurface;

// Turns the data of a NURBS curve into geometry. Operators need curves that are twice continuously differentiable, so
// the curve is cut into pieces where it is not. Created by VekCreateMathNurbsCurveTools
// (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekMathNurbsCurveTools : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) = 0;  // the caller's
  // Fill the list with the pieces, in order, after emptying it. The geometry belongs to the factory.
  virtual void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) = 0;
  virtual void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) = 0;
};

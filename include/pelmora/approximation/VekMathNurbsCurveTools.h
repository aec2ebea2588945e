#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekMathFunctionX;
class VekSurface;

// A NURBS curve given by plain data. It becomes geometry in pieces that are twice continuously differentiable, because
// that is what operators ask of curves.
class PELMORA_EXPORT VekMathNurbsCurveTools : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) = 0;  // the caller's
  // Replace the list's entries by the pieces, in order; the geometry belongs to the factory.
  virtual void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) = 0;
  virtual void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) = 0;
};

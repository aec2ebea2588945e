#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekMathFunctionXY;

// Turns the data of a NURBS surface into geometry: see VekMathNurbsCurveTools. Created by
// VekCreateMathNurbsSurfaceTools (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekMathNurbsSurfaceTools : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) = 0;
  // Lists the pieces with u running fastest. `alongU`, `alongV`: the number of pieces along u and v; returns `alongV`.
  virtual int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                                       int& alongV) = 0;
};

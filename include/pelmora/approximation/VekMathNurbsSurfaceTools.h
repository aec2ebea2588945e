#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekMathFunctionXY;

// A NURBS surface given by plain data: see VekMathNurbsCurveTools.
class PELMORA_EXPORT VekMathNurbsSurfaceTools : public VekOzmVirtual {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) = 0;
  // Lists the pieces with u running fastest. `alongU`, `alongV`: how many there are; the latter is also returned.
  virtual int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                                       int& alongV) = 0;
};

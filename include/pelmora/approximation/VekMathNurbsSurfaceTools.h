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
  // The pieces with u running fastest, and how many there are along u and along v. Returns the latter.
  virtual int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                                       int& alongV) = 0;
};

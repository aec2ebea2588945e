#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPoint;

// Computes a straight line in the common parameter plane of a grid of surfaces: one p-curve for each surface that it
// crosses, in the order from its start to its end. The p-curves belong to the factory. Created by
// VekCreatePLineOnMultiSurface (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekPLineOnMultiSurface : public VekGeoOperator {
 public:
  explicit VekPLineOnMultiSurface(VekGeoFactory* factory) : VekGeoOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekPLineOnMultiSurface_MetaClass() { return StaticMetaClass(); }

  virtual void GetPCurves(VekListPtrVekPCurve* pcurves) = 0;  // appends them
  // Both are recorded, but have no effect on the result.
  virtual void SetCreationFlag(unsigned char flag) = 0;
  virtual void SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) = 0;
};

#pragma once

#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

class VekIPGMSurTo2DGlobalMapping;
class VekMathFunctionXY;

// Combines another mapping with a deformation of its plane, given by two functions of its coordinates and two functions
// for the way back. All are borrowed; a pair that is never used may be null. Created by VekCreateCompositionMapping
// (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping : public VekSurTo2DGlobalMapping {
 public:
  VekSurTo2DGlobalCompositionMapping(VekGeoFactory* factory, const VekSurTo2DGlobalMapping* first,
                                     const VekMathFunctionXY* forwardX, const VekMathFunctionXY* forwardY,
                                     const VekMathFunctionXY* backX, const VekMathFunctionXY* backY)
      : VekSurTo2DGlobalMapping(factory, nullptr), first_(first), forward_{forwardX, forwardY}, back_{backX, backY} {}
  // The same with the interface of the mapping, of which it holds a reference.
  VekSurTo2DGlobalCompositionMapping(VekGeoFactory* factory, VekIPGMSurTo2DGlobalMapping* first,
                                     const VekMathFunctionXY* forwardX, const VekMathFunctionXY* forwardY,
                                     const VekMathFunctionXY* backX, const VekMathFunctionXY* backY);
  ~VekSurTo2DGlobalCompositionMapping() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                        const VekSurLimits& limits) const override;

 private:
  const VekSurTo2DGlobalMapping* const first_ = nullptr;
  VekIPGMSurTo2DGlobalMapping* const interface_ = nullptr;  // one reference
  const VekMathFunctionXY *const forward_[2], *const back_[2];
};

#pragma once

#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

class VekMathFunctionXY;

// Another mapping whose plane is deformed by two functions of its coordinates; two more lead back. All borrowed; a pair
// may be null for who never goes that way.
class PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping : public VekSurTo2DGlobalMapping {
 public:
  VekSurTo2DGlobalCompositionMapping(VekGeoFactory* factory, const VekSurTo2DGlobalMapping* first,
                                     const VekMathFunctionXY* forwardX, const VekMathFunctionXY* forwardY,
                                     const VekMathFunctionXY* backX, const VekMathFunctionXY* backY)
      : VekSurTo2DGlobalMapping(factory, nullptr), first_(first), forward_{forwardX, forwardY}, back_{backX, backY} {}
  VekSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                        const VekSurLimits& limits) const override;

 private:
  const VekSurTo2DGlobalMapping* const first_;
  const VekMathFunctionXY *const forward_[2], *const back_[2];
};

#pragma once

#include "VekExtrapolSurfaceTypes.h"
#include "VekIPGMGeoOperator.h"

class VekEdgeCurveTransientExtrapolManager;
class VekSurParam;
class VekSurface;

// The protected interface of VekExtrapolSurface, whose header describes each operation.
class PELMORA_EXPORT VekIPGMExtrapolSurface : public VekIPGMGeoOperator, public VekExtrapolSurfaceTypes {
 public:
  virtual VekSurface* GetResult(VekSurParam** param = nullptr) = 0;
  virtual VekSurface* CheckForExistingResult(VekSurface* surface, VekSurfaceSide side) = 0;
  virtual void StoreAsExistingResult(VekSurface* surface, VekSurface* result, VekSurfaceSide side) = 0;
  virtual void RunOnPlane() = 0;
  virtual void RunOnCylinder() = 0;  // RunOnPlane there
  virtual void RunOnNurbsSurface() = 0;
  virtual void RunOnSweepSurface() = 0;
  virtual void RunOnConnect() = 0;
  virtual void RunOnGenericFillet() = 0;
  virtual void RunOnDraft() = 0;
  virtual void RunOnTabCylinder() = 0;
  virtual void RunOnRevolSurface() = 0;
  virtual void RunOnOffsetSurface() = 0;
  virtual void RunOnDirectionalSurface() = 0;
  virtual void RunOnSpecSurface() = 0;
  virtual void RunOnSubdivSurface() = 0;
  virtual void GenerateLongerSurface() = 0;
  virtual void GetOtherSurfaceEnd() = 0;
  virtual void RunOnOffsetWithRepGenericFillet() = 0;
  virtual short NeedsExtrapolationOnSide(VekSurfaceSide side) const = 0;
  virtual void AllowLargeGapInBisector(VekEdgeCurveTransientExtrapolManager* manager) = 0;
};

inline constexpr GUID IID_VekIPGMExtrapolSurface = VekMakeInterfaceId("VekIPGMExtrapolSurface");

#pragma once

#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeoFactory;
class VekPointOnEdgeCurve;
class VekSurface;

// Takes a stretch of an edge curve that lies on a surface, and creates an edge curve with a curve on it, too. Created
// by VekCreateConfusionEdgeCurveSur (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekConfusionEdgeCurveSur : public VekOzmVirtual {
 public:
  // `startOnSurface`, `endOnSurface`: two places each, of which the first that is not null is used.
  VekConfusionEdgeCurveSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                           VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, VekSurface* surface,
                           const VekSurLimits& limits, const VekSurParam* const startOnSurface[2],
                           const VekSurParam* const endOnSurface[2]);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void Run();
  // Returns null, and leaves nothing in the factory, unless the whole stretch lies on the surface within the gap.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;

 private:
  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekPointOnEdgeCurve* const ends_[2];
  VekSurface* const surface_;
  const VekSurLimits limits_;
  VekSurParam onSurface_[2];
  VekEdgeCurve* found_ = nullptr;
  VekPointOnEdgeCurve* foundEnds_[2] = {nullptr, nullptr};
};

#pragma once

#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPoint;
class VekSurface;

// Prepares two surfaces that meet along a direction, as a draft and its neutral surface do. The corners of the second
// one are moved along the direction onto the first; where they arrive, the second one is lengthened in place, and both
// get limits that cover the common region and a margin. The first surface stays as it is.
//
// Where no corner arrives on the first surface, nothing changes and the limits are those given.
class PELMORA_EXPORT VekContextualSurfaceExtrapol : public VekGeoOperator {
 public:
  VekContextualSurfaceExtrapol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);

  // Only what lies in the box counts. The margin on each side is `ratio` + 0.1, as a share of the limits.
  void SetDraftNeutralContext(VekSurface* first, const VekSurLimits& firstLimits, VekSurface* second,
                              const VekSurLimits& secondLimits, const VekMathBox& box, const VekMathVector& direction,
                              double ratio);
  void GetLimits(VekSurface* surface, VekSurLimits& limits) const;  // unchanged for any other surface

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;  // 0

 private:
  void RunOnDraftNeutral();
  // The hit that is nearest to the point, ahead or behind: how many times the direction it is away, and where.
  bool IntersectLineSurface(const VekMathPoint& point, const VekMathVector& direction, VekSurface* surface,
                            const VekMathBox& box, double& w, VekSurParam& param) const;
  void ExtendSecondTo(const double wanted[4]);

  VekConfigurationRef configuration_;
  VekSurface *first_ = nullptr, *second_ = nullptr;
  VekSurLimits firstLimits_, secondLimits_;
  VekMathVector direction_;
  double ratio_ = 0;
  VekMathBox box_;
  VekSurLimits firstResult_, secondResult_;
};

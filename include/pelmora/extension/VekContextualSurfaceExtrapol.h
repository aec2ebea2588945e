#pragma once

#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPoint;
class VekSurface;

// Prepares two surfaces so that they meet completely, as a draft and its neutral surface must. The corners of the
// second surface are moved along a direction onto the first one. The second surface is then lengthened in place as far
// as necessary, and both get limits that cover the common region and a margin.
//
// When no corner hits the first surface, nothing changes, and the limits are the given ones. Created by
// VekCreateContextualSurfaceExtrapol (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekContextualSurfaceExtrapol : public VekGeoOperator {
 public:
  VekContextualSurfaceExtrapol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);

  // Geometry outside the box is ignored. The margin on each side is `ratio` + 0.1 times the size of the limits.
  void SetDraftNeutralContext(VekSurface* first, const VekSurLimits& firstLimits, VekSurface* second,
                              const VekSurLimits& secondLimits, const VekMathBox& box, const VekMathVector& direction,
                              double ratio);
  void GetLimits(VekSurface* surface, VekSurLimits& limits) const;  // unchanged when it is neither of the two surfaces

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

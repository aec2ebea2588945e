#pragma once

#include "VekLocked.h"
#include "pelmora/distance/VekPtSurSwept.h"

// The solver for tabulated cylinders: searches the directrix only, seen along the rulings.
class PELMORA_EXPORT VekPtSurTabCyl : public VekPtSurSwept {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurTabCyl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                 const VekSurface* surface);
  ~VekPtSurTabCyl() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 3; }
  VekGeoOpTimer* GetTimer() override;
  // Limits beyond the surface's by no more than a small length are cut off there.
  void SetLimits(const VekSurLimits& limits) override;

 protected:
  void ReadProfile() override;

 private:
  VekLocked<const VekCurve> directrix_;
};

#pragma once

#include "VekLocked.h"
#include "pelmora/distance/VekPtSurSwept.h"

// The solver for tabulated cylinders. It searches only the profile, projected along the rulings.
class PELMORA_EXPORT VekPtSurTabCyl : public VekPtSurSwept {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurTabCyl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                 const VekSurface* surface);
  ~VekPtSurTabCyl() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 3; }
  VekGeoOpTimer* GetTimer() override;
  // Limits that exceed those of the surface by a small length are cut back to them.
  void SetLimits(const VekSurLimits& limits) override;

 protected:
  void ReadProfile() override;

 private:
  VekLocked<const VekCurve> directrix_;
};

#pragma once

#include "pelmora/distance/VekPtSurSwept.h"

// The solver for surfaces of revolution. It searches only the profile, in the half-plane of the point.
class PELMORA_EXPORT VekPtSurRevol : public VekPtSurSwept {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurRevol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 2; }
  VekGeoOpTimer* GetTimer() override;

 protected:
  void ReadProfile() override;
};

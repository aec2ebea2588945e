#pragma once

#include "pelmora/distance/VekPtSur.h"

// The solver for surfaces of revolution: searches the profile only, in the half-plane of the axis that holds the point.
//
// Parallels that the point is equally far from (a point on the axis) and poles answer with the low bound of the angles.
class PELMORA_EXPORT VekPtSurRevol : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurRevol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  ~VekPtSurRevol() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 2; }
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;
};

#pragma once

#include "pelmora/distance/VekPtSur.h"

// The solver for tabulated cylinders: searches the directrix only, seen along the direction of the rulings.
class PELMORA_EXPORT VekPtSurTabCyl : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurTabCyl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                 const VekSurface* surface);
  ~VekPtSurTabCyl() override;
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 3; }
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;
};

#pragma once

#include "VekIntersectionMultiSurfaceCx1.h"

// The curve through all points given: there is none when it misses one, or when they do not lie in the order of the
// way.
class VekIntersectionMultiSurfaceInterpol : public VekIntersectionMultiSurfaceCx1 {
 public:
  using VekIntersectionMultiSurfaceCx1::VekIntersectionMultiSurfaceCx1;
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;  // 0 when there is no such curve
};

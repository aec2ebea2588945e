#pragma once

#include "VekIntersectionMultiSurfaceCx1.h"

// Walks from the first point on and keeps what it finds, whether it arrives or not. Where the walk misses a point, the
// curve interpolated between the points may be better.
class VekIntersectionMultiSurfaceSW : public VekIntersectionMultiSurfaceCx1 {
 public:
  using VekIntersectionMultiSurfaceCx1::VekIntersectionMultiSurfaceCx1;
  void UnsetInterpolationBackup() override { allowsBackup_ = false; }
  uchar GetIndexQuadruple(short directions[4]) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;

 protected:
  int RunOperator() override;  // 1

 private:
  bool allowsBackup_ = true;
};

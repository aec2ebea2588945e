#pragma once

#include "VekForwarding.h"
#include "VekIPGMIntersectionMultiSurface.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"

class VekIPGMIntersectionMultiSurfaceImpl
    : public VekForwarding<VekIPGMIntersectionMultiSurfaceImpl, VekIPGMIntersectionMultiSurface,
                           IID_VekIPGMIntersectionMultiSurface, VekIntersectionMultiSurface, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetPoints(const VekListPtrVekMathPoint* points) override { To(&Op::SetPoints, points); }
  void SetReservedOption(void* option) override { To(&Op::SetReservedOption, option); }
  void SetBoundMode(uchar on, int multiSurface) override { To(&Op::SetBoundMode, on, multiSurface); }
  void SetSingularPassingPoints(uchar first, uchar last) override { To(&Op::SetSingularPassingPoints, first, last); }
  void SetInitTolerance(const double& tolerance) override { To(&Op::SetInitTolerance, tolerance); }
  void SetExitTolerance(const double& tolerance) override { To(&Op::SetExitTolerance, tolerance); }
  void SetReservedFlag(uchar on) override { To(&Op::SetReservedFlag, on); }
  void SetAllowExtrapolation(uchar nurbs, uchar offset) override { To(&Op::SetAllowExtrapolation, nurbs, offset); }
  void GetCurves(VekListPtrVekCurve* curves) override { To(&Op::GetCurves, curves); }
  void GetEdgeCurves(VekListPtrVekEdgeCurve* curves) override { To(&Op::GetEdgeCurves, curves); }
};

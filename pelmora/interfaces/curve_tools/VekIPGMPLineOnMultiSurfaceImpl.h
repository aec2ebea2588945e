#pragma once

#include "VekForwarding.h"
#include "VekIPGMPLineOnMultiSurface.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMPLineOnMultiSurfaceImpl
    : public VekForwarding<VekIPGMPLineOnMultiSurfaceImpl, VekIPGMPLineOnMultiSurface, IID_VekIPGMPLineOnMultiSurface,
                           VekPLineOnMultiSurface, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void GetPCurves(VekListPtrVekPCurve* pcurves) override { To(&Op::GetPCurves, pcurves); }
  void SetCreationFlag(unsigned char flag) override { To(&Op::SetCreationFlag, flag); }
  void SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) override {
    To(&Op::SetEndPoints3D, start, end);
  }
};

#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMProjectionInDirectionPtSur.h"
#include "pelmora/distance/VekProjectionInDirectionPtSur.h"

class VekIPGMProjectionInDirectionPtSurImpl
    : public VekForwarding<VekIPGMProjectionInDirectionPtSurImpl, VekIPGMProjectionInDirectionPtSur,
                           IID_VekIPGMProjectionInDirectionPtSur, VekProjectionInDirectionPtSur, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetDirection(const VekMathVector& direction) override { To(&Op::SetDirection, direction); }
  void SetPoints(const VekMathSetOfPoints& points) override { To(&Op::SetPoints, points); }
  void SetLimits(const VekSurLimits& limits) override { To(&Op::SetLimits, limits); }
  int GetNumberOfPoints(int point) override { return To(&Op::GetNumberOfPoints, point); }
  void GetPointOnLocalAxis(double& u, double& v, double& w, int point, int projection) override {
    To(&Op::GetPointOnLocalAxis, u, v, w, point, projection);
  }
};

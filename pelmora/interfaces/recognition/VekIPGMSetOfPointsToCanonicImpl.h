/*
 * Passes the calls of the VekIPGMSetOfPointsToCanonic interface on to a VekSetOfPointsToCanonic.
 * It builds on VekIPGMOperatorImpl, not on the base for geometric operators that its neighbours
 * use.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMSetOfPointsToCanonic.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"

class VekIPGMSetOfPointsToCanonicImpl
    : public VekForwarding<VekIPGMSetOfPointsToCanonicImpl, VekIPGMSetOfPointsToCanonic,
                           IID_VekIPGMSetOfPointsToCanonic, VekSetOfPointsToCanonic, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekSurface* GetSurface(VekSurLimits& limits) const override { return To(&Op::GetSurface, limits); }
  unsigned IsCanonic() const override { return To(&Op::IsCanonic); }
  void SetFormToRecognize(unsigned form) override { To(&Op::SetFormToRecognize, form); }
  void SetInitialCylinder(const VekMathPoint& onAxis, const VekMathVector& direction, double radius) override {
    To(&Op::SetInitialCylinder, onAxis, direction, radius);
  }
  /* The last argument is a half angle here but a radius for the cylinder; both are plain doubles,
     so the compiler does not notice a mix-up. */
  void SetInitialCone(const VekMathPoint& apex, const VekMathVector& direction, double halfAngle) override {
    To(&Op::SetInitialCone, apex, direction, halfAngle);
  }
};

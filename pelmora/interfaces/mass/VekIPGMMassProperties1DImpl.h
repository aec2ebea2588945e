#pragma once

#include "VekForwarding.h"
#include "VekIPGMDynMassProperties1DImpl.h"
#include "VekIPGMMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

class VekIPGMMassProperties1DImpl
    : public VekForwarding<VekIPGMMassProperties1DImpl, VekIPGMMassProperties1D, IID_VekIPGMMassProperties1D,
                           VekMassProperties1D, VekIPGMDynMassProperties1DImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetPrecision(double precision) override { To(&Op::SetPrecision, precision); }
  void SetRelativePrecision(double precision) override { To(&Op::SetRelativePrecision, precision); }
  void SetOrigin(const VekMathPoint& origin) override { To(&Op::SetOrigin, origin); }
  double GetRoughLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const override {
    return To(&Op::GetRoughLengthFromParams, first, second);
  }
  VekMathPoint GetCenterOfGravity(const VekCrvParam& first, const VekCrvParam& second) override {
    return To(&Op::GetCenterOfGravity, first, second);
  }
  VekMath3x3Matrix GetInertiaMatrix(const VekCrvParam& first, const VekCrvParam& second) override {
    return To(&Op::GetInertiaMatrix, first, second);
  }
  unsigned char GetMassProperties(const VekCrvParam& first, const VekCrvParam& second, double* length,
                                  VekMathPoint* centre, VekMath3x3Matrix* inertia) const override {
    return To(&Op::GetMassProperties, first, second, length, centre, inertia);
  }
  unsigned char GetMassPropertiesNotNormalized(const VekCrvParam& first, const VekCrvParam& second, double* length,
                                               double firstMoments[4], double secondMoments[6]) const override {
    return To(&Op::GetMassPropertiesNotNormalized, first, second, length, firstMoments, secondMoments);
  }
  int IdenticalParams(const VekCrvParam& first, const VekCrvParam& second, double length) const override {
    return To(&Op::IdenticalParams, first, second, length);
  }
};

#pragma once

#include "VekForwarding.h"
#include "VekIPGMIdenticalSurSur.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMIdenticalSurSurImpl
    : public VekForwarding<VekIPGMIdenticalSurSurImpl, VekIPGMIdenticalSurSur, IID_VekIPGMIdenticalSurSur,
                           VekIdenticalSurSur, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetSurfaces(const VekSurface* first, const VekSurface* second) override { To(&Op::SetSurfaces, first, second); }
  void SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) override {
    To(&Op::SetLimits, onFirst, onSecond);
  }
  bool IsIdentical() override { return To(&Op::IsIdentical); }
  int GetOrientation() override { return To(&Op::GetOrientation); }
  VekMathTransformation2D* GetTransformation(VekMathTransformation2D*& map) override {
    return To(&Op::GetTransformation2D, map);
  }
  VekMathTransformation2D* GetInverseTransformation(VekMathTransformation2D*& map) override {
    return To(&Op::GetInverseTransformation2D, map);
  }
};

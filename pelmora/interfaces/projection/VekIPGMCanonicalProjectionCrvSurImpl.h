#pragma once

#include "VekForwarding.h"
#include "VekIPGMCanonicalProjectionCrvSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

template <class Self, class Interface, class Wrapped>
class VekIPGMCanonicalProjectionCrvSurForwards : public VekIPGMGeoOperatorImpl::Forwards<Self, Interface, Wrapped> {
  using Base = VekIPGMGeoOperatorImpl::Forwards<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  void SetLimits(const VekCrvLimits& limits) override {
    this->Call([&](Wrapped& op) { op.SetLimits(limits); });
  }
  void SetSupports(VekSurface* first, VekSurface* second) override {
    this->Call([&](Wrapped& op) { op.SetSupports(first, second); });
  }
  bool NextCurve() override {
    return this->Call([&](Wrapped& op) { return op.NextCurve(); });
  }
  VekPCurve* GetPCurve() override {
    return this->Call([&](Wrapped& op) { return op.GetPCurve(); });
  }
  VekCurve* GetCurve() override {
    return this->Call([&](Wrapped& op) { return op.GetCurve(); });
  }
  int GetOrientation() override {
    return this->Call([&](Wrapped& op) { return op.GetOrientation(); });
  }
};

class VekIPGMCanonicalProjectionCrvSurImpl
    : public VekForwarding<VekIPGMCanonicalProjectionCrvSurImpl, VekIPGMCanonicalProjectionCrvSur,
                           IID_VekIPGMCanonicalProjectionCrvSur, VekCanonicalProjectionCrvSur, VekIPGMGeoOperatorImpl,
                           VekIPGMCanonicalProjectionCrvSurForwards> {
 public:
  using VekForwarding::VekForwarding;

  template <class S, class J, class W>
  using Forwards = VekIPGMCanonicalProjectionCrvSurForwards<S, J, W>;
};

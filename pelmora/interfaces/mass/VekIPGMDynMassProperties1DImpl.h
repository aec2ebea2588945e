#pragma once

#include "VekForwarding.h"
#include "VekIPGMDynMassProperties1D.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

template <class Self, class Interface, class Wrapped>
class VekIPGMDynMassProperties1DForwards : public VekIPGMOperatorImpl::Forwards<Self, Interface, Wrapped> {
  using Base = VekIPGMOperatorImpl::Forwards<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  void SetEstimateInit(const unsigned char& flag) override {
    this->Call([&](Wrapped& op) { op.SetEstimateInit(flag); });
  }
  VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) override {
    return this->Call([&](Wrapped& op) { return op.GetParamFromLength(start, length); });
  }
  double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const override {
    return this->Call([&](Wrapped& op) { return op.GetLengthFromParams(first, second); });
  }
  double GetLength() const override {
    return this->Call([&](Wrapped& op) { return op.GetLength(); });
  }
};

class VekIPGMDynMassProperties1DImpl
    : public VekForwarding<VekIPGMDynMassProperties1DImpl, VekIPGMDynMassProperties1D, IID_VekIPGMDynMassProperties1D,
                           VekDynMassProperties1D, VekIPGMOperatorImpl, VekIPGMDynMassProperties1DForwards> {
 public:
  using VekForwarding::VekForwarding;

  template <class S, class J, class W>
  using Forwards = VekIPGMDynMassProperties1DForwards<S, J, W>;
};

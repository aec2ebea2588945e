#pragma once

#include "VekForwarding.h"
#include "VekIOzmConfusionPtOnCrvPtOnCrv.h"
#include "VekIOzmConfusionPtOnSurPtOnSur.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMConfusionPtOnCrvPtOnCrv.h"
#include "VekIPGMConfusionPtOnSurPtOnSur.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"

// The interfaces of the operators that tell whether two points of a curve, or of a surface, are one.
template <class Base>
class VekConfusionOfPointsForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  bool GetConfusion() const override { return To(&Op::GetConfusion); }
};

using VekIOzmConfusionPtOnCrvPtOnCrvImpl =
    VekForwardingAll<VekConfusionOfPointsForwards, VekIOzmConfusionPtOnCrvPtOnCrv, IID_VekIOzmConfusionPtOnCrvPtOnCrv,
                     VekConfusionPtOnCrvPtOnCrv, VekIOzmOperatorImpl>;

class VekIPGMConfusionPtOnCrvPtOnCrvImpl
    : public VekConfusionOfPointsForwards<
          VekForwarding<VekIPGMConfusionPtOnCrvPtOnCrvImpl, VekIPGMConfusionPtOnCrvPtOnCrv,
                        IID_VekIPGMConfusionPtOnCrvPtOnCrv, VekConfusionPtOnCrvPtOnCrv, VekIPGMOperatorImpl>> {
 public:
  using VekConfusionOfPointsForwards::VekConfusionOfPointsForwards;

  void SetParams(const VekCrvParam& first, const VekCrvParam& second) override { To(&Op::SetParams, first, second); }
};

using VekIOzmConfusionPtOnSurPtOnSurImpl =
    VekForwardingAll<VekConfusionOfPointsForwards, VekIOzmConfusionPtOnSurPtOnSur, IID_VekIOzmConfusionPtOnSurPtOnSur,
                     VekConfusionPtOnSurPtOnSur, VekIOzmOperatorImpl>;

class VekIPGMConfusionPtOnSurPtOnSurImpl
    : public VekConfusionOfPointsForwards<
          VekForwarding<VekIPGMConfusionPtOnSurPtOnSurImpl, VekIPGMConfusionPtOnSurPtOnSur,
                        IID_VekIPGMConfusionPtOnSurPtOnSur, VekConfusionPtOnSurPtOnSur, VekIPGMOperatorImpl>> {
 public:
  using VekConfusionOfPointsForwards::VekConfusionOfPointsForwards;

  void SetParams(const VekSurParam& first, const VekSurParam& second) override { To(&Op::SetParams, first, second); }
};

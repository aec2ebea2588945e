#pragma once

#include "VekForwarding.h"
#include "VekIOzmCurveCurvilinearParameterization.h"
#include "VekIOzmCurveUserParameterization.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIPGMCurveCurvilinearParameterization.h"
#include "VekIPGMCurveUserParameterization.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"
#include "pelmora/mass/VekCurveUserParameterization.h"

// The interfaces of both operators that give a curve another parameterization.
template <class Base>
class VekCurveParameterizationForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
};

using VekIOzmCurveCurvilinearParameterizationImpl =
    VekForwardingAll<VekCurveParameterizationForwards, VekIOzmCurveCurvilinearParameterization,
                     IID_VekIOzmCurveCurvilinearParameterization, VekCurveCurvilinearParameterization,
                     VekIOzmGeoOperatorImpl>;
using VekIPGMCurveCurvilinearParameterizationImpl =
    VekForwardingAll<VekCurveParameterizationForwards, VekIPGMCurveCurvilinearParameterization,
                     IID_VekIPGMCurveCurvilinearParameterization, VekCurveCurvilinearParameterization,
                     VekIPGMGeoOperatorImpl>;
using VekIOzmCurveUserParameterizationImpl =
    VekForwardingAll<VekCurveParameterizationForwards, VekIOzmCurveUserParameterization,
                     IID_VekIOzmCurveUserParameterization, VekCurveUserParameterization, VekIOzmGeoOperatorImpl>;
using VekIPGMCurveUserParameterizationImpl =
    VekForwardingAll<VekCurveParameterizationForwards, VekIPGMCurveUserParameterization,
                     IID_VekIPGMCurveUserParameterization, VekCurveUserParameterization, VekIPGMGeoOperatorImpl>;

#pragma once

#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmProjectionCrvSur.h"
#include "VekIPGMProjectionCrvSurImpl.h"

class VekIOzmProjectionCrvSurImpl
    : public VekProjectionCrvSurForwards<
          VekForwarding<VekIOzmProjectionCrvSurImpl, VekIOzmProjectionCrvSur, IID_VekIOzmProjectionCrvSur,
                        VekProjectionCrvSur, VekIOzmGeoOperatorImpl>> {
 public:
  using VekProjectionCrvSurForwards::VekProjectionCrvSurForwards;
};

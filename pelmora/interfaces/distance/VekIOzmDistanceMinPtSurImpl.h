#pragma once

#include "VekIOzmDistanceMinPtSur.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIPGMDistanceMinPtSurImpl.h"

class VekIOzmDistanceMinPtSurImpl
    : public VekDistanceMinPtSurForwards<
          VekForwarding<VekIOzmDistanceMinPtSurImpl, VekIOzmDistanceMinPtSur, IID_VekIOzmDistanceMinPtSur,
                        VekDistanceMinPtSur, VekIOzmGeoOperatorImpl>> {
 public:
  using VekDistanceMinPtSurForwards::VekDistanceMinPtSurForwards;
};

#pragma once

#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionSurSur.h"
#include "VekIPGMIntersectionSurSurImpl.h"

class VekIOzmIntersectionSurSurImpl
    : public VekIntersectionSurSurForwards<
          VekForwarding<VekIOzmIntersectionSurSurImpl, VekIOzmIntersectionSurSur, IID_VekIOzmIntersectionSurSur,
                        VekIntersectionSurSur, VekIOzmGeoOperatorImpl>> {
 public:
  using VekIntersectionSurSurForwards::VekIntersectionSurSurForwards;
};

#pragma once

#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionCrvSur.h"
#include "VekIPGMIntersectionCrvSurImpl.h"

class VekIOzmIntersectionCrvSurImpl
    : public VekIntersectionCrvSurForwards<
          VekForwarding<VekIOzmIntersectionCrvSurImpl, VekIOzmIntersectionCrvSur, IID_VekIOzmIntersectionCrvSur,
                        VekIntersectionCrvSur, VekIOzmGeoOperatorImpl>> {
 public:
  using VekIntersectionCrvSurForwards::VekIntersectionCrvSurForwards;
};

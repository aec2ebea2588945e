#pragma once

#include "VekIOzmIntersectionCrvCrv.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMIntersectionCrvCrvImpl.h"

class VekIOzmIntersectionCrvCrvImpl
    : public VekIntersectionCrvCrvForwards<
          VekForwarding<VekIOzmIntersectionCrvCrvImpl, VekIOzmIntersectionCrvCrv, IID_VekIOzmIntersectionCrvCrv,
                        VekIntersectionCrvCrv, VekIOzmOperatorImpl>> {
 public:
  using VekIntersectionCrvCrvForwards::VekIntersectionCrvCrvForwards;
};

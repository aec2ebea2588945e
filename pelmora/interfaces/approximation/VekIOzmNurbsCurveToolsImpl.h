/*
 * Applies VekNurbsCurveToolsForwards to the IOzm interface, with VekIOzmGeoOperatorImpl as parent,
 * and adds no operation of its own.
 */
#pragma once

#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmNurbsCurveTools.h"
#include "VekIPGMNurbsCurveToolsImpl.h"

class VekIOzmNurbsCurveToolsImpl
    : public VekNurbsCurveToolsForwards<
          VekForwarding<VekIOzmNurbsCurveToolsImpl, VekIOzmNurbsCurveTools, IID_VekIOzmNurbsCurveTools,
                        VekNurbsCurveTools, VekIOzmGeoOperatorImpl>> {
 public:
  using VekNurbsCurveToolsForwards::VekNurbsCurveToolsForwards;
};

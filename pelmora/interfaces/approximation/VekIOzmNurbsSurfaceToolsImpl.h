/*
 * Takes its surface calls from VekNurbsSurfaceToolsForwards and its record from VekForwarding, so
 * the class just names interface, identifier, operator and parent.
 */
#pragma once

#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmNurbsSurfaceTools.h"
#include "VekIPGMNurbsSurfaceToolsImpl.h"

class VekIOzmNurbsSurfaceToolsImpl
    : public VekNurbsSurfaceToolsForwards<
          VekForwarding<VekIOzmNurbsSurfaceToolsImpl, VekIOzmNurbsSurfaceTools, IID_VekIOzmNurbsSurfaceTools,
                        VekNurbsSurfaceTools, VekIOzmGeoOperatorImpl>> {
 public:
  using VekNurbsSurfaceToolsForwards::VekNurbsSurfaceToolsForwards;
};

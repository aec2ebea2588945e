#pragma once

#include "VekConnectCx2.h"

// Blends three supports: surfaces, and behind them curves.
class VekConnectThreeCx2 : public VekConnectCx2 {
 public:
  VekConnectThreeCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectSupport* supports,
                     VekIPGMConnectTool* tool);
  ~VekConnectThreeCx2() override;
  const VekString* GetOperatorId() override;
};

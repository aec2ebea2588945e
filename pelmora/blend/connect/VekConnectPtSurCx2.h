#pragma once

#include "VekConnectCx2.h"

// Blends a point and a surface.
class VekConnectPtSurCx2 : public VekConnectCx2 {
 public:
  // The side gives on which side of the surface the blend lies: +1 where the normal points to.
  VekConnectPtSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPoint* point,
                     VekSurface* surface, int side, VekIPGMConnectTool* tool);
  ~VekConnectPtSurCx2() override;
  const VekString* GetOperatorId() override;
};

#pragma once

#include "PelmoraExport.h"

class VekConnectTool;
class VekCrvLimits;
class VekGeoFactory;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// For developers: runs single steps of operators and shows what they find.
class PELMORA_EXPORT GeoOpDebugDummy {
 public:
  explicit GeoOpDebugDummy(VekGeoFactory* factory) : factory_(factory) {}
  VekGeoFactory* GetFactory() const { return factory_; }

  // Searches places where a fillet of constant radius can start with a contact on the p-curve, which lies on
  // `curveSurface`. Shows each as two points, with a line between them unless they coincide.
  static void SolveConstantFilletInit(VekSurface* surface, const VekSurLimits& limits, int side,
                                      VekSurface* curveSurface, VekPCurve* curve, const VekCrvLimits& curveLimits,
                                      int curveSide, VekConnectTool* tool, VekSoftwareConfiguration* configuration);

 private:
  VekGeoFactory* factory_;
};

#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekSoftwareConfiguration;

// What callers of blends do for them around the topology.
class PELMORA_EXPORT VekTopologyCallBacks : public VekOzmVirtual {
 public:
  // Blends the corner of coplanar limited curves; the result is appended.
  virtual void ComputePlanarFillet(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits,
                                   const short* orientations, double angle, double resolution,
                                   VekListPtrVekCurve& result) = 0;
};

// create != 0: makes an object that rounds the corner of two segments by one quintic p-NURBS, curvature-continuous with
// both and leaving each at half its length; parallel segments give nothing. 0: deletes `toRemove` and clears it.
PELMORA_EXPORT VekTopologyCallBacks* CreateOrRemoveDebugAutomaticVekTopologyCallBacks(VekTopologyCallBacks*& toRemove,
                                                                                      int create);

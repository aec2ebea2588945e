#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekSoftwareConfiguration;

// What callers of blends implement for the topology around them.
class PELMORA_EXPORT VekTopologyCallBacks : public VekOzmVirtual {
 public:
  // Blends the corner of coplanar limited curves; the result is appended.
  virtual void ComputePlanarFillet(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits,
                                   const short* orientations, double angle, double resolution,
                                   VekListPtrVekCurve& result) = 0;
};

// Makes an object that rounds the corner of two segments by one quintic p-NURBS, curvature-continuous with both and
// leaving each at half its length; nothing for parallel ones. `create` 0: deletes `toRemove` and sets it to null.
PELMORA_EXPORT VekTopologyCallBacks* CreateOrRemoveDebugAutomaticVekTopologyCallBacks(VekTopologyCallBacks*& toRemove,
                                                                                      int create);

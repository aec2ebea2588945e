#pragma once

#include "PelmoraExport.h"
#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekSurLimits.h"

class VekGeometryPack;
class VekGeoQBRScaleManager;
class VekOzmStream;
class VekPCurve;

// A boundary of a support across which the model continues smoothly, so that the blend can continue, too. It can be
// copied, and borrows the curves.
class PELMORA_EXPORT VekConnectSmoothBoundaryData {
 public:
  // Empty limits stand for those of the curve. `neighbour`: the same boundary on the next surface, or null.
  VekConnectSmoothBoundaryData(int support, VekPCurve* boundary, const VekCrvLimits& limits, short orientation,
                               VekPCurve* neighbour, const VekCrvLimits& neighbourLimits,
                               const VekSurLimits& surfaceLimits);
  VekCrvLimits GetLimits() const;

  // The curves are not written to the stream, but added to the pack, in the order of the calls.
  void AddGeometry(VekGeometryPack& pack) const;
  void Stream(VekOzmStream& stream) const;
  // The caller owns it. Null when a curve is missing.
  static VekConnectSmoothBoundaryData* Unstream(VekOzmStream& stream, VekGeometryPack& pack,
                                                VekGeoQBRScaleManager* manager);

  int support;  // from 0
  VekPCurve* boundary;
  VekCrvLimits limits;
  // 1: the material of the support lies on the right of the boundary, in the parameter plane.
  short orientation;
  VekPCurve* neighbour;
  VekCrvLimits neighbourLimits;
  VekSurLimits surfaceLimits;  // of the neighbour's surface
};

using VekListPtrVekConnectSmoothBoundaryData = VekListPtr<VekConnectSmoothBoundaryData>;

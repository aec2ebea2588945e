#pragma once

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekConnectCx2;
class VekCurve;
class VekGeometry;
class VekOzmStream;
class VekPoint;
class VekSurface;

// One support of a blend, with the side on which the blend lies and the part that it may use. A copy shares the
// geometry, which is borrowed: one of the three pointers is set.
class VekConnectSupport : public VekOzmVirtual {
 public:
  enum Kind : unsigned { kPoint = 0, kCurve = 1, kSurface = 2 };  // as in records

  unsigned kind = kPoint;
  VekSurface* surface = nullptr;
  VekCurve* curve = nullptr;
  VekPoint* point = nullptr;
  int orientation = 1;
  int marked = 0;  // the blend may run on beyond the limits

  // Where blends are marched; without them the geometry's own limits.
  int hasLimits = 0;
  VekSurLimits surLimits;
  VekCrvLimits crvLimits;
  // What the caller really needs; without them the limits above.
  int hasMaxLimits = 0;
  VekSurLimits maxSurLimits;
  VekCrvLimits maxCrvLimits;

  void SetSurface(VekSurface* support, int side) { kind = kSurface, surface = support, orientation = side; }
  VekSurLimits GetSurLimits() const;
  // For jobs of other processes: the geometry travels apart, in the list.
  void Write(VekListPtrVekGeometry& objects, VekOzmStream& stream) const;
  bool Read(VekGeometry* geometry, VekOzmStream& stream);  // false when the geometry is of another kind

  VekSurLimits GetMaxSurLimits() const { return hasMaxLimits ? maxSurLimits : GetSurLimits(); }
};

#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekConnectCx2;
struct VekConnectEdge;
class VekCurve;
class VekGeoQBRScaleManager;
class VekGeometry;
class VekGeometryPack;
class VekOzmOutput;
class VekOzmStream;
class VekMeantShape;
class VekPCurve;
class VekPoint;
class VekSurface;

// One support of a blend, with the side on which the blend lies and the part that it may use. A copy shares the
// geometry, which is borrowed: one of the three pointers is set.
class VekConnectSupport : public VekOzmVirtual {
 public:
  enum Kind : unsigned { kPoint = 0, kCurve = 1, kSurface = 2 };  // as in records

  unsigned kind = kPoint;
  VekSurface* surface = nullptr;
  std::shared_ptr<const VekMeantShape> meant;  // the exact shape of an imported surface, which the blend touches
  VekCurve* curve = nullptr;
  VekPoint* point = nullptr;
  // Of a curve that holds the blend, which leaves a face smoothly there: the curve on that face, whose side
  // `orientation` gives.
  VekPCurve* onFace = nullptr;
  // Of an edge: the curves on the faces beside it, with the senses of these. Null where there is no face.
  struct Face {
    VekPCurve* curve = nullptr;
    int sense = 1;
  } faces[2];
  void SetFaces(const VekConnectEdge& edge);
  int orientation = 1;
  // Not 0: the blend may run on beyond the limits; but not where a curve has such an end.
  enum Mark { kMarked = 1, kFixedStart = 2, kFixedEnd = 4 };
  int marked = 0;

  // Where blends are marched; without them the geometry's own limits.
  int hasLimits = 0;
  VekSurLimits surLimits;
  VekCrvLimits crvLimits;
  // The part that the caller really needs; without these, the limits above.
  int hasMaxLimits = 0;
  VekSurLimits maxSurLimits;
  VekCrvLimits maxCrvLimits;

  void SetSurface(VekSurface* support, int side) { kind = kSurface, surface = support, orientation = side; }
  VekSurLimits GetSurLimits() const;
  VekCrvLimits GetCrvLimits() const;
  VekSurLimits GetMaxSurLimits() const { return hasMaxLimits ? maxSurLimits : GetSurLimits(); }
  VekCrvLimits GetMaxCrvLimits() const { return hasMaxLimits ? maxCrvLimits : GetCrvLimits(); }
  VekGeometry* GetGeometry() const;
  // Whether both are parts of one surface, or of copies of it, that have a region in common. With `onlyWhole`, copies
  // must have all in common.
  bool Overlaps(const VekConnectSupport& other, bool onlyWhole = false) const;

  // Finds what two surfaces were meant to be, or removes it.
  static void FindMeantShapes(VekConnectSupport* pair);

  // Records. What the support is and how it lies comes first; its geometry is written separately, with the limits in a
  // pack.
  void WriteHeader(VekOzmStream& stream) const;
  bool ReadHeader(VekOzmStream& stream);  // false when there is no such support
  void AddToGeometryPack(VekGeometryPack& pack) const;
  // False when the geometry is of another kind. `isHeld`: the blend is held by this support.
  bool ReadFromGeometryPack(VekGeometryPack& pack, bool isHeld);
  // The maximal limits, when they were given. The manager, which may be null, is that of the replay's scale.
  void WriteLimits(VekOzmStream& stream) const;
  void ReadLimits(VekOzmStream& stream, VekGeoQBRScaleManager* scale);
  // For jobs of other processes: header and both limits in the stream, the geometry in the list.
  void Write(VekListPtrVekGeometry& objects, VekOzmStream& stream) const;
  bool Read(VekGeometry* geometry, VekOzmStream& stream);  // false when the geometry is of another kind
  void Dump(VekOzmOutput& out) const;

 private:
  bool hasFace_[2] = {false, false};  // as the header said that was read last
};

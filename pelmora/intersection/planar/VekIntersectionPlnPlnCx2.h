#pragma once

#include <vector>

#include "VekLimitedPlanes.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

// The intersection of two planes, without a search: a point, a segment, or the region in which they coincide.
//
// Starting points cut the segment; the signs of the starting points decide which pieces remain. With the borders of
// both planes to reach, the segment ends where its line leaves the last of them.
class VekIntersectionPlnPlnCx2 : public VekIntersectionSurSurGen {
 public:
  VekIntersectionPlnPlnCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                           VekSurface* second);  // both must be planes
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetSurface(VekSurface* second) override;  // InvalidArgument unless it is a plane
  // A sign for every point; without signs they are unknown, and both pieces beside a point remain.
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override;
  int GetUnstableWarning() override { return 0; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  using VekIntersectionSurSurGen::DumpOutput;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0 when the planes are apart, else 1
  uchar IsSurSurGenOperator() override { return 0; }

 private:
  using Place = VekLimitedPlanes::Place;
  struct Start {
    Place place;
    VekIntersectionSign sign;
  };
  int Solve();
  void StoreSegment(const Place& start, const Place& end, int startIndex, int endIndex);
  void StoreRegion(const std::vector<Place>& corners);
  void StorePieces(const VekLimitedPlanes& planes, const std::vector<Place>& ends);

  std::vector<Start> starts_;
};

#pragma once

#include <vector>

#include "VekGeometryUse.h"
#include "VekPoint.h"

// One point that stands for several confused ones, each on its own carrier. Its place is that of the first.
class PELMORA_EXPORT VekMacroPoint : public VekPoint {
 public:
  static constexpr unsigned kType = 0x4200003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPoint::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekMacroPoint"; }
  VekMacroPoint(VekGeoFactory* holder, VekPoint* const* points, int count);

  VekPoint* GetNextPoint(const VekPoint* previous) const;  // the first for null; null after the last
  void AddPoint(VekPoint* point);
  void GetCoord(VekMathPoint& point) const override;
  int GetSurParam(const VekSurface* surface, VekSurParam& param) const override;  // of the point on that surface
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  std::vector<VekGeometryUse<VekPoint>> points_;
};

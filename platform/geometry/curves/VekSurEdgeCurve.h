/*
 * Adds to an edge curve one optional surface, kept in a VekGeometryUse and handed out as a plain
 * pointer that is null when none was designated.
 */
#pragma once

#include "VekEdgeCurve.h"

// An edge curve that designates one of the surfaces it lies on.
class PELMORA_EXPORT VekSurEdgeCurve : public VekEdgeCurve {
 public:
  static constexpr unsigned kType = 0x3440004;
  // Compares the own number first and passes others up, so a test for a base kind succeeds too.
  int IsATypeOf(unsigned type) const override { return type == kType || VekEdgeCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSurEdgeCurve"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekSurEdgeCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap,
                  VekSurface* designated = nullptr);

  VekSurface* GetDesignatedSurface() const { return designated_; }
  void SetDesignatedSurface(VekSurface* surface);
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  VekGeometryUse<VekSurface> designated_;
};

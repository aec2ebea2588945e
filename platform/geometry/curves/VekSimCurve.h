/*
 * Gives VekEdgeCurve a type number, a name and a reader of its own, and adds no data.
 */
#pragma once

#include "VekEdgeCurve.h"

// One curve as an edge curve, or curves of like parametrisation.
class PELMORA_EXPORT VekSimCurve : public VekEdgeCurve {
 public:
  static constexpr unsigned kType = 0x3430004;
  // Asks the base after its own number, so a test for a base type succeeds too.
  int IsATypeOf(unsigned type) const override { return type == kType || VekEdgeCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSimCurve"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekSimCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap);
  VekSimCurve(VekGeoFactory* holder, VekCurve* only);
};

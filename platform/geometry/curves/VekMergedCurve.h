/*
 * An edge curve with a type number and name of its own; a type test that does not match kType goes
 * on to VekEdgeCurve, so the curve also passes for its base.
 */
#pragma once

#include "VekEdgeCurve.h"

// Curves confused within a gap.
class PELMORA_EXPORT VekMergedCurve : public VekEdgeCurve {
 public:
  static constexpr unsigned kType = 0x3420004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekEdgeCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekMergedCurve"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekMergedCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap);
  VekMergedCurve(VekGeoFactory* holder, VekCurve* only);  // to be completed by MergeCurve
};

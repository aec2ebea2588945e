#pragma once

#include "VekEdgeCurve.h"

// The intersection of two surfaces, as a p-curve on each. The p-curve on the first surface is the reference unless
// created otherwise. Two p-splines made by one march have the same nodes, parameters and arcs: their mapping is the
// identity.
class PELMORA_EXPORT VekIntCurve : public VekEdgeCurve {
 public:
  static constexpr unsigned kType = 0x3410004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekEdgeCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekIntCurve"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekIntCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap);

  VekPCurve* GetOtherPCurve(const VekPCurve* member) const;  // null when it is no member
  // The marched points: a row (t, u1, v1, u2, v2) for each node of the reference p-curve inside the limits.
  void GetMarchedParams(VekMathSetOfPointsND& rows) const;
};

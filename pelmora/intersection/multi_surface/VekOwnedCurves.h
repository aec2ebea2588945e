/*
 * Keeps provisional curves until their fate is decided: those still in the list when the object
 * dies are removed from the factory, those taken by Release survive.
 */
#pragma once

#include <utility>
#include <vector>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"

// Curves that leave their factory with this object, edge curves with the curves that they stand for.
class VekOwnedCurves {
 public:
  VekOwnedCurves(VekGeoFactory* factory, std::vector<VekCurve*> curves) : list(std::move(curves)), factory_(factory) {}
  // Two copies would remove the same curves twice.
  VekOwnedCurves(const VekOwnedCurves&) = delete;
  ~VekOwnedCurves() {
    for (VekCurve* curve : list) Remove(curve);
  }
  std::vector<VekCurve*> Release() { return std::exchange(list, {}); }

  std::vector<VekCurve*> list;

 private:
  // The members are collected first, because they are reached through the edge curve, which is
  // removed before them.
  void Remove(VekCurve* curve) {
    if (!factory_ || !curve) return;
    std::vector<VekCurve*> members;
    if (curve->IsATypeOf(VekEdgeCurve::kType)) {
      const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
      for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
        members.push_back(member);
    }
    factory_->Remove(curve);
    for (VekCurve* member : members) factory_->Remove(member);
  }

  VekGeoFactory* const factory_;
};

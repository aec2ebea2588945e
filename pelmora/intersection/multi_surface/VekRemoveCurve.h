#pragma once

#include <vector>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"

// Removes a curve from its factory, an edge curve with the curves that it stands for.
inline void VekRemoveCurve(VekGeoFactory* factory, VekCurve* curve) {
  if (!factory || !curve) return;
  std::vector<VekCurve*> members;
  if (curve->IsATypeOf(VekEdgeCurve::kType)) {
    const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
    for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
      members.push_back(member);
  }
  factory->Remove(curve);
  for (VekCurve* member : members) factory->Remove(member);
}

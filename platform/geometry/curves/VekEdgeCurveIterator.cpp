/*
 * Gathers the curves of an edge curve into a list on the first Next and then hands them out one by
 * one. The setters and Reset only mark that list as stale, so a changed filter takes effect at the
 * following Next, which starts from the beginning again.
 */
#include "VekEdgeCurveIterator.h"

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"

VekEdgeCurveIterator::VekEdgeCurveIterator(const VekEdgeCurve* edgeCurve) : edgeCurve_(edgeCurve) {
  if (!edgeCurve) VekOzmnull();
}

void VekEdgeCurveIterator::Collect(const VekEdgeCurve* edgeCurve) {
  for (VekCurve* curve = edgeCurve->GetNextCurve(nullptr); curve; curve = edgeCurve->GetNextCurve(curve)) {
    const auto* nested = leafScan_ ? dynamic_cast<const VekEdgeCurve*>(curve) : nullptr;
    if (nested) {
      Collect(nested);
      continue;
    }
    if (type_ && !curve->IsATypeOf(type_)) continue;
    if (surface_) {
      const auto* onSurface = dynamic_cast<const VekPCurve*>(curve);
      if (!onSurface || onSurface->GetSurface() != surface_) continue;
    }
    // The list is shared by all levels of Collect, so without repetitions a curve met again in a
    // nested edge curve is dropped as well.
    if (repetitions_ || std::find(curves_.begin(), curves_.end(), curve) == curves_.end()) curves_.push_back(curve);
  }
}

VekCurve* VekEdgeCurveIterator::Next() {
  if (next_ < 0) {
    curves_.clear();
    if (edgeCurve_) Collect(edgeCurve_);
    next_ = 0;
  }
  return next_ < static_cast<int>(curves_.size()) ? curves_[next_++] : nullptr;
}

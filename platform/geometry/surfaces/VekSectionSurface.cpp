/*
 * Keeps a surface's patch axis and maximal limits in step with its table of sections, which can be
 * exchanged while others read it.
 */
#include "VekSectionSurface.h"

#include "VekSectionTable.h"

VekSectionSurface::VekSectionSurface(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table)
    : VekSurface(holder) {
  Adopt(std::move(table));
  SetCurrentLimits(maxLimits_);
}

// Uses `table` before the swap, because afterwards it holds the former table. That one is handed
// to Retire and not dropped here, since a reader may have loaded its pointer before the store.
void VekSectionSurface::Adopt(std::shared_ptr<const VekSectionTable> table) {
  table_.store(table.get(), std::memory_order_release);
  ownReference_.SetAxes(&table->axis, nullptr);
  maxLimits_.SetExtremities(table->params.front(), maxLimits_.GetLow().GetParamV(), table->params.back(),
                            maxLimits_.GetHigh().GetParamV(), reference_);
  owned_.swap(table);
  if (table) Retire(std::move(table));
}

void VekSectionSurface::ReplaceTable(std::shared_ptr<const VekSectionTable> table) {
  // Copied first, as Adopt overwrites the limits.
  const VekSurLimits former = maxLimits_;
  Adopt(std::move(table));
  DefinitionChanged(former);
}

void VekSectionSurface::SetMaxRangeV(double low, double high) {
  const VekSurLimits former = maxLimits_;
  maxLimits_.SetExtremities(former.GetLow().GetParamU(), low, former.GetHigh().GetParamU(), high, reference_);
  DefinitionChanged(former);
}

const VekKnotVector* VekSectionSurface::GetKnotVectorU() const { return &GetTable().knots; }
int VekSectionSurface::GetNumberOfSections() const { return GetTable().GetNumberOfRows(); }

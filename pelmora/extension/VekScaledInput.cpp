/*
 * Reads recorded geometry, replaces it by its scaled counterparts if a scale is kept, and later
 * passes that scale to the operator.
 */
#include "VekScaledInput.h"

#include <algorithm>

#include "VekGeometry.h"
#include "VekOzmOperator.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekUnicodeString.h"

VekScaledInput::VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName, int count)
    : all(count) {
  stream.ReadGeometryZ9(all.data(), count, label);
  // `count` must be at least 1, as all[0] is read even when no null is found.
  if (std::find(all.begin(), all.end(), nullptr) != all.end() || !all[0]->GetFactory()) {
    VekOzmnull();
    return;
  }
  factory = all[0]->GetFactory();
  auto* manager = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(manager, VekUnicodeString(operatorName));
  if (manager) scale.reset(VekGeoQBRScaleManager::KeepForReplay(manager, factory));
  if (scale)
    for (VekGeometry*& one : all) one = scale->GetScaledGeometry(one);
  geometry = all[0];
}

VekOzmOperator* VekScaledInput::HandOver(std::unique_ptr<VekOzmOperator> op) {
  // This empties `scale`, so GetRatio() gives 1 from here on; read the ratio before.
  VekGeoQBRScaleManager::SetScaleManager(op.get(), scale.release());
  return op.release();
}

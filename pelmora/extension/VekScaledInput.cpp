#include "VekScaledInput.h"

#include "VekGeometry.h"
#include "VekOzmOperator.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekUnicodeString.h"

VekScaledInput::VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName) {
  stream.ReadGeometryZ9(&geometry, 1, label);
  if (!geometry || !geometry->GetFactory()) {
    geometry = nullptr;
    VekOzmnull();
    return;
  }
  factory = geometry->GetFactory();
  auto* manager = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(manager, VekUnicodeString(operatorName));
  if (manager) scale.reset(VekGeoQBRScaleManager::KeepForReplay(manager, factory));
  if (scale) geometry = scale->GetScaledGeometry(geometry);
}

VekOzmOperator* VekScaledInput::HandOver(std::unique_ptr<VekOzmOperator> op) {
  VekGeoQBRScaleManager::SetScaleManager(op.get(), scale.release());
  return op.release();
}

#include "VekScaledInput.h"

#include <algorithm>

#include "VekGeometry.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekUnicodeString.h"

VekScaledInput::VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName, int count,
                               int optional)
    : all(count) {
  stream.ReadGeometryZ9(all.data(), count, label);
  if (count <= optional || std::find(all.begin() + optional, all.end(), nullptr) != all.end() ||
      !all[optional]->GetFactory()) {
    VekOzmnull();
    return;
  }
  factory = all[optional]->GetFactory();
  auto* manager = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(manager, VekUnicodeString(operatorName));
  if (manager) scale.reset(VekGeoQBRScaleManager::KeepForReplay(manager, factory));
  if (scale)
    for (VekGeometry*& one : all) one = VekGeoQBRScaleManager::GetScaledObject(scale.get(), one);
  geometry = all[optional];
}

/*
 * Both constructors end in Scale, which takes the factory from the first required object and
 * replaces the list by objects at the replay's scale; after a reported fault they skip it, so
 * factory, scale and geometry stay null.
 */
#include "VekScaledInput.h"

#include <algorithm>
#include <utility>

#include "VekGeometry.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "VekUnicodeString.h"

VekScaledInput::VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName, int count,
                               int optional)
    : all(count) {
  stream.ReadGeometryZ9(all.data(), count, label);
  // The order matters: count is tested before all[optional] is read, and nulls are ruled out
  // before its factory is asked for.
  if (VekReportIf(count <= optional || std::find(all.begin() + optional, all.end(), nullptr) != all.end() ||
                  !all[optional]->GetFactory()))
    return;
  Scale(operatorName, optional);
}

VekScaledInput::VekScaledInput(std::vector<VekGeometry*> read, const char* operatorName) : all(std::move(read)) {
  if (VekReportIf(all.empty() || !all[0] || !all[0]->GetFactory())) return;
  Scale(operatorName, 0);
}

void VekScaledInput::Scale(const char* operatorName, int first) {
  factory = all[first]->GetFactory();
  auto* manager = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(manager, VekUnicodeString(operatorName));
  if (manager) scale.reset(VekGeoQBRScaleManager::KeepForReplay(manager, factory));
  if (scale)
    for (VekGeometry*& one : all) one = VekGeoQBRScaleManager::GetScaledObject(scale.get(), one);
  // Taken after the loop, so that it is the scaled object.
  geometry = all[first];
}

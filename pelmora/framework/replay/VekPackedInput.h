#pragma once

#include "VekScaledInput.h"
#include "pelmora/framework/VekGeometryPack.h"

// The same for an operator whose geometry was recorded as a pack. Without geometry there is no factory.
struct VekPackedInput : VekReplayedInput {
  VekSoftwareConfiguration* configuration;
  VekGeometryPack pack;

  VekPackedInput(VekOzmStream& stream, VekSoftwareConfiguration* used) : configuration(used), pack(used, nullptr) {
    pack.UnStream(stream, VekGeometryPack::XScaleInput);
    factory = pack.GetFactory();
    scale.reset(VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory));
  }
};

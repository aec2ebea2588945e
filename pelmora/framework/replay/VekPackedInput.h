#pragma once

#include "VekScaledInput.h"
#include "pelmora/framework/VekGeometryPack.h"

// The geometry of a recorded operator that was written as a pack, read back at the scale of the replay. Without any
// there is no factory.
struct VekPackedInput : VekReplayedInput {
  VekSoftwareConfiguration* configuration;
  VekGeometryPack pack;

  VekPackedInput(VekOzmStream& stream, VekSoftwareConfiguration* used) : configuration(used), pack(used, nullptr) {
    pack.UnStream(stream, VekGeometryPack::XScaleInput);
    factory = pack.GetFactory();
    scale.reset(VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory));
  }
};

#pragma once

#include <memory>
#include <vector>

#include "pelmora/framework/VekGeoQBRScaleManager.h"

class VekGeoFactory;
class VekGeometry;
class VekOzmStream;

// Where a recorded operator works when it is read back.
struct VekReplayedInput {
  VekGeoFactory* factory = nullptr;
  std::unique_ptr<VekGeoQBRScaleManager> scale;  // null when nothing is scaled

  double GetRatio() const { return scale ? scale->GetScaleRatio() : 1; }
  template <class Operator>
  Operator* HandOver(std::unique_ptr<Operator> op) {  // the operator then owns the scale
    VekGeoQBRScaleManager::SetScaleManager(op.get(), scale.release());
    return op.release();
  }
};

// The geometry that a recorded operator works on, read back at the scale of the replay.
struct VekScaledInput : VekReplayedInput {
  std::vector<VekGeometry*> all;
  VekGeometry* geometry = nullptr;  // the first that must be there; null, after a null fault, when one is missing

  // The first `optional` ones may be missing.
  VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName, int count = 1, int optional = 0);
  // For geometry that was read already. Any may be missing but the first.
  VekScaledInput(std::vector<VekGeometry*> read, const char* operatorName);

 private:
  void Scale(const char* operatorName, int first);
};

#pragma once

#include <memory>
#include <vector>

#include "pelmora/framework/VekGeoQBRScaleManager.h"

class VekGeoFactory;
class VekGeometry;
class VekOzmOperator;
class VekOzmStream;

// The geometry that a recorded operator works on, read back at the scale of the replay.
struct VekScaledInput {
  std::vector<VekGeometry*> all;
  VekGeometry* geometry = nullptr;  // the first; null, after a null fault, when one is missing
  VekGeoFactory* factory = nullptr;
  std::unique_ptr<VekGeoQBRScaleManager> scale;  // null when nothing is scaled

  VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName, int count = 1);
  double GetRatio() const { return scale ? scale->GetScaleRatio() : 1; }
  VekOzmOperator* HandOver(std::unique_ptr<VekOzmOperator> op);  // the operator then owns the scale
};

#pragma once

#include <memory>

#include "pelmora/framework/VekGeoQBRScaleManager.h"

class VekGeoFactory;
class VekGeometry;
class VekOzmOperator;
class VekOzmStream;

// The one piece of geometry that a recorded operator changes, read back at the scale of the replay.
struct VekScaledInput {
  VekGeometry* geometry = nullptr;  // null, after a null fault, when the record holds none
  VekGeoFactory* factory = nullptr;
  std::unique_ptr<VekGeoQBRScaleManager> scale;  // null when nothing is scaled

  VekScaledInput(VekOzmStream& stream, const char* label, const char* operatorName);
  double GetRatio() const { return scale ? scale->GetScaleRatio() : 1; }
  VekOzmOperator* HandOver(std::unique_ptr<VekOzmOperator> op);  // the operator then owns the scale
};

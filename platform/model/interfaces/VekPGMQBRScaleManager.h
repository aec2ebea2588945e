#pragma once

#include "VekOzmVirtual.h"

class VekError;
class VekGeoFactory;
class VekGeometry;
class VekTransfoManager;

// Replays at the scale set by the debugging switch "OzmScaleValue", when it differs from the recorded one: copies a
// whole container, with the same tags, multiplying coordinates, lengths and all parameters by the ratio of the
// scales.
class PELMORA_EXPORT VekPGMQBRScaleManager : public VekOzmVirtual {
 public:
  virtual void SetFactory(VekGeoFactory* factory) = 0;
  virtual int ApplyScale(VekError*& error) = 0;         // 0 only when a scaled container exists but is incomplete
  virtual VekGeoFactory* GetScaledFactory() const = 0;  // null when nothing is to be scaled; the caller closes it
  virtual double GetScaleRatio() const = 0;             // wanted / recorded scale; 1 when not scaled
  virtual VekGeometry* GetScaledObject(const VekGeometry* object) const = 0;
  virtual VekTransfoManager* GetTransfoManager() const = 0;
};
PELMORA_EXPORT VekPGMQBRScaleManager* VekPGMCreateQBRScaleManager();  // the caller deletes it

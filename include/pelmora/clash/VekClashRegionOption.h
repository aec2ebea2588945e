#pragma once

#include <cstring>

#include "VekPooled.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;

// Selects what is computed for each clash region besides its outline. An option is active until it is switched off.
class PELMORA_EXPORT VekClashRegionOption : public VekPooled {
 public:
  virtual ~VekClashRegionOption();
  virtual VekClashRegionOption& operator=(const VekClashRegionOption& other);  // from another kind: only the switch

  void Activate() { isActive_ = true; }
  void Desactivate() { isActive_ = false; }
  bool IsOptionActivate() const { return isActive_; }

  virtual const char* GetType() const;
  virtual bool IsATypeOf(const char* name) const;
  virtual void Dump(VekOzmOutput& out) const;
  virtual void Stream(VekOzmStream& stream) const;
  virtual void UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale);  // lengths are brought to the scale
  virtual void ScaleOption(const VekGeoQBRScaleManager* scale) = 0;

 protected:
  VekClashRegionOption() = default;
  VekClashRegionOption(const VekClashRegionOption&) = default;

 private:
  bool isActive_ = true;
};

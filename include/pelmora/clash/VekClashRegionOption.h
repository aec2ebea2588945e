#pragma once

#include <cstring>

#include "VekPooled.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;

// Selects what is computed of clash regions besides their outlines. Active unless switched off.
class PELMORA_EXPORT VekClashRegionOption : public VekPooled {
 public:
  virtual ~VekClashRegionOption();
  virtual VekClashRegionOption& operator=(const VekClashRegionOption& other);  // of another kind: the switch alone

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

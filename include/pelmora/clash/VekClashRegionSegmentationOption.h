#pragma once

#include "pelmora/clash/VekClashRegionOption.h"

// Asks for the outline of one body of each region, the master, in short segments, with the distance of each to the
// other body. A segment lies no farther from the outline than the sagitta, and is no longer than a given part of the
// outline. 0 removes either limit.
class PELMORA_EXPORT VekClashRegionSegmentationOption : public VekClashRegionOption {
 public:
  explicit VekClashRegionSegmentationOption(double sagitta = 0.03, double maxRelativeLength = 0.3)
      : sagitta_(sagitta), maxRelativeLength_(maxRelativeLength) {}
  VekClashRegionSegmentationOption(const VekClashRegionSegmentationOption&) = default;
  VekClashRegionOption& operator=(const VekClashRegionOption& other) override;
  VekClashRegionSegmentationOption& operator=(const VekClashRegionSegmentationOption& other);

  void SetSagitta(double length) { sagitta_ = length; }
  double GetSagitta() const { return sagitta_; }
  void SetMaxRelativeLength(double part) { maxRelativeLength_ = part; }
  double GetMaxRelativeLength() const { return maxRelativeLength_; }

  const char* GetType() const override;
  bool IsATypeOf(const char* name) const override;
  void Dump(VekOzmOutput& out) const override;
  void Stream(VekOzmStream& stream) const override;
  void UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale) override;
  void ScaleOption(const VekGeoQBRScaleManager* scale) override;

 private:
  double sagitta_, maxRelativeLength_;
};

#pragma once

#include "pelmora/clash/VekClashRegionOption.h"

// Asks how deep bodies overlap in each region. With a largest depth the analysis stops at the first region that reaches
// it.
class PELMORA_EXPORT VekClashRegionPenetrationOption : public VekClashRegionOption {
 public:
  explicit VekClashRegionPenetrationOption(double maxDepth = 0) : maxDepth_(maxDepth) {}  // 0: no limit
  VekClashRegionPenetrationOption(const VekClashRegionPenetrationOption&) = default;
  VekClashRegionOption& operator=(const VekClashRegionOption& other) override;
  VekClashRegionPenetrationOption& operator=(const VekClashRegionPenetrationOption& other);

  bool HasMaxDepth() const { return maxDepth_ > 0; }
  void SetMaxDepth(double depth) { maxDepth_ = depth; }
  double GetMaxDepth() const { return maxDepth_; }
  void RemoveMaxDepth() { maxDepth_ = 0; }

  const char* GetType() const override;
  bool IsATypeOf(const char* name) const override;
  void Dump(VekOzmOutput& out) const override;
  void Stream(VekOzmStream& stream) const override;
  void UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale) override;
  void ScaleOption(const VekGeoQBRScaleManager* scale) override;

 private:
  double maxDepth_;
};

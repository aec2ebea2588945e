#pragma once

#include "VekMapX.h"

// One mapping after another. Owns both. Compositions of compositions are evaluated one inside the other: more than
// kMostLevels of them are refused.
class PELMORA_EXPORT VekComposedMapX : public VekMapX {
 public:
  VekComposedMapX(std::unique_ptr<VekMapX> first, std::unique_ptr<VekMapX> second);
  VekComposedMapX(const VekComposedMapX& other);
  static constexpr int kMostLevels = 500;
  int GetMapType() const override { return VekMapXComposition; }
  const char* IsA() const override { return "VekComposedMapX"; }
  VekMapX* Duplicate() const override;
  bool IsBetween(const VekCurve* a, const VekCurve* b) const override;

 protected:
  Value Map(double t, int order) const override;
  double MapBack(double w) const override;
  void WriteData(VekGeometryWriter& out) const override;

 private:
  std::unique_ptr<VekMapX> first_, second_;
  int levels_;
};

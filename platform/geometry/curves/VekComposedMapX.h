#pragma once

#include "VekMapX.h"

// One mapping after another. Owns both.
class PELMORA_EXPORT VekComposedMapX : public VekMapX {
 public:
  VekComposedMapX(std::unique_ptr<VekMapX> first, std::unique_ptr<VekMapX> second);
  VekComposedMapX(const VekComposedMapX& other);
  int GetMapType() const override { return VekMapXComposition; }
  const char* IsA() const override { return "VekComposedMapX"; }
  VekMapX* Duplicate() const override;

 protected:
  Value Map(double t, int order) const override;
  double MapBack(double w) const override;
  void WriteData(VekGeometryWriter& out) const override;

 private:
  std::unique_ptr<VekMapX> first_, second_;
};

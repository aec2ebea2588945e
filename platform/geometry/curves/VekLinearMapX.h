#pragma once

#include "VekMapX.h"

// w = scale * t + shift, through the ends of the two limits: low to low, or low to high when reversed.
class PELMORA_EXPORT VekLinearMapX : public VekMapX {
 public:
  VekLinearMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap,
                int reversed = 0);
  int GetMapType() const override { return VekMapXLinear; }
  const char* IsA() const override { return "VekLinearMapX"; }
  void GetCoef(double& scale, double& shift) const;  // as it stands now, inverted or not
  VekMapX* Duplicate() const override;

 protected:
  Value Map(double t, int order) const override;
  double MapBack(double w) const override;
  void WriteData(VekGeometryWriter& out) const override;

 private:
  friend class VekMapX;
  double scale_, shift_;  // in the sense in which it was made
};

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
  void Write(VekGeometryWriter& out) const override;

 protected:
  void Map(double t, double* w, double* dw, double* d2w) const override;
  double MapBack(double w) const override;

 private:
  double scale_, shift_;
};

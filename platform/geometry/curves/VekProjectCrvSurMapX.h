#pragma once

#include <vector>

#include "VekMapX.h"
#include "VekMathVector.h"

class VekPCurve;
class VekSoftwareConfiguration;

// A curve and its projection onto a surface, given as a p-curve there: between the given pairs the parameter whose
// point on the p-curve is the foot of the curve's point. The pairs themselves are kept exactly.
class PELMORA_EXPORT VekProjectCrvSurMapX : public VekMapX {
 public:
  // n pairs of parameters, global; maxDistance bounds the distance of a curve point to its foot.
  VekProjectCrvSurMapX(const VekCurve* curve, const VekCrvLimits& onCurve, const VekPCurve* projection,
                       const VekCrvLimits& onProjection, double maxDistance, int n, const double* curveParams,
                       const double* projectionParams, int mode, VekSoftwareConfiguration* configuration);
  VekProjectCrvSurMapX(const VekProjectCrvSurMapX&) = default;
  int GetMapType() const override { return VekMapXProjection; }
  const char* IsA() const override { return "VekProjectCrvSurMapX"; }
  VekMapX* Duplicate() const override;

 protected:
  Value Map(double t, int order) const override;
  void GetDataRange(double& low, double& high) const override;
  void WriteData(VekGeometryWriter& out) const override;
  // Along a direction instead of the nearest point; null for the nearest.
  VekProjectCrvSurMapX(const VekCurve* curve, const VekCrvLimits& onCurve, const VekPCurve* projection,
                       const VekCrvLimits& onProjection, const VekMathVector* direction, double maxDistance, int n,
                       const double* curveParams, const double* projectionParams, int mode);

 private:
  friend class VekMapX;
  struct Pair {
    double t, w;
  };
  bool alongDirection_ = false;
  VekMathVector direction_;  // of unit length
  double maxDistance_;
  int mode_;
  std::vector<Pair> pairs_;  // t strictly increasing, at least two
};

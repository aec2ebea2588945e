#pragma once

#include <vector>

#include "VekIsoParameter.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekSoftwareConfiguration;
class VekSurface;

// Finds the knot lines across which a surface is not smooth. Order k: the derivative of order k - 1 jumps (1 position,
// 2 tangent, 3 curvature ...). Breaks are whole knot lines strictly inside the limits, in increasing order.
//
// `alongIso` is the iso line along which one meets the breaks: VekIsoU (u constant) lists v values, VekIsoV u values.
class PELMORA_EXPORT VekSurContAnalysis : public VekOzmVirtual {
 public:
  VekSurContAnalysis(const VekSurface* surface, const VekSurLimits& limits);
  void SetOrder(int maxOrder) { maxOrder_ = maxOrder; }      // default 2
  void SetTolerance(double length) { tolerance_ = length; }  // default: the resolution
  void Initialize();
  int Run();  // 0 done; initialises when the caller did not
  int GetNumberOfDiscontinuities(VekIsoParameter alongIso) const;
  void GetDiscontinuity(VekIsoParameter alongIso, int i, double& value) const;  // from 0
  void GetDiscontinuity(VekIsoParameter alongIso, int i, int& order, double& value, double& jump) const;

 private:
  struct Break {
    double value, jump;
    int order;
  };
  const VekSurface* surface_;
  VekSurLimits limits_;
  int maxOrder_ = 2, initialized_ = 0;
  double tolerance_ = 0;
  std::vector<Break> breaks_[2];  // at u values, at v values
};

PELMORA_EXPORT VekSurContAnalysis* VekCreateSurContAnalysis(
    VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurLimits& limits);  // unrun; the caller deletes it

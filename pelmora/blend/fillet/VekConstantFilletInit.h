#pragma once

#include <memory>

#include "VekBlendSide.h"
#include "VekConnectInit.h"
#include "VekSurLimits.h"

class VekConstantFilletInitSystem;
class VekMathIntervalND;

// Starts of a fillet with a contact on a given line of one support: each support has a ball of its own size, around one
// centre. Points (u, v, w): the parameters on the other support, then that of the line.
class VekConstantFilletInit : public VekConnectInit {
 public:
  // `first`: the support on which the contact is free, within the limits.
  VekConstantFilletInit(VekSoftwareConfiguration* configuration, const VekBlendSide& first, const VekSurLimits& limits,
                        const VekBlendSide& second, double radius1, double radius2);
  ~VekConstantFilletInit() override;

  void SetLine(const VekSupportLine& onSecond) override;
  void Run() override;
  bool Reconverge(double* uvw) override;

 private:
  bool MayStartOnLine() const;
  void RunOnPlane();
  void SearchBeyondPoles();
  VekMathIntervalND GetDomain() const;
  const VekBlendSide first_;
  const VekSurLimits limits_;
  const VekBlendSide second_;
  const double radii_[2];
  const double distance_;  // of centres from the first support
  VekSupportLine line_;
  std::unique_ptr<VekConstantFilletInitSystem> system_;
};

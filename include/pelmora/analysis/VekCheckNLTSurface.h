#pragma once

#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSurface;

// Checks whether the plane at which a non-linear transformation cuts space meets the surface that it is applied to. The
// queries need no run. The lines, the point and the half-plane that show the transformation stay in the container.
class PELMORA_EXPORT VekCheckNLTSurface : public VekOzmOperator {
 public:
  VekCheckNLTSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  ~VekCheckNLTSurface() override;
  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }
  void SetAdvancedMode() {}
  void SetOutput(VekOzmOutput&) {}
  void SetConsoleOutput() {}

  int CheckCutRipPlane();        // returns in how many curves they meet
  void CreateTransfoElements();  // the half-plane alone
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 private:
  VekConfigurationRef configuration_;
  VekSurface* surface_;
  VekSurLimits limits_;
};

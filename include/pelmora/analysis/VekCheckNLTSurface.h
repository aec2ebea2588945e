#pragma once

#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSurface;

// A non-linear transformation cuts space at a plane. Checks, without a run, whether that plane meets the transformed
// surface. Lines, a point and a half-plane that show the transformation stay in the container.
class PELMORA_EXPORT VekCheckNLTSurface : public VekOzmOperator {
 public:
  VekCheckNLTSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  ~VekCheckNLTSurface() override;
  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }
  void SetAdvancedMode() {}
  void SetOutput(VekOzmOutput&) {}
  void SetConsoleOutput() {}

  int CheckCutRipPlane();        // returns the number of curves in which they meet
  void CreateTransfoElements();  // creates only the half-plane
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 private:
  VekConfigurationRef configuration_;
  VekSurface* surface_;
  VekSurLimits limits_;
};

#pragma once

#include "VekLocked.h"
#include "VekSurParam.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// Runs the cheap tests first: equal parameters, planes and cylinders, the chord, spheres, a bound of the
// derivatives; the length along the straight way between the parameters comes last. The operator keeps the surface
// locked.
class PELMORA_EXPORT VekConfusionPtOnSurPtOnSurCx2 : public VekConfusionPtOnSurPtOnSur {
 public:
  // The factory is the surface's.
  VekConfusionPtOnSurPtOnSurCx2(VekSoftwareConfiguration* configuration, const VekSurParam& first,
                                const VekSurParam& second, const VekSurface* surface, const double& tolerance);
  ~VekConfusionPtOnSurPtOnSurCx2() override;

  bool GetConfusion() const override { return confusion_; }
  void SetParams(const VekSurParam& first, const VekSurParam& second) override;

  // Makes the same test without an operator. With a null factory, it uses the default tolerances.
  static bool RunStatic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& first,
                        const VekSurParam& second, const VekSurface* surface, const double& tolerance);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  VekSurParam params_[2];
  VekLocked<const VekSurface> surface_;
  double tolerance_;
  VekConfigurationRef configuration_;
  bool confusion_ = false;
};

#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;

// Finds the orientation of a loop of curves on a surface. Each curve runs from its start to its end, which may be the
// smaller parameter; gaps between curves are closed by straight lines. The arrays are borrowed. Created by
// VekCreateOrientationLoop (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekOrientationLoop : public VekGeoOperator {
 public:
  VekOrientationLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                     const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends);
  VekOrientationLoop(VekGeoFactory* factory, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                     const VekCrvParam* ends);
  ~VekOrientationLoop() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int GetOrientation() const { return orientation_; }  // 1 counter-clockwise in (u, v), -1 clockwise, 0 no area
  double GetArea() const { return area_; }             // signed, in the parameter plane

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0; 1 when an input is null

 private:
  VekConfigurationRef configuration_;
  const int n_;
  const VekPCurve* const* const curves_;
  const VekCrvParam *const starts_, *const ends_;
  int orientation_ = 0;
  double area_ = 0;
};

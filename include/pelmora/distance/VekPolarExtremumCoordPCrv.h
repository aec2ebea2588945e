#pragma once

#include "VekCrvLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;

// Finds where a curve on a surface has the least or greatest polar coordinate, radius or angle, about a place
// in the parameter plane. The angle is followed along the curve: it has no jumps, and can exceed a whole
// turn.
class PELMORA_EXPORT VekPolarExtremumCoordPCrv : public VekGeoOperator {
 public:
  enum Coordinate { Radius = 0, Angle = 1 };
  enum MinMax { Minimum = 0, Maximum = 1 };
  VekPolarExtremumCoordPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                            const VekCrvLimits& limits, const VekSurParam& centre, int coordinate, int kind);
  // Gives the extreme value, in parameter units or radians, and the first place of the curve that has it. Returns 0
  // without a solution.
  int GetSolution(VekCrvParam& param, double& value) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0; 1 after a null fault

 private:
  const VekConfigurationRef configuration_;
  const VekPCurve* const curve_;
  const VekCrvLimits limits_;
  const VekSurParam centre_;
  const int coordinate_, kind_;
  VekCrvParam param_;
  double value_ = 0;
  bool isFound_ = false;
};

#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekPointOnEdgeCurve;

// Finds out whether two edge curves continue each other at given points, along a curve that both contain. On that
// curve, the points may be as far apart as the gaps of the edge curves there. Further runs do nothing. Created by
// VekCreateContinuousBySamePCrv (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekContinuousBySamePCrv : public VekOzmOperator {
 public:
  VekContinuousBySamePCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge1,
                          VekEdgeCurve* edge2, VekPointOnEdgeCurve* point1, VekPointOnEdgeCurve* point2);
  ~VekContinuousBySamePCrv() override;

  uchar GetPCurveContinuity() const { return continuity_; }  // 0 before the run

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

 private:
  VekConfigurationRef configuration_;
  VekEdgeCurve* edges_[2];
  VekPointOnEdgeCurve* points_[2];
  uchar hasRun_ = 0, continuity_ = 0;
};

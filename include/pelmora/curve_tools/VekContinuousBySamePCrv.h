#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekPointOnEdgeCurve;

// Reports whether two edge curves run on into each other, at a point of each, along a curve that both hold. The points
// may lie apart on it by as much as the edge curves gape there. Runs once.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;

 private:
  VekConfigurationRef configuration_;
  VekEdgeCurve* edges_[2];
  VekPointOnEdgeCurve* points_[2];
  uchar hasRun_ = 0, continuity_ = 0;
};

#pragma once

#include "pelmora/distance/VekPtSurSwept.h"

// The solver for surfaces of revolution. It searches only the profile, in the half-plane of the point.
class PELMORA_EXPORT VekPtSurRevol : public VekPtSurSwept {
 public:
  using VekPtSur::GetSurParam;
  VekPtSurRevol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                const VekSurface* surface);
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 2; }
  VekGeoOpTimer* GetTimer() override;

  // Its record contains further data around those of all solvers.
  using VekPtSur::DumpOutput;
  using VekPtSur::ValidateOutput;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  bool ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version, VekGeoQBRScaleManager* scale) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void ReadProfile() override;
};

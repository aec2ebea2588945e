#pragma once

#include <memory>

#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoQBRScaleManager;
class VekPtSur;
class VekSurface;

// Asks the solver that suits the surface. Works on the stack.
class PELMORA_EXPORT VekDistanceMinPtSurImp : public VekDistanceMinPtSur {
 public:
  using VekDistanceMinPtSur::GetSurParam;
  VekDistanceMinPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekSurface* surface);
  ~VekDistanceMinPtSurImp() override;

  VekSurParam GetSurParam() override;
  VekPointOnSurface* GetPointOnSurface() override;
  double GetDistance() override;
  int GetDiagnostic() override;
  void SetLimits(const VekSurLimits& limits) override;
  void SetPoint(const VekMathPoint& point) override;
  void SetPoint(const VekPoint* point) override;
  void SetPoint(const VekMathPoint& point, const VekSurParam& start) override;
  void SetPoint(const VekPoint* point, const VekSurParam& start) override;
  void SetBorderSolutionMode(bool counts) override;
  void SetSolutionMode(int mode) override;
  void SetMaxDistanceBound(double distance) override;
  double GetMinDistance() override;
  void BeginningPoint() override;
  bool NextPoint() override;
  bool IsAnInteriorSolution() override;
  void SetFastMode(bool isFast) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);  // for the loader

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1

 private:
  const VekSurface* surface_;
  VekConfigurationRef configuration_;
  std::unique_ptr<VekPtSur> solver_;
};

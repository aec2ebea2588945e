#pragma once

#include <memory>

#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoQBRScaleManager;
class VekPtSur;
class VekSurface;
struct VekPtSurSolution;

// Asks the solver that suits the surface for the places within the tolerance. Works on the stack.
class PELMORA_EXPORT VekInclusionPtSurImp : public VekInclusionPtSur {
 public:
  using VekInclusionPtSur::GetSurParam;
  VekInclusionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                       const VekSurface* surface, const double& tolerance);
  ~VekInclusionPtSurImp() override;

  int GetNumberOfPoints() override;
  void BeginningPoint() override;
  bool NextPoint() override;
  VekPointOnSurface* GetPointOnSurface() override;
  VekSurParam GetSurParam() override;
  double GetDistance() override;
  int GetSignature() override;
  void SetPoint(const VekMathPoint& point) override;
  void SetPoint(const VekPoint* point) override;
  void SetLimits(const VekSurLimits& limits) override;
  double GetReservedValue() override { return 0; }
  void SetBorderSolutionMode(bool counts) override;
  void SetFastMode(bool isFast) override;
  void SetSurfaceBox(const VekMathBox& box) override;
  void SetPoint(const VekMathPoint& point, const VekSurParam& start) override;
  void SetPoint(const VekPoint* point, const VekSurParam& start) override;

  // Keys as in VekPtSur: (4, -1, -1) puts the nearest place first. Without keys the order is that of the search.
  void SetSortCriteria(int k1, int k2, int k3);
  void GetSolution(VekPtSurSolution& out);
  void SetTolerance(double tolerance);  // for the next run; forgets the places found
  bool IsAnInteriorSolution();          // false when the place had to be moved onto the limits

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
  VekConfigurationRef configuration_;
  std::unique_ptr<VekPtSur> solver_;
};

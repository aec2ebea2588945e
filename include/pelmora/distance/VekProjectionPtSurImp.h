#pragma once

#include <memory>

#include "VekMathDirection.h"
#include "VekSurLimits.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekError;
class VekGeoQBRScaleManager;
class VekPoint;
class VekPtSur;
class VekSurface;
struct VekPtSurSolution;

// Asks the solver that suits the surface, or the one for projections along a direction. Works on the stack.
class PELMORA_EXPORT VekProjectionPtSurImp : public VekProjectionPtSur {
 public:
  using VekProjectionPtSur::GetSurParam;
  // A null direction: orthogonal. An error met on the way goes to `errorOut` when given.
  VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                        const VekSurface* surface, const VekMathDirection* direction = nullptr,
                        VekError** errorOut = nullptr);
  VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                        const VekSurface* surface, const VekMathDirection* direction = nullptr,
                        VekError** errorOut = nullptr);
  ~VekProjectionPtSurImp() override;

  double GetDistance() override;
  int GetNumberOfPoints() override;
  void BeginningPoint() override;
  bool NextPoint() override;
  VekCartesianPoint* GetPoint() override;
  VekPointOnSurface* GetPointOnSurface() override;
  VekSurParam GetSurParam() override;
  int GetNumberOfCurves() override;
  void BeginningCurve() override;
  int GetNumberOfSurfaces() override;
  void BeginningSurface() override;
  bool NextSurface() override;
  VekSurLimits GetSurfaceLimits() override;
  void SetLimits(const VekSurLimits* limits) override;
  void SetInteriorSolMode(bool isOn) override;
  void SetPoint(const VekMathPoint& point) override;

  void GetSolution(VekPtSurSolution& out);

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
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);  // for the loaders

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  void CreateSolver(const VekMathPoint& point);

  const VekSurface* surface_;
  bool hasDirection_ = false;
  VekMathDirection direction_;
  VekConfigurationRef configuration_;
  VekSurLimits limits_;
  bool hasLimits_ = false;
  bool interiorSolMode_ = false;
  std::unique_ptr<VekPtSur> solver_;
};

#pragma once

#include "VekMathDirection.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/distance/VekPtSurOperator.h"

class VekError;
class VekPoint;
struct VekPtSurSolution;

// Chooses the solver for the kind of surface, or for projections along a direction. May be a local variable.
class PELMORA_EXPORT VekProjectionPtSurImp : public VekPtSurOperator<VekProjectionPtSur> {
 public:
  // A null direction means an orthogonal projection. `errorOut`: receives an error of the constructor; may be null.
  VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                        const VekSurface* surface, const VekMathDirection* direction = nullptr,
                        VekError** errorOut = nullptr);
  VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                        const VekSurface* surface, const VekMathDirection* direction = nullptr,
                        VekError** errorOut = nullptr);

  int GetNumberOfPoints() override;
  VekCartesianPoint* GetPoint() override;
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
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) override;

 protected:
  int RunOperator() override;  // 0

 private:
  void CreateSolver(const VekMathPoint& point);

  bool hasDirection_ = false;
  VekMathDirection direction_;
  bool hasLimits_ = false, interiorSolMode_ = false;  // set by the caller
};

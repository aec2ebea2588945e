#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekLocked.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekTemporary.h"
#include "pelmora/characteristic/VekReflectCurveProtected.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathDirection;
class VekPoint;
struct VekReflectBoundary;
struct VekReflectLight;
struct VekReflectRegions;
class VekMathSetOfPointsNDWithVectors;
class VekReflectLine;
class VekReflectPlane;
class VekSurface;

// The common work for reflect lines in parallel light and seen from a point. A complete search finds the lines; each is
// followed exactly, cut where the light changes its side, and interpolated to 0.1 resolutions.
//
// The operator keeps the surface locked.
class PELMORA_EXPORT VekReflectCurveBaseCx2 : public VekReflectCurveProtected {
 public:
  ~VekReflectCurveBaseCx2() override;

  void BeginningCurve() override { currentCurve_ = -1, startNumbers_.clear(); }
  uchar NextCurve() override;
  VekPCurve* GetPCurve() override;
  VekPCurve* GetCurve() override { return GetPCurve(); }
  VekReflectCurveSign GetSignatureOn() override;
  int GetNumberOfPCurves() override { return static_cast<int>(lines_.size()); }
  void SetLimits(const VekSurLimits* limits) override;
  void BeginningSurface() override { currentSurface_ = -1; }
  uchar NextSurface() override;
  void GetEndPointIndexes(int& start, int& end) override;
  int GetIntrinsicSignatureOn() override;
  void SetExtractIsoCurves(uchar on) override { extractIsoCurves_ = extractIsoCurves_ || on == 1; }
  void EnableExtractIsoCurves() override { extractIsoCurves_ = true; }
  void EnableBorderSolutionFilter() override { filterBorders_ = true; }
  void EnableSurfaceSolutions() override { surfaceSolutions_ = true; }
  uchar IsSurfaceSolution() const override { return regions_ != nullptr; }
  void SetBoundaryPCurves(const VekListPtrVekPCurve& curves) override;
  void SetBoundaryPolylines(const VekListPtrVekMathSetOfPointsND& polylines) override;
  uchar IsBorderSolution() const override;
  void ComputeSurfaceSolutionBoundaries() override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekReflectCurveBaseCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                         const VekMathDirection& direction, double angle);
  VekReflectCurveBaseCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                         VekPoint* eye, double angle);
  int RunOperator() override;  // 0
  // For surfaces in motion: the velocities in place of the light, and the only places to follow lines from.
  virtual void SetMotion(VekReflectLight&) const {}
  virtual std::optional<std::vector<std::array<double, 2>>> GetGivenStarts(const VekReflectPlane& plane) const;
  virtual bool IsSweepCharacteristic() const { return false; }
  VekSurface* GetSurface() const { return surface_; }
  const VekSurLimits& GetLimits() const { return limits_; }

 private:
  void AddLines(const std::shared_ptr<const VekReflectPlane>& plane,
                std::vector<std::unique_ptr<VekMathSetOfPointsNDWithVectors>> found);
  void AddLine(const std::shared_ptr<const VekReflectPlane>& plane,
               std::unique_ptr<VekMathSetOfPointsNDWithVectors> track, bool isStraight);
  void CleanResults();
  void TakeLimits();
  std::shared_ptr<const VekReflectPlane> MakePlane(const VekReflectLight& light, bool isOpposite = false,
                                                   bool isOfRidges = false) const;
  void FindLines(const std::shared_ptr<const VekReflectPlane>& plane, bool isOpposite);
  bool FindOnTwin(const std::shared_ptr<const VekReflectPlane>& plane);

  VekConfigurationRef configuration_;
  VekLocked<VekSurface> surface_;
  const bool isSeen_;  // from the eye; else in parallel light
  const VekPoint* const eye_;
  const VekMathVector direction_;
  const double angle_;
  VekSurLimits limits_;
  bool extractIsoCurves_ = false, filterBorders_ = false, surfaceSolutions_ = false;
  std::vector<const VekPCurve*> boundaryCurves_;
  std::vector<VekReflectBoundary> boundary_;
  VekTemporary<VekSurface> smooth_;  // the surface without what rounding did to it; null when that is nothing
  bool isTurned_ = false;            // that one, exactly: rounding leads no line outside
  std::vector<std::unique_ptr<VekReflectLine>> lines_;
  int surfaces_ = 0;
  std::unique_ptr<const VekReflectRegions> regions_;  // null: none
  int sides_ = 0;                                     // the last lines, which bound the regions
  std::vector<int> startNumbers_;                     // of the first lines, as far as they were asked for
  int currentCurve_ = -1, currentSurface_ = -1;
};

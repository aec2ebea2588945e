#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekCrvSurResultCurve.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

class VekCrvSurSearch;
class VekGeoQBRScaleManager;
struct VekCrvSurNode;
struct VekCrvSurStretch;

// A run compares the boxes first. A p-curve of the same surface is its own result. Others are divided until close
// pieces have a single crossing, or run along each other.
class PELMORA_EXPORT VekIntersectionCrvSurCx2 : public VekIntersectionCrvSur {
 public:
  using VekIntersectionCrvSur::GetCurveParam;
  using VekIntersectionCrvSur::GetSurfaceParam;

  // A null curve, surface or factory is reported; the run then has no results.
  VekIntersectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                           VekSurface* surface);
  ~VekIntersectionCrvSurCx2() override;

  int GetNumberOfPoints() const override { return static_cast<int>(points_.size()); }
  void BeginningPoint() override { currentPoint_ = -1; }
  VekBoolean NextPoint() override;
  VekCartesianPoint* GetCartesianPoint() const override;
  VekPointOnCurve* GetPointOnCurve() const override;
  VekCrvParam GetCurveParam() const override;
  VekPointOnSurface* GetPointOnSurface() const override;
  VekSurParam GetSurfaceParam() const override;
  int GetPointSign() const override;

  int GetNumberOfCurves() const override { return static_cast<int>(curves_.size()); }
  void BeginningCurve() override { currentCurve_ = -1; }
  VekBoolean NextCurve() override;
  VekPCurve* GetPCurve() override;
  VekMathSetOfPointsNDTwoTangents* GetSetOfPoints() const override;
  VekEdgeCurve* GetEdgeCurve() override;
  void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const override;
  VekCrvLimits GetCurveBoundaries() const override;
  VekBoolean IsLinearSol() const override;
  VekBoolean IsTransferredSol() const override;
  VekBoolean GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                               VekMathSetOfPointsND& second) override;
  int GetOrientation() const override;

  void SetTolerance(double length) override { tolerance_ = length; }
  void SetSurfaceLimits(const VekSurLimits& limits) override { surLimits_ = limits, endless_.reset(); }
  void SetCurveLimits(const VekCrvLimits& limits) override;
  void SetCurve(VekCurve* curve) override;
  void SetSurface(VekSurface* surface) override;
  void SetUnusedOption1() override {}
  void SetUnusedOption2() override {}
  void SetExtremitiesSearch() override { options_.extremities = true; }
  void UnsetExtremitiesSearch() override { options_.extremities = false; }
  void SetSearchBox(const VekMathBox& box) override { searchBox_ = box; }
  void ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1, const VekCrvParam& w2,
                                     const VekSurParam& uv2) override;
  void UnsetConfusionBetweenZeros() override { options_.confusionBetweenZeros = false; }
  void SetBorderSolutions(VekBoolean on) override { options_.borderSolutions = on != 0; }
  void SetNoPointAtConfusionExtremity(VekBoolean on) override { options_.noPointAtConfusionExtremity = on; }
  void SetMixedSolutionsTreatment() override { options_.mixedSolutions = true; }
  void SetExpensiveSurface() override { options_.expensiveSurface = true; }
  VekBoolean IsMixedSolution() const override { return isMixed_; }
  void SetPipeData(const VekPipeData*) override {}
  void SetAdmissibleInit(const VekMathSetOfPointsND& wuv) override;
  void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                           const VekSurParam& endUV, VekBoolean tryOnly) override;
  void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                           const VekSurParam& endUV, VekBoolean checkExit, VekBoolean tryOnly) override;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  // Reads what WriteInput has written after the geometry. The operator takes the scale manager over, which may be null.
  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);
  // Reads the configuration and the geometry of a record. Returns the scale manager of a scaled replay, else null.
  static VekGeoQBRScaleManager* ReadStreamHeaderInfo(VekOzmStream& stream, short version, VekGeoFactory*& factory,
                                                     VekSoftwareConfiguration*& configuration, VekCurve*& curve,
                                                     VekSurface*& surface, VekSurLimits& limits);

  // Of the last run, for benchmarks.
  long GetNumberOfEvaluations() const;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Options {
    bool extremities = true;
    bool confusionBetweenZeros = true;  // read by nothing but records
    VekBoolean noPointAtConfusionExtremity = 0;
    bool extremityAdjust = false;  // set by records only
    bool borderSolutions = false;
    bool mixedSolutions = false, expensiveSurface = false;  // for one run
    bool admissibleInit = false;
    bool tryOnlyConfusion = false, checkConfusionExit = true;
  };
  struct Point {
    VekCrvParam w;
    VekSurParam uv;
  };

  void TakeSurface(VekSurface* surface);
  void Reset();
  const Point& GetCurrentPoint(const char* method) const;
  const VekCrvSurResultCurve& GetCurrentCurve(const char* method) const;
  VekCrvSurResultCurve& GetCurrentCurve(const char* method);

  // --- The run
  void Intersect();
  void IntersectPart();  // over limits in which the curve has no closing point
  void DropTwinsAtStart(const VekCrvParam& start, const VekCrvParam& end);
  VekCrvSurSearch& GetSearch();
  bool TransferCurve();  // false: the curve does not lie on this very surface as a p-curve
  bool IsSameSurface(const VekSurface* support) const;
  void TransferTwin(const VekPCurve* pcurve);
  bool BoxesMeet() const;
  VekCrvLimits GetPartBesideSurface() const;
  void AddAdmissiblePoints();
  void AddBorderPoints();
  void TakeResults();
  void AddPartsOnAxis();
  bool SolveInClosedForm();  // false: search
  void AddPoint(const VekCrvSurNode& node);
  void AddPoint(Point point, double distance, double speed);
  void AddStretch(const VekCrvSurStretch& stretch);
  bool KeepTrack(std::unique_ptr<VekMathSetOfPointsNDTwoTangents> track, bool isLinear);
  void TwinSeamSolutions();
  void SortSolutions();
  VekPCurve* CreatePCurve(const VekCrvSurResultCurve& solution);
  VekPCurve* CreatePCircle(const VekCrvSurResultCurve& solution) const;
  void FillQuintic(const VekCrvSurResultCurve& solution, VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                   VekMathSetOfPointsND& first, VekMathSetOfPointsND& second);

  VekCurve* curve_ = nullptr;
  VekLocked<VekSurface> surface_;
  VekSurface* baseSurface_ = nullptr;  // with the same parameters
  VekConfigurationRef configuration_;
  short level_ = 0;
  double tolerance_ = 0;
  VekCrvLimits crvLimits_;
  VekSurLimits surLimits_;
  std::optional<VekSurLimits> endless_;  // given by the caller: surLimits_ are what was searched of them
  VekMathBox searchBox_;
  Options options_;
  std::unique_ptr<VekMathSetOfPointsND> admissible_;
  Point expected_[2];  // the ends of the confusion to try

  std::unique_ptr<VekCrvSurSearch> search_;  // kept for the surface
  std::vector<Point> points_;
  std::vector<VekCrvSurResultCurve> curves_;
  int currentPoint_ = -1, currentCurve_ = -1;
  bool isMixed_ = false;
};

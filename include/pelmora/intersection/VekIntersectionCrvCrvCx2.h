#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathBox.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

class VekArcsSideBySide;
class VekGeoQBRScaleManager;
class VekIntersectionPCrvPCrv;
class VekKnownStretches;
class VekMathCurve;
class VekMathSquareDistXYs;
class VekMeetingPlaces;
class VekPCurve;
class VekReturningCurves;
struct VekConfusionStretch;
struct VekEndOnCurve;
struct VekSharedArcs;
struct VekStretchPair;

// A run compares the boxes of the curves, then tests their ends, and searches common stretches. Then one of three
// solvers finds the points: for a line, for a circle, or for any two curves. They examine only arcs that are close to
// each other. Two p-curves of one surface are intersected in its parameter plane.
class PELMORA_EXPORT VekIntersectionCrvCrvCx2 : public VekIntersectionCrvCrv {
 public:
  // A null curve or factory is reported; the run then has no results.
  VekIntersectionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                           VekCurve* curve2);
  ~VekIntersectionCrvCrvCx2() override;

  int GetNumberOfPoints() const override { return static_cast<int>(points_.size()); }
  int GetNumberOfPointSolutions() const override;
  void BeginningPoint() override { currentPoint_ = -1; }
  VekBoolean NextPoint() override;
  VekCartesianPoint* GetCartesianPoint() const override;
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side = 0) const override;
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side = 0) const override;
  VekCrvParam GetCurveParam(const VekCurve* curve, int side = 0) const override;

  int GetNumberOfCurves() const override;
  int GetNumberOfCurveSolutions() const override;
  void BeginningCurve() override { currentCurve_ = -1; }
  VekBoolean NextCurve() override;
  VekCrvLimits GetCurveLimits(const VekCurve* curve) const override;
  void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const override;
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override;
  VekBoolean GetTangentialWarningDiagnostic() const override;
  void GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override;
  void GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override;
  void GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const override;

  void SetCurve(VekCurve* second) override;
  void SetTolerance(double length) override { tolerance_ = length; }
  void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) override;
  void Force3DCompute(VekBoolean on) override { options_.force3D = on; }
  void SetReconvergence(int on) override { options_.reconvergence = on; }
  void SetPlaneMethod(VekBoolean on) override { options_.planeMethod = on; }
  // Turns confusions that are in truth one point into that point. On at newer levels; never at older ones.
  void SetStabilizeConfusions(VekBoolean on);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  // Reads what WriteInput has written after the geometry. The operator takes the scale manager over, which may be null.
  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);
  // Reads the geometry of a record. Returns the scale manager of a scaled replay, else null.
  static VekGeoQBRScaleManager* ReadStreamHeaderInfo(VekOzmStream& stream, short version, VekGeoFactory*& factory,
                                                     VekCurve*& curve1, VekCurve*& curve2, VekCrvLimits& limits1,
                                                     VekCrvLimits& limits2);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  struct Options {
    int confusionSearch = 1;    // look for shared stretches between points
    int extremitiesSearch = 1;  // look at the ends of the curves first
    int reconvergence = 0;
    int fastIntersection = 0;  // of each pair of arcs the best place alone, and none on its border
    VekBoolean force3D = 0;
    VekBoolean planeMethod = 0;
  };
  struct Point {
    double w[2];      // global values on both curves
    VekMathPoint at;  // on the first
  };
  // A part of both curves, by limits on each.
  struct Range {
    VekCrvLimits on[2];
  };

  void Attach(int side, VekCurve* curve);
  void Reset();
  VekCrvLimits GetLimits(int side) const;  // the caller's, or the curve's own
  int GetSide(const VekCurve* curve, int side) const;
  void CheckOperand(const VekCurve* curve, const char* method) const;
  const Point& GetCurrentPoint(const char* method) const;
  VekConfusionStretch& GetCurrentConfusion(const char* method) const;

  // --- The run
  void Intersect();
  void IntersectInSpace(Range range);
  void SortPoints();
  bool BoxesMeet(Range& range);
  bool ReduceHelix(int side, VekCrvLimits& limits);  // false: the curve is none
  bool LineMissesBox(const Range& range);
  bool IsApartFromPlane() const;
  bool RunOnSurface(const Range& range);  // false: not two p-curves of one surface that keep away from its seams
  bool KeepsAwayFromSeams(const VekPCurve* curve, const VekCrvLimits& limits) const;
  void TakeResults(const std::shared_ptr<VekIntersectionPCrvPCrv>& planar, const VekPCurve* const on[2],
                   const VekCrvLimits limits[2]);

  // --- Ends and shared stretches
  void TestExtremities(const Range& range);
  void AddEnds(const Range& range, const std::vector<VekEndOnCurve>& ends);
  bool TryConfusion(const Range& range, const std::vector<VekEndOnCurve>& places);
  void AddConfusion(const VekCrvParam start[2], const VekCrvParam end[2], int kind,
                    std::function<VekEdgeCurve*()> makeEdgeCurve);
  std::vector<Range> GetUncovered(const Range& range) const;
  bool GoToOtherEnd(int side, double& w) const;
  bool IsOnePlace(int side, double a, double b) const;
  double GetEndOfPlace(int side, double w, int sense) const;
  bool Covers(const VekConfusionStretch& confusion, const Point& point) const;
  bool Holds(const VekConfusionStretch& stretch, const Point& from, const Point& to) const;
  template <class Visit>
  void VisitStretchesAt(const Point& point, const Visit& visit) const;
  const VekReturningCurves& GetReturning() const;
  bool IsCovered(const Point& from, const Point& to) const;  // by one stretch
  std::array<Point, 2> GetEnds(const VekConfusionStretch& confusion) const;
  void DropCoveredPoints();
  void SearchConfusionsBetweenSolutions();
  void SearchConfusionsAlongWays();
  void AddStretchesSideBySide();
  std::vector<Point> GetPlaces() const;
  void SortAlongStretches(std::vector<Point>& places, int sense) const;
  void SearchConfusionsBetween(const std::vector<Point>& points);
  size_t FindOtherEnd(const std::vector<Point>& points, size_t point) const;
  bool TryLongerConfusion(const Point& from, const Point& to);
  void GrowConfusions(const Range& range);
  bool FindLongStretch(const Range& range, const Point& point, std::array<Point, 2>& ends);
  bool IsFlat(const Point& point, double angle = 0.01) const;
  bool IsPlainCrossing(const Point& point, double reach = 0) const;
  bool MayPartLater(const Point& point) const;
  bool MayRunTogether(const Point& from, const Point& to) const;
  void RunReconvergence();
  void ImproveBest(VekConfusionStretch& stretch);
  void Stabilize();

  // --- Solvers
  void Solve(const Range& range);
  void RunLineLine(const Range& range);
  void RunCircles(int line, const Range& range);   // two circles, or a circle and the line of that side
  void RunAnalytic(int side, const Range& range);  // the curve of that side is a line or a circle
  bool RunOnCylinder(const Range& range);          // false: not two curves that wind round one cylinder
  void RunCurveCurve(const Range& range);
  bool SolveArcs(const VekStretchPair& pair, const Range& range);
  bool SolveArcs(const VekMathSquareDistXYs& distance, const VekStretchPair& whole, const VekStretchPair& pair,
                 const Range& range, int depth);
  bool RunPlaneMethod(const VekStretchPair& pair, const Range& range);
  bool ComputeMeanPlane(const VekStretchPair& pair, VekMathPoint& origin, VekMathVector& u, VekMathVector& v) const;
  // Takes a place where two arcs come nearest, unless it lies too far apart, is known, or gets nearer still on the next
  // arc.
  void AddMeeting(VekCrvParam on1, VekCrvParam on2, const Range& range);
  bool AddSharedEnds(const std::vector<VekSharedArcs>& shared);  // false: there are none
  void NumberPlaces();                                           // of all points found so far, for IsKnown
  bool IsKnown(const Point& point) const;
  bool IsSame(const Point& known, const Point& point) const;
  bool IsSameOnCurve(int side, double candidate, double known) const;

  VekCurve* curve_[2] = {nullptr, nullptr};
  VekLocked<const VekCurve> locked_[2];  // the same curves
  VekConfigurationRef configuration_;
  double tolerance_ = 0;
  Options options_;
  std::unique_ptr<VekCrvLimits> given_[2];  // null: the whole curve
  int stabilize_ = -1;                      // -1: by level

  // Of the run
  std::unique_ptr<VekMathCurve> form_[2];  // line or circle, or null
  VekMathBox box_[2];
  std::vector<Point> points_;
  std::unique_ptr<VekMeetingPlaces> places_;  // of the first points; null when these have moved
  const std::unique_ptr<VekKnownStretches> confusions_;
  mutable std::unique_ptr<const VekReturningCurves> returning_;  // made when needed
  std::vector<std::array<Point, 2>> longStretches_;  // shared, and left out by the solvers; their ends are points
  std::unique_ptr<VekArcsSideBySide> sideBySide_;    // null until a solver looks at arcs
  VekConfusionStretch* improved_ = nullptr;  // while its best parameters are searched: the solvers then add no points
  int currentPoint_ = -1, currentCurve_ = -1;
};

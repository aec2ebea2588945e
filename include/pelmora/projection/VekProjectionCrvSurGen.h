#pragma once

#include <array>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

class VekGeoQBRScaleManager;
class VekMathDirection;
class VekMathPoint;
class VekMathIntervalND;
class VekMathSetOfPointsNDWithVectors;
class VekProjectionCrvSurResultCurve;
class VekProjectionPair;
struct VekProjectionPlace;

// Finds a place on every branch, follows the branch in both directions, and interpolates it to a tenth of the
// resolution. On planes it takes the exact image where there is one.
//
// The projections of a point can fill a line or a region: when it lies on an axis or in a centre, or when the direction
// runs along the surface. These are left out, also with SetClosestProjection. Where the direction runs along the
// surface, only pieces of the curve that lie on it are reported, as their own image.
//
// The operator keeps the curve and the surface locked. A run replaces the former results.
class PELMORA_EXPORT VekProjectionCrvSurGen : public VekProjectionCrvSurR16 {
 public:
  VekProjectionCrvSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                         VekSurface* surface);
  // No direction, or (0, 0, 0): along the normal.
  VekProjectionCrvSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                         const VekSurLimits& onSurface, VekCurve* curve, const VekCrvLimits& onCurve,
                         const VekMathDirection* direction);
  ~VekProjectionCrvSurGen() override;

  double GetDistance() override;
  int GetNumberOfPoints() const override { return static_cast<int>(points_.size()); }
  void BeginningPoint() override { currentPoint_ = -1; }
  bool NextPoint() override;
  VekPointOnSurface* GetPointOnSurface() override;
  VekCartesianPoint* GetCartesianPoint() override;
  int GetNumberOfCurves() const override { return static_cast<int>(curves_.size()); }
  void BeginningCurve() override { currentCurve_ = -1; }
  bool NextCurve() override;
  VekPCurve* GetPCurve() override;
  void GetLimitsOnCurve(VekCrvParam& start, VekCrvParam& end) override;
  void GetLimitsOnCurve(VekCrvLimits& limits) override;
  void GetLimitsOnProjection(VekCrvParam& start, VekCrvParam& end) override;
  void GetLimitsOnProjection(VekCrvLimits& limits) override;
  void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) override;
  void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) override;
  VekMapX* GetMapX() override;
  void GetStartingPointsIndex(int& begin, int& end) override;
  void GetPointsIndex(int& begin, int& end) override;
  bool IsComplete() override;
  bool IsPartial() override;
  bool IsCompletelyOnSurface() override;
  bool IsPartiallyOnSurface() override;
  // Give the ends of the current curve in space, its ends as (u, v, w), and a point between them.
  void GetExtremities(VekMathPoint& start, VekMathPoint& end);
  void GetUVWExtremities(double start[3], double end[3]);
  void GetMiddlePoint(VekMathPoint& middle);

  void SetClosestProjection() override { options_.closest = true; }
  void UnsetClosestProjection() override { options_.closest = false; }
  void SetMaxDistance(double length) override { options_.maxDistance = length > 0 ? length : -1; }  // 0: no limit
  void SetLayDownDistance(double length) override { options_.layDownDistance = length, options_.layDown = true; }
  void SetCuspCut(bool on) override { options_.cuspCut = on; }
  void SetNoClosedProjection() override { options_.noClosed = true; }
  void SetPointIndexing(bool on) override { options_.pointIndexing = on; }
  void SetCanonicalMode(int mode);  // with 0, never takes the exact image on planes; deletes the results
  void SetAdmissibleMode(bool) {}   // no effect
  void SetSurface(VekSurface* surface) override;
  void SetLimits(const VekCrvLimits& limits) override;
  void SetLimits(const VekSurLimits& limits) override;
  void SetCurve(VekCurve* curve) override;
  void SetStartPoint(const VekSurParam&, const VekCrvParam&) override {}  // no effect: all branches are found
  void RemoveStartPoint() override {}
  // With boxes the operator sees early that nothing projects. Setting a curve, surface or limits removes them.
  void SetBoxes(const VekMathBox& surface, const VekMathBox& curve) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);  // what follows the geometry

 protected:
  int RunOperator() override;     // 0
  virtual void OrderResults() {}  // they stand in the order of the curve
  // Reports that a getter was called too early: `first` is what must be called before it.
  [[noreturn]] virtual void RaiseNoResult(const char* first, const char* getter) const;
  void DumpRecorded(VekOzmStream& stream, VekOzmOutput& out, int version, bool hasPlaces) const;
  void CleanResults();
  bool IsEnd(double w, double end) const;  // of the curve, within the resolution
  bool IsUprightOnPlane() const;           // whether it projects on a plane along its normal
  bool EndsBesidePlane() const;

  struct Options {
    bool closest = false, noClosed = false, cuspCut = false, pointIndexing = false, layDown = false;
    double maxDistance = -1, layDownDistance = -1;  // negative: none
    int canonicalMode = 1;
  };
  struct Point {  // onto which a stretch of the curve projects
    double x[3];  // (u, v, w)
    double low, high;
    double distance;
    int begin = -1, end = -1;
  };
  using Curve = std::unique_ptr<VekProjectionCrvSurResultCurve>;

  VekConfigurationRef configuration_;
  VekLocked<VekSurface> surface_;  // locked, as is the curve
  VekLocked<VekCurve> curve_;
  VekSurLimits onSurface_;
  VekCrvLimits onCurve_;
  std::optional<VekMathVector> direction_;
  std::optional<std::array<double, 3>> start_;  // (u, v, w): only the branch through it is wanted
  bool searchesRest_ = false;                   // and what lies before and behind it on the curve
  Options options_;
  bool isAxisRounded_ = false;  // that of the surface may be off by a resolution
  double sameWithin_ = 0;       // feet that close are one place; the resolution at least
  std::vector<Point> points_;
  std::vector<Curve> curves_;
  int currentPoint_ = -1, currentCurve_ = -1;

 private:
  void Project();
  bool CanMeet() const;
  VekProjectionCrvSurResultCurve& Current(const char* getter) const;
  Point& CurrentPoint(const char* getter);
  std::shared_ptr<VekProjectionPair> CreatePair(const VekCrvLimits& onCurve) const;
  std::shared_ptr<VekProjectionPair> CreatePair(const VekCrvLimits& onCurve, const VekSurLimits& onSurface) const;
  VekPCurve* CreateExactImage(const VekCrvLimits& part, VekCrvParam& low, VekCrvParam& high);
  bool ProjectCanonically(const std::shared_ptr<VekProjectionPair>& pair);
  std::vector<VekCrvLimits> CutAtUprightPlaces() const;
  bool ProjectOnTwin(const std::shared_ptr<VekProjectionPair>& pair);
  void IgnoreKinks(VekProjectionPair& pair) const;
  bool AddExactImage(const std::shared_ptr<VekProjectionPair>& pair);
  void March(const std::shared_ptr<VekProjectionPair>& pair, const double* given);
  void MarchRest(const VekProjectionPair& whole);
  struct Images;
  bool IsWanted(double distance) const;
  void FindStarts(Images& images, const double* given) const;
  void FindTracks(Images& images);
  bool FollowFold(Images& images, const double* x, int k, double fold, const VekMathIntervalND& part);
  void FollowFolds(Images& images, const std::vector<VekProjectionPlace>& feet, bool isSlight = false);
  void FollowWholeBorders(Images& images) const;
  void MarchFromStarts(Images& images);
  void TakeTrack(Images& images, const std::unique_ptr<VekMathSetOfPointsNDWithVectors>& track);
  void FollowBorders(Images& images);
  void KeepClosest(Images& images);
  void MakeCurves(Images& images);
  void MakeOutlines(Images& images);
  void SortCurves();
  void AddOwnImage();
  void AddPoint(const VekProjectionPair& pair, const double* from, const double* to);
  double GetRound(const VekProjectionPair& pair) const;
  void MergeSamePoints(const VekProjectionPair& pair);
  void IndexPoints(const VekProjectionPair& pair);

  std::optional<std::pair<VekMathBox, VekMathBox>> boxes_;  // of the surface and of the curve
};

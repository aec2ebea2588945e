#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekMultiSurfacePoint.h"
#include "VekMultiSurfaceWalk.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"

// The common part of all intersections of two grids: the points and where they lie, the walk from the first to the last
// of them, the check of its result, record and dumps. They differ in what they accept as points, and in what they do
// where the walk finds no way.
class VekIntersectionMultiSurfaceCx1 : public VekIntersectionMultiSurface {
 public:
  static constexpr double kFar = 10;  // resolutions: a curve that comes closer to its points is valid

  VekIntersectionMultiSurfaceCx1(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 VekMultiSurface* first, VekMultiSurface* second);
  ~VekIntersectionMultiSurfaceCx1() override;

  void SetPoints(const VekListPtrVekMathPoint* points) override;
  void SetReservedOption(void*) override {}
  void SetBoundMode(uchar, int) override {}
  void SetSingularPassingPoints(uchar, uchar) override {}
  void SetValueOption1(double value) override { values_[0] = {true, value}; }
  void SetValueOption2(double value) override { values_[1] = {true, value}; }
  void SetKeepReconvergedInit(uchar on) override { keepsInit_ = on != 0; }
  void SetInitTolerance(const double&) override {}
  void SetExitTolerance(const double&) override {}
  void SetReservedFlag(uchar) override {}
  void SetAllowExtrapolation(uchar, uchar) override {}
  void UnsetInterpolationBackup() override {}
  void GetCurves(VekListPtrVekCurve* curves) override;
  void GetEdgeCurves(VekListPtrVekEdgeCurve* curves) override;
  uchar IsResultValid(int& badPoint, uchar& reversed) override;
  uchar GetIndexQuadruple(short[4]) override { return 0; }
  uchar SetPointLocations(const VekListPtrVekMultiSurfaceLocation* locations) override;
  uchar GetPointLocations(VekListPtrVekMultiSurfaceLocation* locations) override;

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  virtual bool IsBoundMode() const { return false; }
  virtual int GetBoundMultiSurface() const { return 0; }
  virtual void WriteSpecificInput(VekOzmStream&) {}
  virtual bool IsValidationRelaxed() const { return false; }
  virtual bool IsEmptyResultAccepted() const { return false; }

  // --- Points, counted from 0: those to pass, the first and the last one of the curve
  int GetInit() const { return static_cast<int>(points_.size()) - 2; }
  int GetExit() const { return static_cast<int>(points_.size()) - 1; }
  // The points to pass between both ends, in the order of the way. False when the ends are one point of an open row, or
  // when the first end comes after the last one there and `allowsBackwards` is off.
  bool CollectPoints(bool allowsBackwards, std::vector<int>& between);
  // Where a point lies on a grid: within the tolerance, or without one within a growing distance. It is searched only
  // once.
  const std::vector<VekMultiSurfacePoint>& Locate(int point, int grid);
  bool Locate(int point, int grid, double tolerance, std::vector<VekMultiSurfacePoint>& places) const;
  std::vector<VekCellPairPlace> LocateOnBoth(int point);
  // Whether a point lies beyond the borders of a grid by more than a tolerance.
  bool IsBeside(int point, int grid, double tolerance);
  bool AreEndsBeside();  // so far that a curve on the grids cannot end there

  // --- The run
  void Reset();
  // Walks from the first point to the last one through those between them. The result is the way that passes them best.
  // False when no way arrives; the result is then what there is of it, and ends near points that lie beside the grids.
  bool FindWay(std::vector<int> between);
  // Walks from the middle one of the points to either side; keeps that when it passes more of them than the result.
  void TryFromMiddle(const std::vector<int>& between);
  // For surfaces that touch, and others that no walk masters: between the points themselves.
  bool Interpolate(const std::vector<int>& between);
  // Makes the grids a tenth of a cell longer on each open side, where they consist of NURBS surfaces. False when none
  // grows.
  bool ExtrapolateSupports(bool allowsOffsets);
  // The return value of intersections between given points: 1 with a valid result, else 0 and no result.
  int Finish();

  struct Foot {
    double distance = HUGE_VAL;
    size_t curve = 0;
    VekCrvParam at = {};
  };
  // The foot of a point on a row of curves, from a given one on: the first foot within the resolution, else the
  // nearest.
  Foot FindNearest(const VekMathPoint& point, const std::vector<VekCurve*>& curves, size_t from) const;

  // --- The result
  // 0 valid, 1 roughly, 2 not; with messages when there is an output.
  VekCheckDiagnostic CheckResult(VekOzmOutput* out, int& badPoint, bool allowsDoubles);

  const VekConfigurationRef configuration_;
  VekMultiSurface* grids_[2];
  std::vector<VekMathPoint> points_;
  bool keepsInit_ = false;
  struct Value {
    bool isGiven = false;
    double value = 0;
  } values_[2];
  std::vector<VekCurve*> result_;
  bool ownsResult_ = true;
  std::array<short, 4> blocked_ = {};  // the directions in which the way would have gone on; 0: it has arrived

 private:
  // The same from any point to another one; with `turnsRound` the result runs back from there. Without a direction it
  // follows from the points.
  bool Walk(int from, const std::vector<int>& between, int to, bool turnsRound, VekMathVector towards = {});
  void WalkBothWays(const std::vector<int>& between, size_t start);  // from one of these, towards both ends
  // Puts the curves of a way that has stopped before the result, from where both meet. Curves that the result does not
  // need stay in `before`. Returns false when the ways do not meet.
  bool Join(std::vector<VekCurve*>& before);
  void CutNear(int point);  // an end
  struct Misses {
    double largest = 0;
    bool isDisordered = false;
    bool operator<(const Misses& other) const {
      return isDisordered != other.isDisordered ? other.isDisordered : largest < other.largest;
    }
  };
  Misses MeasureMisses(const std::vector<int>& between, const std::vector<VekCurve*>& curves) const;
  VekCheckDiagnostic CheckExtremity(bool isLast, VekOzmOutput* out) const;
  VekCheckDiagnostic CheckPassingPoints(VekOzmOutput* out, int& badPoint, bool allowsDoubles);
  struct Location {
    enum { Unknown, Found, NotFound } status = Unknown;
    std::vector<VekMultiSurfacePoint> places;
  };
  std::vector<Location> locations_[2];  // by point; empty before the first question
  const VekListPtrVekMultiSurfaceLocation* given_ = nullptr;
  bool isDrawn_ = false;  // by the first dump of the input
  unsigned drawnEnds_[2] = {0, 0};
};

// The common part of the three loaders: reads the input that is common to them and makes the operator.
VekIntersectionMultiSurfaceCx1* VekReadIntersectionMultiSurface(VekOzmStream& stream, int version, uchar interpolation,
                                                                uchar hv, double& scale);

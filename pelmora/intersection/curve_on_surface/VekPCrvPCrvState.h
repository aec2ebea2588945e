#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekArcStretches.h"
#include "VekArcsSideBySide.h"
#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekNumberedValues.h"
#include "VekReturningCurves.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// The data of an intersection of two p-curves: its inputs, its results, and the steps of a run.
struct VekIntersectionPCrvPCrv::State {
  explicit State(VekGeoFactory* geometry, VekSoftwareConfiguration* config);

  // A place, or an end of a stretch, by global values on both curves.
  struct Place {
    double w[2];
    double gap;  // the distance there, in space
  };
  struct Confusion {
    Place start, end;  // rising on the first curve
    VekEdgeCurve* edgeCurve = nullptr;
  };
  struct Mixed {  // at a collapsed side of the surface: the stretch of each curve that lies on it
    double start[2], end[2];
  };

  VekGeoFactory* factory;
  VekConfigurationRef configuration;
  VekLocked<const VekPCurve> curve[2];
  const VekEdgeCurve* edge[2] = {nullptr, nullptr};  // null: none given
  const VekPointOnEdgeCurve* ends[2][2] = {};        // start and end of each edge curve, null: none given
  VekCrvLimits limits[2];
  double extremity, confusion, tangential;  // tolerances
  bool dropsTangentialEnds = false, stabilizes = false;
  bool keepsRepeated = false;  // for developers: what several pieces find is reported each time

  std::vector<Place> points;  // by the first, then the second curve
  VekNumberedValues heights;  // while they are searched: of these points, as places in the plane of both values
  std::vector<Mixed> mixed;
  std::vector<Confusion> confusions;  // by the first curve
  bool isClosed[2] = {false, false};
  std::unique_ptr<VekArcsSideBySide> sideBySide;
  mutable std::unique_ptr<VekReturningCurves> returning;  // once it is asked for
  int point = -1, mixedPoint = -1, stretch = -1;

  void Forget() {
    points.clear(), mixed.clear(), confusions.clear(), heights.Clear(), sideBySide.reset(), returning.reset();
    point = mixedPoint = stretch = -1;
  }

  // --- The run
  void Search();
  void OrderAlongSecondCurve();
  const VekTolerance& GetTolerance() const;
  VekMathPoint At(int side, double w) const;
  double GetLength(int side, double from, double to) const;  // of a short way along a curve, in space

  // A part to be searched: an arc, or the straight piece from the end of a curve to the point that its edge curve ends
  // at.
  struct Piece {
    const VekMathFunctionX* uv[2];  // of an arc: null until it is needed
    std::unique_ptr<VekMathFunctionX> own[2];
    double low, high;
    int arc;
    const VekCrvParam* end = nullptr;  // of a gap: where every solution on it lies
  };
  void GetPieces(int side, std::vector<Piece>& pieces, std::vector<VekArcStretch>& stretches) const;
  double GetReachUV() const;
  bool SolvePieces(Piece& a, Piece& b);
  void AddPlace(const VekCrvParam& on1, const VekCrvParam& on2, bool isGap);
  double GetReach(const Place& place) const;
  bool IsTangentialEnd(const Place& place) const;
  bool AreAlong(const VekCrvParam& on1, const VekCrvParam& on2) const;
  void FindClosingPoints();
  class PlacesAtEnds;
  void AddClosingPointsBeside();
  Place GetTwin(Place place, int side) const;
  void CompleteClosedCurves();
  void DropSharedClosingPoints();
  void AddSharedEnds();
  void FindConfusions();
  std::vector<bool> JoinPlaces(bool byWay);  // finds the confusions; returns which places lie in them
  void AddStretchesSideBySide();
  bool Holds(const Confusion& outer, const Confusion& inner) const;
  bool GrowOver(Confusion& found, const Confusion& other) const;
  std::vector<int> GetRows(int sense) const;
  const VekReturningCurves& GetReturning() const;
  std::vector<std::array<int, 2>> GetParts() const;
  bool IsOnAnArc(int side, const VekMathPoint& place) const;
  bool IsInside(const Confusion& found, const Place& place) const;
  bool RunTogether(const Place& from, const Place& to) const;
  double GetFoot(int side, double w, double guess, double bound1, double bound2) const;
  void FindMixedPoints();
  void Stabilize();
  void Trace() const;

  template <class Action>
  void ForEachPair(Action action) const;  // of all results, as records hold them

  // --- Reading
  int GetSide(const VekCurve* given, int side, const char* method) const;
  int GetSideOfEdge(const VekEdgeCurve* given, const char* method) const;
  VekCrvParam GetParam(int side, double w) const;
  const Place& GetPoint(const char* method) const;
  Confusion& GetConfusion(const char* method);
  const Mixed& GetMixed(const char* method) const;
  VekPointPositionOnCurve GetPosition(int side, double w) const;
  VekIntersectionPCrvPCrvSign GetSignature(int side) const;
  VekIntersectionPCrvPCrvCrossing GetCrossing(int side) const;
};

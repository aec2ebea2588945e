#pragma once

#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "VekNearestOnSurfaces.h"
#include "VekNumberedValues.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;
class VekLaidImage;
class VekMathDirection;
class VekMultiSurface;
class VekPCurve;
class VekProjectionCrvSurGen;
class VekSurface;

// A stretch of a curve and what it is laid down on: one cell of a grid of surfaces.
struct VekLaidStretch {
  int iu = 0, iv = 0;
  double w[2] = {0, 0};                // on the curve
  double uv[2][2] = {{0, 0}, {0, 0}};  // ends, on the cell's surface
  VekMathPoint ends[2] = {};           // the same in space
  double distance = 0;                 // the largest between the curve and the surface
  bool isBridge = false;               // between the feet on both sides of a valley
  bool isPlace = false;                // the whole stretch lies on one place, within the resolution: there is no curve
  std::shared_ptr<VekProjectionCrvSurGen> projection =
      nullptr;                                    // has the curve; null: it is a straight line of the parameters
  int rank = 0;                                   // among the projection's curves
  std::shared_ptr<VekLaidImage> image = nullptr;  // when the projection has made it
  bool isAstray = false;                          // the image leaves its branch: two shorter ones may be better

  VekPCurve* CreateCurve(VekGeoFactory* factory, VekSurface* surface) const;  // null when it can't be made
};

// How far a curve may be from what it is laid down on.
struct VekLayDownReach {
  double onSurfaces;  // where it has feet there
  double onBorders;   // beside the grid
};

// How one curve can be laid down on a grid of surfaces.
//
// Where the curve has feet of perpendiculars on the cells, these are taken, all branches of them. Elsewhere, beside the
// borders of the grid and over its sharp edges, it lies on the nearest border. Stretches that fit together end to end
// make a way along the whole curve. Along a direction, it has its feet where lines of that direction meet the cells.
class VekLayDownPath {
 public:
  // Nothing farther than the reach is looked at. `nearest` is a search on these surfaces, which many paths can share.
  VekLayDownPath(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* surfaces,
                 VekNearestOnSurfaces& nearest, VekCurve* curve, const VekCrvLimits& limits,
                 const VekLayDownReach& reach, const VekMathDirection* direction = nullptr);

  // The stretches in the order of the curve, none farther than the distance, each beginning where the last one ended.
  // Empty when there is no such way.
  std::vector<VekLaidStretch> Find(double distance) { return FindCurves(distance, false, nullptr); }
  // The same for curves that come near the surfaces in parts only: as much as there is, in the order of the curve, and
  // if possible from the place where the curve before it ended, and, when it is followed by another one, to the nearest
  // place of its own end. `before` may be null. When this curve goes on where that one ended, over a valley or an edge,
  // a piece leads from there to its first part.
  std::vector<VekLaidStretch> FindParts(const VekLaidStretch* before, bool goesOn, bool isFollowed);
  bool IsAtEnd(double w) const { return GoesOn(w, limits_.GetHighParam()); }  // of the curve
  // Whether next to nothing of the curve lies between what was laid down up to one parameter and what begins at
  // another.
  bool GoesOn(double reached, double w) const { return GetMissing(reached, w) == 0; }

  double GetStartDistance() { return Locate(limits_.GetLowParam(), nullptr).distance; }  // from the surfaces

 private:
  using Place = VekNearestPlace;
  // In resolutions.
  static constexpr double kAbut = 0.1;   // of the curve, may lie between two stretches that follow each other
  static constexpr double kMeet = 0.99;  // between stretches that meet: their images end beside them, not there
  static constexpr double kTouch = 0.5;  // between two places that are one: searches end so far beside a pole
  // Under: the closest ones that are no farther than the curve is from the surfaces. Closest: of the feet. Nearest: and
  // no border is nearer.
  enum class Feet { Under, All, Closest, Nearest };
  bool HasManyPatches() const;
  bool CollectUnder();
  bool CollectBeside();
  void CollectBest();
  void Collect(Feet feet);
  bool IsNearest(const std::vector<VekLaidStretch>& way);
  bool IsNearest(const VekLaidStretch& stretch);
  // Whether no way over the surface stays nearer to the curve than a distance. `way`: any one.
  bool MeetsBarrier(const std::vector<VekLaidStretch>& way, double distance);
  bool TurnsBack(const std::vector<VekLaidStretch>& way);
  class Trace;
  // Adds what a way needs that leaves out the loops of another one.
  void LeaveOutLoops(std::vector<VekLaidStretch> way);
  bool FindPassage(const Trace& a, const Trace& b, double at, double* x) const;
  void ChangeOver(Trace& a, double near, Trace& b, double at);
  void AddParts(Trace& trace);
  static constexpr double kHardlyFarther = 1.1;  // times the distance of the nearest way: as good, if simpler
  // A way that is farther than that may have a nearer one beside it.
  double GetMore(double distance) const { return kHardlyFarther * distance + resolution_; }
  // A branch that was cut at the reach ends there, and its image may be a rounding error farther.
  bool IsBeyondReach(double distance) const { return distance > reach_.onSurfaces + resolution_; }
  void Sort();  // in the order in which they can follow each other
  void ProjectOnCells(Feet feet);
  bool TakeBranches(double distance);
  void ProjectNearest(const std::vector<double>& at, bool closestOnly);
  // Both are false when a branch is left out, as it is too far somewhere.
  bool Take(const std::shared_ptr<VekProjectionCrvSurGen>& projection, int iu, int iv);
  bool ProjectOnCell(int iu, int iv, const VekCrvLimits& onCurve, bool closestOnly, double reach = HUGE_VAL);
  // The parts of the curve where nothing is laid down yet. `besideFar`: also those laid down only on places farther
  // than the nearest ones.
  std::vector<std::pair<double, double>> FindGaps(bool besideFar);
  void FillGaps(bool besideFar);
  void FollowBorders(double from, double to);
  void AddMoments(std::vector<Place>& steps);
  std::vector<Place> FindStray(const Place& from, const Place& to);
  void AddAlongBorders(const std::vector<Place>& places);
  double GetReach(const Place& place) const;
  bool IsNear(const Place& place) const { return place.distance <= GetReach(place); }
  void Connect(std::vector<Place>& places, const Place& to);
  int GetRunning(const Place& from, const Place& to) const;
  VekLaidStretch MakeLine(const Place& from, const Place& to) const;
  void AddAlongBorder(const std::vector<Place>& places, size_t first, size_t last, int running);
  bool IsCloseLine(const VekLaidStretch& line, const Place& from, const Place& to) const;
  void AddLines(const std::vector<Place>& places, size_t first, size_t last);
  void AddBorderPiece(const std::vector<Place>& places, size_t first, size_t last);
  double MeasureBorder(const std::vector<Place>& places, size_t first, int running, double known) const;
  void Bridge(bool mayBend);
  void BridgeAside(const VekLaidStretch& straight);
  Place LocateEnd(const VekLaidStretch& stretch);
  std::optional<VekLaidStretch> MakeBridge(const VekLaidStretch& a, const VekLaidStretch& b, const Place* along);
  void LeadFrom(const VekLaidStretch& before, std::vector<VekLaidStretch>& way);
  void BridgeOverBorder(const VekLaidStretch& a, const VekLaidStretch& b);
  void BridgeOverCells(const VekLaidStretch& a, const VekLaidStretch& b);
  void MeasureLine(VekLaidStretch& stretch, double from, double to) const;
  Place Locate(double w, const Place* before) { return nearest_.Find(curve_, w, before); }
  VekMathPoint EvalCurve(double w) const;
  double GetLength(double from, double to) const;
  bool GoesOn(const VekLaidStretch& a, const VekLaidStretch& b) const;
  static double GetSlack(const VekLaidStretch& stretch);
  bool IsNextInOrder(const VekLaidStretch& a, const VekLaidStretch& b) const;
  long GetMissing(double from, double to) const;  // length of the curve there, in resolutions; 0 for next to nothing
  long CountMissing(double length) const;
  void MeasureLengths();
  std::vector<size_t> FindNeighbours(size_t stretch) const;
  void FindFormer();
  std::vector<VekLaidStretch> FindCurves(double distance, bool mayLeap, const VekMathPoint* start);
  bool MakeImage(VekLaidStretch& stretch);
  void JoinOverPlaces(std::vector<VekLaidStretch>& way) const;
  void Halve(const VekLaidStretch& whole);
  using Loss = std::pair<long, int>;  // length of the curve that a way leaves out, in resolutions, and its leaps
  std::vector<VekLaidStretch> FindNearWay(double distance, bool mayLeap, const VekMathPoint* start);
  double FindLeastDistance(bool mayLeap, const VekMathPoint* start) const;
  double GetGap(const VekLaidStretch& stretch, int end) const;  // at its start (0) or end (1), from the curve
  double GetLeastGap(int end) const;
  std::vector<VekLaidStretch> Search(double distance, bool mayLeap, const VekMathPoint* start,
                                     Loss* loss = nullptr) const;  // the loss stays when there is no way

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekMultiSurface* const surfaces_;
  VekCurve* const curve_;
  const VekCrvLimits limits_;
  const VekLayDownReach reach_;
  const double resolution_;
  const VekMathDirection* const direction_;
  const bool isClosed_[2];  // the grid, in u and in v
  VekNearestOnSurfaces& nearest_;
  std::vector<VekLaidStretch> stretches_;
  std::vector<std::array<double, 2>> lengths_;  // of the curve up to the start and end of each stretch
  VekNumberedValues starts_;                    // of the stretches, by these lengths
  std::vector<std::vector<size_t>> former_;     // those that each stretch goes on from, in their order
  double reachOnCurve_ = 0;                     // how far apart those may begin and end that follow each other
  std::optional<VekMathPoint> nearestEnd_;      // where the next curve begins: a way to another place ends with a leap
  int changesLeft_ = 0;                    // of the nearest place, to be located; more mean that it never comes to rest
  double taken_ = 0, leftOut_ = HUGE_VAL;  // beside the closest branches: all up to there, and the next one
  double reachOfFeet_ = HUGE_VAL;          // if less than that of the surfaces
  bool isOnlyUnder_ = false;               // no others were looked at
  bool isFar_ = false;                     // a place of the curve is farther from the surfaces than the reach
};

#pragma once

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "VekCrvSurFollower.h"
#include "VekMathInterval.h"
#include "VekNumberedValues.h"
#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekPieceExtent.h"
#include "pelmora/framework/VekSurfacePieces.h"

// A stretch of the curve that stays on the surface, between two places of it.
struct VekCrvSurStretch {
  std::vector<VekCrvSurNode> nodes;
  bool hasCrossing[2] = {false, false};  // the curve crosses the surface at that end
};

// Finds all places where a limited curve meets a limited surface.
//
// Pieces of both are paired. A pair is done when a direction shows a gap between them, or when the map from (w, u, v)
// to the gap is one to one: then Newton steps find the only crossing. The remaining pairs run along the surface. There
// the curve is followed with its foot on the surface as long as it stays near. That gives a function of one variable,
// which separates crossings, contacts and stretches, however flat they are. Everything else is halved.
//
// The pieces of the surface do not depend on the curve and are kept for the next one.
class VekCrvSurSearch {
 public:
  // Sine of the angle to the tangent plane below which the curve counts as running along it.
  static constexpr double kTangent = 0.01;
  static constexpr double kForRounding = 1.01;  // of distances along the curve
  static constexpr double kExact = 1e-3;        // tolerances: a crossing, to which nothing is nearer
  void SetSurface(const VekSurface& surface, const VekSurLimits& limits);
  // With a box that is not empty, results outside it may be missing.
  void Run(const VekCurve& curve, const VekCrvLimits& limits, const VekSurLimits& area, double tolerance,
           const VekMathBox& box);

  // Follows the curve over its limits from the place nearest to (u, v) at their start, or at their end. False when it
  // does not stay on the surface all the way.
  bool FollowFromEnd(const VekCurve& curve, const VekCrvLimits& limits, const VekSurLimits& area, double tolerance,
                     bool fromHigh, const double uv[2], VekCrvSurStretch& stretch);

  std::vector<VekCrvSurNode> points;
  std::vector<VekCrvSurStretch> stretches;
  // Patches, by their rank along u, in which the profile of a surface of revolution lies on the axis. They are lines
  // without any area, and the search leaves them out. Only those that the curve comes near to.
  std::set<int> patchesOnAxis;
  // Whether the last run went as far as it should; otherwise something may be missing.
  bool IsComplete() const { return isComplete_; }
  long GetNumberOfEvaluations() const;
  long GetNumberOfVisits() const { return visits_; }
  VekCrvSurFollower& GetFollower() { return follower_; }

 private:
  struct Pair {
    int curve, surface;
  };
  // The curve from end to end, from a place on it. False when it leaves the surface.
  bool FollowToEnds(const VekCrvSurNode& start, const VekCrvLimits& limits, double tolerance,
                    VekCrvSurStretch& stretch);

  using Hull = VekCurvePieces::Hull;
  const Hull& GetHullOfCurve(int index) const;
  const Hull& GetHullOfSurface(int index);
  VekPieceExtent GetExtentOfSurface(int index, const VekMathVector& direction) const;
  bool AreApart(const Pair& pair);
  void Halve(const Pair& pair, bool curve);
  bool IsOnAxis(const VekSurfacePieces::Cell& patch) const;
  bool IsOutsideLimits(const Pair& pair) const;
  void Treat(const Pair& pair);
  // The steps of it. True when the pair is done.
  bool IsAtCrossing(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2);
  bool TreatAcross(const Pair& pair, const VekCurvePieces::Cell& on1);
  bool TreatAlong(const Pair& pair, const VekCurvePieces::Cell& on1, const double sizes[2]);
  bool IsStrip(const VekSurfacePieces::Cell& piece) const;
  void TreatPoint(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2);
  static bool IsLevel(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2);
  bool IsInNextPatch(const VekSurfacePieces::Cell& on2, const VekCrvSurNode& node) const;
  bool TakeCrossing(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, const double start[3]);
  void TakeCorner(const VekCurvePieces::Cell& piece, VekCrvSurNode node);
  bool CutCovered(const Pair& pair);
  std::vector<size_t> FindWalks(double low, double high) const;
  bool IsOnWalk(const VekCrvSurNode& node);
  template <class Nodes>
  bool ComesBy(Nodes& nodes, double w, const double middle[2], const double half[2]);
  bool IsPartOf(const VekCrvSurStretch& part, VekCrvSurStretch& whole);
  bool Explore(VekCrvSurNode node);
  struct Mark;
  struct Passage;
  void TakeWalk(const VekCrvSurFollower::Walk& walk);  // its crossings, contacts and stretches
  double GetFlatHeight() const;
  double GetDrift(const VekCrvSurNode& node) const;
  bool LeavesSlowly(const VekCrvSurNode& touch, const VekCrvSurNode& apart, double share);
  bool FindEndOfFlat(const VekCrvSurNode& flat, const VekCrvSurNode& apart, VekCrvSurNode& end);
  bool IsOnlyContact(const std::vector<Mark>& marks, size_t from, size_t to);
  double GetRounding();  // by which the surface may have left a shape that it was meant to be
  void EndAtFold(std::vector<Mark>& marks, Passage& passage, bool end);
  std::vector<Mark> MarkPlaces(const VekCrvSurFollower::Walk& walk);
  void MarkCorners(const VekCrvSurFollower::Walk& walk, std::vector<Mark>& marks) const;
  bool IsBesideSeam(const std::vector<Mark>& marks, const Passage& passage);
  void TakePassage(std::vector<Mark>& marks, const Passage& passage);
  static double MeasureWay(const std::vector<Mark>& marks, size_t from, size_t to);
  VekCrvSurStretch MakeStretch(const std::vector<Mark>& marks, const Passage& passage, size_t from, size_t to) const;
  void AddStretch(VekCrvSurStretch stretch);
  VekMathInterval GetReach(const VekCrvSurStretch& stretch) const;
  std::vector<size_t> FindStretches(const VekCrvSurStretch& stretch) const;
  bool Join(const VekCrvSurStretch& known, VekCrvSurStretch& stretch);
  void JoinOverSeams();
  bool IsOnSeam(const VekCrvSurNode& node);
  bool IsNext(const VekCrvSurNode& a, const VekCrvSurNode& b);
  bool IsSamePlace(const VekCrvSurNode& a, const VekCrvSurNode& b, bool acrossSeams);
  void AddPoint(const VekCrvSurNode& node);
  void TakeRoundedContacts();
  void JoinContacts();

  const VekSurface* surface_ = nullptr;
  std::optional<double> rounding_;  // once it was asked for
  std::unique_ptr<VekSurfacePieces> surfacePieces_;
  VekCurvePieces curvePieces_;
  VekCrvSurFollower follower_;
  std::vector<Hull> hulls_[2];  // of the surface's blocks and cells; a first half below 0: not yet made
  unsigned generation_ = 0;     // of the pieces that they belong to
  std::vector<Pair> waiting_;
  VekNumberedValues alongCurve_;  // of the points
  struct ByPlace {                // on the curve
    using is_transparent = void;
    bool operator()(const VekCrvSurNode& a, const VekCrvSurNode& b) const { return a.w < b.w; }
    bool operator()(double w, const VekCrvSurNode& node) const { return w < node.w; }
    bool operator()(const VekCrvSurNode& node, double w) const { return node.w < w; }
  };
  struct KnownWalk {  // of thousands of nodes, and each question may add one
    std::multiset<VekCrvSurNode, ByPlace> nodes;
    double covered[2];
  };
  std::vector<KnownWalk> walks_;
  VekNumberedValues walkMiddles_;  // of what they cover
  double longestWalk_ = 0;
  VekNumberedValues stretchMiddles_;  // of their reaches; one that was joined to another has no nodes until the end
  double longestStretch_ = 0;
  // Ways from a place of the surface to a seam, by whether they end or start there. They are stretches when the curve
  // comes to a place on the other side, too.
  std::vector<VekCrvSurStretch> waysToSeams_[2];
  std::vector<VekCrvSurNode> nearestAtSeams_[2];  // of walks that start or end at one
  double tolerance_ = 0;
  VekMathBox box_;
  long visits_ = 0;
  bool isComplete_ = true;
};

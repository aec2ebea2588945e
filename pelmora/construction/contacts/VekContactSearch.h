#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathPoint2D.h"
#include "VekPlacesInSpace.h"

class VekCrvLimits;
class VekMathFunctionX;
class VekPCurve;
class VekTolerance;

// All places at which lines or circles of a parameter plane touch up to three curves of it.
//
// A chord between two places of one circle makes equal angles with the tangents there: twice its angle is the sum of
// theirs. Each condition is such a sum, so that a search needs neither centres nor radii, and a solution is simple
// unless its circle has the curvature of a curve that it touches. The curves are cut into pieces with bounds on how far
// they reach and turn. A combination of pieces is left out when a condition cannot hold on it, solved when it holds one
// solution at most, and cut otherwise: no solution is missed.
//
// Places closer than the small length of the tolerance object are one: chords between them have no direction.
class VekContactSearch {
 public:
  static constexpr int kRoom = 3;
  // The chord from one place to another, by their indexes, and how often its angle counts.
  struct Chord {
    int from, to;
    double factor;
  };
  struct Condition {
    std::vector<Chord> chords;
    std::array<double, kRoom> tangents;  // how often the angle of each curve's tangent counts, with the sign as it is
    double constant;                     // the sum of all is this, or differs from it by full turns
  };
  // Circles of a known radius have their centres beside the curves: 1 left, -1 right. Two curves, or one and a point.
  struct Radius {
    double radius;
    std::array<int, 2> sides;
  };
  struct Contact {
    VekCrvParam param;
    VekMathPoint2D point;
    VekMathVector2D tangent;  // unit
  };
  using Solution = std::array<Contact, kRoom>;

  explicit VekContactSearch(const VekTolerance& tolerance) : tolerance_(tolerance) {}

  // Each returns the index of the place. Curves come first; they are borrowed and must be locked.
  // `slack`: how far beyond each end a contact still counts as that end; rounding only by default.
  // `cuts`: parts of the curve in its order, which neither meet nor share a place.
  int AddCurve(const VekPCurve* curve, const VekCrvLimits& limits, const double* slack = nullptr,
               const std::vector<VekCrvLimits>& cuts = {});
  // Solutions that lie on both of two such parts, given by the curve and the rank of its part, are left out.
  void LeaveOut(const std::array<int, 2>& first, const std::array<int, 2>& second) {
    leftOut_.insert({std::min(first, second), std::max(first, second)});
  }
  int AddPoint(const VekMathPoint2D& point);
  // Curves that share a stretch are touched by whole families along it. The search then gives up sooner.
  void ExpectContinuum(bool expects) { expectsContinuum_ = expects; }
  // Larger circles may be left out.
  void SetLargestRadius(double radius) { largestRadius_ = radius; }

  // As many conditions as there are curves determine a solution; further ones, which follow from them, only save work.
  // `sides`: on which side of each curve the centre lies, 1 left, -1 right, 0 either.
  void Run(const std::vector<Condition>& conditions, const std::array<int, kRoom>& sides = {});
  // Centres that come as near to each other as the resolution, and no nearer, are one.
  void Run(const Radius& radius);

  // In no particular order. A contact at the end of the limits, or beside it by rounding, is that end.
  const std::vector<Solution>& GetSolutions() const { return solutions_; }
  // Whether solutions form a continuum. Those found beside it are given.
  bool HasContinuum() const { return hasContinuum_; }
  // Whether the search was too long: solutions may be missing.
  bool GaveUp() const { return gaveUp_; }

 private:
  struct State {  // of a curve at a place, or of a point, which stands still
    double x, y, angle = 0, speed = 0, turn = 0;
  };
  // A stretch of one arc, in its local values. Speed and turning of the tangent are bounds over the stretch.
  struct Piece {
    int arc;
    double middle, half;
    State at;
    double speedLow, speedHigh, turnLow, turnHigh;
    double reach, swing;  // how far place and tangent may differ from those of the middle
    int part = -1;        // the first of its two halves
    int cut = -1;         // the rank of the part of the curve that it belongs to; -1: of none
  };
  struct Curve {
    const VekPCurve* curve;
    double low, high;  // global limits
    double reach[2];   // how far beyond them contacts are found
    std::vector<Piece> pieces;
    std::vector<int> first;  // pieces that cover the curve
  };
  struct Cell {
    std::array<int, kRoom> piece;
  };
  enum class Verdict { Done, Cut };
  // As many conditions as there are curves, in the middle of a cell, with bounds of their derivatives all over it.
  struct Linear {
    double f[kRoom], J[kRoom * kRoom], low[kRoom * kRoom], high[kRoom * kRoom];
    bool isBounded = true;
    int decisive = -1;  // a piece without which a condition could not hold: cutting it alone leaves the cell out
  };
  static constexpr double kSlack = 1e-9;        // relative: bounds are wider than they need be, for rounding
  static constexpr double kNoInfluence = 1e-9;  // of the largest singular value: smaller ones are rounding
  static constexpr double kSingular = 1e-5;     // flatness of the conditions where solutions are multiple
  static constexpr double kDependent = 1e-12;   // ... where only rounding makes them different conditions
  static constexpr double kNear = 4;            // half cells

  void Search();
  // Of the circles that touch one place and pass through others.
  struct Diameters {
    double least = 0, most = HUGE_VAL;
    // A place at this height above the tangent, which is exact but for a room, and this far away. False: none is left.
    bool Narrow(int side, double height, double room, double nearest, double farthest);
  };
  struct Row;
  struct Stretch;
  void GroupTurns(Curve& curve) const;
  std::vector<Cell> FindFirstCells();
  bool IsLeftOut(const std::vector<Stretch>& stretches) const;
  bool MayHold(const std::vector<Stretch>& stretches, double* effects) const;
  State EvalAt(int curve, int arc, double local) const;
  int AddPiece(int curve, int arc, double low, double high, const Piece* whole);  // that it is a part of, or null
  int Split(int curve, int piece);                                                // the first half; the second follows
  void GetStates(const Cell& cell, State* states) const;
  // The difference of a condition, between half a turn either way, and its derivatives. With a radius the conditions
  // are the two coordinates between the centres, or the distance from centre to point, by the radius.
  double Eval(int condition, const State* states, double* slopes) const;
  // The chord between two places of a cell, from the first one, and how its angle follows each of them: in the middle,
  // and bounds all over the cell. Where the places may meet it has none.
  struct Sight {
    double angle, length, reach;
    bool isClear;
    double slopes[2], low[2], high[2];
  };
  using Sights = std::array<Sight, kRoom>;
  static size_t GetPair(int i, int k) { return static_cast<size_t>(i + k - 1); }
  void Look(const Cell& cell, const State* states, Sights& sights) const;
  bool MayBeOnCircle(const Cell& cell, const State* states, const Sights& sights) const;
  // The same over a cell, with bounds of the derivatives; false where a chord may vanish.
  bool EvalOver(int condition, const Cell& cell, const State* states, const Sights& sights, double& value,
                double* slopes, double* low, double* high) const;
  int GetNumberOfConditions() const;
  struct Centre {
    double x, y, speed;  // along the curve's tangent
  };
  Centre GetCentre(int curve, const State& state) const;
  double EvalCentre(int condition, const State* states, double* slopes) const;
  bool EvalCentreRange(int condition, const Cell& cell, const State* states, double* low, double* high) const;
  double GetLargestSpeedOfCentre(const Cell& cell, int curve) const;
  // Relative to the radius: how far the centre moves from the middle, at most, and how far both stay apart. 0 without a
  // radius.
  double MeasureMoveOfCentre(const Cell& cell, int curve) const;
  double MeasureRoomBetweenCentres(const Cell& cell, const Linear& linear) const;
  struct Approach;
  Approach EvalApproach(const Cell& cell, const double* x) const;
  bool SolveApproach(const Cell& cell, double* x) const;
  bool FindApproachStep(const Cell& cell, const Approach& here, double* move) const;
  bool DoCentresTouch(const Approach& here) const;
  void Follow(const Cell& cell, int given, double* x) const;
  bool MoveInside(const Cell& cell, int k, double* x) const;
  double GetGap(const Cell& cell, const double* x) const;
  bool IsCircleKnown(const Solution& solution, bool isSingular) const;
  void JoinWhereCentresTouch();
  bool TakeStandstill(const Cell& cell);
  bool FindStandstill(const Cell& cell, int k, double& still) const;
  bool IsSameCentre(const Cell& cell, int k, double contact, double other) const;
  bool TakeBesideStandstill(const Cell& cell, int k, const double* still);
  bool IsOnlyTouch(const Cell& cell, const double* touch) const;
  bool TakeNearTouch(const Cell& cell);
  Verdict Treat(const Cell& cell, int& widest);
  bool MayHold(const Cell& cell, const State* states, const Sights& sights, Linear& linear) const;
  bool AreTangentsApart(const Condition& condition, const Cell& cell, const State* states, const Sights& sights) const;
  bool MeasureEffects(const Cell& cell, const Sights& sights, double* effects) const;
  Verdict TreatAsSimple(const Cell& cell, const Linear& linear);
  bool TakeNearSingular(const Cell& cell);
  bool Solve(const Cell& cell, double* x, double& flatness, double* atStart = nullptr) const;
  void FindStrengths(const Cell& cell, const State* states, const double* J, double* strengths) const;
  static void ClearRounding(int n, double* J);
  bool AreOneCircle(const Solution& a, const Solution& b) const;
  VekMathPoint GetMiddle(const Solution& solution) const;  // of its contacts
  VekMathPoint GetCentre(const Solution& solution) const;  // of a circle of the known radius
  void Remember(const Solution& solution);
  void RememberSolutions();
  void CountOnce(const Solution& one);
  void FindContinuum();
  bool IsNear(const Cell& cell, const double* x) const;
  void Take(const Cell& cell, const double* x, bool isSingular);
  const Piece& Get(const Cell& cell, int k) const { return curves_[k].pieces[cell.piece[k]]; }

  const VekTolerance& tolerance_;
  std::vector<Curve> curves_;
  std::vector<State> points_;
  std::set<std::array<std::array<int, 2>, 2>> leftOut_;
  const std::vector<Condition>* conditions_ = nullptr;  // null: the radius counts
  const Radius* radius_ = nullptr;
  std::array<int, kRoom> sides_ = {};
  double largestRadius_ = HUGE_VAL;
  double noise_ = 0;  // differences below it are none
  std::vector<Solution> solutions_;
  VekPlacesInSpace middles_;        // of each of them
  VekPlacesInSpace centres_;        // of each of them, when the radius counts
  std::vector<char> areSingular_;   // for each of them
  std::vector<Solution> singular_;  // where the conditions depend on each other
  std::vector<Solution> counted_;   // one for each circle that touches one of the curves in many places
  bool expectsContinuum_ = false, hasContinuum_ = false, gaveUp_ = false;
};

#pragma once

#include "VekMathMarch.h"

class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekMathSetOfPointsNDWithVectors;

// One march in one direction.
//
// Each step predicts a point from the last two, corrects it onto the curve, and is judged: by the chord error, the
// turn, and whether it stayed on its branch. Then everything that may end the march is looked for between the two
// points, and the first of it becomes the end.
class VekMathMarcher {
 public:
  VekMathMarcher(VekMathImplicitSystem& system, const VekMathIntervalND& domain, VekMathSetOfPointsND& track);
  VekMathDiagnostic Run(const double* start, const double* direction);

  class LengthSystem;

 private:
  // A correction, as a part of the step, that leaves no room for another branch.
  static constexpr double kForetold = 2e-3;
  static constexpr double kMaxCorrection = 0.3;  // of the step
  // The sine with a border below which a later step decides whether it is crossed.
  static constexpr double kRealCrossing = 1e-4;
  struct Node {
    double x[kVekRoom], t[kVekRoom];
    int sign = 0;           // of the determinant of the Jacobian closed by t; 0 when unknown
    int border = -1;        // 2k or 2k + 1 when the step was cut at that bound
    bool base = false;      // ... of the base domain, where the last support left it
    bool atOnce = false;    // ... which the curve leaves without getting any further
    bool singular = false;  // ... at a singular point of the system
    bool atBend = false;    // the curve goes on in another direction
    bool hasBent = false;   // ... as it does already: more tightly than the shortest step can follow
  };
  enum Verdict { kAccepted, kTooLong, kFailed };
  // Something on the way from one point to the next that may end the march. Lower ranks win where two lie together.
  struct Event {
    int code = 0, rank = 9, index = -1;
    double at = 0;  // parameter on the arc
    double x[kVekRoom], t[kVekRoom];
  };

  // --- start
  bool Begin(const double* start, const double* direction);
  bool ChooseSense(const double* direction);
  double GetSine(const double* t, int k) const;
  bool LeavesAtOnce() const;

  // --- steps
  bool Step(Node& next);
  bool TryStep(Node& next);
  void Predict(double h, VekMathArc& arc) const;
  double LongestStep();
  struct Crossing {
    double at = 0;    // parameter on the arc
    int border = -1;  // as in Node; -1 when there is none
    bool base = false;
    double bound = 0;
    bool isBehindFlat = false;  // the arc crosses another border before, so flatly that the curve need not
  };
  bool GoesOut(const VekMathArc& arc, double at, int border) const;
  Crossing FindCrossedBorder(const VekMathArc& arc, bool isForetold = true) const;
  bool SolveOnBound(const double* along, int k, double* x, bool& isSharp);
  bool FindCrossingOnBound(const VekMathArc& arc, int k, double* x);
  void RefineCrossingOnBound(const VekMathArc& arc, int k, double* x);
  bool Land(const VekMathArc& arc, Crossing crossing, Node& next);
  Verdict Judge(const Node& next, double& factor);
  Verdict CheckMiddle(const Node& next, double& factor);
  bool MeetsOtherBranch(const Node& next);
  bool TurnsAtCrossing(const Node& next);
  bool KeepsItsBranch(const double* place, const Node& next);
  void KeepFreeUnknowns(const double* foretold, Node& next);
  bool HoldOnBounds(Node& next);
  bool GoesRound(const Node& next);
  void KeepOneRound();
  double Surprise(const double* foretold, const double* t, double length) const;
  bool ArriveAtSingularPoint(const double* along, int k, Node& next);
  void FollowOrientation(const Node& next);
  bool StepAcross(Node& next);
  bool HaveJump(const double* from, const double* to);
  bool FindBend(double reach, Node& next);
  bool TurnAtBend();
  double ArcLength(const double* x0, const double* t0, const double* x1, const double* t1) const;

  // --- supports of a multiple domain
  bool IsOutside(int support, const double* x) const;
  bool HaveAllLeft(const double* x) const;

  // --- events
  bool FindEnd(Node& next, Event& end);
  bool OnlyTouches(const VekMathArc& arc, double length, Node& next);
  void FindEndPoints(const VekMathArc& arc, Event& end);
  void FindStart(const VekMathArc& arc, Event& end);
  void FindConstraints(const Node& next, const VekMathArc& arc, Event& end);
  double GetReach(const VekMathArc& arc) const;
  bool MeetsPoint(const VekMathArc& arc, const double* point, double& at, double* t);
  void FindSingularPoint(const VekMathArc& arc, Event& end);
  void Offer(const Event& candidate, Event& end) const;

  // --- results
  void Append(const double* x, const double* t);
  void AppendInside(const double* x, const double* t);
  void Replace(int index, const double* x, const double* t);
  void Finish(int code);
  void FillClosedTrack();
  void SnapCorner(Event& end) const;
  void ListConstraints(const double* x, int first);
  VekMathDiagnostic Answer();

  VekMathImplicitSystem& s_;
  const VekMathIntervalND& domain_;
  VekMathSetOfPointsND& track_;
  VekMathSetOfPointsNDTwoTangents* twoTangents_;
  VekMathSetOfPointsNDWithVectors* vectors_;
  const VekMathMarchSettings& settings_;
  const int n_;
  const double epsg_;
  double near_[kVekRoom];  // closer to a bound an unknown counts as on it
  VekMathCorrector corrector_;

  Node now_;
  Node mark_;  // a place of a long march
  int markedPoint_ = 0;
  static constexpr int kHistory = 3;  // points that the prediction looks at
  struct Past {
    double x[kVekRoom], t[kVekRoom];
    double way;  // arc length to the point after it
  };
  Past before_[kHistory - 1];  // the latest first
  int nbBefore_ = 0;
  double h_ = 0;           // next step
  double bendBefore_ = 0;  // chord error over the square of the step, of the last step
  double chordError_ = 0;  // of the last step judged, as a part of the one allowed
  double surprise_ = 0;    // by which the last point may have missed its prediction, in length
  bool singularStart_ = false;
  int calmSteps_ = 0;       // steps in a row that turned little
  bool hasTurned_ = false;  // at a bend, in this step
  // The given start, the place on the curve beside it, and the tangent there.
  double start_[kVekRoom], solvedStart_[kVekRoom], startTangent_[kVekRoom];
  int startIsEndPoint_ = -1;
  int steps_ = 0;
  double meeting_[kVekRoom];  // where the last step crossed another branch
  bool hasMeeting_ = false;
  double missed_[kVekRoom];  // a singular place that the curve passes without meeting it
  bool hasMissed_ = false;
  double constraints_[kVekRoom * 4];     // values at now_
  double constraintSize_[kVekRoom * 4];  // largest values seen
  bool watched_[kVekRoom * 4];           // the value exceeded the tolerance once
  int nbConstraints_ = 0;
  bool onSupports_ = false;  // some required support still holds the march
  int code_ = VekMathNotMarched;
};

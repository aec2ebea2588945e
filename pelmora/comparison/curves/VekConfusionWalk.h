#pragma once

#include <vector>

#include "VekCurveStretch.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekTolerance;

// Walks along two stretches at once and reports how far they stay together.
//
// Each curve has places where the walk stops: the ends of its smooth pieces and enough places between for its bends.
// The next place to come, on whichever curve it lies, is paired with the nearest point of the other one. So neither
// curve can leave and come back unseen, and parameters that run at different speeds do not matter. A pair that lies too
// far apart is approached in ever shorter steps, down to the resolution.
class VekConfusionWalk {
 public:
  enum Outcome { Apart = 0, OneGoesOn = 1, Confused = 2 };
  struct Pair {
    double place[2];
  };

  VekConfusionWalk(const VekCurveStretch& stretch1, const VekCurveStretch& stretch2, double tolerance, int places,
                   const VekTolerance& model);
  // The first point of one stretch need not lie at that of the other: the walk starts where they meet.
  void AllowShiftedStart() { allowsShiftedStart_ = true; }
  void RefuseTurningBack() { refusesTurningBack_ = true; }  // of the curves' directions against each other

  Outcome Run();
  // Places that belong together, increasing on both stretches.
  const std::vector<Pair>& GetPairs() const { return pairs_; }
  double GetReached(int i) const { return walkers_[i].at; }  // the last place still within the tolerance
  double GetMaxSquareGap() const { return maxSquareGap_; }
  // Where the curves are too far apart; null when something else ended the walk.
  const Pair* GetParting() const { return hasParted_ ? &parting_ : nullptr; }

 private:
  struct Stop {
    double place = 0;
    VekMathPoint point;
  };
  struct Walker {
    explicit Walker(const VekCurveStretch& walked) : stretch(&walked) {}
    const VekCurveStretch* stretch;
    int piece = 0;
    double at = 0;  // where it stands
    VekMathPoint point;
    VekMathVector direction;
    Stop next;
  };
  struct Step {
    double place[2];
    double square;  // of the distance there
  };
  void Stand(Walker& walker, double place) const;
  Step Follow(int first, const Stop stops[2], const double squareWays[2]) const;
  double FindFoot(const Walker& walker, const VekMathPoint& point, double to, double guess, VekMathPoint& foot) const;
  bool FindStart();
  bool Accept(double square);
  bool StaysAt(const Walker& walker, const VekMathPoint& point);
  Outcome Finish();

  Walker walkers_[2];
  double square_;  // of the tolerance
  int places_;
  const VekTolerance& model_;
  bool allowsShiftedStart_ = false, refusesTurningBack_ = false, isNearlyApart_ = false;
  std::vector<Pair> pairs_;
  double maxSquareGap_ = 0;
  Pair parting_{};
  bool hasParted_ = false;
};

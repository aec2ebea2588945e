#pragma once

#include <cfloat>
#include <deque>
#include <vector>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekKnownTracks.h"
#include "VekMathIntervalND.h"
#include "VekSectionCells.h"

// Leads to all blends between two surfaces whose kind reports what its sections are like: cuts both into cells
// until these are nearly flat and as small as a section, and shows each pair that may hold one. There a solver begins
// in the middle; what it finds reports whether to cut on.
//
// Where normals are nearly parallel, and where the solver has found nothing, the search insists on smaller and smaller
// pairs, after all others: between supports that nearly lie in each other there is hardly an end of them, and no blend.
// It gives up on these when it has gone without a new blend for as long as all others took, for half as many places as
// there are pairs left, and at least as long as its patience lasts: each new blend lets it go on as long again. Where
// supports only touch, few pairs are left; between rough ones many are, and a short blend may be in any of them.
class VekSectionSearch {
 public:
  // `size`: of a section. `parts`: where both surfaces are smooth; each begins with limits on both.
  // `patience`: how many places it shows at least, one after the other, that lead to no new blend before it gives up.
  static constexpr int kUsualPatience = 3000;
  // For straight sections: about a place where the supports touch there are several short blends.
  static constexpr int kPatienceWithChords = 6000;
  VekSectionSearch(const VekBlendSide* sides, const std::vector<VekMathIntervalND>& parts, double size,
                   VekSectionTest mayHold, int patience = kUsualPatience);
  // A place in the middle of the next pair, four parameters. False: there is none left, or it has given up.
  bool Next(double* x);
  // Then: whether it has given up before it came to insist. Another search must look for the rest.
  bool IsExhausted() const { return !pairs_.empty(); }
  // Where a spine has several places for this pair, one of them at a time counts: moves a place there.
  void KeepOnSpine(double& place) const;
  // The part of the spine for this pair, when it ends where a size turns back; else null.
  const VekMathInterval* GetPartBesideTurn() const { return current_.isBesideTurn ? &current_.onSpine : nullptr; }
  // Moves both contacts, four parameters, by a way in space, as far as their cells reach.
  void MoveContacts(const VekMathVector& way, double* x) const;
  // Whether a solution that was found from there is this pair's matter.
  bool IsBeside(const double* x) const;
  // The pair may hold more than what was found, which is no section, or lies beyond a border.
  void CutFurther();
  void CountTouches(long places) { done_.touches += places; }  // from which the way leads to where the supports touch
  void AddKnown(const VekMathSetOfPointsND& track);            // a blend that needs no place any more
  // Whether the pair may hold another blend beside such a one, as behind an end of it inside both surfaces, or where it
  // leaves them nearly along a border.
  bool MayHoldMore() const;

 private:
  struct Pair {
    int cells[2];
    VekMathInterval onSpine = {-DBL_MAX, DBL_MAX};  // where its sections may belong to
    int parallelCuts = 0, furtherCuts = 0;
    bool isRest = false;        // of the spine, behind the end of a blend
    bool isBesideTurn = false;  // of a size along the spine
  };
  struct Effort {
    long pairs = 0, places = 0;  // looked at, and shown
    long touches = 0;            // places that led to where the supports touch each other
  };
  struct End {  // of a known blend
    double x[4];
    bool isGrazing;
  };
  const VekBallCell& GetCell(const Pair& pair, int i) const { return trees_[i][size_t(pair.cells[i])]; }
  static bool IsInside(const VekMathIntervalND& part, const double* x, int k);
  bool IsGrazing(const double* end, const double* next) const;
  bool IsBeside(const double* x, double slack) const;
  bool IsBesideEnd(bool mustGraze) const;
  int FindRoot(int side, const VekMathIntervalND& part);
  int Measure(int side, VekBallCell cell);
  void Add(const Pair& pair) { (pair.parallelCuts + pair.furtherCuts > 0 ? insisting_ : pairs_).push_back(pair); }
  bool IsEdge(const VekBallCell& cell) const;
  bool TakeNext();
  void Cut(const Pair& pair, int side);
  int FindLarger(const Pair& pair) const;
  void FindMiddles(double* x) const;
  bool CutSpine();
  void LeaveRestOfSpine(double end, bool isLow);
  int ChooseCut(Pair& pair, const VekSectionCells& cells) const;

  const VekBlendSide* const sides_;
  const std::vector<VekMathIntervalND> parts_;
  const double size_;
  const int patience_;
  long mostPairs_;
  const VekSectionTest mayHold_;
  std::deque<VekBallCell> trees_[2];
  std::deque<Pair> pairs_, insisting_;
  Pair current_ = {};
  Effort done_, easy_, atBlend_;  // up to now, before it insists, and up to the last blend that was found
  VekKnownTracks known_;
  std::vector<End> ends_;
  VekSectionPlaces places_;  // of the current pair
};

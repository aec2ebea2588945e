#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekBlendBound.h"
#include "VekBlendSides.h"
#include "VekPlaceTree.h"

class VekConnectEquation;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// What a condition of a blend may be in a cell: a VekBlendBound, whatever the number of unknowns.
struct VekConditionBound {
  static constexpr int kMost = 6;    // unknowns
  static constexpr int kOthers = 3;  // conditions that a formula may add
  static constexpr int kRooms = 4;   // and limits of its sections
  double value, gains[kMost], rest;
};
struct VekConditionCounts {
  int conditions, rooms;
};
// Bounds all conditions from one cell for each side, and returns their numbers. Those beyond the unknowns only exclude.
using VekBoundConditions = std::function<VekConditionCounts(const VekPlaceCell* const* cells, VekConditionBound* f)>;

// For a formula whose unknowns are the parameters of these sides. When its conditions are also met by places that are
// no solution, it can report three others, which exclude these:
//
//   void EvalOthers(const Real* x, Real* g) const;
//
// It can also report four values that are above 0 in each section, so that a search for whole solutions needs to follow
// these only where there are some:
//
//   void EvalRooms(const Real* x, Real* g) const;
//
// `breaks`: where a size changes its formula along the last side, a spine, in order.
template <class Formula>
VekBoundConditions VekMakeBounds(const VekBlendSides& sides, const Formula& formula, std::vector<double> breaks = {}) {
  static constexpr int kUnknowns = Formula::kUnknowns;
  static_assert(kUnknowns <= VekConditionBound::kMost);
  const auto size = std::make_shared<VekSizeInCells>();
  size->breaks = std::move(breaks);
  return [sides, formula, size](const VekPlaceCell* const* cells, VekConditionBound* f) {
    VekBlendBound<kUnknowns> unknowns[kUnknowns],
        values[kUnknowns - 1 + VekConditionBound::kOthers + VekConditionBound::kRooms];
    int count = kUnknowns - 1, rooms = 0;
    for (int i = 0; i < sides.GetNumber(); ++i)
      for (int k = sides.GetParam(i); k < sides.GetParam(i + 1); ++k)
        unknowns[k].gains[k] = 1, unknowns[k].cell = cells[i];
    if (!size->breaks.empty()) unknowns[sides.GetNumberOfParams() - 1].size = size.get();
    formula(unknowns, values);
    if constexpr (requires { formula.EvalOthers(unknowns, values); })
      formula.EvalOthers(unknowns, values + count), count += VekConditionBound::kOthers;
    if constexpr (requires { formula.EvalRooms(unknowns, values); })
      formula.EvalRooms(unknowns, values + count), rooms = VekConditionBound::kRooms;
    for (int i = 0; i < count + rooms; ++i) {
      f[i].value = values[i].value, f[i].rest = values[i].rest;
      std::copy_n(values[i].gains, kUnknowns, f[i].gains);
    }
    return VekConditionCounts{count, rooms};
  };
}

// Finds all places where the conditions of a blend are met while one unknown has a given value, or some places on every
// solution. Supports and spines are cut into cells until these hold no such place, or one at most, or a single stretch
// of a solution. Newton's method leads there.
class VekPlaceSearch {
 public:
  // All unknowns are parameters of the sides. Borrows the equation.
  VekPlaceSearch(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, const VekBlendSides& sides,
                 VekBoundConditions bound, const VekTolerance& tolerance);
  VekPlaceSearch(VekPlaceSearch&&) = default;
  virtual ~VekPlaceSearch() = default;
  // Searches along a line in place of a curve, whose unknown is then the line's parameter. Borrows it.
  void UseLine(int side, const VekPlaceLine& line) { trees_[size_t(side)] = VekPlaceTree(sides_[side], line); }
  // Appends all places inside the domain, sorted. Several values must increase, and be those of a curve: its cells
  // exclude places for many of them at once. False, and nothing appended, where the places are not isolated.
  virtual bool Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                    VekMathSetOfPointsND& places);
  // Appends places on every solution inside the domain, sorted, however short that is. `bound`: the same conditions,
  // for this search. False, and nothing appended, where solutions fill areas, or take too long to find.
  bool FindAll(const VekBoundConditions& bound, const VekMathIntervalND& domain, VekMathSetOfPointsND& places);

 protected:
  VekSoftwareConfiguration* const configuration_;
  VekConnectEquation& equation_;
  const VekBlendSides sides_;
  const VekTolerance& tolerance_;

 private:
  struct Box {
    int cells[VekBlendSides::kMost];  // one for each side
    int first, last;                  // of the values
  };
  enum class Content { kNothing, kOne, kUnclear };
  struct Guess {
    int held;  // the unknown that keeps its value on the way to the solution
    double x[VekConditionBound::kMost];
  };
  using Guesses = std::vector<Guess>;
  // Of a solution inside a box, whose unknowns run from -1 to 1 there. The others are linear functions of one of them.
  struct Stretch {
    int held = 0;
    double at[VekConditionBound::kMost] = {}, slopes[VekConditionBound::kMost] = {};
    double strays[VekConditionBound::kMost] = {};  // how far these may leave the functions
    double from = -1, to = 1;
    Guess GetPlace(int dimension, double part) const;
  };
  bool Search(const std::vector<double>& values, const VekMathIntervalND& domain, size_t mostBoxes,
              VekMathSetOfPointsND& places);
  Box FindWhole(const std::vector<double>& values, const VekMathIntervalND& domain);
  int FindCell(const std::vector<double>& values, int index);
  Content Judge(const Box& box, Guesses& guesses) const;
  Content Judge(const VekPlaceCell** cells, int side, Guesses& guesses) const;
  Content JudgePlaces(const VekPlaceCell* const* cells, Guesses& guesses) const;
  Content JudgeSolutions(const VekPlaceCell* const* cells, Guesses& guesses) const;
  bool SolveAlong(const VekConditionBound* f, int held, Stretch& stretch) const;
  Guess GetPlace(const VekPlaceCell* const* cells, const Guess& inside) const;
  bool ChooseCut(const Box& box, int& side, int& k) const;
  void Halve(const Box& box, int side, int k, const std::vector<double>& values, std::vector<Box>& boxes);
  void Converge(const Box& box, const Guess& guess, const VekMathIntervalND& domain, VekMathSetOfPointsND& found) const;
  void AddSorted(const VekMathSetOfPointsND& found, VekMathSetOfPointsND& places) const;
  const VekPlaceCell& GetCell(const Box& box, int side) const { return trees_[size_t(side)][box.cells[side]]; }

  const VekBoundConditions bound_;
  const int dimension_;  // number of unknowns
  std::vector<VekPlaceTree> trees_;
  const VekBoundConditions* boundAll_ = nullptr;  // while whole solutions are searched
  int given_ = 0, givenSide_ = 0;                 // -1: none
  int failures_ = 0;                              // searches that did not come to an end
  std::vector<int> valueCells_;                   // one for each value; -1: not needed yet
};

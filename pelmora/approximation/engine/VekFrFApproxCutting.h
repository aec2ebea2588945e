#pragma once

#include <span>
#include <utility>
#include <vector>

#include "VekPooled.h"

class VekCurve;
class VekKnotVector;
class VekMathFunctionX;
class VekTolerance;

// Where an approximation may cut: places by rank, the most wanted first, and zones that it must leave alone.
//
// Rank 0 holds mandatory places: there an arc is cut even when it holds the tolerance. Knots stand at the rank after
// their order of continuity, so that a kink is cut before a place where only a high derivative jumps.
class VekFrFApproxCutting : public VekPooled {
 public:
  explicit VekFrFApproxCutting(const VekTolerance& tolerance);
  static VekFrFApproxCutting BuildCuttingFromCuts(const std::vector<double>& mandatory,
                                                  const std::vector<double>& preferred, const VekTolerance& tolerance);
  static VekFrFApproxCutting BuildCuttingFromKnotVector(const VekKnotVector* knots, const VekTolerance& tolerance);
  // The knots of the curve inside the limits, and where a curve on a surface crosses a border of patches.
  static VekFrFApproxCutting BuildCuttingFromCurve(const VekCurve& curve, double low, double high,
                                                   const VekTolerance& tolerance);
  // Where functions that are made of pieces join them.
  static VekFrFApproxCutting BuildCuttingFromFunctions(const std::vector<const VekMathFunctionX*>& functions,
                                                       const VekTolerance& tolerance);

  void Add(int rank, double place);
  // Breaks of the input where no cut is wanted. They count among the candidates when an arc is checked.
  void Watch(std::vector<double> places) { watched_ = Places(std::move(places)); }
  void SetExclusions(const std::vector<double>& centres, const std::vector<double>& halfWidths);

  void SetMargin(double margin) { margin_ = margin; }  // from the ends of an arc to a cut
  double GetMargin() const { return margin_; }

  struct Cut {
    double place;
    bool isCandidate;  // false: the middle of the arc, or nearby
    bool isMandatory = false;
  };
  // For the arc from a to b: the candidate between `low` and `high` of the best rank and nearest to the middle, or the
  // middle, or the border of a zone around it. From rank 3 on only the inner two thirds count: a place of little
  // importance is not worth arcs of very different lengths.
  Cut ChooseCut(double a, double b, double low, double high) const;
  bool IsExcluded(double place) const;
  double GetDistanceToZones(double place) const;   // infinite without zones
  bool HasMandatoryCut(double a, double b) const;  // strictly inside
  // The candidates and watched places strictly inside, in increasing order.
  std::vector<double> GetCandidates(double a, double b) const;
  // How many arcs there must be room for when a short one may lead across every candidate.
  int GetArcsForBridges(double a, double b) const { return 4 * static_cast<int>(GetCandidates(a, b).size()) + 4; }

 private:
  static constexpr int kRanks = 5;
  // Most lists are sorted: an arc then looks only at the places on it.
  struct Places {
    Places() = default;
    explicit Places(std::vector<double> given);
    void Add(double place);
    std::span<const double> GetBetween(double low, double high) const;  // those, and perhaps others

    std::vector<double> all;
    bool isSorted = true;
  };
  Places ranks_[kRanks], watched_;
  std::vector<double> centres_, halfWidths_;
  double epsg_, margin_ = 0;
};

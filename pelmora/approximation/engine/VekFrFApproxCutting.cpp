/*
 * Collects the places where an arc may be cut, in lists by rank, and picks one for a given arc.
 * The builders fill the ranks from given cuts, knots, patch crossings or joints of piecewise
 * functions; exclusions then remove the places that lie in forbidden zones. A choice goes through
 * the ranks in order and falls back on the middle of the arc. Sorted lists are searched by
 * bisection, others in full, so the users of a list test the range again.
 */
#include "VekFrFApproxCutting.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekKnotVector.h"
#include "VekMathPiecewiseX.h"
#include "VekTolerance.h"

VekFrFApproxCutting::Places::Places(std::vector<double> given)
    : all(std::move(given)), isSorted(std::is_sorted(all.begin(), all.end())) {}

void VekFrFApproxCutting::Places::Add(double place) {
  // Once a place comes out of order the list counts as unsorted for good, which costs speed but no
  // correctness.
  isSorted = isSorted && (all.empty() || all.back() <= place);
  all.push_back(place);
}

std::span<const double> VekFrFApproxCutting::Places::GetBetween(double low, double high) const {
  if (!isSorted) return all;
  const auto from = std::lower_bound(all.begin(), all.end(), low);
  // Both ends are included. Searching from the first hit on keeps the span valid, and empty, even
  // when low lies above high.
  return {from, std::upper_bound(from, all.end(), high)};
}

VekFrFApproxCutting::VekFrFApproxCutting(const VekTolerance& tolerance) : epsg_(tolerance.Epsg()) {}

VekFrFApproxCutting VekFrFApproxCutting::BuildCuttingFromCuts(const std::vector<double>& mandatory,
                                                              const std::vector<double>& preferred,
                                                              const VekTolerance& tolerance) {
  VekFrFApproxCutting cutting(tolerance);
  cutting.ranks_[0] = Places(mandatory);
  cutting.ranks_[1] = Places(preferred);
  return cutting;
}

VekFrFApproxCutting VekFrFApproxCutting::BuildCuttingFromKnotVector(const VekKnotVector* knots,
                                                                    const VekTolerance& tolerance) {
  VekFrFApproxCutting cutting(tolerance);
  if (!knots) return cutting;
  const int degree = knots->GetDegree();
  for (int rank = 2; rank < knots->GetNumberOfKnots(); ++rank) {
    // Multiplicity 5 at degree 5 gives continuity 0 and rank 1, multiplicity 2 gives rank 4. The
    // lower bound of 0 keeps a knot of higher multiplicity out of rank 0, where it would be
    // mandatory.
    const int continuity = std::max(degree - knots->GetKnotMultiplicity(rank), 0);
    cutting.Add(continuity + 1, knots->GetKnots()[rank - 1]);
  }
  return cutting;
}

VekFrFApproxCutting VekFrFApproxCutting::BuildCuttingFromCurve(const VekCurve& curve, double low, double high,
                                                               const VekTolerance& tolerance) {
  VekFrFApproxCutting cutting = BuildCuttingFromKnotVector(curve.GetKnotVector(), tolerance);
  std::vector<double> crossings;
  VekAddPatchCrossings(&curve, low, high, crossings);
  for (const double place : crossings) cutting.Add(2, place);
  return cutting;
}

VekFrFApproxCutting VekFrFApproxCutting::BuildCuttingFromFunctions(
    const std::vector<const VekMathFunctionX*>& functions, const VekTolerance& tolerance) {
  VekFrFApproxCutting cutting(tolerance);
  // Functions of other types add nothing. The outer bounds are skipped, as nothing is joined
  // there.
  for (const VekMathFunctionX* function : functions)
    if (const auto* pieces = dynamic_cast<const VekMathPiecewiseX*>(function))
      for (int i = 1; i < pieces->GetNumberOfPieces(); ++i) cutting.Add(2, pieces->GetBounds()[i]);
  return cutting;
}

void VekFrFApproxCutting::Add(int rank, double place) { ranks_[std::min(rank, kRanks - 1)].Add(place); }

// Call this after the places are added: later ones are not tested. Watched places stay even inside
// a zone. Erasing keeps the order, so isSorted remains true.
void VekFrFApproxCutting::SetExclusions(const std::vector<double>& centres, const std::vector<double>& halfWidths) {
  centres_ = centres, halfWidths_ = halfWidths;
  for (Places& places : ranks_)
    std::erase_if(places.all, [&](double place) {
      for (size_t i = 0; i < centres_.size(); ++i)
        if (std::fabs(place - centres_[i]) < halfWidths_[i]) return true;
      return false;
    });
}

VekFrFApproxCutting::Cut VekFrFApproxCutting::ChooseCut(double a, double b, double low, double high) const {
  const double middle = (a + b) / 2;
  for (int rank = 0; rank < kRanks; ++rank) {
    // The narrower range also holds for the ranks after this one. On an arc from 0 to 6 it is 1 to
    // 5.
    if (rank == 3)
      low = std::max(low, middle + (a - middle) * 2 / 3), high = std::min(high, middle + (b - middle) * 2 / 3);
    double best = b - a;
    const double* chosen = nullptr;
    for (const double& place : ranks_[rank].GetBetween(low, high))
      if (low < place && place < high && std::fabs(middle - place) < best - epsg_)
        chosen = &place, best = std::fabs(middle - place);
    // A better rank wins however far it lies from the middle: on an arc from 0 to 10, rank 1 at 2
    // beats rank 2 at 5.
    if (chosen) return {*chosen, true, rank == 0};
  }
  // Beside a zone that must be left alone, if the middle lies in one.
  double best = b - a, place = middle;
  // Ends at once if the middle is free. When no border qualifies the middle is returned although
  // it is excluded, so the caller must check with IsExcluded.
  for (size_t i = 0; i < centres_.size() && IsExcluded(middle); ++i)
    for (const double border : {centres_[i] - halfWidths_[i] - epsg_, centres_[i] + halfWidths_[i] + epsg_})
      if (low < border && border < high && !IsExcluded(border) && std::fabs(middle - border) < best)
        place = border, best = std::fabs(middle - border);
  return {place, false};
}

bool VekFrFApproxCutting::IsExcluded(double place) const {
  for (size_t i = 0; i < centres_.size(); ++i)
    if (std::fabs(place - centres_[i]) < halfWidths_[i]) return true;
  return false;
}

double VekFrFApproxCutting::GetDistanceToZones(double place) const {
  double least = HUGE_VAL;
  // Inside a zone the difference is negative and counts as 0.
  for (size_t i = 0; i < centres_.size(); ++i)
    least = std::min(least, std::max(std::fabs(place - centres_[i]) - halfWidths_[i], 0.));
  return least;
}

bool VekFrFApproxCutting::HasMandatoryCut(double a, double b) const {
  return std::ranges::any_of(ranks_[0].GetBetween(a, b), [&](double place) { return a < place && place < b; });
}

std::vector<double> VekFrFApproxCutting::GetCandidates(double a, double b) const {
  std::vector<double> inside;
  const auto add = [&](const Places& places) {
    for (const double place : places.GetBetween(a, b))
      if (a < place && place < b) inside.push_back(place);
  };
  // A place that stands in two ranks appears twice in the result.
  for (const Places& places : ranks_) add(places);
  add(watched_);
  std::sort(inside.begin(), inside.end());
  return inside;
}

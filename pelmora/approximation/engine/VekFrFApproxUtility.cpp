/*
 * Moves a spline to another knot vector in two independent steps. The first looks for the knots:
 * it fits the spline on trial knots, compares the two splines at samples and halves the worst arcs
 * until the fit is near enough or a limit is reached. The second makes the final fit on given
 * knots, replaces the caller's spline and measures the result against the function itself. Only
 * the errors of the second step therefore tell how good the result is.
 */
#include "VekFrFApproxUtility.h"

#include <algorithm>

#include "VekBSpline.h"
#include "VekFrFApproxFunctionX.h"
#include "VekMathInterruption.h"

VekKnotVector VekFrFApproxUtility::BuildTargetKnotVector(const VekFrFApproxFunctionX& function,
                                                         const VekKnotVector& knots, const std::vector<double>& poles,
                                                         int degree, int continuity, bool keepsBreaks, double allowed,
                                                         int maxArcs) {
  const int dimension = function.GetDimension(), part = function.GetComponentDimension();
  // Degree 3 with continuity 2 gives simple knots; a continuity at or above the degree also gives
  // 1, since a knot can't have less.
  const int regular = std::max(degree - continuity, 1);
  std::vector<double> values(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  std::vector<int> multiplicities(values.size(), regular);
  // A knot whose multiplicity reaches the old degree joins with continuity 0 at most. It gets the
  // full new degree, so that the fit can follow the corner.
  for (int rank = 2; rank < knots.GetNumberOfKnots() && keepsBreaks; ++rank)
    if (knots.GetKnotMultiplicity(rank) >= knots.GetDegree()) multiplicities[rank - 1] = degree;
  multiplicities.front() = multiplicities.back() = degree + 1;

  const VekBSpline found{knots.GetDegree(), dimension, knots.GetFlatKnots(), poles};
  VekKnotVector target = knots;
  std::vector<double> there(dimension), wanted(dimension);
  constexpr int kMostRounds = 30, kChecks = 8;
  for (int round = 0;; ++round) {
    const int arcs = static_cast<int>(values.size()) - 1;
    target.SetNonUniformKnotVector(degree, arcs + 1, values.data(), multiplicities.data());
    // Also returns when the limits are used up, with knots that may not hold the allowed error.
    if (round == kMostRounds || arcs >= maxArcs) return target;
    VekMathInterruption::Check();
    const VekBSpline moved = found.Fit(degree, target.GetFlatKnots(), 1, 1);
    std::vector<std::pair<double, int>> bad;
    for (int arc = 0; arc < arcs; ++arc) {
      double error = 0;
      for (int k = 0; k <= kChecks; ++k) {
        // Nine places on each arc, its ends included.
        const double t = values[arc] + (values[arc + 1] - values[arc]) * k / kChecks;
        moved.Eval(t, there.data());
        found.Eval(t, wanted.data());
        for (int c = 0; c < dimension; c += part)
          error = std::max(error, function.Distance(c / part, &wanted[c], &there[c]));
      }
      if (error > allowed) bad.emplace_back(error, arc);
    }
    if (bad.empty()) return target;
    // The worst ones only: their neighbours are bad only because of them.
    std::sort(bad.rbegin(), bad.rend());
    // With a worst error of 5, arcs below 0.5 wait for the next round, where they may have become
    // good by themselves.
    const double least = 0.1 * bad.front().first;
    std::vector<int> cut;
    for (const auto& [error, arc] : bad)
      if (error >= least && arcs + static_cast<int>(cut.size()) < maxArcs) cut.push_back(arc);
    // From the last arc to the first, so that an insertion does not shift the arcs still to be
    // cut: for arcs 5 and 2 the new knots go in at 6, then at 3.
    std::sort(cut.rbegin(), cut.rend());
    for (const int arc : cut) {
      values.insert(values.begin() + arc + 1, (values[arc] + values[arc + 1]) / 2);
      multiplicities.insert(multiplicities.begin() + arc + 1, regular);
    }
  }
}

std::vector<double> VekFrFApproxUtility::ChangeKnotVector(const VekKnotVector& target, int left, int right,
                                                          VekFrFApproxFunctionX& function, VekKnotVector& knots,
                                                          std::vector<double>& poles) {
  const int dimension = function.GetDimension(), part = function.GetComponentDimension();
  // Copies the old spline before knots and poles are overwritten below.
  const VekBSpline found{knots.GetDegree(), dimension, knots.GetFlatKnots(), poles};
  const VekBSpline moved = found.Fit(target.GetDegree(), target.GetFlatKnots(), left, right);
  knots = target, poles = moved.poles;
  std::vector<double> there(dimension), value(dimension);
  const double first = target.GetKnots()[0], last = target.GetKnots()[target.GetNumberOfArcs()];
  const auto look = [&](double t) {
    moved.Eval(t, there.data());
    // At the very end only the stretch that ends there exists.
    function.Eval(t, t >= last ? VekFrFApproxFunctionX::kEnd : VekFrFApproxFunctionX::kStart, value.data(), nullptr,
                  nullptr);
  };
  const auto measure = [&](size_t i) {
    return function.Distance(static_cast<int>(i), &value[i * part], &there[i * part]);
  };
  const size_t count = function.GetNumberOfComponents();
  std::vector<double> places;
  std::vector<std::vector<double>> samples(count);
  constexpr int kChecks = 16;  // an arc
  for (int arc = 0; arc < target.GetNumberOfArcs(); ++arc) {
    const double low = target.GetKnots()[arc], high = target.GetKnots()[arc + 1];
    // Later arcs skip their start, which was sampled as the end of the arc before; 3 arcs give 49
    // samples.
    for (int k = arc == 0 ? 0 : 1; k <= kChecks; ++k) {
      places.push_back(k == kChecks ? high : low + (high - low) * k / kChecks);
      look(places.back());
      for (size_t i = 0; i < count; ++i) samples[i].push_back(measure(i));
    }
  }
  // The largest distance may lie between the samples, also beside one that is not the largest.
  constexpr double kHigh = 0.5;
  std::vector<double> errors;
  for (size_t i = 0; i < count; ++i) {
    const std::vector<double>& found = samples[i];
    const double high = *std::max_element(found.begin(), found.end());
    double largest = high;
    for (size_t k = 0; k < found.size(); ++k) {
      const size_t before = k ? k - 1 : k, after = std::min(k + 1, found.size() - 1);
      // Goes on only from peaks of at least half the highest sample. Of equal neighbours just the
      // first is taken.
      if (found[k] < kHigh * high || (k > 0 && found[k] <= found[before]) || found[k] < found[after]) continue;
      double peak = found[k], at = places[k];
      const double between = std::max(at - places[before], places[after] - at);
      // Tries both sides of the best place so far with halved steps. For a spacing of 1 they run
      // from 0.5 to about 0.016, six in all, and the clamping keeps them inside the spline.
      for (double step = between / 2; step > between / 100; step /= 2)
        for (const double t : {std::max(at - step, first), std::min(at + step, last)}) {
          look(t);
          // Only component i is measured here, since each has its peaks at other places.
          if (const double error = measure(i); error > peak) peak = error, at = t;
        }
      largest = std::max(largest, peak);
    }
    errors.push_back(largest);
  }
  return errors;
}

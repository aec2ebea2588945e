/*
 * Finds points where n - 1 functions of n unknowns vanish, by damped Newton steps on a square
 * system. Each trial starts at a random place in the box and ends at a solution, at a failed
 * evaluation or factorization, or when the steps run out. Several trials may return the same
 * solution.
 */
#include "SolveFromRandomPlaces.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "VekMathSmallLinear.h"

std::vector<std::vector<double>> SolveFromRandomPlaces(const std::vector<std::array<double, 2>>& box, int trials,
                                                       const std::function<bool(const double* x, double* f)>& f) {
  constexpr int kSteps = 30;
  constexpr double kShift = 1e-6, kNull = 1e-8, kLongest = 0.1;  // the last one is a part of the box
  const size_t n = box.size();
  // The fixed seed makes the places the same in each run.
  std::mt19937 random(5);
  std::vector<std::vector<double>> solutions;
  for (int trial = 0; trial < trials; ++trial) {
    std::vector<double> x(n), at(n - 1), there(n - 1), J((n - 1) * (n - 1)), step(n - 1);
    for (size_t k = 0; k < n; ++k) x[k] = std::uniform_real_distribution(box[k][0], box[k][1])(random);
    // Trials take turns: with n = 3, trial 4 holds x[1].
    const size_t held = static_cast<size_t>(trial) % n;
    for (int i = 0; i < kSteps && f(x.data(), at.data()); ++i) {
      if (std::all_of(at.begin(), at.end(), [](double value) { return std::fabs(value) < kNull; })) {
        bool isInside = true;
        // Steps may leave the box, so a solution counts only if it ends inside.
        for (size_t k = 0; k < n; ++k) isInside = isInside && x[k] >= box[k][0] && x[k] <= box[k][1];
        if (isInside) solutions.push_back(x);
        break;
      }
      for (size_t k = 0, column = 0; k < n; ++k) {
        if (k == held) continue;
        std::vector<double> beside = x;
        beside[k] += kShift;
        if (!f(beside.data(), there.data())) there = at;
        for (size_t row = 0; row + 1 < n; ++row) J[row * (n - 1) + column] = (there[row] - at[row]) / kShift;
        ++column;
      }
      VekMathSmallLu lu;
      if (!lu.Factor(static_cast<int>(n) - 1, J.data())) break;
      lu.Solve(at.data(), step.data());
      // One factor shortens the whole step, which keeps its direction, so that no unknown moves by
      // more than a tenth of its side of the box.
      double damping = 1;
      for (size_t k = 0, column = 0; k < n; ++k)
        if (k != held)
          damping = std::min(damping, kLongest * (box[k][1] - box[k][0]) / std::max(std::fabs(step[column++]), 1e-300));
      for (size_t k = 0, column = 0; k < n; ++k)
        if (k != held) x[k] -= damping * step[column++];
    }
  }
  return solutions;
}

/*
 * Solves a blend equation in a hyperplane through a place of the edge, also where the solution
 * crosses a seam. The solver works inside the domain, so whole turns are taken off the parameters
 * before and added again after. `GetMoves` must be filled before `Solve`, since the moves are the
 * normal of that hyperplane.
 */
#include "VekEdgeSection.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekMathIntervalND.h"

constexpr double kBesideSeam = 0.05;  // of a turn

VekEdgeSection::VekEdgeSection(const VekMathIntervalND& domain, const VekBlendSides& sides, const double* place,
                               double resolution)
    : domain_(domain), sides_(sides) {
  constexpr double kSmoothCosine = 1 - 1e-6;  // over a sharp seam no blend goes on
  std::copy_n(place, 4, place_);
  // Each parameter is tried at both ends of its range while the others stay at the place. Points
  // and normals must both agree there for it to count as closed.
  for (int k = 0; k < 4; ++k) {
    VekBlendContact ends[2];
    for (const bool isHigh : {false, true}) {
      double there[4];
      std::copy_n(place, 4, there);
      there[k] = isHigh ? domain.GetMax(k) : domain.GetMin(k);
      sides[k / 2].Eval(there + k / 2 * 2, false, ends[isHigh]);
    }
    const bool isClosed = (ends[0].P - ends[1].P).Norm() <= resolution && ends[0].N * ends[1].N > kSmoothCosine;
    turns_[k] = isClosed ? domain.GetInterval(k).Length() : 0;
  }
}

double VekEdgeSection::FindShift(const double* x, int k) const {
  // With a range from 0 to 6, 7 gives a shift of 6 and -1 one of -6, so that 1 and 5 remain.
  return turns_[k] > 0 ? turns_[k] * std::floor((x[k] - domain_.GetMin(k)) / turns_[k]) : 0;
}

void VekEdgeSection::Enter(double* x) const {
  for (int k = 0; k < 4; ++k) x[k] -= FindShift(x, k);
}

VekMathVector VekEdgeSection::EvalPoint(int side, const double* x) const {
  double inside[4];
  std::copy_n(x, 4, inside);
  Enter(inside);
  return sides_.EvalPoint(side, inside);
}

bool VekEdgeSection::Solve(VekConnectEquation& equation, double* x) const {
  if (SolveInside(equation, 0, x)) return true;
  // Close to a seam the section may lie on its other side.
  unsigned near = 0;
  for (int k = 0; k < 4; ++k)
    if (turns_[k] > 0 && std::fabs(std::remainder(x[k] - domain_.GetMin(k), turns_[k])) < kBesideSeam * turns_[k])
      near |= 1u << k;
  // Goes through every non-empty choice of the seams nearby: for bits 101 these are 101, 100 and
  // 001.
  for (unsigned flipped = near; flipped != 0; flipped = (flipped - 1) & near)
    if (SolveInside(equation, flipped, x)) return true;
  return false;
}

// `flipped`: the parameters that begin on the other side of the nearest seam, a bit for each.
bool VekEdgeSection::SolveInside(VekConnectEquation& equation, unsigned flipped, double* x) const {
  double shifts[4], offset = 0, y[kVekUnknowns];
  std::copy_n(x, equation.GetNumberOfUnknowns(), y);
  for (int k = 0; k < 4; ++k) {
    shifts[k] = FindShift(x, k);
    y[k] = x[k] - shifts[k];
    if (flipped & 1u << k) {
      // The start moves to the opposite end of the range and the shift makes up for it: from 5.9
      // in a range from 0 to 6 it becomes 0 with a shift of 6.
      const bool isLow = y[k] < domain_.GetInterval(k).Middle();
      shifts[k] += isLow ? -turns_[k] : turns_[k];
      y[k] = isLow ? domain_.GetMax(k) : domain_.GetMin(k);
    }
    // The place takes the same shifts as the unknowns, or the plane would lie a turn away from
    // them.
    offset -= moves_[k] * (place_[k] - shifts[k]);
  }
  // `x` is still untouched here, so the next choice of seams starts from the same values.
  if (equation.SolveOnHyperPlane(domain_, moves_, offset, y) != VekMathOK || equation.IsSingularPoint(y)) return false;
  for (int k = 0; k < 4; ++k) y[k] += shifts[k];
  std::copy_n(y, equation.GetNumberOfUnknowns(), x);
  return true;
}

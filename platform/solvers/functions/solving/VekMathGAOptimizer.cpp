/*
 * Minimizes a fitness over a box without derivatives. A random population evolves by differences
 * between its members, and the best member is then refined along the axes. SetParameters must come
 * before Run, as it fixes the box and the number of unknowns; GetOptimum reads what Run stored.
 * The seed is fixed, so the same settings and a repeatable fitness give the same result.
 */
#include "VekMathGAOptimizer.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "VekMathDiagnostic.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"

// The reference starts at minus infinity, which no finite fitness reaches, so it ends no search
// until it is set.
VekMathGAOptimizer::VekMathGAOptimizer(int) : bestFitness_(HUGE_VAL), reference_(-HUGE_VAL) {}

double VekMathGAOptimizer::EvalFitness(int n, int* code) {
  VekMathSmallArray<double, 16> x(n);
  for (int i = 0; i < n; ++i) x[i] = code[i];
  return EvalFitness(n, x.Data());
}

void VekMathGAOptimizer::SetParameters(int n, const VekMathIntervalND& box) {
  // Bounds are stored in pairs, low at 2i and high at 2i + 1; Run takes half the size as the
  // number of unknowns.
  n = std::clamp(n, 0, box.GetDimension());
  bounds_.Resize(2 * n);
  for (int i = 0; i < n; ++i) bounds_[2 * i] = box.GetMin(i), bounds_[2 * i + 1] = box.GetMax(i);
}

void VekMathGAOptimizer::SetFitnessReference(double fitness) { reference_ = fitness; }
void VekMathGAOptimizer::SetCross(double rate) { cross_ = std::clamp(rate, 0.1, 1.0); }
void VekMathGAOptimizer::SetMutation(double rate) { mutation_ = std::clamp(rate, 0.4, 0.95); }
void VekMathGAOptimizer::SetMaxGenerations(int n) { maxGenerations_ = std::clamp(n, 0, 100000); }
// Run starts from member 0 as the best, so the population must not be empty.
void VekMathGAOptimizer::SetPopulation(int n) { population_ = std::clamp(n, 6, 10000); }
void VekMathGAOptimizer::SetRefresh(int n) { refresh_ = std::max(n, 0); }
void VekMathGAOptimizer::SetMaxEqualFitness(int n) { maxEqual_ = std::max(n, 1); }

// The last digits: along each axis, by steps that halve where they don't help. Moves `x`, whose fitness is `value`, and
// returns the new one. `fitness` may move its argument into the box.
template <class Fitness>
static double DescendAlongAxes(const Fitness& fitness, const std::vector<double>& widths, std::vector<double>& x,
                               double value) {
  const int n = static_cast<int>(x.size());
  std::vector<double> steps(n), trial(n);
  double largest = 1.0;
  for (int i = 0; i < n; ++i) steps[i] = 0.02 * widths[i];
  for (int round = 0; round < 400 && largest > 1e-9; ++round) {
    largest = 0.0;
    const std::vector<double> start = x;
    for (int i = 0; i < n; ++i) {
      // The floor avoids a division by zero on an axis whose two bounds are equal.
      const double width = std::max(widths[i], 1e-300);
      bool moved = false;
      for (const double side : {1.0, -1.0}) {
        trial = x;
        trial[i] += side * steps[i];
        const double there = fitness(trial);
        if (there < value) {
          x = trial, value = there, moved = true;
          // The step grows by half and turns to the side that helped, so the next round tries it
          // first: 0.2 that succeeds backwards becomes -0.3.
          steps[i] *= 1.5 * side;
          break;
        }
      }
      if (!moved) steps[i] *= 0.5;
      largest = std::max(largest, std::fabs(steps[i]) / width);
    }
    // Repeats the whole move of the round, which helps in valleys oblique to the axes: from 1 to
    // 3, it tries 5.
    for (int i = 0; i < n; ++i) trial[i] = 2.0 * x[i] - start[i];  // on along the way made
    if (trial != x)
      if (const double there = fitness(trial); there < value) x = trial, value = there;
  }
  return value;
}

int VekMathGAOptimizer::Run() {
  const int n = bounds_.Size() / 2;
  best_.Resize(n);
  bestFitness_ = HUGE_VAL;
  // Points can't be drawn between infinite bounds. The best fitness is already reset, so
  // GetOptimum gives no earlier result.
  for (const double bound : bounds_)
    if (!std::isfinite(bound)) return VekMathInvalidDomain;
  if (n == 0) return VekMathInvalidDomain;
  // Numbers from the generator itself: the same on every platform.
  std::mt19937 generator(20011);
  // A 32-bit number times 2^-32 is below 1, so multiplied by the population it is a valid index.
  const auto uniform = [&generator] { return generator() * 0x1p-32; };
  const auto fitness = [&](std::vector<double>& x) {
    // The point is clamped in place, so what is stored is the point that was rated. Bounds may be
    // in either order.
    for (int i = 0; i < n; ++i)
      x[i] =
          std::clamp(x[i], std::min(bounds_[2 * i], bounds_[2 * i + 1]), std::max(bounds_[2 * i], bounds_[2 * i + 1]));
    const double value = EvalFitness(n, x.data());
    // Only not-a-number differs from itself; as HUGE_VAL it can't win a comparison.
    return value == value ? value : HUGE_VAL;
  };
  const auto draw = [&](std::vector<double>& x) {
    for (int i = 0; i < n; ++i) x[i] = bounds_[2 * i] + uniform() * (bounds_[2 * i + 1] - bounds_[2 * i]);
  };

  std::vector<std::vector<double>> members(population_, std::vector<double>(n));
  std::vector<double> values(population_), trial(n);
  int best = 0;
  for (int k = 0; k < population_; ++k) {
    draw(members[k]);
    values[k] = fitness(members[k]);
    if (values[k] < values[best]) best = k;
  }
  int equal = 0;
  for (int generation = 0; generation < maxGenerations_ && equal < maxEqual_ && values[best] > reference_;
       ++generation) {
    VekMathInterruption::Check();
    const double before = values[best];
    // Redraws every fourth member, except the best, to bring variety back into a population that
    // has closed in.
    if (refresh_ > 0 && generation > 0 && generation % refresh_ == 0)
      for (int k = 0; k < population_; k += 4)
        if (k != best) draw(members[k]), values[k] = fitness(members[k]);
    for (int k = 0; k < population_; ++k) {
      // A member moved by the difference of two others, and towards the best.
      const int a = static_cast<int>(uniform() * population_), b = static_cast<int>(uniform() * population_);
      const int forced = static_cast<int>(uniform() * n);
      for (int i = 0; i < n; ++i) {
        trial[i] = members[k][i];
        // Odd members are also pulled to the best. With a mutation of 0.5, a member at 2, the best
        // at 6 and others at 5 and 3, the trial is 2 + 2 + 1 = 5. The forced coordinate takes the
        // move at any crossover rate.
        if (i == forced || uniform() < cross_)
          trial[i] +=
              mutation_ * (members[best][i] - members[k][i]) * (k % 2) + mutation_ * (members[a][i] - members[b][i]);
      }
      const double value = fitness(trial);
      // Equal values are accepted too, so members can wander across a plateau.
      if (value <= values[k]) members[k] = trial, values[k] = value;
      if (values[k] < values[best]) best = k;
    }
    // A gain below 1e-12 of the value counts as none, so tiny improvements don't keep the search
    // alive.
    equal = values[best] < before - 1e-12 * std::fabs(before) ? 0 : equal + 1;
  }
  if (!(values[best] < HUGE_VAL)) return VekMathNoConvergence;

  std::vector<double> x = members[best], widths(n);
  for (int i = 0; i < n; ++i) widths[i] = std::fabs(bounds_[2 * i + 1] - bounds_[2 * i]);
  const double value = DescendAlongAxes(fitness, widths, x, values[best]);
  std::copy(x.begin(), x.end(), best_.begin());
  bestFitness_ = value;
  return VekMathOK;
}

// x needs room for all unknowns of the last Run; with null only the fitness is returned.
double VekMathGAOptimizer::GetOptimum(double* x) const {
  if (x) std::copy(best_.begin(), best_.end(), x);
  return bestFitness_;
}

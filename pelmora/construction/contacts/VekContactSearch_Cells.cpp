// What a search does with a cell: it leaves it out, takes the solution in it, or asks for it to be cut.

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekContactSearch.h"
#include "VekMathConstants.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

VekContactSearch::Verdict VekContactSearch::Treat(const Cell& cell, int& widest) {
  constexpr double kNearSingular = 0.02;  // angle below which a cell that is not simple is near a singular solution
  constexpr double kLeast = 1e-7;         // ... and is not cut
  constexpr double kNoLength = 1e-2;      // of the small length of the tolerance object
  State states[2 * kRoom];
  GetStates(cell, states);
  Linear linear;
  Sights sights;
  if (!radius_) Look(cell, states, sights);
  if (!MayHold(cell, states, sights, linear)) return Verdict::Done;
  const double apart = MeasureRoomBetweenCentres(cell, linear);
  if (apart > noise_) return Verdict::Done;
  double effects[kRoom];
  if (!MeasureEffects(cell, sights, effects)) return Verdict::Done;
  widest = static_cast<int>(std::max_element(effects, effects + curves_.size()) - effects);
  const double largest = effects[widest];
  if (linear.isBounded) {
    if (TreatAsSimple(cell, linear) == Verdict::Done) return Verdict::Done;
    if (largest < kNearSingular && (radius_ ? TakeNearTouch(cell) || apart > 0 : TakeNearSingular(cell)))
      return Verdict::Done;
  }
  // A piece that still turns on almost no length is a corner, or a place where the curve stands still: it has no
  // tangent.
  if (largest < kLeast || Get(cell, widest).reach < kNoLength * tolerance_.Epsg()) return Verdict::Done;
  // Beside a touch of two curves the chord between them has the largest effect, but the third curve decides.
  if (linear.decisive >= 0) widest = linear.decisive;
  return Verdict::Cut;
}

// Whether each condition can be met somewhere in the cell.
bool VekContactSearch::MayHold(const Cell& cell, const State* states, const Sights& sights, Linear& linear) const {
  const int n = static_cast<int>(curves_.size()), conditions = GetNumberOfConditions();
  double further[3 * kRoom];
  if (!radius_ && !MayBeOnCircle(cell, states, sights)) return false;
  for (int i = 0; i < conditions; ++i) {
    const bool isFurther = i >= n;
    double* const slopes = isFurther ? further : linear.J + i * n;
    double* const low = isFurther ? further + kRoom : linear.low + i * n;
    double* const high = isFurther ? further + 2 * kRoom : linear.high + i * n;
    if (!radius_ && AreTangentsApart((*conditions_)[i], cell, states, sights)) return false;
    double value;
    if (!EvalOver(i, cell, states, sights, value, slopes, low, high)) {
      linear.isBounded = linear.isBounded && isFurther;
      continue;
    }
    double parts[kRoom], reach = 0;
    for (int k = 0; k < n; ++k) {
      parts[k] = Get(cell, k).half * std::max(std::fabs(low[k]), std::fabs(high[k]));
      reach += parts[k];
    }
    if (std::fabs(value) > reach + noise_) return false;
    const double* const most = std::max_element(parts, parts + n);
    if (std::fabs(value) > reach - *most + noise_) linear.decisive = static_cast<int>(most - parts);
    if (!isFurther) linear.f[i] = value;
  }
  return true;
}

// Two chords to one place, taken with opposite signs, differ by the angle under which their other ends are seen from
// there. That is almost 0 when these ends come together, whatever the direction between them.
bool VekContactSearch::AreTangentsApart(const Condition& condition, const Cell& cell, const State* states,
                                        const Sights& sights) const {
  if (condition.chords.size() != 2) return false;
  const Chord &a = condition.chords[0], &b = condition.chords[1];
  if (a.to != b.to || a.factor != -b.factor) return false;
  const int n = static_cast<int>(curves_.size());
  const auto reach = [&](int k) { return k < n ? Get(cell, k).reach : 0; };
  const auto length = [&](int i, int k) { return sights[GetPair(i, k)].length; };
  const double between = length(a.from, b.from) + reach(a.from) + reach(b.from);
  const double away =
      std::max(length(a.from, a.to) - reach(a.from), length(b.from, b.to) - reach(b.from)) - reach(a.to);
  if (!(between < away)) return false;
  double sum = -condition.constant, swing = std::fabs(a.factor) * std::asin(between / away);
  for (int k = 0; k < n; ++k) {
    sum += condition.tangents[k] * states[k].angle;
    swing += std::fabs(condition.tangents[k]) * Get(cell, k).swing;
  }
  return std::fabs(std::remainder(sum, Vek2PI)) > swing + noise_;
}

// What each piece adds to the angles. False when two places have come together: a chord between them has no direction.
bool VekContactSearch::MeasureEffects(const Cell& cell, const Sights& sights, double* effects) const {
  const int n = static_cast<int>(curves_.size());
  for (int k = 0; k < n; ++k) effects[k] = Get(cell, k).swing + MeasureMoveOfCentre(cell, k);
  if (radius_) return true;
  for (const Condition& condition : *conditions_)
    for (const Chord& chord : condition.chords) {
      const auto& [angle, length, reach, isClear, slopes, low, high] = sights[GetPair(chord.from, chord.to)];
      if (length + reach < tolerance_.Epsg()) return false;
      for (const int k : {chord.from, chord.to})
        if (k < n)
          effects[k] = std::max(effects[k], Get(cell, k).swing + 2 * Get(cell, k).reach / std::max(length, reach));
    }
  return true;
}

// A cell on which the derivatives vary little holds one solution at most, and Newton's method finds it.
VekContactSearch::Verdict VekContactSearch::TreatAsSimple(const Cell& cell, const Linear& linear) {
  constexpr double kUnique = 0.9;    // by less than this part of themselves
  constexpr double kStraight = 0.3;  // ... by so little that Newton's method can't miss the solution
  constexpr double kBesideCell = 1e-6, kBeside = 1e-12;  // of its half; of a parameter
  const int n = static_cast<int>(curves_.size());
  VekMathSmallLu lu;
  if (!lu.Factor(n, linear.J)) return Verdict::Cut;
  double inverse[kRoom * kRoom], step[kRoom], spread = 0;
  for (int k = 0; k < n; ++k) {
    double column[kRoom] = {};
    column[k] = 1;
    lu.Solve(column, column);
    for (int i = 0; i < n; ++i) inverse[i * n + k] = column[i];
  }
  lu.Solve(linear.f, step);
  for (int i = 0; i < n; ++i) {
    double change = 0, noise = 0;
    for (int j = 0; j < n; ++j) {
      const double weight = std::fabs(inverse[i * n + j]);
      noise += weight * noise_;
      for (int at = j * n, k = 0; k < n; ++k, ++at)
        change += weight * std::max(linear.high[at] - linear.J[at], linear.J[at] - linear.low[at]) * Get(cell, k).half;
    }
    // The solution lies where the middle's derivatives lead, up to the change of these on the way.
    const double half = Get(cell, i).half;
    if (std::fabs(step[i]) > half * (1 + kSlack) + change + noise) return Verdict::Done;
    spread = std::max(spread, change / half);
  }
  if (!(spread < kUnique)) return Verdict::Cut;
  double x[kRoom], flatness, atMiddle = 1;
  for (int k = 0; k < n; ++k) x[k] = Get(cell, k).middle - step[k];
  const bool isSolved = Solve(cell, x, flatness, &atMiddle), isClear = atMiddle > kDependent;
  bool isInside = isSolved;
  for (int k = 0; k < n; ++k)
    isInside = isInside && std::fabs(x[k] - Get(cell, k).middle) < Get(cell, k).half * (1 + kBesideCell) + kBeside;
  if (isInside && isClear) {
    Take(cell, x, false);
    return Verdict::Done;
  }
  return spread < kStraight && (!isSolved || isClear) ? Verdict::Done : Verdict::Cut;
}

// The solution near a small cell where the conditions depend on each other.
bool VekContactSearch::TakeNearSingular(const Cell& cell) {
  double x[kRoom], flatness = 1;
  for (size_t k = 0; k < curves_.size(); ++k) x[k] = Get(cell, static_cast<int>(k)).middle;
  if (!Solve(cell, x, flatness) || !(flatness < kSingular) || !IsNear(cell, x)) return false;
  Take(cell, x, true);
  return true;
}

bool VekContactSearch::IsNear(const Cell& cell, const double* x) const {
  for (int k = 0; k < static_cast<int>(curves_.size()); ++k)
    if (!(std::fabs(x[k] - Get(cell, k).middle) < kNear * Get(cell, k).half)) return false;
  return true;
}

// Newton's method from x, with the shortest step where the conditions depend on each other. `flatness` reports how
// much, there and from where it started.
bool VekContactSearch::Solve(const Cell& cell, double* x, double& flatness, double* atStart) const {
  constexpr double kSolved = 1e-9, kExact = 1e-15;  // by which conditions may miss, and where it is not worth a step
  constexpr double kProgress = 0.9;                 // a step that leaves more than this part of the error has failed
  constexpr int kMostSteps = 60, kMostFailures = 3;
  constexpr double kLongest = 2;  // step, in halves of the cell
  const int n = static_cast<int>(curves_.size());
  State states[2 * kRoom];
  GetStates(cell, states);
  double least = std::numeric_limits<double>::infinity();
  for (int step = 0, failures = 0; step < kMostSteps; ++step) {
    double f[kRoom], J[kRoom * kRoom], strengths[kRoom], move[kRoom], w[kRoom], v[kRoom * kRoom], error = 0;
    for (int k = 0; k < n; ++k) states[k] = EvalAt(k, Get(cell, k).arc, x[k]);
    for (int i = 0; i < n; ++i) {
      f[i] = Eval(i, states, J + i * n);
      error = std::max(error, std::fabs(f[i]));
      for (int k = 0; k < n; ++k) J[i * n + k] *= Get(cell, k).half;
    }
    if (!(error < kProgress * least) && ++failures > kMostFailures) return least < kSolved;
    least = std::min(least, error);
    FindStrengths(cell, states, J, strengths);
    for (int i = 0; i < n * n; ++i) J[i] /= strengths[i % n];
    ClearRounding(n, J);
    VekMathSmallSvd(n, n, J, w, v);
    flatness = w[n - 1];
    if (step == 0 && atStart) *atStart = flatness;
    VekMathLeastNorm(n, n, J, f, move, kNoInfluence);
    double longest = 0;
    for (int k = 0; k < n; ++k) move[k] /= strengths[k], longest = std::max(longest, std::fabs(move[k]));
    const double part = longest > kLongest ? kLongest / longest : 1;
    for (int k = 0; k < n; ++k) x[k] -= part * move[k] * Get(cell, k).half;
    if (error < kExact) return true;
  }
  return least < kSolved;
}

// Measures how much half a cell of each unknown changes the conditions J, its tangent or a chord.
void VekContactSearch::FindStrengths(const Cell& cell, const State* states, const double* J, double* strengths) const {
  constexpr double kNoChord = 1e-300;
  const int n = static_cast<int>(curves_.size());
  for (int k = 0; k < n; ++k) {
    strengths[k] = Get(cell, k).half * std::fabs(states[k].turn);
    for (int i = 0; i < n; ++i) strengths[k] = std::max(strengths[k], std::fabs(J[i * n + k]));
  }
  for (int i = 0; i < (radius_ ? 0 : GetNumberOfConditions()); ++i)
    for (const Chord& chord : (*conditions_)[i].chords) {
      const State &a = states[chord.from], &b = states[chord.to];
      const double length = std::max(std::hypot(b.x - a.x, b.y - a.y), kNoChord);
      for (const int k : {chord.from, chord.to})
        if (k < n) strengths[k] = std::max(strengths[k], Get(cell, k).half * states[k].speed / length);
    }
  for (int k = 0; k < n; ++k)
    if (!(strengths[k] > 0)) strengths[k] = 1;
}

// Conditions that nothing changes, but for rounding, count as constant.
void VekContactSearch::ClearRounding(int n, double* J) {
  double strongest = 0, rows[kRoom] = {};
  for (int i = 0; i < n * n; ++i) rows[i / n] = std::max(rows[i / n], std::fabs(J[i]));
  for (int i = 0; i < n; ++i) strongest = std::max(strongest, rows[i]);
  for (int i = 0; i < n * n; ++i)
    if (rows[i / n] < kDependent * strongest) J[i] = 0;
}

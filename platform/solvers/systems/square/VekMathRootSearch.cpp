#include "VekMathRootSearch.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareProblem.h"
#include "VekTrace.h"

namespace {

constexpr int kMostCells = 80000;   // however many roots there are
constexpr int kCellsOfARoot = 250;  // that each root found adds to them, unless it lies beside another one
constexpr double kBeside = 1e-3;    // of the box: roots crowd like this along lines on which every place seems one
constexpr double kRounding = 1e-10, kRoundingOfMultiple = 1e-5;  // of the box: such roots are one at any option
// The equations, multiplied by the inverse Jacobian of the centre, differ from the identity by less than this in every
// row: the cell then holds one root at most, and the simplified Newton iteration finds it.
constexpr double kInjective = 0.8;
constexpr double kEven = 2;           // spread up to which the Jacobian counts as changing evenly
constexpr double kHalfway = 0.6;      // half, and a margin
constexpr double kFold = 0.1;         // flatness below which a root can have a partner nearby
constexpr double kSingular = 1e-5;    // flatness of a root that counts as multiple: polishing leaves half the digits
constexpr int kFirstSingularTry = 3;  // halvings of each unknown before a place with a singular Jacobian is examined
constexpr int kFirstFront = 7;        // the same before values that differ are looked at as a leap or a steep rise

}  // namespace

// `exact`: the root is known to rounding. Multiple ones are found to half the digits only.
bool VekMathRootSearch::Add(const VekMathBoxNewton& newton, const double* x, bool exact) {
  Root root;
  std::copy_n(x, n_, root.x);
  root.norm = VekMathDot(n_, newton.f, newton.f);
  root.flatness = newton.flatness;
  for (Root& known : roots) {
    bool same = true;
    for (int k = 0; k < n_ && same; ++k) same = std::fabs(known.x[k] - x[k]) <= options_.distance;
    if (!same && !exact && known.flatness < kSingular && root.flatness < kSingular)
      same = Distance(known.x, x) < kRoundingOfMultiple;
    if (!same && Distance(known.x, x) < kRounding) same = true;
    if (!same) continue;
    if (root.norm < known.norm) {
      std::copy_n(x, n_, known.x);
      known.norm = root.norm;
      known.flatness = std::min(known.flatness, root.flatness);
    }
    return false;
  }
  apart_ += std::none_of(roots.begin(), roots.end(), [&](const Root& known) { return Distance(known.x, x) < kBeside; });
  roots.push_back(root);
  return true;
}

bool VekMathRootSearch::Newton(double* x) {
  VekMathBoxNewton newton;
  newton.Run(p_, low_, high_, x);
  Spend(newton);
  if (newton.solved) Take(newton, x);
  return newton.solved;
}

// Where the Jacobian is flat two roots may lie close together, the solutions of a parabola along the flattest
// direction. The point found is one of them, or the fold between them if the equations are small enough there.
void VekMathRootSearch::Take(const VekMathBoxNewton& newton, const double* x) {
  constexpr double kFar = 0.15;  // in units of the box
  Fold fold;
  if (newton.flatness >= kFold || !FindFold(x, fold) || !(std::fabs(fold.vertex) < kFar)) {
    Add(newton, x, false);
    return;
  }
  double breadth = 0;
  for (int k = 0; k < n_; ++k) breadth = std::max(breadth, 2 * fold.half * std::fabs(fold.direction[k]) * Width(k));
  if (!(breadth > options_.distance)) {  // touching
    Add(newton, x, false);
    return;
  }
  const bool isRoot = std::fabs(std::fabs(fold.vertex) - fold.half) < 0.1 * fold.half;
  if (isRoot && !Add(newton, x, true)) return;
  for (const double side : {-1.0, 1.0}) {
    if (isRoot && side * fold.vertex < 0) continue;  // the point itself
    for (const double factor : {1.0, 1.5, 0.7}) {
      VekMathBoxNewton other;
      double at[kRoom];
      for (int k = 0; k < n_; ++k)
        at[k] = std::clamp(x[k] + factor * (fold.vertex + side * fold.half) * fold.direction[k] * Width(k), low_[k],
                           high_[k]);
      other.Run(p_, low_, high_, at);
      Spend(other);
      if (other.solved && Add(other, at, true)) break;
    }
  }
}

bool VekMathRootSearch::FindFold(const double* x, Fold& fold) {
  constexpr double h = 1e-4;        // in units of the box: balances rounding and the change of the second derivative
  constexpr double kNoise = 2e-14;  // twice the parabola's height between its zeros, below which they are no two
  double f[kRoom], J[kRoom * kRoom], a[kRoom * kRoom], w[kRoom], v[kRoom * kRoom], factors[kRoom];
  p_.Eval(x, f, J);
  for (int i = 0; i < n_; ++i) {
    double largest = DBL_MIN;
    for (int k = 0; k < n_; ++k) largest = std::max(largest, std::fabs(J[i * n_ + k] * Width(k)));
    factors[i] = 1 / largest;
    for (int k = 0; k < n_; ++k) a[i * n_ + k] = J[i * n_ + k] * Width(k) * factors[i];
  }
  VekMathSmallSvd(n_, n_, a, w, v);
  double at[2][kRoom], moved[2][kRoom * kRoom], transposed[kRoom * kRoom], unused[kRoom];
  for (int k = 0; k < n_; ++k) {
    fold.direction[k] = v[k * n_ + n_ - 1];
    at[0][k] = x[k] + h * fold.direction[k] * Width(k);
    at[1][k] = x[k] - h * fold.direction[k] * Width(k);
  }
  for (int i = 0; i < 2; ++i) p_.Eval(at[i], unused, moved[i]);
  // The left vector that belongs to the flattest direction: the one orthogonal to the images of all others.
  for (int i = 0; i < n_; ++i)
    for (int k = 0; k < n_; ++k) transposed[k * n_ + i] = a[i * n_ + k];
  VekMathSmallSvd(n_, n_, transposed, w, v);
  double value = 0, slope = 0, bend = 0;
  for (int i = 0; i < n_; ++i) {
    const double left = v[i * n_ + n_ - 1];
    value += left * f[i] * factors[i];
    for (int k = 0; k < n_; ++k) {
      const double change = (moved[0][i * n_ + k] - moved[1][i * n_ + k]) * Width(k) * factors[i] / (2 * h);
      slope += left * a[i * n_ + k] * fold.direction[k];
      bend += left * change * fold.direction[k];
    }
  }
  if (!(std::fabs(bend) > 1e-12)) return false;
  fold.vertex = -slope / bend;
  const double square = fold.vertex * fold.vertex - 2 * value / bend;
  fold.half = std::fabs(bend) * square > kNoise ? std::sqrt(square) : -1;
  return true;
}

// A small cell beside a known root where the Jacobian is singular, or nearly so: the fold was followed from there.
bool VekMathRootSearch::IsExplained(double* cell) const {
  double size = 0, centre[kRoom];
  for (int k = 0; k < n_; ++k) {
    size = std::max(size, (High(cell)[k] - Low(cell)[k]) / Width(k));
    centre[k] = 0.5 * (High(cell)[k] + Low(cell)[k]);
  }
  for (const Root& root : roots)
    if (root.flatness < kFold && Distance(root.x, centre) < 3 * size) return true;
  return false;
}

// Singular roots that are joined by roots between them.
bool VekMathRootSearch::IsContinuum() {
  std::vector<const Root*> singular;
  for (const Root& root : roots)
    if (root.flatness < kSingular) singular.push_back(&root);
  if (singular.size() <= checkedSingular_) return false;
  checkedSingular_ = singular.size() * 3 / 2;  // each look goes through all of them
  int joined = 0;
  const std::vector<Root> known = roots;
  for (size_t i = 0; i + 1 < singular.size() && joined < 2; ++i) {
    // The nearest other one.
    const Root* other = nullptr;
    for (const Root* root : singular)
      if (root != singular[i] && (!other || Distance(root->x, singular[i]->x) < Distance(other->x, singular[i]->x)))
        other = root;
    const double gap = Distance(other->x, singular[i]->x);
    bool all = true;
    for (const double part : {0.5, 0.25, 0.8}) {
      double x[kRoom], from[kRoom];
      for (int k = 0; k < n_; ++k) from[k] = x[k] = (1 - part) * singular[i]->x[k] + part * other->x[k];
      VekMathBoxNewton newton;
      newton.Run(p_, low_, high_, x);
      Spend(newton);
      all = newton.solved && newton.flatness < kSingular && Distance(x, from) < 0.15 * gap;
      if (!all) break;
    }
    joined += all;
  }
  return joined >= 2;
}

void VekMathRootSearch::Treat(std::vector<double>& storage) {
  double* cell = storage.data();
  if (Depth(cell) > 0 && IsEmptyBySamples(cell)) return;  // the first cells are not
  double size = 0, x[kRoom], rows[kRoom];
  for (int k = 0; k < n_; ++k) size = std::max(size, (High(cell)[k] - Low(cell)[k]) / Width(k));
  for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  if (p_.HoldsNoRoot(Low(cell), High(cell))) return;
  const double level = -std::log2(size);
  if (level >= kFirstFront && SearchFronts(cell, false)) return;

  VekMathSmallLu lu;
  int widest = FindWidest(cell);
  const bool regular = lu.Factor(n_, Centre(cell) + n_);
  if (regular) {
    double step[kRoom];
    int along = widest;
    double spread = Spread(cell, lu, rows, along);
    lu.Solve(Centre(cell), step);
    // On the way to a root the Jacobian differs from the centre's by half as much as at the border, when it changes
    // evenly: that is how far the root may lie from where the centre's leads. More than that, and it is not here.
    const auto leadsAway = [&] {
      const double part = spread < kEven ? kHalfway : 1;
      for (int k = 0; k < n_; ++k) {
        const double half = 0.5 * (High(cell)[k] - Low(cell)[k]);
        if (std::fabs(step[k]) > half * (1 + part * rows[k]) * (1 + 1e-9) + 1e-12 * (std::fabs(x[k]) + Width(k)))
          return true;
      }
      return false;
    };
    const bool away = leadsAway() && spread < DBL_MAX && IsResolved(cell);
    if (away || spread < kInjective) spread = AddHiddenSpread(cell, lu, rows);
    if (away && leadsAway()) return;
    if (spread < kInjective) {
      // In the cell alone: elsewhere Newton could end at a root that belongs to another one.
      double low[kRoom], high[kRoom];
      for (int k = 0; k < n_; ++k) {
        const double margin = 0.25 * (High(cell)[k] - Low(cell)[k]);
        low[k] = std::max(low_[k], Low(cell)[k] - margin);
        high[k] = std::min(high_[k], High(cell)[k] + margin);
        x[k] = std::clamp(x[k] - step[k], Low(cell)[k], High(cell)[k]);
      }
      VekMathBoxNewton newton;
      newton.Run(p_, low, high, x);
      Spend(newton);
      if (newton.solved) Take(newton, x);
      return;
    }
    if ((High(cell)[along] - Low(cell)[along]) > 0.25 * size * Width(along)) widest = along;
  }
  if (options_.easy && Depth(cell) >= n_) {  // each unknown halved once
    Newton(x);
    return;
  }
  // A root of higher multiplicity, a fold, or a continuum: the cells around it never become simple.
  if (level >= kFirstSingularTry) {
    if (std::fmod(Depth(cell), 2.0 * n_) == 0 || level >= options_.singularLevels) {
      if (!IsExplained(cell) && !Newton(x) && level >= options_.singularLevels) SearchFronts(cell, true);
      continuum_ = IsContinuum();
      if (continuum_) return;
    }
    if (level >= options_.singularLevels || (level >= 0.7 * options_.singularLevels && IsExplained(cell))) return;
  }
  Halve(storage, widest);
}

VekMathDiagnostic VekMathRootSearch::Run() {
  FirstCells();
  std::vector<double> cell(static_cast<size_t>(cellSize_));
  const int first = kFirstCells + static_cast<int>(stack_.size() / cellSize_);
  while (!stack_.empty() && !continuum_ && static_cast<int>(roots.size()) <= options_.maxRoots) {
    VekMathInterruption::Check();
    std::copy(stack_.end() - cellSize_, stack_.end(), cell.begin());
    stack_.resize(stack_.size() - cellSize_);
    const int budget = std::min(first + kCellsOfARoot * apart_, std::max(first, kMostCells));
    if (++spent_ <= budget) {
      Treat(cell);
      continue;
    }
    // Out of budget: one attempt for each remaining place that may hold a root.
    proved = false;
    if (spent_ > 2 * budget) break;
    double x[kRoom];
    for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell.data())[k] + High(cell.data())[k]);
    if (!IsEmptyBySamples(cell.data()) && !IsExplained(cell.data())) Newton(x);
  }
  if (continuum_) return VekMathIllConditionnedSystem;
  return static_cast<int>(roots.size()) > options_.maxRoots ? VekMathMaxIteration : VekMathOK;
}

VekTrace& VekMathSolverTrace() {
  static VekTrace trace("VekMathSolvers", "Solvers of equations\n", 0, "STDERR", 0);
  return trace;
}

VekMathDiagnostic VekMathFindRoots(VekMathSquareProblem& problem, const double* low, const double* high,
                                   const VekMathRootSearchOptions& options, VekMathSetOfPointsND& roots, bool& proved) {
  const int n = problem.n;
  // Roots beyond the border by less than the distance that separates two roots lie on it.
  using Root = VekMathRootSearch::Root;
  double wide[2][VekMathRootSearch::kRoom];
  for (int k = 0; k < n; ++k) {
    wide[0][k] = low[k] - options.distance;
    wide[1][k] = high[k] + options.distance;
  }
  VekMathRootSearch search(problem, wide[0], wide[1], options);
  const VekMathDiagnostic diagnostic = search.Run();
  proved = search.proved;
  std::vector<Root>& found = search.roots;
  for (Root& root : found)
    for (int k = 0; k < n; ++k) root.x[k] = std::clamp(root.x[k], low[k], high[k]);
  const auto before = [&](const Root& a, const Root& b) {
    for (int k = 0; k < n; ++k) {
      const double noise = 1e-10 * (high[k] - low[k]) + 1e-14 * std::fabs(a.x[k]);
      if (a.x[k] < b.x[k] - noise) return true;
      if (a.x[k] > b.x[k] + noise) return false;
    }
    return false;
  };
  // Insertion: "equal up to rounding" is no order that std::sort may rely on.
  for (size_t i = 1; i < found.size(); ++i)
    for (size_t k = i; k > 0 && before(found[k], found[k - 1]); --k) std::swap(found[k], found[k - 1]);
  if (options.bestOnly && !found.empty()) {
    const auto best =
        std::min_element(found.begin(), found.end(), [](const Root& a, const Root& b) { return a.norm < b.norm; });
    found = {*best};
  }
  if (diagnostic == VekMathIllConditionnedSystem) {
    // The extreme ones of each unknown stand for the whole.
    std::vector<char> keep(found.size(), 0);
    for (int k = 0; k < n; ++k) {
      const auto less = [k](const Root& a, const Root& b) { return a.x[k] < b.x[k]; };
      const auto [least, most] = std::minmax_element(found.begin(), found.end(), less);
      if (most->x[k] - least->x[k] > options.distance) keep[least - found.begin()] = keep[most - found.begin()] = 1;
    }
    size_t kept = 0;
    for (size_t i = 0; i < found.size(); ++i)
      if (keep[i]) found[kept++] = found[i];
    found.resize(std::max<size_t>(kept, found.empty() ? 0 : 1));
  }
  for (const Root& root : found) {
    if (roots.GetNumberOfPoints() >= options.maxRoots) break;
    roots.AddPoint(root.x);
  }
  if (proved) return diagnostic;
  VekMathSolverTrace().Write("The search for all roots of a system ended before its proof: roots may be missing\n");
  return diagnostic == VekMathOK ? VekMathMaxIteration : diagnostic;
}

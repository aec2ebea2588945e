#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>

#include "VekMathInterruption.h"
#include "VekMathSquareProblem.h"

namespace {

constexpr int kRoom = VekMathSquareProblem::kRoom;
// Ratio of singular values below which a direction counts as lost: half the digits of a double are gone there.
constexpr double kRankCut = 1e-10;
constexpr double kArrived = 1e-6;  // a last step shorter than this part of the box leaves no doubt about the root
constexpr double kNoise = 8 * DBL_EPSILON;  // relative error of an unknown after a Newton step

struct Point {
  double x[kRoom], f[kRoom], J[kRoom * kRoom];
  double norm = 0;
  bool null = false;
};

class Iteration {
 public:
  Iteration(VekMathSquareProblem& problem, const double* low, const double* high)
      : p_(problem), n_(problem.n), low_(low), high_(high) {}

  void Evaluate(Point& at) {
    p_.Eval(at.x, at.f, at.J);
    at.null = p_.IsNull(at.x, at.f, at.norm, at.J);
    Measure(at);
    ++evaluations;
  }

  // Residual of `at` in which each equation is measured by the length of its gradient at `reference`; those of one kind
  // by that of all.
  double Merit(const Point& at, const Point& reference) const {
    if (at.norm == DBL_MAX) return DBL_MAX;
    double sum = 0, whole = 0;
    for (int i = 0; i < n_; ++i) {
      double square = 0;
      for (int k = 0; k < n_; ++k) {
        const double c = reference.J[i * n_ + k] * Width(k);
        square += c * c;
      }
      whole += square;
      const double r = square > 0 && !p_.areOfOneKind ? at.f[i] / std::sqrt(square) : at.f[i];
      sum += r * r;
    }
    return p_.areOfOneKind && whole > 0 ? sum / whole : sum;
  }

  // The Newton step, with unknowns that would leave the box kept on its border.
  void Step(const Point& at, double damping, double* step) const {
    bool fixed[kRoom] = {};
    for (int round = 0; round <= n_; ++round) {
      Solve(at, fixed, damping, step);
      bool more = false;
      for (int k = 0; k < n_; ++k)
        if (!fixed[k] && ((at.x[k] <= low_[k] && step[k] < 0) || (at.x[k] >= high_[k] && step[k] > 0)))
          fixed[k] = more = true;
      if (!more) return;
    }
  }

  void Move(const Point& from, const double* step, double factor, Point& to) const {
    for (int k = 0; k < n_; ++k) to.x[k] = std::clamp(from.x[k] + factor * step[k], low_[k], high_[k]);
  }

  bool IsNoise(const Point& at, const double* step) const {
    for (int k = 0; k < n_; ++k)
      if (std::fabs(step[k]) > kNoise * std::max(std::fabs(at.x[k]), 1e-3 * Width(k))) return false;
    return true;
  }

  double RelativeLength(const double* step) const {
    double largest = 0;
    for (int k = 0; k < n_; ++k) largest = std::max(largest, std::fabs(step[k]) / Width(k));
    return largest;
  }

  // Evaluates `next`, and returns whether its residual is less than this part of that of `now`. Without `isLikely`, the
  // values are tried first: the slopes are needed only where the iteration goes on.
  bool IsBetter(const Point& now, double merit, double part, bool isLikely, Point& next) {
    if (!isLikely) {
      p_.Eval(next.x, next.f, nullptr);
      Measure(next);
      if (!(Merit(next, now) < part * merit)) return ++evaluations, false;
    }
    Evaluate(next);
    return Merit(next, now) < part * merit;
  }

  // Looks for a point with a smaller residual than `now`: by the Newton step, whole or shortened, then by damped ones.
  // `step` becomes the one taken. False when none helps.
  bool Advance(const Point& now, double merit, bool mayBeMultiple, double length, double* step, Point& next) {
    // A multiple root halves the distance at each step: a double step then lands on it.
    if (mayBeMultiple) {
      Move(now, step, 2, next);
      if (IsBetter(now, merit, 0.01, false, next)) return true;
    }
    for (double factor = 1; factor > 1e-3; factor *= factor > 0.5 ? 0.5 : 0.25) {
      Move(now, step, factor, next);
      const bool isBetter = IsBetter(now, merit, 1 - 0.1 * factor, factor == 1 && isWholeStepLikely_, next);
      if (factor == 1) isWholeStepLikely_ = isBetter;
      if (isBetter) return true;
      if (now.null && length < 1e-9) break;  // rounding decides: no damping helps
    }
    for (double damping = 1e-4; !now.null && damping < 1e4; damping *= 100) {
      Step(now, damping, step);
      Move(now, step, 1, next);
      if (IsBetter(now, merit, 0.999, false, next)) return true;
    }
    return false;
  }

  double Width(int k) const { return high_[k] > low_[k] ? high_[k] - low_[k] : 1.0; }

  int evaluations = 0;

 private:
  void Measure(Point& at) const {
    at.norm = VekMathDot(n_, at.f, at.f);
    if (!std::isfinite(at.norm)) at.norm = DBL_MAX, at.null = false;
  }

  void Solve(const Point& at, const bool* fixed, double damping, double* step) const {
    bool all = damping == 0;
    for (int k = 0; k < n_; ++k) all = all && !fixed[k];
    double rhs[2 * kRoom];
    for (int i = 0; i < n_; ++i) rhs[i] = -at.f[i];
    if (all) {
      VekMathSmallLu lu;
      if (lu.Factor(n_, at.J) && lu.PivotRatio() > kRankCut) return lu.Solve(rhs, step);
    }
    // Unknowns in units of their intervals, so that "shortest" and damping mean the same for all of them.
    double a[kRoom * kRoom], g[kRoom], scaled[kRoom * kRoom], sizes[kRoom] = {}, whole = 0;
    for (int i = 0; i < n_; ++i)
      for (int k = 0; k < n_; ++k) {
        double& slope = a[i * n_ + k] = fixed[k] ? 0 : at.J[i * n_ + k] * Width(k);
        sizes[i] = std::max(sizes[i], std::fabs(slope)), whole += slope * slope;
      }
    for (int i = 0; i < n_; ++i) {
      const double size = p_.areOfOneKind ? std::sqrt(whole) : sizes[i], factor = size > 0 ? 1 / size : 0;
      for (int k = 0; k < n_; ++k) a[i * n_ + k] *= factor;
      rhs[i] *= factor;
    }
    if (damping == 0) {
      VekMathLeastNorm(n_, n_, a, rhs, step, kRankCut, p_.areOfOneKind);
    } else {
      for (int j = 0; j < n_; ++j) {
        g[j] = 0;
        for (int i = 0; i < n_; ++i) g[j] += a[i * n_ + j] * rhs[i];
        for (int k = 0; k < n_; ++k) {
          scaled[j * n_ + k] = j == k ? damping : 0;
          for (int i = 0; i < n_; ++i) scaled[j * n_ + k] += a[i * n_ + j] * a[i * n_ + k];
        }
      }
      VekMathSmallLu lu;
      if (lu.Factor(n_, scaled))
        lu.Solve(g, step);
      else
        std::fill(step, step + n_, 0.0);
    }
    for (int k = 0; k < n_; ++k) step[k] = fixed[k] ? 0 : step[k] * Width(k);
  }

  VekMathSquareProblem& p_;
  const int n_;
  const double *low_, *high_;
  bool isWholeStepLikely_ = true;  // the last one was taken
};

// Singular values of the Jacobian, unknowns measured by their intervals and equations by their largest element.
double Flatness(int n, const double* J, const double* low, const double* high) {
  double a[kRoom * kRoom], w[kRoom], v[kRoom * kRoom];
  for (int i = 0; i < n; ++i) {
    double largest = 0;
    for (int k = 0; k < n; ++k) {
      a[i * n + k] = J[i * n + k] * (high[k] > low[k] ? high[k] - low[k] : 1.0);
      largest = std::max(largest, std::fabs(a[i * n + k]));
    }
    if (!(largest > 0 && largest <= DBL_MAX)) return 0;
    for (int k = 0; k < n; ++k) a[i * n + k] /= largest;
  }
  VekMathSmallSvd(n, n, a, w, v);
  return w[0] > 0 ? w[n - 1] / w[0] : 0;
}

}  // namespace

void VekMathSquareProblem::EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) {
  int index[kRoom] = {};
  double x[kRoom];
  for (;;) {
    for (int k = 0; k < n; ++k)
      x[k] = index[k] + 1 == counts[k] && counts[k] > 1
                 ? high[k]
                 : low[k] + (counts[k] > 1 ? index[k] * (high[k] - low[k]) / (counts[k] - 1) : 0);
    Eval(x, f, J);
    f += n;
    J += n * n;
    int k = n - 1;
    while (k >= 0 && ++index[k] == counts[k]) index[k--] = 0;
    if (k < 0) return;
  }
}

void VekMathBoxNewton::Run(VekMathSquareProblem& problem, const double* low, const double* high, double* x,
                           int maxIterations) {
  const int n = problem.n;
  Iteration iteration(problem, low, high);
  Point points[2];
  Point *now = &points[0], *next = &points[1];
  for (int k = 0; k < n; ++k) now->x[k] = std::clamp(x[k], low[k], high[k]);
  iteration.Evaluate(*now);
  const double startNorm = now->norm;
  double start[kRoom], startF[kRoom], startJ[kRoom * kRoom];
  std::copy_n(now->x, n, start);
  std::copy_n(now->f, n, startF);
  std::copy_n(now->J, n * n, startJ);

  solved = false;
  double before[kRoom] = {}, lengthBefore = 0, length = 0;
  bool settled = false;  // the iteration reached the limit of rounding, or a lowest place of the residual
  int idle = 0;
  for (int i = 0; i < maxIterations && now->norm < DBL_MAX; ++i) {
    VekMathInterruption::Check();
    double step[kRoom];
    iteration.Step(*now, 0, step);
    length = iteration.RelativeLength(step);
    if (iteration.IsNoise(*now, step) || now->norm == 0) {
      settled = true;
      length = 0;
      break;
    }
    const double merit = iteration.Merit(*now, *now);
    const bool mayBeMultiple = lengthBefore > 0 && length > 0.4 * lengthBefore && length < 0.6 * lengthBefore &&
                               VekMathDot(n, step, before) > 0;
    if (!iteration.Advance(*now, merit, mayBeMultiple, length, step, *next)) {
      settled = true;
      break;
    }
    // Creeping towards a lowest place of the residual that is no root.
    idle = iteration.Merit(*next, *now) > 0.5 * merit ? idle + 1 : 0;
    std::copy_n(step, n, before);
    lengthBefore = length;
    std::swap(now, next);
    if (idle > 12) break;
  }
  evaluations = iteration.evaluations;
  flatness = Flatness(n, now->J, low, high);
  singular = flatness < 1e-6;
  solved = now->null && (settled || length < kArrived || singular);
  if (solved && !singular) {
    // Where the equations are small a point can count as null far from any root: so the whole step decides, also the
    // part that leads out of the box.
    VekMathSmallLu lu;
    double step[kRoom];
    for (int i = 0; i < n; ++i) step[i] = -now->f[i];
    if (lu.Factor(n, now->J)) {
      lu.Solve(step, step);
      solved = iteration.RelativeLength(step) < kArrived;
    }
  }
  if (now->norm > startNorm && !solved) {
    std::copy_n(start, n, x);
    std::copy_n(startF, n, f);
    std::copy_n(startJ, n * n, J);
    return;
  }
  std::copy_n(now->x, n, x);
  std::copy_n(now->f, n, f);
  std::copy_n(now->J, n * n, J);
}

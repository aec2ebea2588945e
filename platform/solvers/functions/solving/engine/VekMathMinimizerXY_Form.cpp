/*
 * Searches a polynomial in Bernstein coefficients for minima, and brings other functions into that
 * form by interpolation. SearchForm applies the sign, searches the four borders and then halves
 * the unit square, using the coefficients as bounds to drop parts. SearchInterpolation fits a
 * polynomial to a box and passes it to SearchForm, or divides the box into quarters where the fit
 * is poor; FindHalvings estimates how far that must go. Candidates go to the Selection, which
 * descends on the function itself, so errors of the polynomial do not reach the results.
 */
#include <algorithm>
#include <cmath>

#include "VekMathBernsteinKernel.h"
#include "VekMathBernsteinXY.h"
#include "VekMathDescentXY.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterruption.h"
#include "VekMathMinimizerXY.h"
#include "VekMathSolverTrace.h"
#include "VekTrace.h"

namespace {

constexpr int kRow = VekMathBernsteinXY::kMaxDegree + 1;

// Starts empty, with low above high. Such a range would pass for one of a single sign, so its
// users must first make sure that something was counted.
struct Range {
  double low = HUGE_VAL, high = -HUGE_VAL;
  void Count(double x) { low = std::min(low, x), high = std::max(high, x); }
  double Size() const { return std::max(std::fabs(low), std::fabs(high)); }
};

// Descends on a part of the polynomial, over its own unit square.
class PartDescent : public VekDescentXY {
 public:
  PartDescent(const double* c, int nx, int ny) : c_(c), nx_(nx), ny_(ny) {}

  // Whether the part, on which the polynomial is convex, holds a stationary point; its own borders count.
  bool FindStationary(double x[2]) {
    // A descent that fails proves nothing, so the part is reported rather than dropped.
    if (Run(x, 30) != VekMathOK) return true;  // let the function itself decide
    const double *g = GetGradient(), *h = GetHessian();
    // Stopping at a border with a clear slope means that the convex part has its stationary point
    // outside. h holds xx, xy, yy, so 2 * i picks the curvature along the variable.
    for (int i = 0; i < 2; ++i)
      if ((x[i] == 0.0 || x[i] == 1.0) && std::fabs(g[i]) > 1e-6 * std::fabs(h[2 * i])) return false;
    return true;
  }

 protected:
  bool Evaluate(const double x[2], double& value, double g[2], double h[3]) override {
    // First y is eliminated: the value, slope and curvature of each row at x[1] become the
    // coefficients of three polynomials in x. Evaluating those at x[0], with derivatives where
    // needed, gives the full gradient and Hessian.
    double v[kRow], d[kRow], s[kRow], out[3];
    for (int i = 0; i <= nx_; ++i) {
      VekBernstein::EvalTwoDerivatives(c_ + i * (ny_ + 1), ny_, x[1], out);
      v[i] = out[0], d[i] = out[1], s[i] = out[2];
    }
    VekBernstein::EvalTwoDerivatives(v, nx_, x[0], out);
    value = out[0], g[0] = out[1], h[0] = out[2];
    VekBernstein::EvalWithSlope(d, nx_, x[0], g[1], h[1]);
    h[2] = VekBernstein::Eval(s, nx_, x[0]);
    return true;
  }

 private:
  const double* const c_;
  const int nx_, ny_;
};

// Searches the minima of a polynomial over the unit square by halving it.
class FormSearch {
 public:
  // Keeps pointers to the corners and a reference to the selection, which must outlive the search.
  FormSearch(int nx, int ny, double noise, double rounding, int budget, const double low[2], const double high[2],
             VekMinimizerXY::Selection& selection)
      : nx_(nx),
        ny_(ny),
        noise_(noise),
        rounding_(rounding),
        budget_(budget),
        low_(low),
        high_(high),
        selection_(selection) {}

  // A piece of the polynomial with coefficients over its own unit square; s0 to t1 tell where it
  // lies in the whole one.
  struct Part {
    double c[kRow * kRow];
    double s0, s1, t0, t1;
  };

  void SearchBorders(const double* c) {
    // `line` holds the coefficients along a side, `inward` their differences to the neighbouring
    // row. The latter have the sign of the slope into the box, without the factor of the degree.
    // Corners belong to two sides; Selection merges what is found twice.
    double line[kRow], inward[kRow];
    for (const bool atEnd : {false, true}) {
      const double side = atEnd ? 1.0 : 0.0;
      const int i = atEnd ? nx_ : 0, next = atEnd ? nx_ - 1 : std::min(1, nx_);
      for (int j = 0; j <= ny_; ++j) line[j] = c[i * (ny_ + 1) + j], inward[j] = c[next * (ny_ + 1) + j] - line[j];
      SearchLine(line, inward, ny_, [&](double t) { Add(side, t); });
      const int k = atEnd ? ny_ : 0, beside = atEnd ? ny_ - 1 : std::min(1, ny_);
      for (int m = 0; m <= nx_; ++m)
        line[m] = c[m * (ny_ + 1) + k], inward[m] = c[m * (ny_ + 1) + std::max(beside, 0)] - line[m];
      SearchLine(line, inward, nx_, [&](double s) { Add(s, side); });
    }
  }

  // Goes below 0 only when a part had to be left undivided for want of budget. Stopping at the
  // greatest depth does not count.
  bool IsExhausted() const { return budget_ < 0; }

  void Search(const double* c) {
    Part root;
    std::copy_n(c, (nx_ + 1) * (ny_ + 1), root.c);
    root.s0 = root.t0 = 0.0, root.s1 = root.t1 = 1.0;
    Visit(root, 0);
  }

 private:
  static constexpr int kMaxDepth = 40;

  void Add(double s, double t) {
    selection_.Add(low_[0] + s * (high_[0] - low_[0]), low_[1] + t * (high_[1] - low_[1]));
  }

  // Local minima along a border line from which the function does not fall inwards.
  template <class Found>
  void SearchLine(const double* line, const double* inward, int n, const Found& found) {
    // The nodes bound the pieces of the line; the minima along it are looked for among them.
    VekBernstein::Nodes nodes;
    VekBernstein::MonotonePieces(line, n, -HUGE_VAL, selection_.GetBound() + noise_, noise_, nodes);
    for (int i = 0; i < nodes.Size(); ++i) {
      const double value = nodes[i].value;
      if (!(value <= selection_.GetBound() + noise_)) continue;
      // A lower neighbour on either side rules the node out; with equal ones it stays.
      if ((i > 0 && nodes[i - 1].value < value) || (i + 1 < nodes.Size() && nodes[i + 1].value < value)) continue;
      // Where the function falls inwards by more than noise, the border point is no minimum of the
      // surface.
      if (VekBernstein::Eval(inward, n, nodes[i].s) >= -noise_) found(nodes[i].s);
    }
  }

  void Visit(const Part& part, int depth) {
    const double* c = part.c;
    const int columns = ny_ + 1;
    // The polynomial stays between its least and greatest coefficient, and the same holds for its
    // derivatives with the differences of coefficients. So these ranges give bounds for the whole
    // part without evaluating it.
    Range value, dx, dy, dxx, dxy, dyy;
    for (int i = 0; i <= nx_; ++i)
      for (int j = 0; j <= ny_; ++j) {
        const double* p = c + i * columns + j;
        value.Count(p[0]);
        if (i < nx_) dx.Count(p[columns] - p[0]);
        if (j < ny_) dy.Count(p[1] - p[0]);
      }
    // Nothing in this part can beat the bound, not even with the error of the polynomial taken
    // off.
    if (value.low > selection_.GetBound() + noise_) return;
    // Further halving would only compare rounding errors, so one candidate from the middle stands
    // for the part.
    if (value.high - value.low <= noise_) {  // flat up to rounding
      Add(0.5 * (part.s0 + part.s1), 0.5 * (part.t0 + part.t1));
      return;
    }
    // A slope that surely has one sign: nothing inside. On the cut between two parts it may vanish but for rounding.
    if (nx_ > 0 && (dx.low > rounding_ || dx.high < -rounding_)) return;
    // Minima on the border of the box, where a slope need not vanish, are not lost here:
    // SearchBorders has taken them.
    if (ny_ > 0 && (dy.low > rounding_ || dy.high < -rounding_)) return;
    for (int i = 0; i <= nx_; ++i)
      for (int j = 0; j <= ny_; ++j) {
        const double* p = c + i * columns + j;
        if (i + 1 < nx_) dxx.Count(p[2 * columns] - 2.0 * p[columns] + p[0]);
        if (j + 1 < ny_) dyy.Count(p[2] - 2.0 * p[1] + p[0]);
        if (i < nx_ && j < ny_) dxy.Count(p[columns + 1] - p[columns] - p[1] + p[0]);
      }
    // Without a positive curvature there is no minimum inside.
    if ((nx_ > 1 && dxx.high < 0.0) || (ny_ > 1 && dyy.high < 0.0)) return;
    // The differences lack the factors of the degree, which the determinant needs.
    const double fx = nx_ * (nx_ - 1.0), fy = ny_ * (ny_ - 1.0), fxy = nx_ * static_cast<double>(ny_);
    // Positive curvatures and a positive lower bound of the determinant prove the part convex.
    // With degree 2 both ways and both curvature differences at least 1, the test is 4 > 16 *
    // dxy^2: it holds for dxy up to 0.4, as 2.56 < 4, and fails for 0.6 with 5.76.
    const bool isConvex = nx_ > 1 && ny_ > 1 && dxx.low > 0.0 && dyy.low > 0.0 &&
                          fx * dxx.low * fy * dyy.low > fxy * fxy * dxy.Size() * dxy.Size();
    // The budget stands last, so that only parts about to be divided use it up.
    if (isConvex || depth >= kMaxDepth || --budget_ < 0) {
      double x[2] = {0.5, 0.5};
      // A convex part is reported only if its stationary point lies within; others that end here
      // are reported from their middle, as nothing is proven about them.
      if (!isConvex || PartDescent(c, nx_, ny_).FindStationary(x))
        Add(part.s0 + x[0] * (part.s1 - part.s0), part.t0 + x[1] * (part.t1 - part.t0));
      return;
    }
    VekMathInterruption::Check();
    // Across the direction in which the slope varies more.
    const bool alongX = ny_ == 0 || (nx_ > 0 && nx_ * (dx.high - dx.low) >= ny_ * (dy.high - dy.low));
    Part halves[2];
    Halve(part, alongX, halves);
    // The first coefficient is the value at the lower corner. The half that starts lower goes
    // first, since a good minimum may tighten the bound for the other.
    const auto corner = [](const Part& p) { return p.c[0]; };
    const int first = corner(halves[1]) < corner(halves[0]) ? 1 : 0;
    Visit(halves[first], depth + 1);
    Visit(halves[1 - first], depth + 1);
  }

  // Both halves begin as copies; then the shared cut and the coefficients are set. halves[0] is
  // the lower one.
  void Halve(const Part& part, bool alongX, Part halves[2]) const {
    halves[0] = part, halves[1] = part;
    if (alongX)
      halves[0].s1 = halves[1].s0 = 0.5 * (part.s0 + part.s1);
    else
      halves[0].t1 = halves[1].t0 = 0.5 * (part.t0 + part.t1);
    const int degree[2] = {nx_, ny_};
    VekBernstein::SplitPatch(part.c, degree, alongX ? 0 : 1, 0.5, halves[0].c, halves[1].c);
  }

  const int nx_, ny_;
  const double noise_, rounding_;  // the latter without the error of the polynomial
  int budget_;
  const double *const low_, *const high_;
  VekMinimizerXY::Selection& selection_;
};

}  // namespace

void VekMinimizerXY::SearchForm(const VekMathBernsteinXY& form, const double low[2], const double high[2], double sign,
                                bool relentless, Selection& selection) {
  double c[kRow * kRow], largest = 0.0;
  const int size = (form.degreeX + 1) * (form.degreeY + 1);
  for (int i = 0; i < size; ++i) c[i] = sign * form.num[i], largest = std::max(largest, std::fabs(c[i]));
  // For a largest coefficient of 1, rounding is about 8.9e-16 and noise about 7.1e-15 plus the
  // error of the form. Slopes are tested against the smaller one, values against the larger.
  const double rounding = 8.0 * 0x1p-53 * largest, noise = form.error + 8.0 * rounding;
  FormSearch search(form.degreeX, form.degreeY, noise, rounding, relentless ? 4000 : 1000, low, high, selection);
  // The borders come first: the search of the inside relies on them when it drops parts by slope,
  // and profits from the bound they may lower.
  search.SearchBorders(c);
  search.Search(c);
  if (!search.IsExhausted()) return;
  // Makes Minimize answer VekMathMaxIteration although the minima found are delivered.
  selection.SetIncomplete();
  VekMathSolverTrace().Write("The search for the minima over a surface ended before its proof: some may be missing\n");
}

namespace {

// A polynomial through the values of a function at a grid of places in a box.
struct Interpolation {
  VekMathBernsteinXY form;
  Range range;               // of the values
  double misfit = HUGE_VAL;  // at fresh places
  // For values that span 2, a misfit of about 2e-5 is accepted. The second term allows for
  // rounding when the values are large but hardly vary.
  bool IsGood() const { return misfit <= 1e-5 * (range.high - range.low) + 1e-13 * range.Size(); }
};

// False where the function is undefined.
bool Interpolate(const VekMathFunctionXY& f, const double low[2], const double high[2], int points,
                 const VekMinimizerXY::Selection& selection, Interpolation& fit) {
  double p[2][kRow] = {}, values[kRow * kRow];
  // The last place is set to the end of the box itself, as computing it could miss the end by
  // rounding.
  for (int i = 0; i < points; ++i)
    for (int k = 0; k < 2; ++k)
      p[k][i] = i + 1 == points ? high[k] : low[k] + VekBernstein::LobattoPoint(points, i) * (high[k] - low[k]);
  f.EvalGrid(points, p[0], points, p[1], 1, values, nullptr, nullptr, nullptr, nullptr, nullptr);
  for (int i = 0; i < points * points; ++i) {
    // One undefined sample spoils the whole polynomial, so the fit is given up.
    if (!selection.IsDefined(values[i])) return false;
    fit.range.Count(values[i]);
  }
  VekMathBernsteinXY& form = fit.form;
  form.degreeX = form.degreeY = points - 1;
  const int degree[2] = {points - 1, points - 1};
  VekBernstein::InterpolatePatch(values, degree, form.num);
  // Fresh samples, where neither variable stands at a sample.
  constexpr double kFresh[3][2] = {{0.11, 0.83}, {0.41, 0.37}, {0.78, 0.13}};
  // At the samples the polynomial agrees by construction; only places between them can show how
  // well it follows the function.
  fit.misfit = 0.0;
  for (const auto& [s, t] : kFresh) {
    const double value = f.Eval(low[0] + s * (high[0] - low[0]), low[1] + t * (high[1] - low[1]));
    fit.misfit = std::max(fit.misfit, std::fabs(value - form.Eval(s, t)));
  }
  return true;
}

}  // namespace

// How often the box must be halved until an interpolation holds, in the smoothest and in the roughest of a few places.
// More than kMostHalvings: never.
void VekMinimizerXY::FindHalvings(const VekMathFunctionXY& f, const double low[2], const double high[2],
                                  const Selection& selection, int& least, int& most) {
  constexpr double kPlaces[][2] = {{0.071, 0.508}, {0.263, 0.917}, {0.508, 0.263}, {0.734, 0.734}, {0.917, 0.071}};
  least = kMostHalvings + 1, most = 0;
  for (const auto& place : kPlaces) {
    int halvings = 0;
    for (; halvings <= kMostHalvings; ++halvings) {
      // The trial box shrinks but stays inside: after two halvings its size is 0.25, and the place
      // 0.917 puts it from 0.688 to 0.938 of the side.
      const double size = std::exp2(-halvings);
      double from[2], to[2];
      for (int k = 0; k < 2; ++k) {
        from[k] = low[k] + place[k] * (1.0 - size) * (high[k] - low[k]);
        to[k] = from[k] + size * (high[k] - low[k]);
      }
      // If no size fits, the loop ends at kMostHalvings + 1, which callers read as never.
      if (Interpolation fit; Interpolate(f, from, to, kRow, selection, fit) && fit.IsGood()) break;
    }
    least = std::min(least, halvings), most = std::max(most, halvings);
  }
}

// Interpolates the function over the box and searches that. False where no interpolation holds somewhere within
// so many halvings of the box.
bool VekMinimizerXY::SearchInterpolation(const VekMathFunctionXY& f, const double low[2], const double high[2],
                                         double sign, int points, int halvings, int forced, Selection& selection,
                                         double& least, double& most) {
  Interpolation fit;
  if (!Interpolate(f, low, high, points, selection, fit)) return false;
  // Plain values without the sign, gathered even from a fit that is then rejected, since the
  // samples themselves are true.
  least = std::min(least, fit.range.low), most = std::max(most, fit.range.high);
  if (forced <= 0 && fit.IsGood()) {
    // Three places may miss the worst misfit, hence the margin. It enters the noise of SearchForm
    // and makes its pruning more careful.
    fit.form.error = 4.0 * fit.misfit;
    // The borders of a part are searched like those of the box, so a cut may yield false
    // candidates. The selection descends over the whole box, which lets them slide on to a true
    // minimum.
    SearchForm(fit.form, low, high, sign, false, selection);  // a minimum may lie on the cut between two parts
    return true;
  }
  // A higher degree on the same box is tried before the box is divided.
  if (points < kRow) return SearchInterpolation(f, low, high, sign, kRow, halvings, forced, selection, least, most);
  if (halvings == 0) return false;
  const double middle[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
  // Bit 0 chooses the right half, bit 1 the upper: quarter 2 is upper left. The parts share their
  // borders, so no strip between them is left out.
  for (int quarter = 0; quarter < 4; ++quarter) {
    const bool right = quarter & 1, upper = quarter & 2;
    const double from[2] = {right ? middle[0] : low[0], upper ? middle[1] : low[1]};
    const double to[2] = {right ? high[0] : middle[0], upper ? high[1] : middle[1]};
    // The first quarter that fails ends the search, but candidates from earlier ones stay in the
    // selection.
    if (!SearchInterpolation(f, from, to, sign, kRow, halvings - 1, forced - 1, selection, least, most)) return false;
  }
  return true;
}

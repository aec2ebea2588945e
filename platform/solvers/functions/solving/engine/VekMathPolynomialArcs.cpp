/*
 * Turns a curve of up to three coordinate functions into polynomial arcs in Bernstein form with
 * bounds on their values and derivatives. Make first tries TakeForms on the whole range; failing
 * that, Sample halves it until a form or an interpolation is good enough, adding arcs from left to
 * right. GetHalf later appends halves to the same array, so Make fixes number_ before there are
 * any. Size and rounding are gathered on the way, and the fit test in Sample already reads them.
 */
#include "VekMathPolynomialArcs.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterval.h"
#include "VekMathUnits.h"

namespace {

constexpr double kFit = 1e-9;  // of an interpolation, in parts of the curve's size
// A long curve has many arcs, and each ends in a good interpolation. The neighbourhood of a kink never does: it is
// halved until it is short enough. So many kinks are noise, of which a few halvings are enough.
constexpr int kMaxHalvings = 8, kKinkHalvings = 30, kMostKinks = 16, kMostArcs = 20000;

// Bernstein polynomials are not negative on 0 to 1 and sum to one, so the curve stays between its
// extreme coefficients. The range may be too wide: 0, 1, 0 gives 0 to 1, though that parabola
// rises to 0.5 only.
VekMathPolynomialArcs::Range Hull(const double* b, int n) {
  VekMathPolynomialArcs::Range range{b[0], b[0]};
  for (int i = 1; i <= n; ++i) range.low = std::min(range.low, b[i]), range.high = std::max(range.high, b[i]);
  return range;
}

}  // namespace

// Needs a fresh object, since arcs and maxima are added to, not reset.
bool VekMathPolynomialArcs::Make(int n, const VekMathFunctionX* const* coordinates, const double* origin, double low,
                                 double high) {
  n_ = n;
  std::copy_n(origin, n, origin_);
  for (int i = 0; i < n; ++i) rounding_ = std::max(rounding_, 4.0 * 0x1p-52 * std::fabs(origin[i]));
  if (!TakeForms(coordinates, low, high)) {
    // Sample measures its misfit against size_, which therefore needs an estimate before the first
    // arc.
    for (const double s : {0.0, 0.23, 0.71, 1.0})
      for (int i = 0; i < n; ++i)
        if (const double x = std::fabs(coordinates[i]->Eval(low + s * (high - low)) - origin[i]); x > size_) size_ = x;
    // Some functions have a form only piece by piece. Then a short piece has one, and halving finds the others.
    constexpr double kProbe = 1.0 / 1024.0;
    VekMathBernstein form;
    hasPieces_ = coordinates[0]->GetBernstein(VekMathInterval(low, low + kProbe * (high - low)), form);
    if (!Sample(coordinates, low, high, 0)) return false;
  }
  number_ = arcs_.Size();
  for (const Arc& arc : arcs_)
    for (int i = 0; i < n; ++i) size_ = std::max(size_, arc.value[i].Size());
  rounding_ += 4.0 * 0x1p-52 * size_;
  error_ += rounding_;
  return std::isfinite(size_);
}

// The arc from the functions' own forms, when these are polynomials.
bool VekMathPolynomialArcs::TakeForms(const VekMathFunctionX* const* coordinates, double low, double high) {
  VekMathBernstein forms[kMaxCoordinates];
  // At least 1, so that a constant curve still has a derivative for Bound to enclose.
  int degree = 1;
  for (int i = 0; i < n_; ++i) {
    if (!coordinates[i]->GetBernstein(VekMathInterval(low, high), forms[i]) || !forms[i].IsPolynomial() ||
        forms[i].degree > kMaxDegree)
      return false;
    degree = std::max(degree, forms[i].degree);
  }
  // Nothing is changed before this point, so after a refusal Sample can go on with shorter pieces.
  arcs_.Resize(arcs_.Size() + 1);
  Arc& arc = arcs_[arcs_.Size() - 1];
  arc.from = low, arc.to = high, arc.degree = degree, arc.half = arc.depth = 0;
  for (int i = 0; i < n_; ++i) {
    // As the basis sums to one, taking the origin from each coefficient shifts the whole
    // polynomial by it.
    for (int k = 0; k <= forms[i].degree; ++k) forms[i].num[k] -= origin_[i];
    VekBernstein::Elevate(forms[i].num, forms[i].degree, degree, arc.b[i]);
    error_ = std::max(error_, forms[i].error);
  }
  Bound(arc);
  return true;
}

bool VekMathPolynomialArcs::Sample(const VekMathFunctionX* const* coordinates, double low, double high, int depth) {
  constexpr int kPieceHalvings = 5;
  // At depth 0 Make has already tried this very range.
  if (hasPieces_ && depth > 0 && TakeForms(coordinates, low, high)) return true;
  if (hasPieces_ && depth < kPieceHalvings) {
    const double middle = 0.5 * (low + high);
    return Sample(coordinates, low, middle, depth + 1) && Sample(coordinates, middle, high, depth + 1);
  }
  constexpr int n = 9;
  Arc arc;
  arc.from = low, arc.to = high, arc.degree = n - 1, arc.half = arc.depth = 0;
  double misfit = 0.0, values[kMaxCoordinates][n];
  // Coordinates of one curve share its last evaluation: all are evaluated at one place before the next.
  for (int k = 0; k < n; ++k) {
    const double t = k == n - 1 ? high : low + VekBernstein::LobattoPoint(n, k) * (high - low);
    for (int i = 0; i < n_; ++i) {
      values[i][k] = coordinates[i]->Eval(t);
      if (!VekMathUnits::IsDefined(values[i][k])) return false;
      values[i][k] -= origin_[i];
      size_ = std::max(size_, std::fabs(values[i][k]));
    }
  }
  for (int i = 0; i < n_; ++i) VekBernstein::Interpolate(values[i], nullptr, n, arc.b[i]);
  for (const double s : {0.22, 0.8})
    for (int i = 0; i < n_; ++i)
      misfit = std::max(misfit, std::fabs(coordinates[i]->Eval(low + s * (high - low)) - origin_[i] -
                                          VekBernstein::Eval(arc.b[i], n - 1, s)));
  // With a size of 10 and an origin of 1e6, rounding_ is about 8.9e-10 and the limit 1e-8 +
  // 3.6e-9.
  const bool fits = misfit <= kFit * size_ + 4.0 * rounding_;
  if (fits || depth == kKinkHalvings || (depth >= kMaxHalvings && breaks_ > kMostKinks)) {
    // One such piece makes the whole Make fail, as the false passes up through the recursion.
    if (misfit > 1e-4 * size_ || arcs_.Size() > kMostArcs) return false;
    if (!fits) ++breaks_;
    error_ = std::max(error_, 4.0 * misfit);
    Bound(arc);
    arcs_.Add(arc);
    return true;
  }
  const double middle = 0.5 * (low + high);
  return Sample(coordinates, low, middle, depth + 1) && Sample(coordinates, middle, high, depth + 1);
}

void VekMathPolynomialArcs::Bound(Arc& arc) const {
  const int degree = arc.degree;
  for (int i = 0; i < n_; ++i) {
    double d[kMaxDegree + 1];
    arc.value[i] = Hull(arc.b[i], degree);
    VekBernstein::Derivative(arc.b[i], degree, d);
    arc.slope[i] = Hull(d, degree - 1);
    // A line has no second derivative to enclose. Below, d is overwritten, so the slope's range
    // must be taken before.
    if (degree < 2) {
      arc.curve[i] = {0.0, 0.0};
      continue;
    }
    VekBernstein::Derivative(d, degree - 1, d);
    arc.curve[i] = Hull(d, degree - 2);
  }
}

// Zero can mean "not made" because index 0 is an arc of Make. With 3 arcs, GetHalf(1) returns 3
// and makes 3 and 4; GetHalf(3) then returns 5.
int VekMathPolynomialArcs::GetHalf(int i) {
  if (arcs_[i].half) return arcs_[i].half;
  const int first = arcs_.Size();
  arcs_.Resize(first + 2);
  // Taken after the Resize, because growing may move the arcs.
  const Arc& arc = arcs_[i];
  Arc &left = arcs_[first], &right = arcs_[first + 1];
  left.from = arc.from, right.to = arc.to, left.to = right.from = 0.5 * (arc.from + arc.to);
  left.degree = right.degree = arc.degree, left.half = right.half = 0, left.depth = right.depth = arc.depth + 1;
  for (int k = 0; k < n_; ++k) VekBernstein::Split(arc.b[k], arc.degree, 0.5, left.b[k], right.b[k]);
  Bound(left), Bound(right);
  return arcs_[i].half = first;
}

// The arc's from and to do not enter, so the derivatives are per unit of s: on an arc from 2 to 4,
// d1 is twice the derivative by the curve's parameter and d2 four times.
void VekMathPolynomialArcs::Eval(const Arc& arc, double s, double point[], double d1[], double d2[]) const {
  for (int i = 0; i < n_; ++i) {
    double out[3];
    VekBernstein::EvalTwoDerivatives(arc.b[i], arc.degree, s, out);
    point[i] = out[0], d1[i] = out[1], d2[i] = out[2];
  }
}

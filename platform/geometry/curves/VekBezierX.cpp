/*
 * Evaluates one coordinate of an arc from its Bernstein coefficients, as a plain or a rational
 * function. The constructor extends the points, and the weights if there are any, by the polygons
 * of three derivatives. Both EvalJet versions read these rows: the one for numbers sums them, the
 * one for intervals bounds them. A rational arc has numerator and denominator evaluated apart and
 * joined in Divide. The offset stays out of the stored points and is added last.
 */
#include "VekBezierX.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekFunctionCells.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekNurbsData.h"
#include "VekTolerance.h"

namespace {

// Squaring a polynomial doubles its degree, so a squared one still fits into kMaxDegree only up to
// half of it.
constexpr int kMostExactDegree = VekMathBernstein::kMaxDegree / 2;

// The value of a Bernstein polynomial: a sum without cancellation of its own inside the unit interval.
double EvalPolygon(const double* b, int degree, double x) {
  // A Horner scheme in y = 1 - x, with x^i and the binomial carried along. Points 1, 2, 4 at x =
  // 0.5: 0.5, then (0.5 + 0.5 * 2 * 2) * 0.5 = 1.25, then 1.25 + 0.25 * 4 = 2.25.
  const double y = 1 - x;
  double power = 1, binomial = 1, sum = b[0] * y;
  if (degree == 0) return b[0];
  for (int i = 1; i < degree; ++i) {
    power *= x;
    binomial = binomial * (degree - i + 1) / i;
    sum = (sum + power * binomial * b[i]) * y;
  }
  return sum + power * x * b[degree];
}

// Values and derivatives of a quotient whose parts' come in n and d.
template <class T>
void Divide(const T* n, const T* d, const T& inverse, int order, T* jet) {
  // Solves the product rule n = jet * d for its highest term, so each order needs the lower ones
  // done first. The table ends at order 3.
  constexpr double kBinomial[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  for (int o = 0; o <= order; ++o) {
    T sum = n[o];
    for (int k = 1; k <= o; ++k) sum = sum - kBinomial[o][k] * (d[k] * jet[o - k]);
    jet[o] = sum * inverse;
  }
}

}  // namespace

// Derive reads degree_, which must therefore stay declared before points_ and weights_. Points of
// a rational arc must come already multiplied by their weights. Only the address of the tolerance
// is kept, so it must outlive this object.
VekBezierX::VekBezierX(int degree, double low, double span, std::vector<double> points, std::vector<double> weights,
                       double offset, const VekTolerance& tolerance)
    : degree_(degree),
      low_(low),
      span_(span),
      offset_(offset),
      points_(Derive(std::move(points))),
      weights_(weights.empty() ? std::vector<double>() : Derive(std::move(weights))),
      tolerance_(&tolerance) {}

VekBezierX::~VekBezierX() = default;

std::vector<double> VekBezierX::Derive(std::vector<double> points) const {
  const size_t row = static_cast<size_t>(degree_) + 1;
  points.resize(kOrders * row);
  for (int o = 1; o < kOrders; ++o) {
    double* const to = points.data() + o * row;
    const double* const from = to - row;
    // Row o gets the scaled differences of the row before: 1, 2, 4 of degree 2 give 2, 4 and then
    // 2. Rows above the degree stay zero.
    for (int i = 0; i <= degree_ - o; ++i) to[i] = (degree_ - o + 1) * (from[i + 1] - from[i]);
  }
  return points;
}

int VekBezierX::IsATypeOf(int kind) const { return weights_.empty() && kind == VekMathKindBernstein; }

// The rows hold derivatives by the unit interval, so order o is divided by span^o. `order` may be
// 3 at most, the last row stored.
void VekBezierX::EvalJet(double t, int order, double* jet) const {
  const size_t row = static_cast<size_t>(degree_) + 1;
  const double x = (t - low_) / span_;
  const auto evaluate = [&](const std::vector<double>& polygons, double* out) {
    double factor = 1;
    for (int o = 0; o <= order; ++o, factor /= span_)
      out[o] = o > degree_ ? 0 : factor * EvalPolygon(polygons.data() + o * row, degree_ - o, x);
  };
  if (weights_.empty()) {
    evaluate(points_, jet);
  } else {
    double n[kOrders], d[kOrders];
    evaluate(points_, n), evaluate(weights_, d);
    Divide(n, d, 1 / d[0], order, jet);
  }
  jet[0] += offset_;
}

void VekBezierX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  constexpr double kRounding = 16 * 2.220446049250313e-16;
  const double a = (std::min(t.GetMin(), t.GetMax()) - low_) / span_,
               b = (std::max(t.GetMin(), t.GetMax()) - low_) / span_;
  const size_t row = static_cast<size_t>(degree_) + 1;
  double part[VekNurbsData::kMaxDegree + 1];
  const auto enclose = [&](const std::vector<double>& polygons, VekMathInterval* out) {
    double factor = 1;
    for (int o = 0; o <= order; ++o, factor /= span_) {
      if (o > degree_) {
        out[o] = VekMathInterval();
        continue;
      }
      const double* const from = polygons.data() + o * row;
      const int n = degree_ - o;
      std::copy(from, from + n + 1, part);
      // A Bezier polynomial stays between the least and the greatest of its points, so the points
      // over [a, b] bound it there. The span must be positive, or the bounds would change places.
      VekRestrictBezier(n, 1, part, a, b);
      const auto [least, most] = std::minmax_element(part, part + n + 1);
      double size = std::max(std::fabs(*least), std::fabs(*most));
      // The given points count too: restricting large ones to small results leaves errors of the
      // large size. Degree 3 and size 100 widen the bounds by about 1.4e-12.
      for (int i = 0; i <= n; ++i) size = std::max(size, std::fabs(from[i]));
      const double noise = kRounding * (n + 1) * size;
      out[o] = VekMathInterval(factor * (*least - noise), factor * (*most + noise));
    }
  };
  if (weights_.empty()) {
    enclose(points_, jet);
  } else {
    VekMathInterval n[kOrders], d[kOrders];
    enclose(points_, n), enclose(weights_, d);
    Divide(n, d, reciprocal(d[0]), order, jet);
  }
  jet[0] = jet[0] + offset_;
}

VekMathFunctionX* VekBezierX::Duplicate() const {
  const auto first = [this](const std::vector<double>& polygons) {
    // The first row is enough, since the constructor derives the others again.
    return std::vector<double>(polygons.begin(), polygons.begin() + (polygons.empty() ? 0 : degree_ + 1));
  };
  return new VekBezierX(degree_, low_, span_, first(points_), first(weights_), offset_, *tolerance_);
}

bool VekBezierX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const double from = interval.GetMin(), to = interval.GetMax();
  if (!(from < to)) return false;
  // Cells are interpolated over the whole range, not just the interval asked for, so they can
  // serve other intervals as well.
  if (degree_ > kMostExactDegree)
    return cells_
        .Get([this] {
          return std::make_unique<VekFunctionCells>(
              VekFunctionCells::Interpolate(*this, low_, low_ + span_, tolerance_->Scale()));
        })
        .GetBernstein(from, to, out);
  const double a = (from - low_) / span_, b = (to - low_) / span_;
  out.degree = degree_, out.denDegree = -1;
  std::copy_n(points_.data(), degree_ + 1, out.num);
  VekRestrictBezier(degree_, 1, out.num, a, b);
  double size = 0, least = 1;
  for (int i = 0; i <= degree_; ++i) size = std::max(size, std::fabs(out.num[i]));
  if (!weights_.empty()) {
    out.denDegree = degree_;
    std::copy_n(weights_.data(), degree_ + 1, out.den);
    VekRestrictBezier(degree_, 1, out.den, a, b);
    // Positive points prove that the denominator has no zero on the interval. Otherwise the call
    // fails with `out` already partly written.
    least = *std::min_element(out.den, out.den + degree_ + 1);
    if (!(least > 0)) return false;
  }
  out.error = 4 * (degree_ + 1) * 1.2e-16 * size / least;
  if (offset_ != 0) out.AddConstant(offset_);
  return true;
}

/*
 * Evaluates and bounds piecewise polynomial or rational curves stored as Bezier points, rational
 * ones as weighted coordinates followed by the weight. Construction expands arcs of degree 9 or
 * less into power coefficients for point evaluation; higher degrees are evaluated from the Bezier
 * points. Intervals and ranges also start from the Bezier points, whose hull encloses the curve.
 * CreateEquations turns arcs into function objects, in power or Bezier form. Arc numbers start at
 * firstArc_, arrays are indexed by rank from 0, and local values are measured from the arc's
 * start.
 */
#include "VekPolynomialArcs.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "VekBSpline.h"
#include "VekBezierX.h"
#include "VekKnotVector.h"
#include "VekMathFractionX.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPoint.h"
#include "VekMathPolynomX.h"
#include "VekNurbsData.h"
#include "VekTolerance.h"

namespace {
// A width of 4 is three coordinates and a weight. These limits size the stack buffers below, and
// kEval has one entry per width, so a larger kMaxWidth needs a new row there.
constexpr int kMaxWidth = 4, kMaxCentredDegree = 9, kMaxDegree = VekNurbsData::kMaxDegree;
// Rounding of a hull: a few units in the last place of the control polygon's size.
constexpr double kHullRounding = 8 * 2.220446049250313e-16;

// Multiplying before dividing keeps each step whole: for n = 5 and k = 2, b runs through 1, 4, 10.
double Binomial(int n, int k) {
  double b = 1;
  for (int i = 1; i <= k; ++i) b = b * (n - k + i) / i;
  return b;
}

// Power coefficients of one column of Bezier points in s = 2x - 1, the variable of the arc's middle. Means and
// differences keep constant columns exact.
void ToCentred(int degree, int width, const double* bezier, double* centred) {
  // Coefficient k is the k-th row of differences evaluated at the middle by repeated averaging,
  // times factor. Points 2 and 6 at degree 1 have mean 4 and difference 4, which gives 4 + 2s: 2
  // at s = -1 and 6 at s = 1.
  double difference[kMaxCentredDegree + 1], mean[kMaxCentredDegree + 1];
  for (int c = 0; c < width; ++c) {
    for (int i = 0; i <= degree; ++i) difference[i] = bezier[i * width + c];
    double factor = 1;  // Binomial(degree, k) / 2^k
    for (int k = 0; k <= degree; ++k) {
      const int n = degree - k;
      std::copy(difference, difference + n + 1, mean);
      for (int j = n; j > 0; --j)
        for (int i = 0; i < j; ++i) mean[i] = 0.5 * (mean[i] + mean[i + 1]);
      centred[k * width + c] = factor * mean[0];
      for (int i = 0; i < n; ++i) difference[i] = difference[i + 1] - difference[i];
      factor *= 0.5 * n / (k + 1);
    }
  }
}

// The same in s = 2x, or in s = 2x - 2 when `isHigh`: about an end at which the first `still` differences vanish. So do
// then as many derivatives, without rounding.
void ToEnd(int degree, int width, const double* bezier, bool isHigh, int still, double* powers) {
  double difference[kMaxCentredDegree + 1];
  for (int c = 0; c < width; ++c) {
    for (int i = 0; i <= degree; ++i) difference[i] = bezier[i * width + c];
    double factor = 1;
    for (int k = 0; k <= degree; ++k) {
      // Differences are read at the chosen end, the first or the last one left. Points 1, 1, 3
      // with still = 1 give 1, 0 and 0.25 * 2 = 0.5, so 1 + 0.5 s^2, which is 3 at s = 2.
      powers[k * width + c] = k > 0 && k <= still ? 0 : factor * difference[isHigh ? degree - k : 0];
      for (int i = 0; i < degree - k; ++i) difference[i] = difference[i + 1] - difference[i];
      factor *= 0.5 * (degree - k) / (k + 1);
    }
  }
}

// Values and derivatives by s of all columns in one pass of Horner's scheme, derivative k still divided by k!. Rows of
// W numbers follow each other.
template <int W, int O>
inline void Horner(int degree, const double* c, double s, double* rows) {
  double a[O + 1][W] = {};
  c += degree * W;
  for (int j = 0; j < W; ++j) a[0][j] = c[j];
  for (int i = degree; i > 0; --i) {
    c -= W;
    // Orders are updated from the highest down, because a[o] needs a[o - 1] as it was before this
    // coefficient came in.
    for (int o = O; o > 0; --o)
      for (int j = 0; j < W; ++j) a[o][j] = a[o][j] * s + a[o - 1][j];
    for (int j = 0; j < W; ++j) a[0][j] = a[0][j] * s + c[j];
  }
  for (int o = 0; o <= O; ++o)
    for (int j = 0; j < W; ++j) rows[o * W + j] = a[o][j];
}
// The derivatives by the local value, `step` being that of s.
template <int W, int O>
inline void Stretch(double step, double* rows) {
  // Supplies both the k! that Horner leaves out and the chain rule: factor is step, then 2 step^2,
  // then 6 step^3. Row 0 needs neither.
  double factor = step;
  for (int o = 1; o <= O; ++o, factor *= o * step)
    for (int j = 0; j < W; ++j) rows[o * W + j] *= factor;
}
// n values of one arc, rows of all orders up to O for each.
template <int W, int O>
void EvalCentred(int degree, const double* c, double step, double origin, const double* local, int n, double* out) {
  for (int i = 0; i < n; ++i, out += (O + 1) * W) {
    // With step = 2 / span, the origin is 1 for an expansion about the middle, 0 about the start
    // and 2 about the end. For span 4 and local 3 about the middle, s = 3 * 0.5 - 1 = 0.5.
    Horner<W, O>(degree, c, local[i] * step - origin, out);
    Stretch<W, O>(step, out);
  }
}
using EvalFunction = void (*)(int, const double*, double, double, const double*, int, double*);
// Indexed by order, so a caller must pass an order from 0 to 5; the width and order become
// template arguments and the inner loops have fixed lengths.
constexpr int kOrders = 6;  // 0 to 5
template <int W>
constexpr EvalFunction kRow[kOrders] = {EvalCentred<W, 0>, EvalCentred<W, 1>, EvalCentred<W, 2>,
                                        EvalCentred<W, 3>, EvalCentred<W, 4>, EvalCentred<W, 5>};
constexpr const EvalFunction* kEval[kMaxWidth] = {kRow<1>, kRow<2>, kRow<3>, kRow<4>};

// The same by de Casteljau's scheme, for degrees at which power coefficients lose digits. x runs from 0 to 1;
// derivatives are those by x, divided by k!.
void DeCasteljau(int degree, int width, const double* bezier, double x, int order, double* rows) {
  // Each pass reads order n off the n + 1 points left and then blends them into n points. With
  // points 0, 0, 1 at x = 0.5, the second difference is 1, the halved second derivative of x^2;
  // the last point left is the value 0.25.
  double p[(kMaxDegree + 1) * kMaxWidth];
  std::copy(bezier, bezier + (degree + 1) * width, p);
  const double y = 1 - x;
  for (int n = degree; n >= 0; --n) {
    if (n <= order) {  // n + 1 points left: their n-th difference is the derivative of that order
      for (int c = 0; c < width; ++c) {
        double d = 0;
        for (int i = 0; i <= n; ++i) d += ((n - i) % 2 ? -1 : 1) * Binomial(n, i) * p[i * width + c];
        rows[n * width + c] = d * Binomial(degree, n);
      }
    }
    for (int i = 0; i < n * width; ++i) p[i] = y * p[i] + x * p[i + width];
  }
  // Derivatives above the degree vanish, and the loop has not written those rows.
  if (order > degree) std::fill(rows + (degree + 1) * width, rows + (order + 1) * width, 0.0);
}

// Bit o of the mask asks for order o: masks 5 and 7 both give 2. At least one of the bits 0 to 5
// must be set, or the result is -1 and useless as an index.
int HighestOrder(int orders) { return std::bit_width(static_cast<unsigned>(orders) & 63) - 1; }

// Range of the projected control points; false when a weight is not above 0.
bool Hull(int degree, int width, bool isRational, const double* p, int column, double& low, double& high) {
  // On false, low and high are unfinished and must not be used. The bounds are widened at the end,
  // so rounding in the divisions cannot cut off the curve.
  low = HUGE_VAL, high = -HUGE_VAL;
  for (int i = 0; i <= degree; ++i) {
    double x = p[i * width + column];
    if (isRational) {
      const double w = p[i * width + width - 1];
      if (!(w > 0)) return false;
      x /= w;
    }
    low = std::min(low, x), high = std::max(high, x);
  }
  const double noise = kHullRounding * (degree + 1) * std::max(std::fabs(low), std::fabs(high));
  low -= noise, high += noise;
  return true;
}
}  // namespace

VekPolynomialArcs::VekPolynomialArcs(const VekKnotVector& knots, int degree, int coordinates, bool isRational,
                                     std::vector<double> bezierPoints)
    : degree_(degree),
      coordinates_(coordinates),
      width_(coordinates + isRational),
      isRational_(isRational),
      firstArc_(knots.GetFirstArc()),
      knots_(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots()),
      bezier_(std::move(bezierPoints)) {
  // One span fewer than knots. Evaluation divides by these, so neighbouring knots must differ.
  for (size_t i = 0; i + 1 < knots_.size(); ++i) spans_.push_back(knots_[i + 1] - knots_[i]);
  ExpandAboutMiddles();
}

// Knots and spans come from the model, so the new points must have the same degree, arc order and
// weight column; only the number of coordinates may differ.
VekPolynomialArcs::VekPolynomialArcs(const VekPolynomialArcs& model, int coordinates, std::vector<double> bezierPoints)
    : degree_(model.degree_),
      coordinates_(coordinates),
      width_(coordinates + model.isRational_),
      isRational_(model.isRational_),
      firstArc_(model.firstArc_),
      knots_(model.knots_),
      spans_(model.spans_),
      bezier_(std::move(bezierPoints)) {
  ExpandAboutMiddles();
}

void VekPolynomialArcs::ExpandAboutMiddles() {
  // Leaves centred_ and origins_ empty for high degrees; EvalRows tests the same limit and does
  // not touch centred_ then.
  if (degree_ > kMaxCentredDegree) return;
  centred_.resize(bezier_.size());
  const size_t size = static_cast<size_t>(degree_ + 1) * width_;
  if (!isRational_) {
    for (size_t i = 0; i < spans_.size(); ++i) {
      const double* const from = bezier_.data() + i * size;
      // In a corner that is made by equal control points the arc stands still. Expanded there, its tangents keep their
      // direction, however short they become.
      int still[2] = {0, 0};
      // Counts how many steps between neighbouring control points vanish from each end. A cubic P,
      // P, Q, R gives 1 at the start and 0 at the end, so it is expanded about the start.
      for (const bool isHigh : {false, true})
        while (still[isHigh] < degree_ && IsSamePoint(from, isHigh ? degree_ - 1 - still[isHigh] : still[isHigh]))
          ++still[isHigh];
      const bool isHigh = still[1] > still[0];
      // No standstill, or all points equal: the middle serves better in the first case and is
      // exact in the second.
      if (still[isHigh] == 0 || still[isHigh] == degree_) {
        ToCentred(degree_, width_, from, centred_.data() + i * size);
        continue;
      }
      ToEnd(degree_, width_, from, isHigh, still[isHigh], centred_.data() + i * size);
      // Created at the first such arc with 1, the middle, for each arc; a resize to the same size
      // changes nothing, so entries set earlier survive.
      places_.resize(spans_.size(), 1);
      places_[i] = isHigh ? 2 : 0;
    }
    return;
  }
  std::vector<double> near(size);
  for (size_t i = 0; i < spans_.size(); ++i) {
    const double* const from = bezier_.data() + i * size;
    const double* const middle = from + static_cast<size_t>(degree_ / 2) * width_;
    // Each rational arc is expanded relative to its middle control point, so that coefficients
    // stay small when the arc lies far from the origin. EvalRows adds this place back.
    for (int c = 0; c < coordinates_; ++c) origins_.push_back(middle[c] / middle[coordinates_]);
    MakeRelative(from, origins_.data() + i * coordinates_, near.data());
    ToCentred(degree_, width_, near.data(), centred_.data() + i * size);
  }
}

// Whether Bezier points i and i + 1 of an arc are one but for rounding.
bool VekPolynomialArcs::IsSamePoint(const double* arc, int i) const {
  // Relative to the larger point: at a coordinate of 1000, steps up to 1e-11 count as rounding.
  // The weight column is compared as well.
  constexpr double kRounding = 1e-14;
  double size = 0, apart = 0;
  for (int c = 0; c < width_; ++c) {
    const double a = arc[i * width_ + c], b = arc[(i + 1) * width_ + c];
    size = std::max({size, std::fabs(a), std::fabs(b)}), apart = std::max(apart, std::fabs(a - b));
  }
  return apart <= kRounding * size;
}

void VekPolynomialArcs::MakeRelative(const double* from, const double* origin, double* to) const {
  for (int k = 0; k <= degree_; ++k, from += width_, to += width_) {
    const double w = from[coordinates_];
    // Stays in weighted form: a stored 10 with weight 2 is the place 5, and relative to origin 4
    // it becomes 2 * (5 - 4) = 2. Weights must not be 0.
    for (int c = 0; c < coordinates_; ++c) to[c] = w * (from[c] / w - origin[c]);
    to[coordinates_] = w;
  }
}

std::unique_ptr<VekPolynomialArcs> VekPolynomialArcs::CreateLinearImage(const VekMathPoint& origin,
                                                                        const VekMathVector& a,
                                                                        const VekMathVector& b) const {
  std::vector<double> image;
  for (size_t i = 0; i < bezier_.size(); i += width_) {
    // Reads two coordinates, so a weight sits at index 2. Since x and y are already multiplied by
    // w, only the origin needs it: stored (6, 4, 2) gives 2 * origin + 6a + 4b, which after
    // division is origin + 3a + 2b.
    const double w = isRational_ ? bezier_[i + 2] : 1;
    for (int c = 0; c < 3; ++c) image.push_back(w * origin[c] + (bezier_[i] * a[c] + bezier_[i + 1] * b[c]));
    if (isRational_) image.push_back(w);
  }
  return std::unique_ptr<VekPolynomialArcs>(new VekPolynomialArcs(*this, 3, std::move(image)));
}

std::unique_ptr<VekPolynomialArcs> VekPolynomialArcs::FromNurbs(const VekNurbsData& data) {
  return std::make_unique<VekPolynomialArcs>(data.GetKnots(), data.GetKnots().GetDegree(), data.GetCoordinates(),
                                             data.IsRational(), data.ToSpline().GetBezierPoints());
}

void VekPolynomialArcs::EvalRows(size_t rank, double local, int order, double* rows) const {
  const size_t size = static_cast<size_t>(degree_ + 1) * width_;
  double weighted[kOrders * kMaxWidth];
  // Rational arcs go through a buffer because their rows carry the weight and are wider than the
  // result rows.
  double* const raw = isRational_ ? weighted : rows;
  if (degree_ <= kMaxCentredDegree) {
    kEval[width_ - 1][order](degree_, centred_.data() + rank * size, 2 / spans_[rank], GetOrigin(rank), &local, 1, raw);
  } else {
    const double step = 1 / spans_[rank];
    // DeCasteljau takes x from 0 to 1 and leaves out k!, so the loop below multiplies order o by
    // o! / span^o, as Stretch does for the other branch.
    DeCasteljau(degree_, width_, bezier_.data() + rank * size, local * step, order, raw);
    double factor = step;
    for (int o = 1; o <= order; ++o, factor *= o * step)
      for (int c = 0; c < width_; ++c) raw[o * width_ + c] *= factor;
  }
  if (!isRational_) return;
  double w[kOrders];
  for (int o = 0; o <= order; ++o) w[o] = raw[o * width_ + coordinates_];
  const double inverse = 1 / w[0];
  for (int c = 0; c < coordinates_; ++c) {
    const auto a = [&](int o) { return raw[o * width_ + c]; };
    double* const p = rows + c;
    p[0] = a(0) * inverse;
    // From A = w * P, each derivative of P follows from the lower ones. With values A = 2, w = 2
    // and first derivatives 4 and 1, P = 1 and P' = (4 - 1 * 1) / 2 = 1.5. Orders 1 to 3 are the
    // general loop below written out.
    if (order >= 1) p[coordinates_] = (a(1) - w[1] * p[0]) * inverse;
    if (order >= 2) p[2 * coordinates_] = (a(2) - 2 * w[1] * p[coordinates_] - w[2] * p[0]) * inverse;
    if (order >= 3)
      p[3 * coordinates_] =
          (a(3) - 3 * w[1] * p[2 * coordinates_] - 3 * w[2] * p[coordinates_] - w[3] * p[0]) * inverse;
    for (int o = 4; o <= order; ++o) {
      double sum = a(o);
      for (int k = 1; k <= o; ++k) sum -= Binomial(o, k) * w[k] * p[(o - k) * coordinates_];
      p[o * coordinates_] = sum * inverse;
    }
    // Must come last: the derivative formulas above need the value relative to the same origin as
    // the numerator. Above degree 9 there are no origins and the value is already absolute.
    if (!origins_.empty()) p[0] += origins_[rank * coordinates_ + c];
  }
}

// Writes a row for each order up to the highest requested, even those whose bit is not set;
// EvalMany and EvalInterval differ here.
void VekPolynomialArcs::Eval(int arc, double local, int orders, double* rows) const {
  EvalRows(Rank(arc), local, HighestOrder(orders), rows);
}

void VekPolynomialArcs::EvalMany(int arc, const double* local, int n, int orders, double* out) const {
  const size_t rank = Rank(arc);
  const int order = HighestOrder(orders);
  // For orders = 7 the highest is 2 and (2 << 2) - 1 = 7, so the kernel can write straight to out.
  // For orders = 5 the first derivative has to be left out, which takes the slower loop.
  const bool isGapless = orders == (2 << order) - 1;  // all orders up to the highest
  if (isGapless && !isRational_ && degree_ <= kMaxCentredDegree) {
    kEval[width_ - 1][order](degree_, centred_.data() + rank * static_cast<size_t>(degree_ + 1) * width_,
                             2 / spans_[rank], GetOrigin(rank), local, n, out);
    return;
  }
  // Room for three coordinates at six orders. Only requested rows are copied, packed one after
  // another, so out advances by the number of set bits times coordinates_ for each value.
  double rows[3 * kOrders];
  for (int i = 0; i < n; ++i) {
    EvalRows(rank, local[i], order, rows);
    for (int o = 0; o <= order; ++o)
      if (orders & 1 << o) out = std::copy(rows + o * coordinates_, rows + (o + 1) * coordinates_, out);
  }
}

void VekPolynomialArcs::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  const double span = GetSpan(arc);
  const double* const bezier = GetBezierPoints(arc);
  // Hulls of value and derivatives of every column, the weight included. Differences are taken over the whole arc and
  // cut to the stretch afterwards: then a short stretch does not magnify the rounding of its control points.
  const int order = HighestOrder(orders);
  VekMathInterval hull[kOrders][kMaxWidth];
  double whole[(kMaxDegree + 1) * kMaxWidth], part[(kMaxDegree + 1) * kMaxWidth];
  std::copy(bezier, bezier + (degree_ + 1) * width_, whole);
  double size[kMaxWidth] = {}, factor = 1;  // of the control polygon, whose rounding all differences keep
  // Taken before the middle is subtracted below, because the rounding error belongs to the
  // original, larger numbers.
  for (int i = 0; i < (degree_ + 1) * width_; ++i) size[i % width_] = std::max(size[i % width_], std::fabs(whole[i]));
  // Of a quotient only the way from its middle is bounded: what numerator and weight have in common would count twice.
  double middle[kMaxWidth] = {};
  if (isRational_) {
    std::copy(bezier, bezier + (degree_ + 1) * width_, part);
    VekRestrictBezier(degree_, width_, part, low / span, high / span);
    double sums[kMaxWidth] = {};
    for (int i = 0; i < (degree_ + 1) * width_; ++i) sums[i % width_] += part[i];
    // The middle is the mean numerator over the mean weight of the stretch. If the weights do not
    // sum to more than 0 it stays 0 and the hulls remain absolute.
    for (int c = 0; c < coordinates_ && sums[coordinates_] > 0; ++c) {
      middle[c] = sums[c] / sums[coordinates_];
      for (int i = 0; i <= degree_; ++i) whole[i * width_ + c] -= middle[c] * whole[i * width_ + coordinates_];
    }
  }
  for (int o = 0; o <= std::min(order, degree_); ++o) {
    const int degree = degree_ - o;
    std::copy(whole, whole + (degree + 1) * width_, part);
    // Restriction works on the unit interval: in a span of 4, the stretch from 1 to 2 becomes 0.25
    // to 0.5. It acts on a copy, since whole is still needed for the next differences.
    VekRestrictBezier(degree, width_, part, low / span, high / span);
    for (int c = 0; c < width_; ++c) {
      double least = part[c], most = least;
      for (int i = 1; i <= degree; ++i)
        least = std::min(least, part[i * width_ + c]), most = std::max(most, part[i * width_ + c]);
      if (o == 0) size[c] = std::max({size[c], std::fabs(least), std::fabs(most)});  // beyond the arc's ends
      // A difference can double the error of its two terms, hence 1 << o after o of them.
      const double noise = kHullRounding * (degree_ + 1) * (1 << o) * size[c];
      hull[o][c] = VekMathInterval((least - noise) * factor, (most + noise) * factor);
    }
    // Turns the control points into those of the next derivative, one fewer, with the scale kept
    // apart in factor. For a cubic with span 2, factor goes 1, 1.5, 1.5, 0.75, the last being 3! /
    // 2^3.
    for (int i = 0; i < degree * width_; ++i) whole[i] = whole[i + width_] - whole[i];
    factor *= degree / span;
  }
  if (!isRational_) {
    for (int o = 0; o <= order; ++o)
      if (orders & 1 << o) std::copy(hull[o], hull[o] + coordinates_, images + o * coordinates_);
    return;
  }
  const VekMathInterval inverse = reciprocal(hull[0][coordinates_]);
  std::copy(bezier, bezier + (degree_ + 1) * width_, part);
  VekRestrictBezier(degree_, width_, part, low / span, high / span);
  for (int c = 0; c < coordinates_; ++c) {
    VekMathInterval value[kOrders];
    value[0] = hull[0][c] * inverse;
    double least = HUGE_VAL, most = -HUGE_VAL;
    // When the weights are positive, the hull of the projected points replaces the interval
    // quotient: it keeps numerator and weight together. It is absolute, so the middle is
    // subtracted to match the other hulls.
    if (Hull(degree_, width_, true, part, c, least, most)) value[0] = VekMathInterval(least, most) - middle[c];
    for (int o = 1; o <= order; ++o) {
      VekMathInterval sum = hull[o][c];
      for (int k = 1; k <= o; ++k) sum = sum - Binomial(o, k) * (hull[k][coordinates_] * value[o - k]);
      value[o] = sum * inverse;
    }
    // Added back only now, since the derivative recurrence above pairs this value with numerators
    // relative to the middle.
    value[0] = value[0] + middle[c];
    for (int o = 0; o <= order; ++o)
      if (orders & 1 << o) images[o * coordinates_ + c] = value[o];
  }
}

void VekPolynomialArcs::GetRange(int arc, double low, double high, double* lows, double* highs) const {
  const double span = GetSpan(arc);
  const size_t size = static_cast<size_t>(degree_ + 1) * width_;
  // Pieces whose hull may still exceed the range reached by points of the curve are halved, the deepest at most kDepth
  // times: after that the hull itself counts.
  constexpr int kDepth = 8;
  // Each split raises the stack by one entry and the depth of both halves by one, so entry i has
  // depth at least i. Pieces at depth kDepth are not split, and kDepth + 1 entries suffice.
  double stack[kDepth + 1][(kMaxDegree + 1) * kMaxWidth];
  int depth[kDepth + 1];
  const double* bezier = GetBezierPoints(arc);
  std::copy(bezier, bezier + size, stack[0]);
  VekRestrictBezier(degree_, width_, stack[0], low / span, high / span);
  double start[(kMaxDegree + 1) * kMaxWidth];
  std::copy(stack[0], stack[0] + size, start);

  const auto at = [&](const double* p, int i, int c) {
    return isRational_ ? p[i * width_ + c] / p[i * width_ + width_ - 1] : p[i * width_ + c];
  };
  for (int c = 0; c < coordinates_; ++c) {
    // The ends lie on the curve, so least and most are reached values and the true range is at
    // least this wide.
    double least = std::min(at(start, 0, c), at(start, degree_, c)),
           most = std::max(at(start, 0, c), at(start, degree_, c));
    double hullLow, hullHigh;
    if (!Hull(degree_, width_, isRational_, start, c, hullLow, hullHigh)) {  // extrapolated beyond positive weights
      // Without positive weights the curve can leave the hull, so the interval evaluation supplies
      // the bounds.
      VekMathInterval images[9];
      EvalInterval(arc, low, high, VekEvalValue, images);
      lows[c] = images[c].GetMin(), highs[c] = images[c].GetMax();
      continue;
    }
    // Halving a part that is straight but for rounding would lead nowhere.
    const double rounding = kHullRounding * (degree_ + 1),
                 slack = std::max(0.002 * (hullHigh - hullLow),
                                  rounding * std::max(std::fabs(hullLow), std::fabs(hullHigh)));
    // The result may exceed the true range by about the slack: with a starting hull from 0 to 10
    // that is 0.02, and a piece reaching no more than 0.02 past the reached values is not halved
    // further.
    double outLow = least, outHigh = most;
    std::copy(start, start + size, stack[0]);
    depth[0] = 0;
    for (int top = 0; top >= 0;) {
      double* p = stack[top];
      // The result needs no test here: halving only averages weights that were found positive
      // above.
      Hull(degree_, width_, isRational_, p, c, hullLow, hullHigh);
      if ((hullLow >= least - slack && hullHigh <= most + slack) || depth[top] == kDepth) {
        outLow = std::min(outLow, hullLow), outHigh = std::max(outHigh, hullHigh);
        --top;
        continue;
      }
      // The copy must be made before p is cut. The upper half stays in place and the lower half
      // goes on top, to be handled first.
      std::copy(p, p + size, stack[top + 1]);
      depth[top + 1] = depth[top] = depth[top] + 1;
      VekRestrictBezier(degree_, width_, p, 0.5, 1);
      VekRestrictBezier(degree_, width_, stack[top + 1], 0, 0.5);
      // The first control point of the upper half lies on the curve, so it may widen the reached
      // range, which lets later pieces be accepted sooner.
      const double middle = at(p, 0, c);
      least = std::min(least, middle), most = std::max(most, middle);
      ++top;
    }
    const double noise = rounding * std::max(std::fabs(outLow), std::fabs(outHigh));
    lows[c] = outLow - noise, highs[c] = outHigh + noise;
  }
}

void VekPolynomialArcs::GetArcRange(int arc, double* lows, double* highs) const {
  // Ranges of whole arcs are filled in for the entire curve at once. Each arc takes 2 *
  // coordinates_ numbers, lows then highs: in space, rank 2 has its lows at 12 to 14 and its highs
  // at 15 to 17.
  const std::vector<double>& ranges = ranges_.Get([this] {
    auto all = std::make_unique<std::vector<double>>(spans_.size() * 2 * coordinates_);
    for (size_t i = 0; i < spans_.size(); ++i) {
      double* to = all->data() + i * 2 * coordinates_;
      GetRange(static_cast<int>(i) + firstArc_, 0, spans_[i], to, to + coordinates_);
    }
    return all;
  });
  const double* from = ranges.data() + Rank(arc) * 2 * coordinates_;
  std::copy(from, from + coordinates_, lows);
  std::copy(from + coordinates_, from + 2 * coordinates_, highs);
}

void VekPolynomialArcs::GetPowerCoefficients(int arc, double* coefficients) const {
  // Differences of the first Bezier points, each as a sum of two numbers so that cancellation costs no digits.
  const double* bezier = GetBezierPoints(arc);
  const double span = GetSpan(arc);
  double high[kMaxDegree + 1], low[kMaxDegree + 1];
  for (int c = 0; c < width_; ++c) {
    for (int i = 0; i <= degree_; ++i) high[i] = bezier[i * width_ + c], low[i] = 0;
    double factor = 1;
    for (int k = 0; k <= degree_; ++k) {
      // Stored column by column, unlike the Bezier points, so each coordinate is a contiguous
      // polynomial in the local value. The factor is Binomial(degree, k) / span^k: for degree 2
      // and span 2 it is 1, 1, 0.25.
      coefficients[c * (degree_ + 1) + k] = (high[0] + low[0]) * factor;
      factor = factor * (degree_ - k) / (k + 1) / span;
      for (int i = 0; i < degree_ - k; ++i) {
        // The last terms of low recover exactly what rounding a + b lost, and high + low carries
        // the difference. Compiling with relaxed floating-point rules could cancel them to 0.
        // Going up in i matters, as entry i + 1 must still be the old one.
        const double a = high[i + 1], b = -high[i], sum = a + b, part = sum - a;
        low[i] = low[i + 1] - low[i] + ((a - (sum - part)) + (b - part));
        high[i] = sum;
      }
    }
  }
}

bool VekPolynomialArcs::HasSoundPowers(int arc, double unit) const {
  constexpr int kMostDegree = 12;    // the most that equations can square
  constexpr double kAllowed = 1e-8;  // in units of the model: a hundred-thousandth of its resolution
  constexpr double kFarthest = 8;    // from the origin, in sizes of the arc
  if (degree_ > kMostDegree) return false;
  if (!isRational_) return true;
  const double* const bezier = GetBezierPoints(arc);
  double size = 0, least = HUGE_VAL, farthest = 0, extent = 0;
  for (int k = 0; k <= degree_; ++k) {
    const double* const row = bezier + k * width_;
    for (int c = 0; c < coordinates_; ++c) {
      const double place = row[c] / row[coordinates_];
      size = std::max(size, std::fabs(row[c]));
      farthest = std::max(farthest, std::fabs(place));
      extent = std::max(extent, std::fabs(place - bezier[c] / bezier[coordinates_]));
    }
    least = std::min(least, row[coordinates_]);
  }
  // Enclosures of the quotient are as wide as if the arc reached back to the origin: searches far from it would drown.
  if (farthest > kFarthest * extent) return false;
  // Power coefficients about the start are up to 3 ^ degree times as large as the control points.
  return std::pow(3., degree_) * 2.2e-16 * size <= kAllowed * unit * least;
}

std::unique_ptr<VekCurveEquations> VekPolynomialArcs::CreateEquations(const VekTolerance& tolerance) const {
  const int arcs = GetNumberOfArcs();
  // The result owns the functions made below, so the bare pointers in f and pieces are good only
  // while it lives.
  auto result = std::make_unique<VekCurveEquations>(coordinates_, firstArc_, arcs);
  const size_t points = static_cast<size_t>(degree_) + 1;
  std::vector<double> c(points * width_);
  std::vector<const VekMathFunctionX*> pieces(static_cast<size_t>(arcs) * coordinates_);
  const auto addBezierArc = [&](int arc, double low) {
    const double* bezier = GetBezierPoints(arc);
    double origin[3] = {0, 0, 0};
    if (isRational_) {
      const double* const middle = bezier + static_cast<size_t>(degree_ / 2) * width_;
      // As in the expansion for evaluation, the arc is taken relative to its middle control point;
      // the same origin is handed to VekBezierX. Polynomial arcs keep origin 0 and an empty weight
      // list.
      for (int k = 0; k < coordinates_; ++k) origin[k] = middle[k] / middle[coordinates_];
      MakeRelative(bezier, origin, c.data());
      bezier = c.data();
    }
    const auto column = [&](int k) {
      std::vector<double> values(points);
      for (size_t i = 0; i < points; ++i) values[i] = bezier[i * width_ + k];
      return values;
    };
    std::array<const VekMathFunctionX*, 3> f{};
    for (int k = 0; k < coordinates_; ++k)
      f[k] = result->Own(std::make_unique<VekBezierX>(degree_, low, GetSpan(arc), column(k),
                                                      isRational_ ? column(coordinates_) : std::vector<double>(),
                                                      origin[k], tolerance));
    return f;
  };
  const auto addArc = [&](int arc, double origin) {
    // The Bezier form is the fallback for arcs whose power coefficients would lose too many
    // digits; the choice is made arc by arc, so one curve can mix both.
    if (!HasSoundPowers(arc, tolerance.Scale())) return addBezierArc(arc, origin);
    GetPowerCoefficients(arc, c.data());
    const VekMathFunctionX* weight =
        isRational_ ? result->Own(std::make_unique<VekMathPolynomX>(
                          degree_, c.data() + static_cast<size_t>(coordinates_) * (degree_ + 1), origin))
                    : nullptr;
    std::array<const VekMathFunctionX*, 3> f{};
    for (int k = 0; k < coordinates_; ++k) {
      f[k] = result->Own(
          std::make_unique<VekMathPolynomX>(degree_, c.data() + static_cast<size_t>(k) * (degree_ + 1), origin));
      if (weight) f[k] = result->Own(std::make_unique<VekMathFractionX>(f[k], weight, tolerance));
    }
    return f;
  };
  for (int i = 0; i < arcs; ++i) {
    const auto f = addArc(i + firstArc_, 0);
    for (int k = 0; k < coordinates_; ++k) {
      result->SetArc(i + firstArc_, k, f[k]);
      // Grouped by coordinate and then by arc, so that the piecewise function of coordinate k
      // finds its arcs side by side from k * arcs.
      pieces[static_cast<size_t>(k) * arcs + i] = f[k];
    }
  }
  if (arcs == 1) {
    // The functions set per arc take local values, hence their origin 0. The whole curve takes its
    // own parameter, so a single arc is built again starting at its first knot.
    const auto f = addArc(firstArc_, knots_[0]);
    for (int k = 0; k < coordinates_; ++k) result->SetWhole(k, f[k]);
  } else {
    for (int k = 0; k < coordinates_; ++k)
      result->SetWhole(k, result->Own(std::make_unique<VekMathPiecewiseX>(
                              arcs, knots_.data(), pieces.data() + static_cast<size_t>(k) * arcs)));
  }
  return result;
}

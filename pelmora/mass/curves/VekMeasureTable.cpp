/*
 * Replaces the arc length of a curve, or the angle its tangent turns through, by a chain of
 * quintic pieces that can be read in both directions. Build cuts the interval, integrates the rate
 * between the cuts and lets AddArcs halve a piece until its polynomial fits. The pieces are stored
 * in rising order of parameter and of accumulated measure, on which the binary search in FindArc
 * relies. EvalMeasure reads a piece forwards, EvalParam inverts it with Newton's steps. Before
 * Build has run, both give only zeros.
 */
#include "VekMeasureTable.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekCurveCutting.h"
#include "VekMathIntegration.h"
#include "VekMathInterruption.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

namespace {

constexpr int kMaxDepth = 40;
constexpr size_t kMostArcs = 1 << 16, kMostEach = 64;  // no curve that means something needs more in each of its arcs
constexpr double kRounding = 1e-12;
constexpr double kFinest = 1e-12;  // finer ones are lost in the rounding of parameters, however many arcs there are
constexpr double kInside = 1e-9;   // ends are looked at from inside: derivatives may jump there

}  // namespace

// The derivative of the measure by the parameter.
class VekMeasureTable::Rate : public VekMathIntegration {
 public:
  Rate(VekSoftwareConfiguration* configuration, const VekCurve& curve, Kind kind)
      : VekMathIntegration(configuration, 1), curve_(curve), kind_(kind) {}

  void Eval(const double& t, double* value) const override { *value = Get(t, nullptr); }

  // With its own derivative, when wanted.
  double Get(double t, double* change) const {
    const VekCrvParam param = curve_.CreateParam(t);
    VekMathVector d1, d2, d3;
    if (kind_ == kLength) {
      if (!change) {
        curve_.Eval(param, VekCrvEvalCommand::EvalFirstDerivative, nullptr, &d1);
        return d1.Norm();
      }
      curve_.Eval(param, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
      const double speed = d1.Norm();
      *change = speed > 0 ? d1 * d2 / speed : 0;
      return speed;
    }
    curve_.Eval(param,
                change ? VekCrvEvalCommand::EvalUpToThirdDerivative : VekCrvEvalCommand::EvalUpToSecondDerivative,
                nullptr, &d1, &d2, change ? &d3 : nullptr);
    // Set before the early return, so that a point where the curve stands still gives zero for the
    // rate and for its change.
    if (change) *change = 0;
    const double speed = d1.Norm();
    if (speed <= curve_.GetToleranceObject().MinLength()) return 0;
    // The derivative of the unit tangent, and that of its length.
    const VekMathVector tangent = (1 / speed) * d1;
    const double speedUp = tangent * d2;
    const VekMathVector turn = (1 / speed) * (d2 - speedUp * tangent);
    const double rate = turn.Norm();
    // The turn is perpendicular to the tangent, so the second derivative of the speed drops out of
    // this product.
    if (change && rate > 0) *change = (turn * d3 / rate - 2 * speedUp * rate) / speed;
    return rate;
  }
  double Integrate(double from, double to, double tolerance) {
    double result = 0;
    Integration(from, to, tolerance, result);
    return result;
  }

 private:
  const VekCurve& curve_;
  const Kind kind_;
};

void VekMeasureTable::Arc::Eval(double t, double* values) const {
  const double* c = coefs;
  // Horner's scheme without c[0], which is zero because an arc counts its measure from its own
  // start.
  values[0] = t * (c[1] + t * (c[2] + t * (c[3] + t * (c[4] + t * c[5]))));
  values[1] = c[1] + t * (2 * c[2] + t * (3 * c[3] + t * (4 * c[4] + t * 5 * c[5])));
  values[2] = 2 * c[2] + t * (6 * c[3] + t * (12 * c[4] + t * 20 * c[5]));
  values[3] = 6 * c[3] + t * (24 * c[4] + t * 60 * c[5]);
}

void VekMeasureTable::Build(VekSoftwareConfiguration* configuration, const VekCurve& curve, Kind kind, double start,
                            double end, double tolerance) {
  arcs_.clear();
  total_ = 0;
  current_ = 0;
  Rate rate(configuration, curve, kind);
  VekCurveCutting cutting;
  if (end > start) cutting.Set(&curve, start, end);
  std::vector<double>& cuts = cutting.params;
  if (cuts.empty()) cuts = {start, end};
  most_ = kMostArcs + kMostEach * cuts.size();
  for (size_t i = 1; i < cuts.size(); ++i)
    if (const double from = cuts[i - 1], to = cuts[i]; to > from) {
      // Rounding a parameter shifts the measure by about that parameter times the rate, so nothing
      // finer is asked for: parameters up to 1000 at a rate of 2 give a limit of 2e-9.
      const double farthest = std::max(std::fabs(from), std::fabs(to)) * rate.Get(0.5 * (from + to), nullptr);
      const double finest = std::max(tolerance, kFinest * farthest);
      AddArcs(rate, from, to, rate.Integrate(from, to, 0.1 * finest), finest, 0);
    }
  if (arcs_.empty()) {  // an interval without length
    Arc arc;
    // One arc of zero width keeps the table filled, and EvalParam answers with this middle.
    arc.start = 0.5 * (start + end);
    arcs_.push_back(arc);
  }
}

// Fits one quintic to the piece and stores it, or halves the piece. The left half goes first, so
// total_ is the measure before an arc when that arc is made. The given measure must be the
// integral over the piece.
void VekMeasureTable::AddArcs(Rate& rate, double from, double to, double measure, double tolerance, int depth) {
  const double w = to - from, L = measure, middle = 0.5 * (from + to);
  double slopes[2], bends[2];
  slopes[0] = w * rate.Get(from + kInside * w, &bends[0]);
  slopes[1] = w * rate.Get(to - kInside * w, &bends[1]);
  // The polynomial runs from 0 to 1, so each derivative by the parameter gains a factor w; e0 and
  // e1 are half the second derivatives.
  const double d0 = slopes[0], d1 = slopes[1], e0 = 0.5 * w * w * bends[0], e1 = 0.5 * w * w * bends[1];
  Arc arc;
  arc.start = from, arc.width = w, arc.before = total_, arc.measure = L;
  // These meet the values 0 and L and the slopes and bends at both ends. At a constant rate of 3
  // over a width of 2, L, d0 and d1 are all 6, the last three terms vanish and 6t is left.
  const double coefs[6] = {0,
                           d0,
                           e0,
                           10 * L - 6 * d0 - 3 * e0 - 4 * d1 + e1,
                           -15 * L + 8 * d0 + 3 * e0 + 7 * d1 - 2 * e1,
                           6 * L - 3 * d0 - e0 - 3 * d1 + e1};
  std::copy_n(coefs, 6, arc.coefs);

  VekMathInterruption::Check();
  // Compared with exact values at the quarters, where a polynomial of degree 5 has its largest errors.
  double truth = 0, half = 0, before = from;
  bool isGood = true;
  for (int k = 1; k <= 3; ++k) {
    const double t = 0.25 * k, param = from + t * w;
    truth += rate.Integrate(before, param, 0.02 * tolerance);
    before = param;
    if (k == 2) half = truth;
    double values[4];
    arc.Eval(t, values);
    // A negative slope is refused too, since EvalParam needs a measure that does not fall.
    isGood = isGood && std::fabs(values[0] - truth) <= 0.5 * tolerance &&
             std::fabs(values[1] - w * rate.Get(param, nullptr)) <= tolerance && values[1] >= 0;
  }
  // The last two conditions stop the halving once the middle can no longer be told from an end in
  // floating point.
  if (!isGood && L > 0.1 * tolerance && depth < kMaxDepth && arcs_.size() < most_ && middle > from && middle < to) {
    AddArcs(rate, from, middle, half, tolerance, depth + 1);
    // The right half gets the rest of L, not an integral of its own, so both halves still add up
    // to the whole.
    AddArcs(rate, middle, to, L - half, tolerance, depth + 1);
    return;
  }
  if (!isGood) {  // too short to matter
    std::fill_n(arc.coefs, 6, 0.0);
    arc.coefs[1] = L;
  }
  arcs_.push_back(arc);
  total_ += L;
}

// Searches by parameter or by accumulated measure, as the member pointers say. The search begins
// at the second arc, so a value before the table yields the first arc and one behind it the last.
// There must be at least one arc.
const VekMeasureTable::Arc& VekMeasureTable::FindArc(double Arc::*place, double Arc::*size, double value) const {
  const Arc& current = arcs_[current_];
  if (value >= current.*place && value <= current.*place + current.*size) return current;
  const auto next = std::upper_bound(arcs_.begin() + 1, arcs_.end(), value,
                                     [place](double v, const Arc& arc) { return v < arc.*place; });
  current_ = static_cast<size_t>(next - arcs_.begin()) - 1;
  return arcs_[current_];
}

void VekMeasureTable::EvalMeasure(double param, int order, double* values) const {
  std::fill_n(values, order + 1, 0.0);
  if (arcs_.empty()) return;
  const Arc& arc = FindArc(&Arc::start, &Arc::width, param);
  if (arc.width <= 0 || total_ <= 0) return;
  const double t = (param - arc.start) / arc.width, inside = std::clamp(t, 0.0, 1.0);
  double q[4];
  arc.Eval(inside, q);
  if (std::fabs(t - inside) > kRounding) q[0] += (t - inside) * q[1], q[2] = q[3] = 0;
  double scale = 1;
  // The chain rule divides by the width once more for each order; orders above 3 keep their zeros.
  for (int k = 0; k <= std::min(order, 3); ++k, scale /= arc.width) values[k] = scale * q[k];
  values[0] += arc.before;
}

void VekMeasureTable::EvalParam(double measure, int order, double* values) const {
  std::fill_n(values, order + 1, 0.0);
  if (arcs_.empty()) return;
  const Arc& arc = FindArc(&Arc::before, &Arc::measure, measure);
  double sought = measure - arc.before;
  double t = 0.5, q[4] = {};
  if (arc.measure > 0) {
    const double end = sought < 0 ? 0 : 1, inside = std::clamp(sought, 0.0, arc.measure);
    if (std::fabs(inside - sought) > kRounding * total_) {
      arc.Eval(end, q);
      t = end + (q[1] > 0 ? (sought - inside) / q[1] : 0);
      q[2] = q[3] = 0;
    } else {
      // Newton's steps, halving the bracket where they leave it or are slow.
      double low = 0, high = 1, former = 1;
      sought = inside, t = sought / arc.measure;
      for (int i = 0; i < 60; ++i) {
        arc.Eval(t, q);
        const double miss = q[0] - sought;
        (miss > 0 ? high : low) = t;
        if (std::fabs(miss) <= 1e-15 * arc.measure) break;
        double next = q[1] > 0 ? t - miss / q[1] : -1;
        // Written as a negation so that a NaN is bisected as well. A slope that is not positive
        // gives -1, which lies outside the bracket.
        if (!(next >= low && next <= high) || std::fabs(next - t) > 0.5 * former) next = 0.5 * (low + high);
        former = std::fabs(next - t);
        t = next;
        if (former <= 1e-16) break;
      }
      // The last step may have moved t, and the derivatives below need q at the final place.
      arc.Eval(t, q);
    }
  }
  values[0] = arc.start + t * arc.width;
  if (order < 1 || q[1] <= 0) return;
  const double w = arc.width;
  // Derivatives of an inverse function: w = 2, q[1] = 4 and q[2] = 8 give 0.5 for the first and
  // -0.25 for the second.
  values[1] = w / q[1];
  if (order > 1) values[2] = -w * q[2] / (q[1] * q[1] * q[1]);
  if (order > 2) values[3] = w * (3 * q[2] * q[2] / q[1] - q[3]) / (q[1] * q[1] * q[1] * q[1]);
}
